// The table of ROM breakpoints, and whether one of them holds here.
#include <algorithm>
#include <tuple>

#include "engine/debug.h"
#include "engine/memory.h"
#include "engine/record.h"
#include "engine/run.h"

namespace {
constexpr int highest_bank = 3;

// The table is sorted by address, then bank, with one entry for each pair.
std::tuple<int, int> place(const breakpoint& b) { return {b.address, b.bank}; }
}  // namespace

// Arguments out of range are ignored without a word. Setting an existing breakpoint enables it
// again, even in a full table; a new one is dropped there.
void sim_set_breakpoint(sim_handle& sim, int address, int bank) {
    if (address < 0 || address >= sim_get_max_rom_addr(sim)) return;
    if (bank < any_bank || bank > highest_bank) return;
    auto& table = sim.debug.breakpoints;
    const breakpoint wanted{address, bank, true};
    const auto at =
        std::lower_bound(table.begin(), table.end(), wanted,
                         [](const auto& a, const auto& b) { return place(a) < place(b); });
    if (at != table.end() && place(*at) == place(wanted))
        at->enabled = true;
    else if (table.size() < max_breakpoints)
        table.insert(at, wanted);
}

void sim_clear_breakpoint_bank(sim_handle& sim, int address, int bank) {
    // The bank is compared literally: clearing bank 1 leaves an any_bank entry at that address,
    // which still stops in bank 1.
    std::erase_if(sim.debug.breakpoints,
                  [&](const auto& b) { return b.address == address && b.bank == bank; });
}

void sim_clear_breakpoint(sim_handle& sim, int address) {
    std::erase_if(sim.debug.breakpoints, [&](const auto& b) { return b.address == address; });
}

// The index is a position in the sorted table, so it can shift whenever a breakpoint is added or
// cleared.
void sim_breakpoint_set_enabled(sim_handle& sim, int index, bool enabled) {
    auto& table = sim.debug.breakpoints;
    if (index >= 0 && static_cast<size_t>(index) < table.size())
        table[static_cast<size_t>(index)].enabled = enabled;
}

void sim_breakpoints_enable(sim_handle& sim, bool enabled) {
    // Each entry keeps its own flag, and run-to and program stepping don't depend on this switch.
    sim.debug.breakpoints_enabled = enabled;
}

bool sim_breakpoint_matches_current(sim_handle& sim) {
    const debugger_state& debug = sim.debug;
    const bool table_counts = debug.breakpoints_enabled && !debug.breakpoints.empty();
    const bool program_counts = sim.record && program_stepping_armed(sim.record->program);
    // The cheap tests go first, so that nothing is asked of the processor while no kind of stop is
    // wanted.
    if (!debug.run_to_active && !table_counts && !program_counts) return false;
    if (!sim_between_instructions(sim) || !at_debug_boundary(sim)) return false;
    const auto pc = sim_current_pc(sim);
    if (!pc || *pc >= sim_get_max_rom_addr(sim)) return false;
    const int bank = sim_effective_rom_bank(sim, *pc);
    // Run-to needs the exact bank and works even with the table switched off. The target stays
    // active here; ending it is left to the caller.
    if (debug.run_to_active && *pc == debug.run_to_address && bank == debug.run_to_bank)
        return true;
    if (program_counts && sim_debug_user_step_hit(sim, *pc)) return true;
    return table_counts &&
           std::any_of(debug.breakpoints.begin(), debug.breakpoints.end(), [&](const auto& b) {
               return b.enabled && b.address == *pc && (b.bank == any_bank || b.bank == bank);
           });
}
