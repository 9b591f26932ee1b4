// The run loop: starting, stopping, and word cycles in between.
#include "engine/run.h"

#include <algorithm>

#include "base/clock.h"
#include "engine/debug.h"
#include "engine/record.h"

// The old stop reason and device hits are cleared only when the machine stood still, so a second
// start while running loses nothing.
void sim_start(sim_handle& sim) {
    if (sim.record && !sim.running) {
        if (sim.record->program.step_seen) sim_program_time_start(sim);
        sim.record->device_hits = 0;
        sim.record->stop_request = false;
        sim.record->stop_message = nullptr;
    }
    sim.running = true;
    // Time spent stopped must not count as due in sim_run.
    sim.last_time_us = get_elapsed_time_us();
}

void sim_stop(sim_handle& sim) {
    sim_program_time_stop(sim);
    sim_cancel_run_to(sim);
    sim.debug.stepping_off = false;
    sim.running = false;
    sim.last_time_us = get_elapsed_time_us();
    sim_event(sim, event_stop);
}

void debugger_stop(sim_handle& sim) {
    sim_cancel_run_to(sim);
    ++sim.debug.stop_count;
    sim_program_time_stop(sim);
    sim.running = false;
    sim_event(sim, event_stop);
}

// `running` stays as it is; sim_advance does nothing while the pause lasts. Chips get event_stop
// when it begins, but no event when it ends.
void sim_set_io_pause_flag(sim_handle& sim, bool pause) {
    sim.io_pause = pause;
    sim.last_time_us = get_elapsed_time_us();
    if (pause) sim_event(sim, event_stop);
}

namespace {
// Decides whether sim_advance must look at each cycle or may use the processor's fast loop.
bool watched(const sim_handle& sim) {
    return sim.record || sim.instruction_hook || sim.debug.run_to_active ||
           sim.debug.stepping_off ||
           (sim.debug.breakpoints_enabled && !sim.debug.breakpoints.empty());
}

bool still_stepping_off(sim_handle& sim) {
    debugger_state& debug = sim.debug;
    if (!debug.stepping_off) return false;
    const auto pc = sim_current_pc(sim);
    // An absent pc compares unequal, so it is never dereferenced.
    debug.stepping_off =
        pc == debug.resume_address && sim_effective_rom_bank(sim, *pc) == debug.resume_bank;
    return debug.stepping_off;
}

bool program_stops_here(sim_handle& sim) {
    if (!sim.record || !program_stepping_armed(sim.record->program) || !at_debug_boundary(sim))
        return false;
    const auto pc = sim_current_pc(sim);
    return pc && sim_program_observe(sim, *pc);
}

// The tests come before the cycle, so the machine stops with the instruction at the breakpoint not
// yet executed. While it steps off, neither the program check nor the breakpoints are asked.
void watched_cycle(sim_handle& sim) {
    debugger_state& debug = sim.debug;
    if (!still_stepping_off(sim) &&
        (program_stops_here(sim) || ((debug.run_to_active || !debug.breakpoints.empty()) &&
                                     sim_breakpoint_matches_current(sim)))) {
        debugger_stop(sim);
        return;
    }
    debug.in_cycle = true;
    // A cycle spent awake ends the stepping off even if the address is unchanged; a sleeping one
    // leaves it on.
    if (sim.ops->execute_cycle(sim)) debug.stepping_off = false;
    debug.in_cycle = false;
    if (sim.record && sim.record->stop_request && at_debug_boundary(sim)) {
        sim.record->stop_request = false;
        debugger_stop(sim);
    }
}
}  // namespace

void sim_advance(sim_handle& sim, uint64_t cycles) {
    if (sim.io_pause) return;
    if (watched(sim)) {
        for (; cycles && sim.running; --cycles) watched_cycle(sim);
        return;
    }
    if (sim.running && sim.ops->run_cycles) return sim.ops->run_cycles(sim, cycles);
    const auto execute_cycle = sim.ops->execute_cycle;
    for (; cycles && sim.running; --cycles) execute_cycle(sim);
}

// At 0.00625 cycles per microsecond, 20,000 microseconds make 125 due. Anything above 5000 is
// dropped, since last_time_us moves to now regardless; the limit is applied before the cast, which
// keeps the number within an int.
void sim_run(sim_handle& sim) {
    constexpr double most = 5000;
    const uint64_t now = get_elapsed_time_us();
    const double due = static_cast<double>(now - sim.last_time_us) * sim.cycles_per_us;
    for (int left = static_cast<int>(std::min(due, most)); left > 0; --left)
        if (!sim.ops->execute_instruction(sim)) break;
    sim.last_time_us = now;
}

void sim_single_cycle(sim_handle& sim) { sim.ops->execute_cycle(sim); }
void sim_single_inst(sim_handle& sim) { sim.ops->execute_instruction(sim); }
