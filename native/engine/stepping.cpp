// Runs of the calculator's own program that end at a step, and what the run loop asks about them.
#include "engine/stepping.h"

#include <algorithm>

#include "engine/debug.h"
#include "engine/memory.h"
#include "engine/record.h"
#include "engine/stepping_firmware.h"

namespace {

// The firmware is about to execute a step at this address.
bool begins_step(sim_handle& sim, const program_firmware& firmware, int address) {
    // Unused entries of step_hooks hold address 0, so a search for address 0 could match one of
    // them; the test for a zero address below rules that out.
    const auto hook =
        std::ranges::find(firmware.step_hooks, address, &program_firmware::hook::address);
    if (!address || hook == firmware.step_hooks.end()) return false;
    // The address alone is not enough. The bank in effect must be the hook's, and the ROM must
    // hold the expected word there, or other code at the same address would count as a step.
    if (sim_effective_rom_bank(sim, address) != firmware.hook_bank ||
        sim_read_rom(sim, firmware.hook_bank, address) != hook->word)
        return false;
    using enum program_layout;
    if (firmware.layout != hp15c && firmware.layout != hp34c && firmware.layout != hp11c)
        return true;
    // These come by here for other work, too.
    const uint64_t purpose = program_register(sim, "s") & 7;
    // For these three layouts only a value of 2 or 4 in the low three bits of "s" marks the
    // execution of a step.
    return purpose == 2 || purpose == 4;
}

// Most firmware looks for a key at an address of its own. The Nut's sleeps until one wakes it.
bool waits_for_key(sim_handle& sim, const program_firmware& firmware, int address) {
    // A known display_hook decides alone. With 0 there the question goes to wakes_afresh, which a
    // machine's ops may leave null; then no wait is ever reported.
    if (firmware.display_hook) return address == firmware.display_hook;
    return sim.ops->wakes_afresh && sim.ops->wakes_afresh(sim);
}

// The firmware waits for a key, so the program has ended.
void program_waits(sim_handle& sim, program_stepping& program) {
    // This must read key_pending before it is cleared below. After an SST the display keeps the
    // step last seen, as long as the pointer stays at display_position.
    program.display_fresh = !program.key_pending;
    program.display_position = program_position_of(sim, *program.firmware, false);
    program.step_seen = false;
    program.key_pending = false;
    // Returning here leaves arm_kind and the program time as they are, so the run goes on through
    // this wait.
    if (program.key_executing) return;  // until R/S has followed
    sim_program_time_stop(sim);
    program.arm_kind = command_run;
}

// A single step ends at the first step observed. An enabled breakpoint ends every kind of run
// unless breakpoints are suspended, and only then does the armed command decide.
bool stops_here(sim_handle& sim, const program_stepping& program, program_position at) {
    if (program.arm_kind == command_step) return true;
    if (!program.breakpoints_suspended && sim_program_breakpoint(sim, at) == program_mark::enabled)
        return true;
    const auto depth = [&] { return program_depth(sim, program.firmware->layout); };
    switch (program.arm_kind) {
        case command_step_over:
            // Armed at depth 1 on a step that calls a subroutine, the depth inside is 2 and 1 >= 2
            // fails, so the run goes on. Back at depth 1 it stops. A return to depth 0 stops it
            // too.
            return !program.skip_first && program.arm_depth >= depth();
        case command_step_out:
            return depth() < program.arm_depth;
        case command_run_to:
            return at == program.arm_target;
        default:
            return false;
    }
}

}  // namespace

program_position sim_program_position_now(sim_handle& sim) {
    const program_firmware* firmware = program_firmware_of(sim);
    return firmware ? program_position_of(sim, *firmware, false) : program_position{};
}

program_position sim_program_display_position(sim_handle& sim) {
    const program_position now = sim_program_position_now(sim);
    if (!sim.record) return now;
    program_stepping& program = sim.record->program;
    // While the program runs or is stopped at a step, the pointer may already be past that step,
    // so the position recorded by sim_program_observe is shown instead.
    const bool as_seen = program.stop_decided || program.step_seen ||
                         (!program.display_fresh && program.display_position == now);
    if (program.observed_cycle && as_seen) return program.last_position;
    // This latches: if the pointer later comes back to display_position, the old step does not
    // reappear until program_waits sets the flag anew.
    program.display_fresh = true;
    return now;
}

bool sim_program_has_return(sim_handle& sim) {
    return sim.record && sim.record->program.firmware &&
           program_depth(sim, sim.record->program.firmware->layout) != 0;
}

bool sim_program_arm(sim_handle& sim, program_command command, program_position target) {
    if (!sim.record || !sim.record->program.firmware) return false;
    program_stepping& program = sim.record->program;
    const int depth = program_depth(sim, program.firmware->layout);
    // At depth 0 the test in stops_here could not come true, as no depth is below 0, so the
    // command is refused before anything changes.
    if (command == command_step_out && depth == 0) return false;
    // Taken before stop_decided is cleared below, since skip_first depends on it.
    const bool under_way = program.stop_decided || program.step_seen;
    sim_debug_resume(sim);
    sim_program_time_start(sim);
    program.stop_decided = false;
    program.arm_kind = command;
    program.arm_target = target;
    program.arm_depth = depth;
    // From a standstill the first step observed is the one to be stepped over, so it must not end
    // the run. If the program was under way, that step has been observed already and the next one
    // may end it.
    program.skip_first = command == command_step_over && !under_way;
    return true;
}

// A step_seen keeps observation going even without a command or breakpoint, so that the wait for a
// key is still noticed and the run is closed. Disabled breakpoints do not count.
bool program_stepping_armed(const program_stepping& program) {
    return program.arm_kind != command_run || program.step_seen ||
           (program.firmware && program.observation_flag) ||
           std::ranges::any_of(program.breakpoints, &program_breakpoint::enabled);
}

bool sim_program_observe(sim_handle& sim, int address) {
    program_stepping& program = sim.record->program;
    if (!program.firmware) return false;
    const program_firmware& firmware = *program.firmware;
    // The wait is checked first, and only after a step was seen, so an idle calculator does not
    // end a run that was just armed.
    if (program.step_seen && waits_for_key(sim, firmware, address)) program_waits(sim, program);
    if (!begins_step(sim, firmware, address)) return false;
    const program_position at = program_position_of(sim, firmware, true);
    if (!at.step) return false;
    // A further step clears both marks, so the next wait sets display_fresh and ends the run in
    // full.
    if (program.key_executing) program.key_pending = program.key_executing = false;
    sim_program_time_start(sim);
    program.step_seen = true;
    program.last_position = at;
    program.observed_cycle = sim.cycle_count;
    program.stop_decided = stops_here(sim, program, at);
    // Cleared only after stops_here has read it, so it spares exactly one step.
    program.skip_first = false;
    return program.stop_decided;
}

// Answers for breakpoints only and changes nothing in the run, unlike sim_program_observe. A
// position that cannot be read has step 0 and gives 0.
int sim_debug_user_step_hit(sim_handle& sim, int address) {
    if (!sim.record || !sim.record->program.firmware) return 0;
    const program_stepping& program = sim.record->program;
    if (program.breakpoints_suspended || !begins_step(sim, *program.firmware, address)) return 0;
    const program_position at = program_position_of(sim, *program.firmware, true);
    return sim_program_breakpoint(sim, at) == program_mark::enabled ? static_cast<int>(at.step) : 0;
}
