// The Voyagers' display: every segment is a bit of RAM register 9 or 10, wired as the definition's
// segment map says. The chip can blink the whole display.
#include "engine/nut/lcd_voyager.h"

#include <utility>

#include <algorithm>

#include "engine/calcdef.h"
#include "engine/nut/nut.h"

namespace {

constexpr int positions = 11;
constexpr int segments = 10;
// Length of one phase, visible or dark, counted in refreshes.
constexpr int blink_refreshes = 150;
constexpr int first_register = 8, registers_of_chip = 3;

struct r2d2 {
    // Connects one bit of a RAM register to one segment bit of one character position.
    struct wire {
        uint64_t bit;  // of the RAM register
        uint64_t segment;
        uint16_t reg;
        uint16_t position;
    };
    std::vector<wire> segment_map;
    bool enable = false;
    bool blink = false;
    bool blink_state = false;  // visible now
    int blink_count = 0;       // refreshes until that changes
    // The register functions further down get only a pointer to this struct, so they reach the
    // processor through this field.
    nut_reg* cpu = nullptr;    // counts the cycles until the next refresh
    // What the last drawing was made from.
    bool shown_visible = false;
    // Registers 9 and 10, in that order.
    std::array<uint64_t, 2> shown{};
};

// Blinking never shows a display that is off; it only hides one that is on during the dark phase.
bool is_visible(const r2d2& lcd) { return lcd.enable && (!lcd.blink || lcd.blink_state); }

// Notes what it draws from, so that a refresh can skip an unchanged picture. The positions are
// cleared first because the wires only add segments.
void voyager_display_draw(sim_handle& sim, r2d2& lcd) {
    const nut_reg& r = nut(sim);
    lcd.shown_visible = is_visible(lcd);
    lcd.shown = {r.ram[9], r.ram[10]};
    std::fill_n(sim.display_segments.begin(), positions, 0);
    if (lcd.shown_visible)
        for (const r2d2::wire& wire : lcd.segment_map)
            if (r.ram[wire.reg] & wire.bit) sim.display_segments[wire.position] |= wire.segment;
    sim_send_display_update_to_gui(sim);
}

// Counts down and changes phase when a refresh finds the count at 0. After the blink instruction
// sets 150, refreshes 1 to 150 bring it to 0; the next one goes dark, sets 150 again and leaves
// 149, so that each later phase also lasts 150 refreshes.
void step_blinking(r2d2& lcd) {
    if (!lcd.blink) return;
    if (lcd.blink_count == 0) {
        lcd.blink_state = !lcd.blink_state;
        lcd.blink_count = blink_refreshes;
    }
    --lcd.blink_count;
}

r2d2& lcd_of(const nut_reg& r) { return chip_data<r2d2>(*r.display_chip); }

void voyager_display_refresh(sim_handle& sim, nut_reg& r) {
    r2d2& lcd = lcd_of(r);
    // Comes before the comparison, so that a change of phase is drawn in the same refresh.
    step_blinking(lcd);
    if (is_visible(lcd) != lcd.shown_visible || r.ram[9] != lcd.shown[0] ||
        r.ram[10] != lcd.shown[1])
        voyager_display_draw(sim, lcd);
    r.refresh_count = nut_refresh_cycles - 1;
}

void tell_power(sim_handle& sim, const r2d2& lcd) {
    sim_event(sim, event_display_power, lcd.enable);
}

// Also ends blinking, whereas the toggle keeps the blink flag: a display toggled off and on again
// goes on blinking.
void voyager_op_display_off(sim_handle& sim, nut_reg& r, int) {
    r2d2& lcd = lcd_of(r);
    lcd.enable = false;
    lcd.blink = false;
    r.refresh_count = 2;
    tell_power(sim, lcd);
}

void voyager_op_display_toggle(sim_handle& sim, nut_reg& r, int) {
    r2d2& lcd = lcd_of(r);
    lcd.enable = !lcd.enable;
    r.refresh_count = 0;
    tell_power(sim, lcd);
}

// Turns the display on as well and begins with a full visible phase, even if it was already
// blinking.
void voyager_op_display_blink(sim_handle& sim, nut_reg& r, int) {
    r2d2& lcd = lcd_of(r);
    lcd.enable = true;
    lcd.blink = lcd.blink_state = true;
    lcd.blink_count = blink_refreshes;
    r.refresh_count = 0;
    tell_power(sim, lcd);
}

constexpr std::pair<size_t, nut_op> display_instructions[] = {
    {0x030, voyager_op_display_blink},
    {0x2E0, voyager_op_display_off},
    {0x320, voyager_op_display_toggle},
};

void remove_display(sim_handle& sim, nut_reg& r, r2d2& lcd) {
    lcd.enable = lcd.blink = false;
    tell_power(sim, lcd);
    // With enable already false this draws a blank display.
    voyager_display_draw(sim, lcd);
    for (const auto& [word, op] : display_instructions) r.op_fcn[word] = nut_instructions()[word];
    // Withdraws registers 8 to 10 along with the read and write functions that create_registers
    // set for them.
    for (size_t at = first_register; at < first_register + registers_of_chip; ++at) {
        r.ram_present[at] = false;
        r.ram_read_fn[at] = nullptr;
        r.ram_write_fn[at] = nullptr;
    }
    r.refresh = nullptr;
    r.display_chip = nullptr;
    sim.display_digits = 0;
}

void voyager_display_event_fn(sim_handle& sim, chip& c, chip_event_code code, uint32_t, uint32_t) {
    r2d2& lcd = chip_data<r2d2>(c);
    switch (code) {
        case event_reset:
            // The phase and its count can stay as they are: they matter only while blinking, and
            // the blink instruction sets both anew.
            lcd.enable = lcd.blink = false;
            lcd.cpu->refresh_count = 0;
            return tell_power(sim, lcd);
        case event_sleep:
            // Shows pending changes before the processor stops. It counts as a refresh for
            // blinking too.
            voyager_display_refresh(sim, *lcd.cpu);
            // The firmware finds out after waking whether it slept with the display off.
            if (!lcd.enable) nut(sim).carry = true;
            return;
        case event_wake:
            tell_power(sim, lcd);
            return voyager_display_refresh(sim, *lcd.cpu);
        // Starts from a full visible phase; values restored afterwards replace it.
        case event_restore_start:
            lcd.blink_state = true;
            lcd.blink_count = blink_refreshes;
            return;
        case event_restore_done:
            tell_power(sim, lcd);
            // What was last drawn is not among the registers below, so the restored state is drawn
            // without a comparison.
            return voyager_display_draw(sim, lcd);
        case event_remove:
            return remove_display(sim, *lcd.cpu, lcd);
        default:
            return;
    }
}

constexpr reg_detail voyager_display_reg_detail[] = {
    reg<&r2d2::enable>("enable", 1, 2),
    reg<&r2d2::blink>("blink", 1, 2),
    reg<&r2d2::blink_state>("blink_state", 1, 2),
    reg<&r2d2::blink_count>("blink_count", 8, 10, blink_refreshes),
    {"count", 4, 1, 10,
     [](const void* lcd, int) -> uint64_t {
         return static_cast<uint64_t>(static_cast<const r2d2*>(lcd)->cpu->refresh_count);
     },
     [](void* lcd, int, uint64_t value) {
         static_cast<r2d2*>(lcd)->cpu->refresh_count = static_cast<int>(value);
     },
     nut_refresh_cycles - 1},
};

const chip_detail voyager_display_chip_detail{"Voyager LCD", chip_type::voyager_r2d2,
                                              voyager_display_reg_detail, voyager_display_event_fn};

// The low six bits of a display register do not exist.
constexpr uint64_t missing_bits = 0x3F;
// Bits 5..0 read as 0 whatever RAM holds: a stored 0x7F gives 0x40.
uint64_t voyager_display_bitmap_read(const nut_reg& r, int address) {
    return r.ram[static_cast<size_t>(address)] & ~missing_bits;
}
// Without a display behind them they follow the bit above.
uint64_t voyager_unbonded_lcd_read(const nut_reg& r, int address) {
    // Bit 6 decides the low six: a stored 0x40 reads as 0x7F, a stored 0x3F as 0.
    const uint64_t stored = r.ram[static_cast<size_t>(address)];
    return (stored & ~missing_bits) | (stored & (missing_bits + 1) ? missing_bits : 0);
}

// The first of the three registers reads as zero and ignores writes. The other two keep what is
// written and differ from ordinary RAM only in how they are read.
void create_registers(sim_handle& sim, int first, uint64_t (*read)(const nut_reg&, int)) {
    const auto at = static_cast<size_t>(first);
    nut_reg& r = nut(sim);
    nut_create_ram(sim, first, registers_of_chip);
    r.ram_read_fn[at] = nut_ram_read_zero;
    r.ram_write_fn[at] = nut_ram_write_ignore;
    r.ram_read_fn[at + 1] = r.ram_read_fn[at + 2] = read;
}

}  // namespace

chip* voyager_r2d2_install(sim_handle& sim, plugin_module* module, chip_type, int index, int) {
    // 16 * index + 10 is the chip's last register, which must lie within RAM.
    if (index < 0 || 16 * index + 10 >= nut_ram_size) return nullptr;
    if (index > 0) {
        create_registers(sim, 16 * index + first_register, voyager_unbonded_lcd_read);
        // No chip object exists for a further index, but its registers do: for index 1 they are 24
        // to 26.
        return nullptr;
    }
    create_registers(sim, first_register, voyager_display_bitmap_read);
    sim.display_digits = positions;
    nut_reg& r = nut(sim);
    for (const auto& [word, op] : display_instructions) r.op_fcn[word] = op;
    r.display_chip = &install_chip<r2d2>(sim, module, voyager_display_chip_detail);
    r.refresh = voyager_display_refresh;
    r2d2& lcd = lcd_of(r);
    // Must be set before an event or a register function uses the chip, since they follow the
    // pointer without a test.
    lcd.cpu = &r;
    constexpr int annunciator = 17;
    // Collects only the segments that the definition has. Segment 9 is the annunciator and moves
    // to bit 17, where the other display draws its own; segment 3 on RAM bit 5 becomes the pair
    // 0x20 and 0x8.
    for (int position = 0; position < positions; ++position)
        for (int s = 0; s < segments; ++s)
            if (const auto found = calcdef_get_lcd_segment(*sim.definition, position, s))
                lcd.segment_map.push_back(
                    {uint64_t{1} << found->bit, uint64_t{1} << (s == 9 ? annunciator : s),
                     static_cast<uint16_t>(found->reg), static_cast<uint16_t>(position)});
    return r.display_chip;
}
