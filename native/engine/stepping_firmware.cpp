// The models whose programs can be followed. Addresses and words are octal, as in their listings.
#include "engine/stepping_firmware.h"

#include <algorithm>

#include "base/text.h"
#include "engine/calcdef.h"
#include "engine/lowpower/lowpower.h"
#include "engine/memory.h"
#include "engine/record.h"

namespace {

using enum program_layout;
using hooks = std::array<program_firmware::hook, 3>;

// The third entry is left at address 0 and counts as unused.
constexpr hooks hp15c_hooks{{{04054, 0401}, {06517, 01145}}};
constexpr hooks hp41_hooks{{{0450, 01160}, {0461, 034}, {0467, 0674}}};

// Each row gives the name, layout, step limit, hooks, hook bank and display hook. Where the last
// two are left out they are 0, and waits_for_key then relies on wakes_afresh. Models may share a
// layout and still differ in their hooks, as the 19C and 29C do.
constexpr program_firmware models[] = {
    {"55", hp55, 49, {{{04620, 0742}}}, 0, 04176},
    {"65", hp65, 100, {{{0756, 01344}}}, 0, 0531},
    {"19C", hp29c, 98, {{{0215, 0232}}}, 0, 0166},
    {"29C", hp29c, 98, {{{0311, 0232}}}, 0, 0156},
    {"33e", hp33, 49, {{{03310, 0132}}}, 0, 03055},
    {"33c", hp33, 49, {{{03310, 0132}}}, 0, 03054},
    {"34c", hp34c, 210, {{{03435, 0664}}}, 1, 02061},
    {"38e", hp38e, 99, {{{05361, 0725}}}, 0, 0277},
    {"38c", hp38c, 99, {{{03662, 0455}}}, 1, 02120},
    {"95C", hp95c, 200, {{{0342, 045}}}, 0, 0165},
    {"10C", hp10c, 79, {{{0670, 01335}}}},
    {"12C", hp12c, 99, {{{01025, 01761}}}},
    {"12C-improved", hp12c, 99, {{{01025, 01761}}}},
    {"11C", hp11c, 203, {{{04057, 01015}}}},
    {"16C", hp11c, 203, {{{04061, 0341}}}},
    {"16C-plus", hp11c, 203, {{{04061, 0341}}}},
    {"16C-extended", hp11c, 999, {{{04061, 0341}}}},
    {"25", hp25, 49, {{{01757, 0351}}}, 0, 0742},
    {"25c", hp25, 49, {{{01757, 0351}}}, 0, 0742},
    {"67", hp67, 224, {{{0355, 045}}}, 0, 0167},
    {"97", hp67, 224, {{{0340, 045}}}, 0, 0172},
    {"15C", hp15c, 448, hp15c_hooks},
    {"15C-CE", hp15c, 672, hp15c_hooks},
    {"15C-192", hp15c, 1344, hp15c_hooks},
    {"41c", hp41, 2304, hp41_hooks},
    {"41cv", hp41, 2304, hp41_hooks},
    {"41cx", hp41, 2304, hp41_hooks},
};

}  // namespace

// The result points into the constant table, so it may be kept for as long as the program runs. An
// unlisted model gives null.
const program_firmware* find_program_firmware(std::string_view model) {
    const auto* found = std::find_if(std::begin(models), std::end(models), [&](const auto& row) {
        return equal_ignoring_case(row.model, model);
    });
    return found == std::end(models) ? nullptr : found;
}

// The row is looked up anew on each call, because the active model of a low-power board can
// change.
const program_firmware* program_firmware_of(sim_handle& sim) {
    return find_program_firmware(qd_lp_present(sim) ? qd_lp_active_model(sim)
                                                    : calcdef_get_model_name(*sim.definition));
}

std::optional<uint64_t> program_ram(sim_handle& sim, int number) {
    return qd_lp_present(sim) ? qd_lp_act_ram(sim, number) : sim_read_ram(sim, number);
}

uint64_t program_register(sim_handle& sim, std::string_view name, int element) {
    if (qd_lp_present(sim)) return qd_lp_act_register(sim, name);
    return sim_register(*sim.chips.front(), name, element).value_or(0);
}

int sim_debug_user_step_limit(sim_handle& sim) {
    const program_firmware* row = program_firmware_of(sim);
    // A model without a row has no steps to follow, and neither has a board for which
    // qd_lp_hp55_without_ram holds.
    if (!row || qd_lp_hp55_without_ram(sim)) return 0;
    const auto expected = [&](const program_firmware::hook& hook) {
        // Unused hooks pass; each used one must find its word in the hook bank. One differing word
        // gives a limit of 0, so the HP-15C needs both of its words and the HP-41 all three.
        return !hook.address || sim_read_rom(sim, row->hook_bank, hook.address) == hook.word;
    };
    // A low-power board gets its limit without this comparison of ROM words.
    return qd_lp_present(sim) || std::ranges::all_of(row->step_hooks, expected) ? row->step_limit
                                                                                : 0;
}

sim_record& sim_program_open(sim_handle& sim) {
    sim_record& record = sim_record_open(sim);
    // The firmware is chosen once and kept. With a board, or a limit of 0, the pointer is left as
    // it was; while it is null, sim_program_arm and sim_program_observe return false.
    if (!record.program.firmware && !qd_lp_present(sim) && sim_debug_user_step_limit(sim))
        record.program.firmware = program_firmware_of(sim);
    return record;
}
