// The HP-75 in the simulator: its operations, the instructions that pass in host time, and the
// debugger's eyes on them.
#pragma once

#include "engine/sim.h"
#include "hp75/machine.h"

extern const processor_ops capricorn_processor;
extern const chip_detail hp75_chip_detail;
extern const std::span<const reg_detail> hp75_registers;

inline hp75_machine& hp75(sim_handle& sim) { return *static_cast<hp75_machine*>(sim.processor); }

// The clock of the host, as the new machine's own one starts with it.
void hp75_start(hp75_machine&);

// One cycle is the time of one instruction. The machine looks for events every 500 of them.
bool hp75_execute_cycle(sim_handle&);  // true when an instruction was executed
void hp75_run_cycles(sim_handle&, uint64_t cycles);
bool hp75_execute_instruction(sim_handle&);  // with the pointer instructions that belong to it
std::optional<int> hp75_debug_target(sim_handle&, int word);
