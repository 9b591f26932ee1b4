// Text from the clipboard, keyed into the calculator while it runs.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/sim.h"

struct qdq_app;

constexpr size_t paste_most_bytes = 4096;

struct KeyPlan {
    std::vector<std::vector<int>> presses;  // the keys of each are held together
    std::u32string text;                    // in place of keys, for a machine that takes text
};
// The keys that enter the text's number into X. None with the reason, in words for the user, when
// it is no value that the calculator can take.
std::optional<KeyPlan> plan_entry(const qdq_app& app, std::string_view text, std::string& error);

// The display as a text that can be pasted again.
std::string qd_display_value(const qdq_app& app);
std::string value_of_display(std::string_view shown);

struct Paste {
    std::string reason;  // why it ended

    KeyPlan plan;
    size_t next = 0;  // the press, or the character, that is not done yet
    enum { due, held, released } phase = due;

    // What must stay as it is.
    std::shared_ptr<const int> token;  // the calculator has it too; gone when the paste is over
    unsigned touched = 0, restarts = 0;
    std::array<int, 4> switches{};
    uint32_t annunciators = 0;

    // When the phase began, and what the calculator has done since. Times are milliseconds.
    double since = 0, moved = 0;
    uint64_t from_cycle = 0, last_cycle = 0, changed_cycle = 0;
    segment_words before{}, last{};  // what the display showed
};

enum class PasteState { over, goes_on, done, stopped };

std::unique_ptr<Paste> qd_paste_begin(qdq_app& app, std::string_view text, std::string& error);
// To be called after every tick of the calculator, with the time since the paste began.
PasteState qd_paste_tick(Paste& paste, qdq_app& app, double milliseconds);
// Lets go of the key that the paste holds.
void qd_paste_cancel(Paste& paste, qdq_app& app, const std::string& reason);
