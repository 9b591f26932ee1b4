/*
 * Emulates the PICK chip, which buffers keys and prints lines for a Woodstock calculator. Key
 * events enter a ring of seven codes, which the processor empties through data register 255. Print
 * instructions put characters into a line buffer from the right and lengthen two timers, which
 * pick_cycle counts down: the first tells when more characters are welcome, the second when the
 * line goes to the GUI. pick_install enters the handlers and the port into the processor's state,
 * and the remove event takes them out again. The handlers reach the chip through pick_chip, so
 * they may be in the table only while it is set.
 */
#include "engine/woodstock/printer.h"

#include <cstdio>

#include "base/log.h"
#include "engine/calcdef.h"
#include "engine/woodstock/woodstock.h"

namespace {

constexpr size_t keys = 255;  // data register
constexpr int most_keys = 7;
constexpr int widest = 21;
constexpr int glyph_columns = 7;                  // two of them blank
constexpr int cr_cycles = 50, home_cycles = 100;  // a character's share of the head's way

// The keys form a ring: they enter at key_tail and leave at key_head, and key_tail is always
// key_head plus key_count, modulo seven. The count is needed because head and tail are equal both
// when the ring is empty and when it is full.
struct pick_state {
    int32_t key_count = 0;
    int32_t key_head = 0;
    int32_t key_tail = 0;
    std::array<int32_t, most_keys> keycode{};
    int width = 20;
    // It is the index of the leftmost character in the buffer, and equals width when the line is
    // empty.
    int32_t print_left = 20;  // characters fill the line from the right
    std::array<uint8_t, widest> print_buffer{};
    int32_t cr_timer = 0;    // until the carriage takes characters again
    int32_t home_timer = 0;  // until the line is printed
    // Set on installation and not among the saved registers, since it is a pointer.
    const char_gen* chargen = nullptr;
};

const pick_state& pick_of(const void* data) { return *static_cast<const pick_state*>(data); }

using pick = pick_state;
constexpr reg_detail pick_registers[] = {
    reg<&pick::key_count>("key_count", 3, 16),
    reg<&pick::key_head>("key_head", 3, 16, most_keys - 1),
    reg<&pick::key_tail>("key_tail", 3, 16, most_keys - 1),
    reg<&pick::keycode>("keycode", 8, 16),
    reg<&pick::print_left>("print_left", 5, 16, widest,
                           [](const void* data, uint64_t value) {
                               // The fixed maximum of 21 is not enough: on a model with 20
                               // characters, 21 would be a position beyond its line.
                               return value <= static_cast<uint64_t>(pick_of(data).width);
                           }),
    reg<&pick::print_buffer>("print_buffer", 6, 16),
    reg<&pick::cr_timer>("cr_timer", 11, 16, widest* cr_cycles),
    reg<&pick::home_timer>("home_timer", 12, 16, widest* home_cycles),
};

pick& pick_of(const woodstock_state& r) { return chip_data<pick>(*r.pick_chip); }

// The width must be set before this is called. Old characters may stay in the buffer, because
// print_line reads only from print_left on.
void empty(pick& p) {
    p.key_count = p.key_head = p.key_tail = 0;
    p.cr_timer = p.home_timer = 0;
    p.print_left = p.width;
}

// Rows from the top, each from its left dot: the last dot of the last row is bit 0.
uint8_t glyph_column(uint64_t glyph, int column) {
    // A glyph is 35 bits, five to a row. The top left dot is bit 5 * 6 + 4 = 34. In the result the
    // top row is bit 0.
    unsigned dots = 0;
    for (int row = 0; row < 7; ++row)
        dots |= static_cast<unsigned>(glyph >> (5 * (6 - row) + (4 - column)) & 1) << row;
    return static_cast<uint8_t>(dots);
}

void print_line(chip& c, pick& p) {
    printed_line line;
    // A line is 140 or 147 columns wide. Characters keep their position, so a short line stands at
    // the right, and the columns not written remain blank.
    line.columns.resize(static_cast<size_t>(glyph_columns * p.width));
    for (int position = p.print_left; position < p.width; ++position) {
        const uint64_t glyph = (*p.chargen)[p.print_buffer[static_cast<size_t>(position)]];
        for (int column = 0; column < 5; ++column)
            line.columns[static_cast<size_t>(glyph_columns * position + 2 + column)] =
                glyph_column(glyph, column);
    }
    p.print_left = p.width;
    sim_send_chip_msg_to_gui(c, std::move(line));
}

void pick_cycle(sim_handle&, chip& c) {
    pick& p = chip_data<pick>(c);
    if (p.cr_timer) --p.cr_timer;
    // The first condition keeps an idle timer at 0, so a line is printed once, in the cycle in
    // which the timer runs out.
    if (p.home_timer && --p.home_timer == 0) print_line(c, p);
}

void press_key(pick& p, uint32_t code) {
    // With seven keys waiting the new one is dropped. Storing it would overwrite the oldest unread
    // key.
    if (p.key_count == most_keys) {
        std::printf("PICK key buffer overflow, key %02x discarded\n", code);
        return;
    }
    p.keycode[static_cast<size_t>(p.key_tail)] = static_cast<int32_t>(code & 0xFF);
    p.key_tail = (p.key_tail + 1) % most_keys;
    ++p.key_count;
}

// Instructions.
void op_print_home(sim_handle&, woodstock_state& r, int) {
    if (pick_of(r).home_timer == 0) r.answer_yes();
}
void op_print_cr(sim_handle&, woodstock_state& r, int) {
    if (pick_of(r).cr_timer == 0) r.answer_yes();
}
void op_key(sim_handle&, woodstock_state& r, int) {
    if (pick_of(r).key_count > 0) r.answer_yes();
}

void store(pick& p, unsigned code) {
    // A character beyond the left end is dropped and adds nothing to the timers.
    if (p.print_left == 0) return report_once(stderr, "warning: PICK printer buffer overflow\n");
    p.print_buffer[static_cast<size_t>(--p.print_left)] = static_cast<uint8_t>(code);
    // The timers add up over the characters: three stored at once give 150 cycles until more are
    // accepted and 300 until the line is printed. Characters that come between the two join the
    // same line and put off its printing.
    p.cr_timer += cr_cycles;
    p.home_timer += home_cycles;
}

pick& ready_to_print(sim_handle& sim, woodstock_state& r) {
    pick& p = pick_of(r);
    // This only warns. The characters are stored all the same.
    if (p.cr_timer) woodstock_complain(sim, r, "PICK: printing chars while CR not seen?\n");
    return p;
}

// C's digits from the right one on, in one quarter of the character set.
void op_print_digits(sim_handle& sim, woodstock_state& r, int word) {
    constexpr int first_quarter = 01420 >> 6;
    pick& p = ready_to_print(sim, r);
    // The words 01420, 01520, 01620 and 01720 give the quarters 0 to 3, so digit 5 under 01620
    // prints character 2 * 16 + 5 = 37.
    const int quarter = (word >> 6) - first_quarter;
    for (int n = 0; n < 14 && digit_of(r.c, n) != 15; ++n)
        store(p, static_cast<unsigned>(quarter * 16 + digit_of(r.c, n)));
}

void op_print_characters(sim_handle& sim, woodstock_state& r, int) {
    pick& p = ready_to_print(sim, r);
    uint64_t rest = r.c;
    // Code 63 ends the text. The two low bits of a code are the quarter and the upper four the
    // place in it: 23 is 010111 in binary, which gives 3 * 16 + 5 = 53.
    for (int n = 0; n < 9 && (rest & 63) != 63; ++n, rest >>= 6)
        store(p, static_cast<unsigned>((rest & 3) << 4 | (rest >> 2 & 15)));
}

void pick_read(sim_handle&, woodstock_state& r) {
    pick& p = pick_of(r);
    // An empty buffer gives the last key read once more. Its code is still in the slot before the
    // head, since reading does not erase it.
    const int last_read = (p.key_head + most_keys - 1) % most_keys;
    const auto at = static_cast<size_t>(p.key_count ? p.key_head : last_read);
    // The code goes to digits 1 and 2 of C, as op_keys_to_a does with A.
    r.c = static_cast<uint64_t>(p.keycode[at]) << 4;
    if (p.key_count == 0) return;
    --p.key_count;
    p.key_head = (p.key_head + 1) % most_keys;
}

void pick_event_fn(sim_handle& sim, chip& c, chip_event_code code, uint32_t arg1, uint32_t arg2) {
    pick& p = chip_data<pick>(c);
    switch (code) {
        case event_reset:
        case event_wake:
            return empty(p);
        case event_key:
            // Only the press counts; arg2 is 0 on release.
            if (arg2) press_key(p, arg1);
            return;
        case event_paper_key:  // the firmware sees the button on s5
            return sim_event(sim, *woodstock(sim).act_chip, event_set_flag, flag_1, arg1);
        case event_remove:
            // The handlers and the port are taken out before the pointer is cleared, because each
            // of them follows it without a check.
            woodstock_unplug(
                woodstock(sim),
                {op_print_home, op_print_cr, op_key, op_print_digits, op_print_characters}, {keys});
            woodstock(sim).pick_chip = nullptr;
            return;
        default:
            return;
    }
}

// The registers of a saved state may not belong together.
std::string pick_restore_fault(const chip& c, bool) {
    const pick& p = pick_of(c.data.get());
    // Each stored character adds a fixed share to the timers and a line holds at most width of
    // them, so a line of 20 can reach 1000 and 2000 cycles but no more.
    if (p.key_tail == (p.key_head + p.key_count) % most_keys && p.cr_timer <= cr_cycles * p.width &&
        p.home_timer <= home_cycles * p.width)
        return {};
    return "The saved state is damaged: the printer cannot be in such a state.";
}

const chip_detail pick_chip_detail{"PICK",         chip_type::woodstock_pick,
                                   pick_registers, pick_event_fn,
                                   pick_cycle,     pick_restore_fault};

}  // namespace

chip* pick_install(sim_handle& sim, plugin_module* module, chip_type, int, int) {
    if (sim.arch != arch_woodstock) {
        std::fputs("PICK only supports Woodstock architecture\n", stderr);
        return nullptr;
    }
    woodstock_state& r = woodstock(sim);
    const char_gen* chargen = calcdef_get_char_gen(*sim.definition, "pick");
    // Without a character set nothing could be drawn, and a second printer would take over the
    // words and the register of the first.
    if (!chargen || r.pick_chip) return nullptr;
    // The pointer must be set before pick_of is used, which reads it.
    r.pick_chip = &install_chip<pick>(sim, module, pick_chip_detail);
    pick& p = pick_of(r);
    p.chargen = chargen;
    p.width = sim.platform == platform_clyde ? widest : 20;
    empty(p);

    r.ram_present[keys] = true;
    // The write function does nothing on purpose: without one, write_c would store C in the memory
    // cell behind the register.
    r.port[keys] = {pick_read, [](sim_handle&, woodstock_state&) {}};
    r.op_table[01120] = op_print_home;
    r.op_table[01220] = op_print_cr;
    r.op_table[01320] = op_key;
    for (const size_t word : {01420, 01520, 01620, 01720}) r.op_table[word] = op_print_digits;
    r.op_table[01660] = op_print_characters;
    // The paper button starts out as not pressed.
    sim_event(sim, *r.act_chip, event_set_flag, flag_1, 0);
    return r.pick_chip;
}

// A calculator without the printer has no keys waiting here, so it counts as empty.
bool pick_key_buffer_empty(sim_handle& sim) {
    const woodstock_state& r = woodstock(sim);
    return !r.pick_chip || pick_of(r).key_count == 0;
}
