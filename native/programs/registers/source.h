// Where the report reads: the calculator itself, or the one that a low-power board plays.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "programs/registers/report.h"

struct sim_handle;

// A state that the calculator keeps in some bits, with a letter for each value. The last letter
// stands for all further ones.
struct state_letters {
    register_location at{}, more{};  // `more` has the higher bits
    std::string_view letters{};
};

// X as it was typed into a calculator before the HP-41. Its display goes on showing the old one
// until a key is pressed.
struct typed_x {
    uint64_t value = 0;
    std::string display;  // meanwhile; empty: nothing was typed
};

class register_source {
public:
    explicit register_source(const qdq_app&);

    std::optional<uint64_t> read(const register_location&) const;  // all of the register
    uint64_t bits(const register_location&) const;                 // 0 where there is none
    char letter(const state_letters&) const;                       // '-' without a place

    const qdq_app& app() const { return app_; }
    const std::string& model() const { return model_; }
    int platform() const { return platform_; }
    const std::string& shown() const { return shown_; }  // by the display, without blanks around
    bool awake() const { return bits(in_processor("awake")) != 0; }
    bool on_board() const { return board_; }
    sim_handle& sim() const { return sim_; }

private:
    uint64_t processor(std::string_view name) const;

    const qdq_app& app_;
    sim_handle& sim_;
    std::string model_, shown_;
    int platform_;
    bool board_;
};
