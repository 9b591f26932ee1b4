// Breakpoints on the steps of the calculator's own program.
#include <algorithm>

#include "engine/memory.h"
#include "engine/record.h"
#include "engine/stepping_firmware.h"

namespace {

// At this size insert refuses, and its callers pass the false on; breakpoints already there can
// still be changed or removed.
constexpr size_t most_breakpoints = 100;

using table = std::vector<program_breakpoint>;

// Finds the first entry not less than the position, ordered by program and then by step. Where
// there is no match, this is the place that keeps the table sorted, which every search here relies
// on.
table::iterator place_of(table& breakpoints, program_position at) {
    return std::ranges::lower_bound(breakpoints, at, {}, &program_breakpoint::at);
}

bool stands_at(const table& breakpoints, table::const_iterator found, program_position at) {
    return found != breakpoints.end() && found->at == at;
}

bool insert(table& breakpoints, table::iterator place, program_position at) {
    if (breakpoints.size() >= most_breakpoints) return false;
    // Only the position is given, so a new breakpoint starts enabled by its default.
    breakpoints.insert(place, {at});
    return true;
}

}  // namespace

program_mark sim_program_breakpoint(const sim_handle& sim, program_position at) {
    if (!sim.record) return program_mark::none;
    const table& breakpoints = sim.record->program.breakpoints;
    const auto found = std::ranges::lower_bound(breakpoints, at, {}, &program_breakpoint::at);
    if (!stands_at(breakpoints, found, at)) return program_mark::none;
    return found->enabled ? program_mark::enabled : program_mark::disabled;
}

bool sim_debug_user_step_set(sim_handle& sim, int step, bool enable) {
    program_stepping& program = sim_program_open(sim).program;
    if (!program.firmware || step < 1 || step > sim_debug_user_step_limit(sim)) return false;
    const program_position at{.step = static_cast<uint32_t>(step)};
    const auto place = place_of(program.breakpoints, at);
    // Removing a breakpoint that does not exist returns false. Setting one that exists adds no
    // duplicate but enables it again.
    if (!stands_at(program.breakpoints, place, at))
        return enable && insert(program.breakpoints, place, at);
    if (enable)
        place->enabled = true;
    else
        program.breakpoints.erase(place);
    return true;
}

bool sim_program_cycle(sim_handle& sim, program_position at) {
    if (!sim.record) return false;
    program_stepping& program = sim.record->program;
    const auto place = place_of(program.breakpoints, at);
    const bool there = stands_at(program.breakpoints, place, at);
    // An enabled breakpoint can be disabled before the limit is looked at, so this works even
    // where the steps can no longer be followed. Adding and erasing need a step within the limit.
    if (there && place->enabled) {
        place->enabled = false;
        return true;
    }
    const int limit = at.in_rom() ? rom_step_limit : sim_debug_user_step_limit(sim);
    if (!program.firmware || at.step < 1 || at.step > static_cast<uint32_t>(limit)) return false;
    if (!there) return insert(program.breakpoints, place, at);
    program.breakpoints.erase(place);
    return true;
}

void sim_program_remove_module(sim_handle& sim, const plugin_module& module) {
    if (!sim.record) return;
    std::erase_if(sim.record->program.breakpoints, [&](const program_breakpoint& one) {
        if (!one.at.in_rom()) return false;
        // Undoes the coding of a ROM program: 0x38123 gives bank 3 - 1 = 2, and page 8 from its
        // address 0x8123.
        const int bank = static_cast<int>(one.at.program >> 16) - 1;
        const auto page = sim_get_page_info(sim, bank, one.at.program >> 12 & 15);
        // The page must still name the module at this moment, or its breakpoints stay.
        return page && page->module == &module;
    });
}
