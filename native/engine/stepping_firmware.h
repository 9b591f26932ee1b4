// What is known of the firmware that executes keystroke programs, model by model.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

#include "engine/stepping.h"

// How a model keeps its program and the pointer into it; named by the first one that did.
enum class program_layout {
    hp25,
    hp67,
    hp15c,
    hp41,
    hp55,
    hp65,
    hp29c,
    hp33,
    hp34c,
    hp38e,
    hp38c,
    hp11c,
    hp10c,
    hp12c,
    hp95c,
};

constexpr int rom_step_limit = 8192;  // of a program in a module

struct program_firmware {
    const char* model;
    program_layout layout;
    int step_limit;
    struct hook {
        int address = 0;  // 0: none
        int word = 0;
    };
    std::array<hook, 3> step_hooks;  // where it executes a step
    int hook_bank = 0;
    int display_hook = 0;  // where it waits for a key; 0: not known
};

const program_firmware* find_program_firmware(std::string_view model);
// Of the model that a low-power board plays now, or of the calculator itself.
const program_firmware* program_firmware_of(sim_handle&);

// The calculator's memory and registers, also when a low-power board plays it.
std::optional<uint64_t> program_ram(sim_handle&, int number);
uint64_t program_register(sim_handle&, std::string_view name, int element = 0);  // 0: none

// At a hook the firmware has the step in hand, and may have moved the pointer on already.
program_position program_position_of(sim_handle&, const program_firmware&, bool at_hook);
int program_depth(sim_handle&, program_layout);  // pending subroutine returns
