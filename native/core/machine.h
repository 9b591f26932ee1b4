// The simulated machine of an open calculator: all that a copy of it without a window has.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/sim.h"

struct kml_t;

struct Machine {
    std::unique_ptr<sim_handle> sim;
    std::string definition_path;
    std::string rom;               // tells its microcode from any other; empty: nothing does
    segment_words display{};       // what the display shows
    bool display_changed = false;  // since the picture was painted last
    std::vector<int> keys_down;    // key codes that the calculator sees pressed
    unsigned restarts = 0;         // how often it was reset, or replaced by another one

    Machine() = default;
    Machine(const Machine&) = delete;  // the simulator reports to this very object
    Machine& operator=(const Machine&) = delete;
};

// Builds the machine and switches it on. False with the reason when the definition is refused.
bool machine_open(Machine& machine, const std::string& definition_path, std::string& error);

// Exchanges the simulators with all that belongs to them. No key is held then.
void machine_swap(Machine& machine, Machine& other);

// Puts every switch where the skin has it at first.
void machine_set_switches(sim_handle& sim, const kml_t& skin);

// Several keys can be held, and each is released on its own.
bool has_rollover(const Machine& machine);
