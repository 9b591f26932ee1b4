/*
 * Fetches raw bits for the report from RAM, named processor registers or a slide switch. Where a
 * low-power board is present, RAM and processor registers come from the calculator it plays.
 * `bits` cuts a field out of what `read` returns, and `letter` turns one or two such fields into a
 * character.
 */
#include "programs/registers/source.h"

#include <algorithm>

#include "base/text.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/display_text.h"
#include "engine/lowpower/lowpower.h"
#include "engine/memory.h"
#include "engine/tables.h"

register_source::register_source(const qdq_app& app)
    : app_(app),
      sim_(*app.machine.sim),
      model_(qd_active_model(app)),
      shown_(trim(qd_display_text(app))),
      platform_(sim_.platform),
      board_(qd_lp_present(sim_)) {
    // What a board plays may be of another family than its case.
    constexpr int first_spice = 5, last_spice = 10;
    const int played = qd_lp_running(sim_);
    if (played >= first_spice && played <= last_spice) platform_ = platform_spice;
}

uint64_t register_source::processor(std::string_view name) const {
    // A value of zero or above 0xFFF can't be the modes, so c is tried after m. If neither fits,
    // all ones come back, the highest value a field can have.
    if (name == "m/c") {
        // An HP-65 keeps its modes in three digits of one of these.
        for (const std::string_view one : {"m", "c"})
            if (const uint64_t value = processor(one); value && value <= 0xFFF) return value;
        return ~uint64_t{0};
    }
    if (board_) return qd_lp_act_register(sim_, name);
    return sim_register(*sim_.chips.front(), name).value_or(0);
}

std::optional<uint64_t> register_source::read(const register_location& at) const {
    switch (at.in) {
        case register_location::ram:
            if (board_) return qd_lp_act_ram(sim_, at.address);
            if (at.address < 0 || at.address >= sim_get_max_ram_addr(sim_)) return std::nullopt;
            return sim_read_ram(sim_, at.address);
        case register_location::processor:
            return processor(at.name);
        case register_location::slide:
            return static_cast<uint64_t>(sim_get_switch(sim_, at.address).value_or(0));
        case register_location::nowhere:
            break;
    }
    return std::nullopt;
}

uint64_t register_source::bits(const register_location& at) const {
    // A count of 64 takes the full mask, since a shift by 64 is undefined. Bit 20 with count 4
    // gives bits 20 to 23.
    const uint64_t mask = at.count >= 64 ? ~uint64_t{0} : (uint64_t{1} << at.count) - 1;
    return read(at).value_or(0) >> at.bit & mask;
}

char register_source::letter(const state_letters& state) const {
    if (state.letters.empty()) return '-';
    uint64_t value = bits(state.at);
    if (state.more) value |= bits(state.more) << state.at.count;
    return state.letters[std::min<uint64_t>(value, state.letters.size() - 1)];
}
