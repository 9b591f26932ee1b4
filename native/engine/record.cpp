/*
 * Records what the processor executes and lets the debugger stop on it. A first fetch opens
 * current_entry, a flow note may be set on it, and retiring pushes it into the rings and counts it
 * in the profile. in_flight joins these steps: a retire without an open entry does nothing. A mark
 * abandons the instruction in flight, ends profiling and clears the program timer. Stops go
 * through sim_debug_stop, which leaves its reason in the record.
 */
#include "engine/record.h"

#include <cstring>

#include "base/text.h"
#include "engine/debug.h"
#include "engine/memory.h"
#include "engine/modules.h"
#include "engine/run.h"

sim_record& sim_record_open(sim_handle& sim) {
    if (!sim.record) sim.record = std::make_unique<sim_record>();
    return *sim.record;
}

namespace {
// Notes the HP-41 module that an instruction comes from, so that a profile can tell modules apart
// that took turns in one port.
void note_port(sim_handle& sim, sim_record& record, int bank, int address) {
    // Pages hold 4096 words, so address 0x8123 lies in page 8.
    const auto page = sim_get_page_info(sim, bank, address >> 12);
    if (!page || !page->module || page->module->port < 1 || page->module->port > 4) return;
    record.profile_port = page->module->port;
    std::string& name = record.port_names[static_cast<size_t>(record.profile_port)];
    if (name.empty()) name = cut_at_character(page->module->name, 63);
}
}  // namespace

// Later fetches of one instruction come with `first` false and add to the same entry. Two words
// are kept, but `fetches` counts them all, since the profile takes it as the cycles.
void sim_record_fetch(sim_handle& sim, bool first, int bank, int address, int word) {
    if (!sim.record) return;
    sim_record& record = *sim.record;
    record_entry& entry = record.current_entry;
    if (first) {
        entry = {};
        entry.serial = sim.cycle_count;
        entry.address = static_cast<uint32_t>(address);
        entry.bank = static_cast<uint8_t>(bank);
        record.in_flight = true;
        record.profiling_now = record.profiling;
        record.profile_port = 0;
        if (record.profiling && sim.platform == platform_coconut)
            note_port(sim, record, bank, address);
    }
    if (!record.in_flight) return;
    if (entry.fetches < 2) entry.words[entry.fetches] = static_cast<uint16_t>(word);
    ++entry.fetches;
}

void sim_record_sleep_cycle(sim_handle& sim) {
    if (sim.record && sim.record->profiling) ++sim.record->profile_sleep_cycles;
}

namespace {
// With a known stack depth, the awaited return is the first that leaves fewer levels than at the
// start: from 2, a call and its return go to 3 and back to 2, and the next return to 1 stops.
// Otherwise calls are counted up and returns down, and a return at count 0 is the awaited one.
void watch_return(sim_handle& sim, sim_record& record, const record_entry& entry) {
    const auto returned = [&] {
        const bool there = static_cast<int>(entry.next_address) == record.return_address &&
                           entry.next_bank == record.return_bank;
        sim_debug_stop(
            sim, there ? "Returned to continuation" : "Returned to a different address or bank");
    };
    if (record.start_depth) {
        if (entry.note != note_return) return;
        const auto depth = sim.ops->debug_stack_depth(sim);
        if (depth && *depth < *record.start_depth) returned();
        return;
    }
    if (entry.note == note_stack_edited)
        sim_debug_stop(sim, "Return stack edited by firmware");
    else if (entry.note == note_call) {
        // With two hardware return addresses, the first nested call fills the slot beside the
        // awaited address; the second makes the count 2 and pushes that address out, so waiting on
        // would be in vain.
        if (++record.return_depth >= static_cast<uint32_t>(sim.ops->return_stack))
            sim_debug_stop(sim, "Hardware return slot overwritten");
    } else if (record.return_depth > 0)
        --record.return_depth;
    else
        returned();
}

constexpr uint32_t profile_slots = 65536;
// 49152 slots. The free quarter keeps probe runs short.
constexpr uint32_t profile_fullest = profile_slots / 4 * 3;

// The instruction's slot, or none when the table is full.
profile_entry* find_slot(sim_record& record, const record_entry& at) {
    // Port, bank and address share one key: the port from bit 24, the bank from bit 16, the
    // address below.
    const uint32_t key =
        static_cast<uint32_t>(record.profile_port) << 24 | uint32_t{at.bank} << 16 | at.address;
    // The product wraps at 32 bits and its upper 16 are the slot, so the result always fits the
    // table. Address 1 in bank 0 without a port gives 0x9E37, slot 40503.
    uint32_t slot = key * 0x9E3779B1u >> 16;
    for (uint32_t probes = 0; probes < profile_slots; ++probes, slot = (slot + 1) % profile_slots) {
        profile_entry& entry = record.profile_table[slot];
        // A free slot ends the search, because entries are never removed singly. The caller must
        // raise `count` at once, or the slot would still look free.
        if (entry.count == 0) {
            if (record.profile_used >= profile_fullest) return nullptr;
            ++record.profile_used;
            entry.address = at.address;
            entry.bank = at.bank;
            entry.port = static_cast<int8_t>(record.profile_port);
            return &entry;
        }
        if (entry.address == at.address && entry.bank == at.bank &&
            entry.port == record.profile_port)
            return &entry;
    }
    return nullptr;
}

void stop_profiling(sim_record& record, const char* message) {
    record.profiling = false;
    record.profile_message = message;
}
}  // namespace

void sim_record_retire(sim_handle& sim, int next_address) {
    if (!sim.record || !sim.record->in_flight) return;
    sim_record& record = *sim.record;
    record.in_flight = false;
    record_entry& entry = record.current_entry;
    // The bank is asked for at retirement, when a bank switch made by this instruction already
    // counts. The entry enters flow_ring before watch_return, so a stop finds it there.
    if (entry.note != note_none) {
        entry.next_address = static_cast<uint32_t>(next_address);
        entry.next_bank = static_cast<uint8_t>(sim_effective_rom_bank(sim, next_address));
        record.flow_ring.push(entry);
        if (record.until_return) watch_return(sim, record, entry);
    }
    record.retire_ring.push(entry);
    if (!record.profiling || !record.profiling_now) return;
    if (profile_entry* slot = find_slot(record, entry)) {
        ++slot->count;
        slot->cycles += entry.fetches;
    } else
        stop_profiling(record, "Address table full");
}

// The record's state is reset on each call, even when the mark itself is then left out as a
// repetition.
void sim_record_mark(sim_handle& sim, const char* message) {
    if (!sim.record) return;
    sim_record& record = *sim.record;
    if (record.until_return) sim_debug_stop(sim, message);
    // Assigning through the base clears the program_run part alone; whatever else program_stepping
    // holds survives.
    static_cast<program_run&>(record.program) = {};
    record.timer = {};
    record.in_flight = false;
    if (record.profiling) stop_profiling(record, message);
    const record_ring& ring = record.retire_ring;
    // The texts are compared, not the pointers. An instruction retired in between makes the same
    // reason worth a new mark.
    if (ring.count && ring.newest().message && !std::strcmp(ring.newest().message, message)) return;
    record_entry entry;
    entry.serial = sim.cycle_count;
    entry.message = message;
    record.retire_ring.push(entry);
    record.flow_ring.push(entry);
}

void sim_record_rom_changed(sim_handle& sim, const char* message) {
    if (!sim.record) return;
    ++sim.record->rom_changes;
    sim_record_mark(sim, message);
}

void sim_profile_start(sim_handle& sim) {
    sim_record& record = sim_record_open(sim);
    record.profile_table.assign(profile_slots, {});
    record.port_names = {};
    record.profile_sleep_cycles = 0;
    record.profile_used = 0;
    record.profile_message = nullptr;
    record.profiling = true;
    record.profiling_now = false;  // an instruction in flight is not counted
}

void sim_program_time_start(sim_handle& sim) {
    if (!sim.record || sim.record->timer.running) return;
    sim.record->timer = {true, sim.cycle_count};
}

// Started at cycle 1000 and asked at 1500, it answers 500; once stopped, it keeps answering 500.
uint64_t sim_program_cycles(const sim_handle& sim) {
    if (!sim.record) return 0;
    const program_timer& timer = sim.record->timer;
    return timer.running ? sim.cycle_count - timer.cycles : timer.cycles;
}

void sim_program_time_stop(sim_handle& sim) {
    if (!sim.record || !sim.record->timer.running) return;
    // The cycles are computed before the assignment, while the timer still counts as running.
    sim.record->timer = {false, sim_program_cycles(sim)};
}

// The reason is stored first, so it already stands when debugger_stop sends event_stop to the
// chips.
void sim_debug_stop(sim_handle& sim, const char* message) {
    if (sim.record) sim.record->stop_message = message;
    debugger_stop(sim);
}

// Inside a cycle, or between the words of an instruction, the stop is only requested;
// watched_cycle carries it out at the next boundary.
void sim_debug_event(sim_handle& sim, uint32_t bits) {
    if (!sim.record || !(bits & sim.record->device_mask)) return;
    if (!sim.debug.breakpoints_enabled || !sim.running) return;
    sim.record->device_hits |= bits;
    sim.record->stop_message = "Device breakpoint";
    if (sim.debug.in_cycle || !at_debug_boundary(sim))
        sim.record->stop_request = true;
    else
        sim_debug_stop(sim, "Device breakpoint");
}

void sim_debug_until_return(sim_handle& sim, int bank, int address) {
    sim_record& record = sim_record_open(sim);
    sim_debug_resume(sim);
    record.until_return = true;
    record.return_depth = 0;
    // Without a depth from the processor this stays empty, and watch_return counts calls instead.
    record.start_depth =
        sim.ops->debug_stack_depth ? sim.ops->debug_stack_depth(sim) : std::nullopt;
    record.return_address = address;
    record.return_bank = bank;
}
