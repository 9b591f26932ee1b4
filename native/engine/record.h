// The debugger's memory of what the processor did. It exists only while somebody asked for it;
// processors report to it behind `if (sim.record)`.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "engine/sim.h"
#include "engine/stepping.h"

enum flow_note : uint32_t { note_none, note_call, note_return, note_stack_edited };

struct record_entry {
    uint64_t serial = 0;  // cycle_count at the fetch, or when the mark was made
    uint32_t address = 0;
    uint8_t bank = 0;
    uint16_t words[2] = {};
    uint32_t fetches = 0;
    const char* message = nullptr;  // the reason of a mark; none for instructions
    flow_note note = note_none;
    uint32_t next_address = 0;  // where execution goes on, for an entry with a note
    uint8_t next_bank = 0;
};

struct record_ring {
    static constexpr uint32_t size = 256;
    std::array<record_entry, size> entries{};
    uint32_t next = 0;   // where the next entry goes
    uint32_t count = 0;  // stops at `size`

    void push(const record_entry& entry) {
        entries[next] = entry;
        next = (next + 1) % size;
        if (count < size) ++count;
    }
    const record_entry& newest(uint32_t age = 0) const {  // age below count
        return entries[(next + size - 1 - age) % size];
    }
};

struct profile_entry {
    uint32_t address = 0;
    uint8_t bank = 0;
    int8_t port = 0;
    uint64_t count = 0;  // 0: a free slot
    uint64_t cycles = 0;
};

// The machine's own time is what a program takes: the host's passes in leaps.
struct program_timer {
    bool running = false;
    uint64_t cycles = 0;  // at the start while running, then those that it took
};

struct sim_record {
    record_ring retire_ring;  // every instruction and every mark
    record_ring flow_ring;    // calls, returns, edits of the return stack, and every mark
    record_entry current_entry;
    bool in_flight = false;  // fetched and not yet retired

    uint32_t device_mask = 0;  // device events that stop the machine
    uint32_t device_hits = 0;
    bool stop_request = false;           // at the next instruction boundary
    const char* stop_message = nullptr;  // why the machine last stopped here

    bool until_return = false;
    uint32_t return_depth = 0;       // calls seen since then
    std::optional<int> start_depth;  // for a processor that can tell the depth of its stack
    int return_address = 0;
    int return_bank = 0;

    uint64_t command_cycle = 0;  // when the user last moved the machine

    program_timer timer;
    program_stepping program;

    bool profiling = false;
    bool profiling_now = false;  // profiling was on at this instruction's fetch
    std::vector<profile_entry> profile_table;
    uint32_t profile_used = 0;
    uint64_t profile_sleep_cycles = 0;
    const char* profile_message = nullptr;  // why profiling stopped
    int profile_port = 0;                   // of the module that the instruction comes from
    std::array<std::string, 5> port_names;
    uint64_t rom_changes = 0;
};

sim_record& sim_record_open(sim_handle&);
void sim_record_fetch(sim_handle&, bool first, int bank, int address, int word);
inline void sim_record_flow(sim_handle& sim, flow_note note) {
    if (sim.record) [[unlikely]]
        sim.record->current_entry.note = note;
}
void sim_record_retire(sim_handle&, int next_address);
void sim_record_sleep_cycle(sim_handle&);
void sim_record_mark(sim_handle&, const char* message);
void sim_record_rom_changed(sim_handle&, const char* message);
void sim_profile_start(sim_handle&);

void sim_program_time_start(sim_handle&);
void sim_program_time_stop(sim_handle&);
uint64_t sim_program_cycles(const sim_handle&);  // since the start, or up to the stop

void sim_debug_stop(sim_handle&, const char* message);
// Device events that may stop the machine: the clock chip 1 and 2, the Cricket 4 and 8.
void sim_debug_event(sim_handle&, uint32_t bits);
// Runs until the subroutine that stands now has returned to the address.
void sim_debug_until_return(sim_handle&, int bank, int address);
