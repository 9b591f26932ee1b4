/*
 * Turns debugger commands into engine calls and reports where the processor stands. A command
 * enters through qd_debug_action, which settles the switches and set_pc itself and checks the rest
 * against the mask from actions, the same mask that qd_debug_status_now hands out. Single steps go
 * through qd_debug_steps, which halts the machine first, while longer moves give the engine a
 * place to run to. The shared state is the simulator's record: it holds the stop message, the
 * cycle of the last command and the event mask, and it has to be open before execute writes to it.
 */
#include "inspection/debugger.h"

#include <algorithm>

#include "core/app.h"
#include "engine/calcdef.h"
#include "engine/debug.h"
#include "engine/lowpower/lowpower.h"
#include "engine/memory.h"
#include "engine/record.h"
#include "engine/tables.h"
#include "hp75/capricorn.h"
#include "inspection/breakpoints.h"
#include "inspection/code.h"
#include "inspection/history.h"
#include "inspection/ram.h"

namespace {

using command = qd_debug_command;

// The enumerator's position is its bit, so run gives 1, stop 2 and step 4; reordering the enum
// changes the masks that callers receive.
constexpr unsigned bit(command which) { return 1u << static_cast<unsigned>(which); }
// The masks share no bit (3 is binary 0011, 12 is 1100), so both kinds of event fit in one
// device_mask.
constexpr uint32_t hp41_clock_events = 3, watch_events = 12;

// The HP-75 keeps its sleep in two flags of its own machine, so it is asked before any register is
// read. A Nut without an "awake" register counts as asleep.
bool asleep(const sim_handle& sim) {
    if (const hp75_machine* hp75 = capricorn_machine(sim))
        return hp75->deep_sleep || hp75->light_sleep;
    const chip& cpu = *sim.chips.front();
    if (sim.arch == arch_nut) return !sim_register(cpu, "awake").value_or(0);
    return sim.arch == arch_cricket && sim_register(cpu, "sleeping").value_or(0);
}

// A sleeping processor can be run, or run to a position, but not stepped. A return address of 0
// stands for "no subroutine to leave" and withholds step_out.
unsigned actions(sim_handle& sim, bool has_position) {
    if (sim.running) return bit(command::stop) | bit(command::all_breakpoints);
    unsigned offered = bit(command::run) | bit(command::all_breakpoints);
    if (has_position) offered |= bit(command::run_to) | bit(command::breakpoint);
    if (asleep(sim)) return offered;
    offered |= bit(command::step) | bit(command::step_over);
    return qd_debug_return_address(sim, 0) ? offered | bit(command::step_out) : offered;
}

uint32_t events_offered(sim_handle& sim) {
    if (sim.arch == arch_cricket) return watch_events;
    return sim_find_chip(sim, "Phineas clock") ? hp41_clock_events : 0;
}

bool step_over_now(qdq_app& app) {
    sim_handle& sim = *app.machine.sim;
    const auto pc = qd_debug_pc(sim);
    const auto rows = pc ? qd_debug_code(sim, *pc, 1) : std::vector<qd_debug_row>();
    if (rows.empty()) return qd_debug_steps(app, 1) > 0;
    const qd_debug_row& row = rows.front();
    // The mask handles an instruction at the end of the address space: from 0xFFFF to 0x0000 the
    // difference becomes 1 instead of a negative number.
    const int length = (row.next - row.address) & 0xFFFF;
    // An HP-41's call within the page goes through its operating system, which takes the return
    // address from the stack and puts back another one.
    if (sim.platform == platform_coconut && length == 3) {
        // With carry set the three-word form is taken as not jumping, so one step is enough and no
        // target is run to.
        if (sim_register(*sim.chips.front(), "carry").value_or(0))
            return qd_debug_steps(app, 1) > 0;
        // A call is over at the row behind it, a plain jump at its target. Without a known target
        // the following row has to do.
        const int end = row.call || !row.target ? row.next : *row.target;
        sim_run_to(sim, sim_effective_rom_bank(sim, end), end);
        return true;
    }
    if (!row.call) return qd_debug_steps(app, 1) > 0;
    // Worked out before the step, because the step may change the state that the bank is derived
    // from.
    const int bank = sim_effective_rom_bank(sim, row.continues);
    if (!qd_debug_steps(app, 1)) return false;
    const record_ring& done = sim.record->retire_ring;
    // A conditional call may not have been taken, so the newest retired instruction decides. If
    // the subroutine's first instruction has a breakpoint, the machine stays there instead of
    // running on to the return.
    const bool called = done.count && done.newest().note == note_call;
    if (called && !sim_breakpoint_matches_current(sim))
        sim_debug_until_return(sim, bank, row.continues);
    return true;
}

bool execute(qdq_app& app, command which, int bank, int address) {
    sim_handle& sim = *app.machine.sim;
    // The starting point for cycles_since_command.
    sim.record->command_cycle = sim.cycle_count;
    switch (which) {
        case command::run:
            sim_debug_resume(sim);
            return true;
        case command::step:
            return qd_debug_steps(app, 1) > 0;
        case command::step_over:
            return step_over_now(app);
        case command::step_out: {
            // Not 0 here, since actions offers step_out only for a nonzero return address.
            const int back = qd_debug_return_address(sim, 0);
            sim_debug_until_return(sim, sim_effective_rom_bank(sim, back), back);
            return true;
        }
        default:
            // What arrives here is run_to. Standing at that address in that bank already counts as
            // done, and the machine is not started.
            if (qd_debug_pc(sim) != address || sim_effective_rom_bank(sim, address) != bank)
                sim_run_to(sim, bank, address);
            return true;
    }
}

}  // namespace

bool qd_debug_supported(const sim_handle& sim) { return !qd_lp_present(sim); }

qd_debug_status qd_debug_status_now(sim_handle& sim, bool has_position) {
    const sim_record& record = sim_record_open(sim);
    qd_debug_status now;
    now.address = qd_debug_pc(sim).value_or(0);
    now.bank = sim_effective_rom_bank(sim, now.address);
    now.version = record.rom_changes;
    now.actions = actions(sim, has_position);
    now.breakpoints_on = sim.debug.breakpoints_enabled;
    now.running = sim.running;
    now.stops = sim.debug.stop_count;
    now.cycles = sim.cycle_count;
    // The unsigned subtraction would wrap when a reset leaves the counter behind the stored cycle:
    // with 50 now and 900 stored, 50 - min(50, 900) gives 0.
    now.cycles_since_command =
        sim.cycle_count - std::min(sim.cycle_count, record.command_cycle);  // a reset counts anew
    // The first reason that fits wins: the engine's own message, then a breakpoint, then sleep. A
    // running machine has none.
    if (!sim.running && record.stop_message)
        now.reason = record.stop_message;
    else if (!sim.running && sim_breakpoint_matches_current(sim))
        now.reason = "Breakpoint hit";
    else if (!sim.running && asleep(sim))
        now.reason = "Asleep: run it and press a key";
    now.place = qd_debug_place(sim, now.bank, now.address);
    return now;
}

bool qd_debug_action(qdq_app& app, command which, int bank, int value) {
    sim_handle& sim = *app.machine.sim;
    sim_record& record = sim_record_open(sim);
    const auto events = static_cast<uint32_t>(bank);
    switch (which) {
        case command::all_breakpoints:
            sim_breakpoints_enable(sim, value != 0);
            return true;
        case command::set_pc:
            // The default value of -1 means no position and is refused. After a successful move
            // the old stop message is cleared, as it described the previous position.
            if (value < 0 || !sim_debug_set_pc(sim, bank, value)) return false;
            record.stop_message = nullptr;
            ++app.input.touched;
            return true;
        case command::profile:
            if (value)
                sim_profile_start(sim);
            else
                record.profiling = false;
            return true;
        case command::events:
            // Refuses an empty selection and any event this machine doesn't offer: with 3 offered,
            // 4 & ~3 leaves 4.
            if (!events || events & ~events_offered(sim)) return false;
            // Events outside the selection keep their setting: with mask 1, switching 2 on gives
            // 3, and switching it off again gives 1.
            record.device_mask = value ? record.device_mask | events : record.device_mask & ~events;
            return true;
        default:
            break;
    }
    // A negative value offers no position, so run_to and breakpoint fail here.
    if (!(actions(sim, value >= 0) & bit(which))) return false;
    if (which == command::breakpoint) return qd_breakpoint_cycle(sim, bank, value);
    if (which != command::stop) return execute(app, which, bank, value);
    qd_release(app);
    sim_debug_halt(sim);
    return true;
}

int qd_debug_steps(qdq_app& app, int count) {
    if (count < 1 || count > qd_debug_most_steps) return 0;
    sim_handle& sim = *app.machine.sim;
    qd_release(app);
    sim_debug_halt(sim);
    sim_record_open(sim).stop_message = nullptr;
    for (int done = 0; done < count; ++done) {
        // The first instruction is exempt; otherwise a machine standing at a breakpoint could not
        // be stepped off it.
        if (done && sim_breakpoint_matches_current(sim)) return done;
        if (sim.arch == arch_cricket && asleep(sim)) return done;  // its cycles count on
        const uint64_t before = sim.cycle_count;
        sim_single_inst(sim);
        // An unmoved cycle counter means that nothing was executed, so this attempt isn't counted.
        if (sim.cycle_count == before) return done;
    }
    return count;
}

qd_debug_capabilities qd_debug_capabilities_now(sim_handle& sim) {
    const sim_record& record = sim_record_open(sim);
    return {events_offered(sim), record.device_mask, record.profiling, qd_debug_ram_limit(sim)};
}

void qd_debug_machine_bound(qdq_app& app, sim_handle* before) {
    sim_handle& now = *app.machine.sim;
    if (!before ||
        calcdef_get_model_name(*before->definition) != calcdef_get_model_name(*now.definition))
        return;
    // Breakpoints the new machine already has win over the old ones, and its enabled switch then
    // stays as it is too.
    if (now.debug.breakpoints.empty()) {
        now.debug.breakpoints = before->debug.breakpoints;
        now.debug.breakpoints_enabled = before->debug.breakpoints_enabled;
    }
    if (before->record && before->record->device_mask)
        sim_record_open(now).device_mask = before->record->device_mask;
}
