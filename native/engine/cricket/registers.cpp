// The Cricket's registers by name, for the debugger and saved states, each with the values it can
// hold.
#include "engine/cricket/cricket.h"

namespace {

using state = cricket_state;

// The weights of the stopwatch's eight places add up to 4,027,111, and 15 times that is this
// limit. cricket_stopwatch_value takes digits above 9 as they are, so sw_base can reach it.
constexpr uint64_t longest_stopwatch = 60'406'665;  // every digit 15

// Times count from 1970 and may lie before it.
bool is_time(const void*, uint64_t value) {
    // The value arrives unsigned, so a time before 1970 looks huge until it is cast: all bits set
    // becomes -1.
    const auto time = static_cast<int64_t>(value);
    return time >= -cricket_latest_us && time <= cricket_latest_us;
}

template <auto Member>
constexpr reg_detail time(const char* name) {
    return reg<Member>(name, 64, 16, 0, is_time);
}

// The debugger looks registers up by name and asks its processor for "pc" and "inst_state". Only
// the first is here, and a missing inst_state reads as 0, which counts as between instructions.
// The limit of 11 for p is the highest pointer in the p maps, though four bits reach 15.
constexpr reg_detail rows[] = {
    reg<&state::a>("a", 48, 16),
    reg<&state::b>("b", 48, 16),
    reg<&state::c>("c", 48, 16),
    reg<&state::d>("d", 48, 16),
    reg<&state::m>("m", 48, 16),
    reg<&state::dsp>("dsp", 48, 16),
    reg<&state::cl>("cl", 48, 16),
    reg<&state::sw>("sw", 48, 16),
    reg<&state::al>("al", 48, 16),
    reg<&state::s>("s", 16, 2),
    reg<&state::p>("p", 4, 10, 11),
    reg<&state::f>("f", 4, 16),
    reg<&state::pc>("pc", 12, 8),
    reg<&state::key_buf>("key_buf", 6, 8, 255),
    reg<&state::carry>("carry", 1, 2),
    reg<&state::prev_carry>("prev_carry", 1, 2),
    reg<&state::sleeping>("sleeping", 1, 2),
    reg<&state::display_on>("display_on", 1, 2),
    reg<&state::blink>("blink", 1, 2),
    reg<&state::stopwatch_keeps_display>("stopwatch_keeps_display", 1, 2),
    reg<&state::alarm_active>("alarm_active", 1, 2),
    reg<&state::sw_started>("sw_started", 1, 2),
    reg<&state::sw_decrement>("sw_decrement", 1, 2),
    reg<&state::scwp>("scwp", 1, 2),
    reg<&state::wakeup_pending>("wakeup_pending", 1, 2),
    reg<&state::rom_page>("rom_page", 4, 8),
    reg<&state::sp>("sp", 1, 2),
    reg<&state::key_down>("key_down", 1, 2),
    time<&state::clock_offset_us>("clock_offset_us"),
    reg<&state::last_second>("last_second", 64, 16),
    reg<&state::last_hour>("last_hour", 64, 16),
    reg<&state::sw_base>("sw_base", 64, 16, longest_stopwatch),
    time<&state::sw_saved_at_us>("sw_saved_at_us"),
    reg<&state::frozen_time>("frozen_time", 1, 2),
    time<&state::frozen_start_us>("frozen_start_us"),
    reg<&state::beep_count>("beep_count", 32, 10),
    reg<&state::patent_rom>("patent_rom", 1, 2),
    reg<&state::stack>("stack", 12, 8),
};

}  // namespace

// A view of rows, not a copy; rows lasts as long as the program.
const std::span<const reg_detail> cricket_registers = rows;
