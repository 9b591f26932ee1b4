// The HP-41's display: twelve characters in three shift registers and twelve annunciators. The
// processor pushes characters in at either end and reads them by turning the registers.
#include "engine/nut/lcd_coconut.h"

#include <utility>

#include "engine/calcdef.h"
#include "engine/nut/nut.h"

namespace {

constexpr int lcd_pf = 0xFD;
// Later machines have a second driver chip, which software looks for.
constexpr int halfnut_pf = 0x10;
constexpr int positions = 12;
constexpr uint64_t all_positions = 0xFFFF'FFFF'FFFF;
// Bit 0 of each of the twelve digits, the only bits register c may hold.
constexpr uint64_t lowest_bits = 0x1111'1111'1111;

// One digit a position; the leftmost character is digit 11.
struct lcd_content {
    uint64_t a = 0;  // bits 3..0 of the character code
    uint64_t b = 0;  // bits 1..0: bits 5..4 of the code; bits 3..2: punctuation
    uint64_t c = 0;  // bit 0: bit 6 of the code
    uint16_t ann = 0;
    bool enable = false;
    bool operator==(const lcd_content&) const = default;
};

// The inherited fields are what the processor works on; shown is a copy of them from the last
// drawing. A refresh compares the two, so a write to the registers needs no redraw of its own.
struct coconut_lcd_state : lcd_content {
    lcd_content shown;
};

// Joins the seven bits of a code from the three registers and drops the punctuation in b. With
// digits c=1, b=0xB and a=3 the result is 0x40 | 0x30 | 3 = 0x73.
int code_at(const lcd_content& lcd, int index) {
    return (digit_of(lcd.c, index) & 1) << 6 | (digit_of(lcd.b, index) & 3) << 4 |
           digit_of(lcd.a, index);
}

uint64_t segments_at(const sim_handle& sim, const lcd_content& lcd, int index) {
    constexpr uint32_t point = 1 << 14, comma = 1 << 15, upper_point = 1 << 16;
    // Indexed by bits 3..2 of the b digit: for b=0xB that is 2, a point with an upper point.
    constexpr uint32_t punctuation[4] = {0, point, point | upper_point, point | comma};
    constexpr uint32_t annunciator = 1 << 17;
    uint32_t segments = 0;
    // Without a character generator the position still gets its punctuation and annunciator.
    if (sim.display_char_gen)
        segments = static_cast<uint32_t>(
            (*sim.display_char_gen)[static_cast<size_t>(code_at(lcd, index))]);
    segments |= punctuation[digit_of(lcd.b, index) >> 2];
    // Annunciators are numbered like the digits, so bit 11 belongs to the leftmost character.
    if (lcd.ann >> index & 1) segments |= annunciator;
    // The detour through int32_t extends the sign: a pattern with bit 31 set comes out with bits
    // 32..63 set too.
    return static_cast<uint64_t>(static_cast<int64_t>(static_cast<int32_t>(segments)));
}

void coconut_display_update(sim_handle& sim, coconut_lcd_state& lcd) {
    // Copies just the lcd_content part. Without it the next refresh would see a difference and
    // draw again.
    lcd.shown = lcd;
    // Digits count from the right and display_segments from the left, so digit 11 goes to element
    // 0. A disabled display is drawn blank while its registers keep their content.
    for (int index = 0; index < positions; ++index)
        sim.display_segments[static_cast<size_t>(positions - 1 - index)] =
            lcd.enable ? segments_at(sim, lcd, index) : 0;
    sim_send_display_update_to_gui(sim);
}

// Needs an installed display: display_chip is dereferenced without a test.
coconut_lcd_state& lcd_of(const nut_reg& r) {
    return chip_data<coconut_lcd_state>(*r.display_chip);
}

// A transfer moves 1 to 12 digits through one or more of the registers.
struct transfer {
    const char* registers;
    int steps;
    bool up;  // toward the leftmost character
};
// Indexed by the register number of the read instruction. Entry 5 moves nothing because that
// number reads the annunciators instead.
constexpr transfer reads[16] = {
    {"a", 12, true},  {"b", 12, true}, {"c", 12, true},   {"ab", 6, true},
    {"abc", 4, true}, {"", 0, true},   {"c", 1, true},    {"a", 1, false},
    {"b", 1, false},  {"c", 1, false}, {"a", 1, true},    {"b", 1, true},
    {"ab", 1, false}, {"ab", 1, true}, {"abc", 1, false}, {"abc", 1, true},
};
// Here up=false means that digits enter at the left end and push the older ones to the right.
constexpr transfer writes[16] = {
    {"a", 12, false},  {"b", 12, false}, {"c", 12, false},  {"ab", 6, false},
    {"abc", 4, false}, {"ab", 6, true},  {"abc", 4, true},  {"a", 1, false},
    {"b", 1, false},   {"c", 1, false},  {"a", 1, true},    {"b", 1, true},
    {"ab", 1, false},  {"ab", 1, true},  {"abc", 1, false}, {"abc", 1, true},
};

uint64_t& lcd_register(lcd_content& lcd, char name) {
    return name == 'a' ? lcd.a : name == 'b' ? lcd.b : lcd.c;
}

int leaving(uint64_t reg, bool up) { return digit_of(reg, up ? positions - 1 : 0); }
// Moves the register one digit and fills the place that opens. 0x123456789ABC with digit 0xD
// becomes 0x23456789ABCD going up and 0xD123456789AB going down; the mask cuts off what passes
// digit 11.
void shift_in(uint64_t& reg, bool up, int digit) {
    reg = (up ? reg << 4 : reg >> 4) & all_positions;
    set_digit(reg, up ? 0 : positions - 1, static_cast<unsigned>(digit));
}

// Each digit that leaves a register goes into C and back in at the other end, so the register
// turns and loses nothing. After twelve steps it stands as before; after four it has turned by
// four characters. n must be 0..15.
bool coconut_lcd_rd_n(sim_handle&, nut_reg& r, int n) {
    lcd_content& lcd = lcd_of(r);
    if (n == 5) {
        // Replaces the whole of C, unlike the transfers below, which set only the digits they
        // move.
        r.c = lcd.ann;
        return true;
    }
    const transfer& t = reads[n];
    // Runs on across registers and steps: for "abc" the first character fills digits 0..2 of C
    // from a, b and c, the next one digits 3..5.
    int digit = 0;
    for (int step = 0; step < t.steps; ++step)
        for (const char* name = t.registers; *name; ++name) {
            uint64_t& reg = lcd_register(lcd, *name);
            const int turned = leaving(reg, t.up);
            set_digit(r.c, digit++, static_cast<unsigned>(turned));
            shift_in(reg, t.up, turned);
        }
    return true;
}

// Takes the digits of C from digit 0 upwards, in the order in which a read of the same registers
// would store them. What is pushed out at the far end is lost.
bool coconut_lcd_wr_n(sim_handle&, nut_reg& r, int n) {
    lcd_content& lcd = lcd_of(r);
    const transfer& t = writes[n];
    int digit = 0;
    for (int step = 0; step < t.steps; ++step)
        for (const char* name = t.registers; *name; ++name)
            shift_in(lcd_register(lcd, *name), t.up, digit_of(r.c, digit++));
    // The transfers can push whole digits into c. Cutting them to bit 0 keeps the rule that
    // is_bits checks.
    lcd.c &= lowest_bits;
    return true;
}

bool coconut_lcd_wr(sim_handle&, nut_reg& r) {
    lcd_of(r).ann = r.c & 0xFFF;
    return true;
}

void tell_power(sim_handle& sim, const lcd_content& lcd) {
    sim_event(sim, event_display_power, lcd.enable);
}

// Leaves the registers alone, so a later toggle brings the same text back. The screen itself
// changes at the next refresh, which the count of 2 brings near.
void coconut_op_display_off(sim_handle& sim, nut_reg& r, int) {
    coconut_lcd_state& lcd = lcd_of(r);
    lcd.enable = false;
    r.refresh_count = 2;
    tell_power(sim, lcd);
}

void coconut_op_display_toggle(sim_handle& sim, nut_reg& r, int) {
    coconut_lcd_state& lcd = lcd_of(r);
    lcd.enable = !lcd.enable;
    r.refresh_count = 0;
    tell_power(sim, lcd);
}

void coconut_op_display_compensation(sim_handle&, nut_reg&, int) {}

// Draws only if a register, an annunciator or the enable flag differs from the last drawing, then
// starts the count for the next refresh.
void coconut_display_refresh(sim_handle& sim, nut_reg& r) {
    coconut_lcd_state& lcd = lcd_of(r);
    if (!(lcd == lcd.shown)) coconut_display_update(sim, lcd);
    r.refresh_count = nut_refresh_cycles - 1;
}

// Install puts these into the instruction table, and removal uses the same list to put the
// standard ones back.
constexpr std::pair<size_t, nut_op> display_instructions[] = {
    {0x2E0, coconut_op_display_off},
    {0x320, coconut_op_display_toggle},
    {0x3FC, coconut_op_display_compensation},
};

// The blank drawing comes first, while the display is still connected. Afterwards refresh and
// display_chip are cleared together, since a refresh without a chip would dereference null in
// lcd_of.
void remove_display(sim_handle& sim, nut_reg& r, coconut_lcd_state& lcd) {
    lcd.enable = false;
    tell_power(sim, lcd);
    coconut_display_update(sim, lcd);
    for (const auto& [word, op] : display_instructions) r.op_fcn[word] = nut_instructions()[word];
    r.peripheral[lcd_pf] = r.peripheral[halfnut_pf] = {};
    r.refresh = nullptr;
    r.display_chip = nullptr;
    sim.display_char_gen = nullptr;
    sim.display_digits = 0;
}

void coconut_display_event_fn(sim_handle& sim, chip& c, chip_event_code code, uint32_t, uint32_t) {
    coconut_lcd_state& lcd = chip_data<coconut_lcd_state>(c);
    switch (code) {
        case event_reset:
            // Resets the working content but not shown, so that the next refresh notices the
            // difference and clears the old text from the screen.
            static_cast<lcd_content&>(lcd) = {};
            nut(sim).refresh_count = 0;
            return tell_power(sim, lcd);
        case event_sleep:
            // Brings changes that still wait for their refresh onto the screen before the
            // processor stops.
            coconut_display_refresh(sim, nut(sim));
            // The firmware finds out after waking whether it slept with the display off.
            if (!lcd.enable) nut(sim).carry = true;
            return;
        case event_wake:
            tell_power(sim, lcd);
            return coconut_display_refresh(sim, nut(sim));
        case event_restore_done:
            tell_power(sim, lcd);
            // Draws without comparing, because shown is not among the registers listed below and
            // says nothing about the restored content.
            return coconut_display_update(sim, lcd);
        case event_remove:
            return remove_display(sim, nut(sim), lcd);
        default:
            return;
    }
}

bool is_bits(const void*, uint64_t value) { return !(value & ~lowest_bits); }

constexpr reg_detail coconut_display_reg_detail[] = {
    reg<&coconut_lcd_state::enable>("enable", 1, 2),
    reg<&coconut_lcd_state::a>("a", 48, 16),
    reg<&coconut_lcd_state::b>("b", 48, 16),
    reg<&coconut_lcd_state::c>("c", 48, 16, lowest_bits, is_bits),
    reg<&coconut_lcd_state::ann>("ann", 12, 2),
};

const chip_detail coconut_display_chip_detail{"Coconut LCD", chip_type::coconut_lcd,
                                              coconut_display_reg_detail, coconut_display_event_fn};

}  // namespace

chip* coconut_lcd_install(sim_handle& sim, plugin_module* module, chip_type, int index, int) {
    if (index != 0) return nullptr;
    sim.display_char_gen = calcdef_get_char_gen(*sim.definition, "coconut_lcd_0");
    sim.display_digits = positions;
    nut_reg& r = nut(sim);
    for (const auto& [word, op] : display_instructions) r.op_fcn[word] = op;
    r.peripheral[lcd_pf] = {coconut_lcd_rd_n, coconut_lcd_wr_n, coconut_lcd_wr};
    // These handlers leave C and the display untouched; they merely give the second chip's number
    // something that answers.
    r.peripheral[halfnut_pf] = {[](sim_handle&, nut_reg&, int) { return true; },
                                [](sim_handle&, nut_reg&, int) { return true; },
                                [](sim_handle&, nut_reg&) { return true; }};
    r.refresh = coconut_display_refresh;
    r.display_chip = &install_chip<coconut_lcd_state>(sim, module, coconut_display_chip_detail);
    return r.display_chip;
}

// Reads the registers whether or not the display is on. Position 0 is digit 11.
int coconut_lcd_code(sim_handle& sim, int position) {
    const chip* display = sim.arch == arch_nut ? nut(sim).display_chip : nullptr;
    // Another kind of display may stand in display_chip, and lcd_of would then read its data as
    // the wrong type.
    if (!display || display->detail != &coconut_display_chip_detail) return -1;
    if (position < 0 || position >= positions) return -1;
    return code_at(lcd_of(nut(sim)), positions - 1 - position);
}
