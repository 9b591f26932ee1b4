// Presses a calculator's keys as a person does, and waits for it: every key is held for a while,
// and the machine runs on for a while afterwards, as fast as it can be simulated.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/keymap.h"
#include "core/machine.h"
#include "listing/profiles.h"
#include "programs/shown_step.h"

// Of a key, in parts of a second, where the model's profile has no times.
struct key_times {
    double hold = 1. / 20, gap = 1. / 5;
    double board_hold = 1. / 5, board_gap = 1. / 2;  // on the board that plays other models
};

class qd_key_driver {
public:
    // The keymap stays the caller's.
    qd_key_driver(Machine&, std::string model, const keymap&, const key_times& = {});

    // False once the machine has stopped, or a key was not there. Nothing is pressed then.
    bool advance(uint64_t cycles);
    bool press(int key);
    bool press(const std::vector<int>& keys);
    bool press(std::string_view name);
    // As the profiles have them: "13 . 0 0".
    bool sequence(std::string_view keys);
    bool has(int key) const;  // on the machine's keyboard

    // Wakes the calculator and clears an error.
    void ready();
    bool set_mode(bool program);
    bool select_program_position(char slot);  // the step before the first

    std::string display() const;
    std::optional<qd_shown_step> shown() const;
    // Waits for a step to be shown.
    std::optional<qd_shown_step> settle_shown();
    // Waits for this one; otherwise `last` is what was shown.
    bool verify_step(const qd_program_step&, char slot, int number, qd_shown_step& last);

    const qd_key_profile* profile() const { return profile_; }
    uint64_t cycles(double seconds) const { return static_cast<uint64_t>(seconds * rate_); }

    uint64_t hold, gap;  // in word cycles
    unsigned keys = 0;   // pressed so far
    bool stopped = false;

private:
    bool hold_keys(const std::vector<int>& keys, uint64_t time);
    bool set_board_mode(bool program);
    void wake_board();

    Machine& machine_;
    const std::string model_;
    const keymap& keymap_;
    const qd_key_profile* profile_;
    const bool board_;
    double rate_;  // word cycles a second
};
