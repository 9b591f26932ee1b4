// The debugger's memory of what the processor did. It exists only while somebody asked for it;
// processors report to it behind `if (sim.record)`.
#pragma once

#include <cstdint>
#include <string>

#include "engine/sim.h"

enum flow_note : uint32_t { note_none, note_call, note_return, note_stack_edited };

struct record_entry {
    uint64_t serial = 0;  // cycle_count at the fetch, or when the mark was made
    uint64_t rom_generation = 0;
    uint32_t address = 0;
    uint8_t bank = 0;
    uint16_t words[2] = {};
    uint32_t fetches = 0;
    const char* message = nullptr;  // the reason of a mark; none for instructions
    flow_note note = note_none;
    uint32_t next_address = 0;  // where execution goes on, for an entry with a note
    uint8_t next_bank = 0;
};

sim_record& sim_record_open(sim_handle&);
void sim_record_fetch(sim_handle&, bool first, int bank, int address, int word);
void sim_record_flow(sim_handle&, flow_note);
void sim_record_retire(sim_handle&, int next_address);
void sim_record_sleep_cycle(sim_handle&);
void sim_record_mark(sim_handle&, const char* message);
void sim_record_rom_changed(sim_handle&, const char* message);
// Device events that may stop the machine: the clock chip 1 and 2, the Cricket 4 and 8.
void sim_debug_event(sim_handle&, uint32_t bits);
