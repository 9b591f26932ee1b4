// Breakpoints, run-to, the current address and the trace log.
#pragma once

#include <optional>

#include "engine/sim.h"

constexpr int max_breakpoints = 100;
constexpr int any_bank = -1;

std::optional<int> sim_current_pc(sim_handle&);
int sim_effective_rom_bank(sim_handle&, int address);
bool sim_between_instructions(sim_handle&);  // by the "inst_state" register
bool sim_breakpoint_matches_current(sim_handle&);

void sim_set_breakpoint(sim_handle&, int address, int bank = any_bank);
void sim_clear_breakpoint_bank(sim_handle&, int address, int bank);
void sim_clear_breakpoint(sim_handle&, int address);  // in every bank
void sim_breakpoint_set_enabled(sim_handle&, int index, bool enabled);
void sim_breakpoints_enable(sim_handle&, bool enabled);

void sim_run_to(sim_handle&, int bank, int address);
void sim_debug_resume(sim_handle&);
void sim_debug_halt(sim_handle&);  // once the instruction in hand is done
void sim_cancel_machine_run_to(sim_handle&);
void sim_cancel_run_to(sim_handle&);
bool sim_debug_set_pc(sim_handle&, int bank, int address);
std::optional<int> sim_debug_live_target(sim_handle&);

enum : int { debug_flag_trace = 0, debug_flag_ram_trace = 1, debug_flag_key_trace = 2 };
void sim_set_debug_flag(sim_handle&, int bit, bool value);
bool sim_get_debug_flag(const sim_handle&, int bit);

// Text gathers until it is sent to the trace receiver.
[[gnu::format(printf, 2, 3)]] void log_printf(sim_handle&, const char* format, ...);
void log_send(sim_handle&);
void log_register(sim_handle&, const char* label, uint64_t value);  // 14 digits, a line of its own
