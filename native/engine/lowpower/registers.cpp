// What a saved state holds of the low-power board, by name. Nothing here is for the debugger.
#include <cmath>

#include "engine/lowpower/calculator.h"

namespace {

// Builds the table through which a saved state reads and writes the low-power board, one row for
// each named value. A row's get and set receive a pointer to the whole lp_calc; part_of then finds
// the part that owns the member, chosen by the type the member pointer belongs to. Values that are
// no simple member, or that need their own packing or check, have handwritten rows. They all meet
// in rows, which lp_registers hands out.
template <class T>
T& part_of(lp_calc&);
// The general template has no body, so a row for a member of some other part does not build until
// that part gets its own specialisation here.
template <>
lp_calc& part_of(lp_calc& c) {
    return c;
}
template <>
lp_pic_state& part_of(lp_calc& c) {
    return c.board.pic;
}
template <>
lp_board_state& part_of(lp_calc& c) {
    return c.board;
}
template <>
lp_board_state::scan_state& part_of(lp_calc& c) {
    return c.board.scan;
}
template <>
lp_board_state::infrared_state& part_of(lp_calc& c) {
    return c.board.infrared;
}

// The pointer must be to the lp_calc itself, not to one of its parts. Const is cast away because
// part_of returns references that can be written through; the getters only read by them.
lp_calc& calc(const void* data) { return *const_cast<lp_calc*>(static_cast<const lp_calc*>(data)); }

// A row for a member of any part of the calculator.
template <auto Member>
constexpr reg_detail field(const char* name, int width, uint64_t highest) {
    using part = typename registers::member_of<decltype(Member)>::owner;
    // The row from reg expects a pointer to the owning part, while the table passes the whole
    // calculator. Both accessors are therefore replaced by ones that find the part first and then
    // hand over to reg's own.
    reg_detail row = reg<Member>(name, width, 16, highest);
    row.get = [](const void* data, int n) {
        // This inner row is made only for its accessor, which depends on Member alone; hence the
        // empty name and zeros.
        return reg<Member>("", 0, 0, 0).get(&part_of<part>(calc(data)), n);
    };
    row.set = [](void* data, int n, uint64_t value) {
        reg<Member>("", 0, 0, 0).set(&part_of<part>(calc(data)), n, value);
    };
    return row;
}
template <auto Member>
constexpr reg_detail field(const char* name, int width) {
    return field<Member>(name, width, registers::full(width));
}

// One entry per byte of flash. The index is not checked here, so it must stay below lp_flash_size.
constexpr reg_detail flash{"flash",
                           8,
                           lp_flash_size,
                           16,
                           [](const void* data, int n) -> uint64_t {
                               return calc(data).board.flash[static_cast<size_t>(n)];
                           },
                           [](void* data, int n, uint64_t value) {
                               calc(data).board.flash[static_cast<size_t>(n)] =
                                   static_cast<uint8_t>(value);
                           },
                           0xFF};

// The clock chip's 32 registers, a byte each. As with flash, the caller keeps the index in range.
constexpr reg_detail rtc{"rtc",
                         8,
                         32,
                         16,
                         [](const void* data, int n) -> uint64_t {
                             return calc(data).board.rtc.registers[static_cast<size_t>(n)];
                         },
                         [](void* data, int n, uint64_t value) {
                             calc(data).board.rtc.registers[static_cast<size_t>(n)] =
                                 static_cast<uint8_t>(value);
                         },
                         0xFF};

// In microseconds, negative ones as their 64 bits. The calendar ends some thousand years from now.
bool is_offset(const void*, uint64_t value) {
    // 10^17 microseconds are 10^11 seconds, a little under 3,200 years to either side.
    constexpr int64_t most = 100'000'000'000'000'000;
    const auto offset = static_cast<int64_t>(value);
    return offset >= -most && offset <= most;
}
constexpr reg_detail rtc_offset{
    "rtc_offset",
    64,
    1,
    16,
    [](const void* data, int) {
        // The offset is kept in seconds as a double and saved in whole microseconds: -1.5 becomes
        // -1500000, written as 0xFFFFFFFFFFE91CA0.
        return static_cast<uint64_t>(std::llround(calc(data).board.rtc.offset * 1e6));
    },
    [](void* data, int, uint64_t value) {
        // The value must become signed before it becomes a double; otherwise a small negative
        // offset would turn into a huge positive one.
        calc(data).board.rtc.offset = static_cast<double>(static_cast<int64_t>(value)) / 1e6;
    },
    0,
    is_offset};

// Packs four yes-or-no states into one digit: a running SPI transfer and a waiting serial byte
// give 2 + 8 = 10. Getter and setter must agree on the bits, and moving one would make states
// already saved load wrongly.
constexpr reg_detail pic_flags{"pic_flags",
                               4,
                               1,
                               16,
                               [](const void* data, int) -> uint64_t {
                                   const lp_pic_state& p = calc(data).board.pic;
                                   return p.sleeping | p.ssp_busy << 1 | p.adc_busy << 2 |
                                          p.tx_pending << 3;
                               },
                               [](void* data, int, uint64_t value) {
                                   lp_pic_state& p = calc(data).board.pic;
                                   p.sleeping = value & 1;
                                   p.ssp_busy = value & 2;
                                   p.adc_busy = value & 4;
                                   p.tx_pending = value & 8;
                               },
                               15};

// A run ends on time, or one cycle late.
bool is_balance(const void*, uint64_t value) { return value == 0 || value == ~uint64_t{0}; }
// The limit has to stay at the full 64 bits, or the all-ones value would not fit; the check then
// narrows it to the two that can occur.
constexpr reg_detail balance() {
    reg_detail row = field<&lp_pic_state::balance>("balance", 64);
    row.valid = is_balance;
    return row;
}

using core = lp_pic_state;
using board = lp_board_state;
using scan = lp_board_state::scan_state;
using ir = lp_board_state::infrared_state;

// The upper limits follow from the code that counts: t0_presc keeps a remainder below 256,
// t1_presc starts again at 8 at the latest, t2_presc at 64 and t2_postsc at 16, a duty has ten
// bits, and t1cki_phase is always left below pic_hz. If one of those ranges changes, its limit
// must change too, or valid states are refused. The deadlines such as ssp_done count on the same
// clock as cycle, so they only make sense when restored along with it.
constexpr reg_detail rows[] = {
    flash,
    rtc,
    rtc_offset,
    field<&lp_calc::image>("image", 64),
    field<&board::writes>("writes", 64),
    field<&board::type>("type", 8),
    field<&lp_calc::sleep_forced>("sleep_forced", 1),
    field<&board::keys>("keys", 8),
    field<&board::ts>("ts", 2),
    field<&board::run>("run", 1),
    field<&core::mem>("mem", 8),
    field<&core::pc>("pc", 15),
    field<&core::stack>("stack", 16),
    field<&core::cycle>("cycle", 64),
    balance(),
    field<&core::pins>("pins", 8),
    field<&core::pwm>("pwm", 8, 1),
    pic_flags,
    field<&core::ssp_tx>("ssp_tx", 8),
    field<&core::adc_channel>("adc_channel", 5),
    field<&core::tx_byte>("tx_byte", 8),
    field<&core::ssp_done>("ssp_done", 64),
    field<&core::adc_done>("adc_done", 64),
    field<&core::tx_done>("tx_done", 64),
    field<&core::tx_frame>("tx_frame", 32),
    field<&core::t0_presc>("t0_presc", 32, 255),
    field<&core::t1_presc>("t1_presc", 32, 7),
    field<&core::t2_presc>("t2_presc", 8, 63),
    field<&core::t2_postsc>("t2_postsc", 8, 15),
    field<&core::duty>("duty", 16, 0x3FF),
    field<&core::t1cki_hz>("t1cki_hz", 32, 32768),
    field<&core::t1cki_phase>("t1cki_phase", 64, pic_hz - 1),
    field<&board::sst_selected>("sst_selected", 1),
    field<&board::sst_pos>("sst_pos", 16),
    field<&board::sst_command>("sst_command", 8),
    field<&board::sst_status>("sst_status", 8),
    field<&board::sst_count>("sst_count", 16, 256),
    field<&board::sst_address>("sst_address", 24),
    field<&board::sst_data>("sst_data", 8),
    field<&board::sst_busy_until>("sst_busy_until", 64),
    field<&board::clk_selected>("clk_selected", 1),
    field<&board::clk_read>("clk_read", 1),
    field<&board::clk_pos>("clk_pos", 16),
    field<&board::clk_address>("clk_address", 5),
    field<&scan::segments>("segments", 8),
    field<&scan::comma>("comma", 16),
    field<&scan::slot>("slot", 4, 11),
    field<&scan::pattern>("pattern", 9),
    field<&scan::since>("since", 64),
    field<&scan::row>("row", 8, 12),
    field<&scan::lata>("lata", 8),
    field<&scan::latd>("latd", 8),
    field<&scan::fresh>("fresh", 1),
    field<&scan::driven>("driven", 64),
    field<&ir::ir_active>("ir_active", 1),
    field<&ir::ir_buzzer>("ir_buzzer", 1),
    field<&ir::ir_level>("ir_level", 1),
    field<&ir::ir_start>("ir_start", 64),
    field<&ir::ir_edge>("ir_edge", 64),
    field<&ir::ir_slots>("ir_slots", 32),
    field<&ir::ir_line>("ir_line", 8),
    field<&ir::ir_length>("ir_length", 16, 48),
};
// Stops the build when a row is added or removed without this number being changed as well.
static_assert(std::size(rows) == 62);

}  // namespace

// The span owns nothing; it points at rows, which lasts as long as the program.
const std::span<const reg_detail> lp_registers = rows;
