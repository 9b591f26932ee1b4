// The HP-75 as the rooms above see it, by the simulator that runs it. With another calculator's
// simulator, or without ROMs where they are needed, these do nothing and return nothing.
#pragma once

#include <optional>
#include <string>

#include "hp75/capricorn/disassembler.h"
#include "hp75/display.h"
#include "hp75/machine.h"

struct sim_handle;

hp75_machine* capricorn_machine(const sim_handle&);  // none: no HP-75
bool capricorn_is_off(const sim_handle&);
void capricorn_power_on(sim_handle&);
std::optional<hp75_display> capricorn_display(const sim_handle&);  // without ROMs: what is missing

// Keys by number: 0 to 127 are the keyboard's, 128 and 131 Shift, 129 Control.
void capricorn_key(sim_handle&, int number, bool down);  // as the face has them
void capricorn_press(sim_handle&, int number, bool shift, bool control);
void capricorn_hold(sim_handle&, bool shift, bool control);
bool capricorn_modifier_down(const sim_handle&, int number);
// A character, or a key by its code from 128 on, for the operating system.
void capricorn_type(sim_handle&, int code);

// The debugger.
capricorn_decoder capricorn_debug_state(const sim_handle&);  // at the program counter
std::optional<capricorn_row> capricorn_debug_row(const sim_handle&, uint16_t address,
                                                 capricorn_decoder&);
// Of level 0, the innermost, and so on.
uint16_t capricorn_return_address(const sim_handle&, int level);
