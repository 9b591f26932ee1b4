/*
 * Tells from cycle_count whether the machine waits in a pause or has to keep real speed.
 * realtime_rules_for turns the model name into addresses and a cycle window when a simulator is
 * opened; the two queries compare the count with the marks in sim.realtime.
 */
#include "engine/realtime.h"

#include "base/text.h"

namespace {
struct pause_loop {
    const char* model;
    int address;
    int bank;
    uint32_t cycles;
};
constexpr pause_loop pause_loops[] = {
    {"25", 192, 0, 4},
    {"25c", 192, 0, 4},
    {"19c", 3062, 0, 2},
    {"29c", 3062, 0, 2},
    {"33e", 1474, 0, 2},
    {"33c", 1474, 0, 2},
    {"34c", 1800, 1, 2},
    {"38e", 3401, 0, 2},
    {"38c", 2031, 1, 2},
    {"67", 179, 0, 24},
    {"97", 164, 0, 24},
    {"95c", 160, 0, 20},
    {"41c", 412, 0, 96},
    {"41cv", 412, 0, 96},
    {"41cx", 412, 0, 96},
    {"10c", 3081, 0, 2},
    {"11c", 3348, 0, 2},
    {"12c", 3482, 0, 2},
    {"12c-improved", 3482, 0, 2},
    {"15c", 3452, 0, 2},
    {"15c-ce", 3452, 0, 2},
    {"15c-192", 3452, 0, 2},
    {"16c", 3181, 0, 2},
    {"16c-plus", 3181, 0, 2},
    {"16c-extended", 3181, 0, 2},
};
}  // namespace

// A model without a row keeps the defaults, with -1 for an address.
realtime_rules realtime_rules_for(std::string_view model) {
    realtime_rules rules;
    for (const pause_loop& loop : pause_loops) {
        if (!equal_ignoring_case(model, loop.model)) continue;
        rules.pse_address = loop.address;
        rules.pse_bank = loop.bank;
        rules.pse_cycles = loop.cycles;
    }
    if (equal_ignoring_case(model.substr(0, 3), "41c")) {
        rules.realtime_address = 2975;
        rules.realtime_on_fo = true;
    }
    return rules;
}

// The hit mark starts at the largest number, so the first test fails until a hit is noted; it also
// keeps the subtraction from wrapping. With 96 cycles and a hit at 1000, the pause lasts through
// 1096.
bool sim_in_pse(const sim_handle& sim) {
    return sim.cycle_count >= sim.realtime.pse_hit_cycle &&
           sim.cycle_count - sim.realtime.pse_hit_cycle <= sim.realtime.pse_cycles;
}

bool sim_in_realtime(sim_handle& sim) {
    return sim_in_pse(sim) || sim.cycle_count <= sim.realtime.realtime_until_cycle ||
           (sim.realtime.timer_runs && sim.realtime.timer_runs());
}
