// The HP-10 has no printer chip: its processor collects the characters of a line and prints them.
#include "engine/printer_font.h"
#include "engine/woodstock/woodstock.h"

namespace {

using state = woodstock_state;

// The printer's characters by their 6-bit codes; digit d is 4d + 3. Those without a shape are
// blank.
constexpr char characters[64 + 1] =
    " Y=0LM 1G >2OH 3P *4RFZ5S?x6T  7"
    "%  8JX>9A#K.Bb/-Cc/+Dd #Ee  Iix ";

// Characters are filled in from the right, so position counts down from width. While it still
// equals width nothing has been collected, and no line is sent or counted.
void flush(state& r) {
    hp10_printer& printer = r.hp10;
    if (printer.position == hp10_printer::width) return;
    printed_line line;
    line.columns.resize(7 * hp10_printer::width);
    auto column = line.columns.begin();
    for (const uint8_t code : printer.buffer) {
        const auto& glyph = helios_chargen[static_cast<size_t>(characters[code & 63])];
        // Each character takes seven columns and its glyph starts at the second, which leaves the
        // first one blank.
        std::copy(glyph.begin(), glyph.end(), column + 1);
        column += 7;
    }
    sim_send_chip_msg_to_gui(*r.act_chip, std::move(line));
    const uint32_t lines = printer.lines + 1;
    // The reset empties the buffer and the position together, so the running count of lines is
    // taken out before it and put back after.
    printer = {};
    printer.lines = lines;
}

void op_keys_to_a(sim_handle&, state& r, int) {
    const uint64_t mode = r.key_lines_2 & 1 ? 1 : r.key_lines_2 & 4 ? 2 : 4;
    put(r.a, field(1, 2), mode << 4);
}

void op_print(sim_handle&, state& r, int) {
    flush(r);
    r.s |= status(3);
}

void op_print_and_test_key(sim_handle&, state& r, int) {
    flush(r);
    // A key read through op_register_15_to_c leaves key_buf at -1, so the same press is not
    // reported again.
    if (r.key_flag && r.key_buf > 0) r.s |= status(3);
}

void op_self_test(sim_handle& sim, state& r, int) {
    r.s &= static_cast<uint16_t>(~status(5));
    woodstock_return(sim, r);
}

// Characters and digits arrive from the right, and a blank ends them.
void op_print_alpha(sim_handle&, state& r, int) {
    hp10_printer& printer = r.hp10;
    uint64_t rest = r.c;
    // Nine codes of six bits use 54 of C's 56 bits. What no longer fits at the left end of the
    // line is dropped.
    for (int n = 0; n < 9 && printer.position > 0; ++n, rest >>= 6) {
        const uint8_t code = rest & 63;
        printer.buffer[static_cast<size_t>(--printer.position)] = code;
        if (code == hp10_printer::blank) return;
    }
}

void op_print_numeric(sim_handle&, state& r, int) {
    hp10_printer& printer = r.hp10;
    // The blank that ended a preceding op_print_alpha is given up: with it at position 12,
    // position becomes 13 and the first digit overwrites it.
    if (printer.position < hp10_printer::width &&
        printer.buffer[static_cast<size_t>(printer.position)] == hp10_printer::blank)
        ++printer.position;
    // Digit 15 ends the number. Digit 7 becomes code 31, the character 7, and digit 10 becomes
    // code 43, the point.
    for (int n = 0; n < 14 && printer.position > 0 && digit_of(r.c, n) != 15; ++n)
        printer.buffer[static_cast<size_t>(--printer.position)] =
            static_cast<uint8_t>(4 * digit_of(r.c, n) + 3);
}

// Address 255 holds the last key, once.
void op_register_15_to_c(sim_handle& sim, state& r, int word) {
    if (r.ram_addr != 255) return op_register_to_c(sim, r, word);
    put(r.c, field(0, 2), r.key_buf < 0 ? 0 : static_cast<uint64_t>(r.key_buf) << 4);
    r.key_buf = -1;
}

}  // namespace

// These entries must go in after the general ones, since they replace some of them, such as the
// ROM checksum at 01460 and operand 15 of "register -> c" at 01770.
void hp10_enter_instructions(std::array<woodstock_op, 1024>& table) {
    table[00120] = op_keys_to_a;
    table[01120] = table[01220] = op_print;
    table[01320] = op_print_and_test_key;
    table[01460] = op_self_test;
    table[01660] = op_print_alpha;
    table[01720] = op_print_numeric;
    table[01770] = op_register_15_to_c;
}
