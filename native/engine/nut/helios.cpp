// The printer collects bytes until a line is full or ends, and turns them into dots.
#include "engine/nut/helios.h"

#include <cstdio>

#include "base/log.h"
#include "base/text.h"
#include "engine/nut/nut.h"
#include "engine/printer_font.h"

namespace {

constexpr int helios_selpf = 9;
// In dots: 24 characters of 7 columns, or 12 in double width.
constexpr size_t line_width = 168;
constexpr size_t buffer_size = 43;

// Of a line, and in the last three bits of the bytes that change it.
enum mode_bit : uint8_t { lower_case = 1, column_mode = 2, double_width = 4 };

enum status_bit : uint16_t {
    status_command = 1 << 2,  // set by command FF, cleared by FE
    status_line_ended = 1 << 3,
    status_right_justify = 1 << 4,
    status_double_width = 1 << 5,
    status_column_mode = 1 << 6,
    status_lower_case = 1 << 7,
    status_printed_out = 1 << 8,
    status_paper_key = 1 << 12,
    status_print_key = 1 << 13,
    status_mode_switch = 3 << 14,
};

// The buffer holds bytes and not dots, because how many fit on a line depends on modes that change
// within it. Its first count bytes are in use, and mode applies to the first of them, while the
// status bits follow the last byte received.
struct helios_state {
    uint8_t flags = 6;  // that the processor can test
    uint16_t status = 0x0300;
    uint8_t mode = 0;  // where the buffer begins; that of the next bytes is in the status
    uint8_t count = 0;
    std::array<uint8_t, buffer_size> buffer{};
    const void* transport_owner = nullptr;
    std::function<void(uint8_t)> transport;

    void set(uint16_t bits, bool value) {
        status = static_cast<uint16_t>(value ? status | bits : status & ~bits);
    }
};

using dot_columns = std::vector<uint8_t>;

// Adds all the columns or none, so a character is never split between lines. Thus a line never
// grows beyond line_width, which the padding in helios_eol depends on.
bool put(dot_columns& line, std::span<const uint8_t> columns, const helios_state& h) {
    const size_t each = h.mode & double_width ? 2 : 1;
    if (line.size() + columns.size() * each > line_width) return false;
    for (const uint8_t column : columns) line.insert(line.end(), each, column);
    return true;
}

bool put_character(dot_columns& line, int code, const helios_state& h) {
    std::array<uint8_t, 7> columns{};
    const printer_glyph& glyph = helios_chargen[static_cast<size_t>(code)];
    // The glyph starts at the second column, which leaves the first one empty as a gap between
    // characters.
    std::copy(glyph.begin(), glyph.end(), columns.begin() + 1);
    return put(line, columns, h);
}

// What a byte stands for; false when the line has no room for it. Bytes 0xA0 and 0xB8 begin runs of
// spaces and of empty columns, which count down as they are used.
bool put_byte(dot_columns& line, uint8_t& byte, helios_state& h) {
    constexpr uint8_t spaces = 0xA0, columns = 0xB8, end_of_runs = 0xC0;
    if (byte < 0x80) {
        // In column mode the byte is itself a column of dots and not a character code.
        if (h.mode & column_mode) return put(line, {&byte, 1}, h);
        const bool lowered = h.mode & lower_case && byte >= 'A' && byte <= 'Z';
        return put_character(line, byte + (lowered ? 'a' - 'A' : 0), h);
    }
    if (byte < spaces || byte >= end_of_runs) {
        // Takes no room on the line and thus always succeeds; the low three bits replace the whole
        // mode.
        h.mode = byte & 7;
        return true;
    }
    constexpr uint8_t empty = 0;
    // The count is kept in the buffered byte itself. If 0xA3 finds room for two of its three
    // spaces, it stays behind as 0xA1 and the next line starts with the last one. Bytes below 0xB8
    // stand for spaces and those from there on for empty columns.
    for (; byte != spaces && byte != columns; --byte)
        if (byte < columns ? !put_character(line, ' ', h) : !put(line, {&empty, 1}, h))
            return false;
    return true;
}

// Prints as much of the buffer as one line holds and moves the rest to the front, including a
// partly used run. The mode reached at that point stays in h.mode, which is right for the byte
// that now comes first. An empty buffer still prints a blank line.
void helios_eol(chip& c, helios_state& h, bool right_justify) {
    dot_columns line;
    const auto end = h.buffer.begin() + h.count;
    auto next = h.buffer.begin();
    while (next != end && put_byte(line, *next, h)) ++next;
    std::copy(next, end, h.buffer.begin());
    h.count = static_cast<uint8_t>(end - next);
    if (!h.count) h.set(status_printed_out, true);
    // Fills the line to its full width, with the blank columns in front when it is to end at the
    // right edge.
    line.insert(right_justify ? line.begin() : line.end(), line_width - line.size(), 0);
    sim_send_chip_msg_to_gui(c, printed_line{std::move(line)});
}

void collect(chip& c, helios_state& h, uint8_t byte) {
    // Still full when wide spaces took the whole line.
    while (h.count == buffer_size) helios_eol(c, h, h.status & status_right_justify);
    if (!h.count) {
        // The first byte of an empty buffer starts under the modes that earlier bytes left in the
        // status. Once bytes are waiting, mode must not follow the status, or those already
        // buffered would print wrongly.
        h.mode = static_cast<uint8_t>((h.status & status_double_width ? double_width : 0) |
                                      (h.status & status_column_mode ? column_mode : 0) |
                                      (h.status & status_lower_case ? lower_case : 0));
        h.set(status_printed_out, false);
    }
    h.buffer[h.count++] = byte;
    // send passes on only bytes below 0xE0, so these are 0xD0 to 0xDF. For example, 0xD5 turns on
    // double width and lower case and turns off column mode for the bytes after it.
    if (byte >= 0xD0) {
        h.set(status_double_width, byte & double_width);
        h.set(status_column_mode, byte & column_mode);
        h.set(status_lower_case, byte & lower_case);
    }
    // A full buffer prints at once, without waiting for an end of line.
    if (h.count == buffer_size) helios_eol(c, h, h.status & status_right_justify);
}

void send(chip& c, helios_state& h, uint8_t byte) {
    // The receiver gets every byte, commands included, before the printer acts on it.
    if (h.transport) h.transport(byte);
    // Any byte other than the two line ends clears this again, so it tells about the latest byte
    // only.
    h.set(status_line_ended, byte == 0xE0 || byte == 0xE8);
    if (byte < 0xE0) return collect(c, h, byte);
    switch (byte) {
        case 0xE0:
        case 0xE8:
            return helios_eol(c, h, byte == 0xE8);
        case 0xFE:
        case 0xFF:
            return h.set(status_command, byte == 0xFF);
        case 0xFC:
        case 0xFD:
            std::printf("Helios: ROM self-test command %02x\n", byte);
            return;
        default:
            std::printf("Helios: unknown command %02x\n", byte);
    }
}

// Runs the words that the processor hands to the printer. The result matters only for words ending
// in 0x03, where peripheral_control copies it to the carry.
bool helios_pertct_op(sim_handle&, nut_reg& r, chip& c, int word) {
    helios_state& h = chip_data<helios_state>(c);
    // The top four bits number the flag, and only 0 to 2 exist: with flags at 6, word 0x083 asks
    // for flag 2 and gets true, while 0x003 gets false.
    if ((word & 0x3F) == 0x03 && word >> 6 < 3) return h.flags >> (word >> 6) & 1;
    switch (word) {
        case 0x005:
            return false;
        case 0x007:
            send(c, h, r.c & 0xFF);
            return false;
        case 0x03A:
            // The 16 status bits go to bits 40 to 55 of C, its four highest digits, and the rest
            // of C becomes zero.
            r.c = uint64_t{h.status} << 40;
            return false;
        default:
            break;
    }
    // A polling loop would repeat the message endlessly, so each program address reports once.
    if (r.reported[r.prev_pc]) return false;
    r.reported[r.prev_pc] = true;
    if ((word & 0x3F) == 0x03)
        report_once(stdout, format_text("Helios testing unknown flag %d\n", word >> 6));
    report_once(stderr,
                format_text("fatal error: Helios unrecognized instruction %04x at addr %04x\n",
                            static_cast<unsigned>(word), r.prev_pc));
    return false;
}

void press(nut_reg& r, helios_state& h, uint16_t key, bool down) {
    h.set(key, down);
    // Looks at both keys after the change: letting go of the last one does not wake the processor.
    if (h.status & (status_print_key | status_paper_key)) r.awake = true;
}

void turn_mode_switch(helios_state& h, uint32_t position) {
    // Positions 0, 1 and 2 become 0, 0x8000 and 0x4000 in the status.
    constexpr uint16_t positions[] = {0, 2 << 14, 1 << 14};
    if (position >= std::size(positions)) {
        warning("helios: invalid mode %d\n", static_cast<int>(position));
        return;
    }
    // Both bits are cleared first, as set() only adds bits and would otherwise mix the old
    // position with the new one.
    h.set(status_mode_switch, false);
    h.set(positions[position], true);
}

void helios_event_fn(sim_handle& sim, chip& c, chip_event_code code, uint32_t arg1, uint32_t) {
    helios_state& h = chip_data<helios_state>(c);
    switch (code) {
        case event_reset:
            // The old bytes need no wiping once count is zero, and collect loads the mode anew for
            // the first byte. The transport stays connected.
            h.count = 0;
            h.flags = 6;
            h.status = 0x0300;
            return;
        case event_printer_mode:
            return turn_mode_switch(h, arg1);
        case event_print_key:
            return press(nut(sim), h, status_print_key, arg1);
        case event_paper_key:
            return press(nut(sim), h, status_paper_key, arg1);
        case event_remove:
            // The handler dereferences helios_chip, so it must go together with the chip. Clearing
            // the pointer also lets helios_install succeed again.
            nut(sim).selpf_fcn[helios_selpf] = nullptr;
            nut(sim).helios_chip = nullptr;
            return;
        default:
            return;
    }
}

constexpr reg_detail helios_reg_detail[] = {
    reg<&helios_state::flags>("flags", 3, 2),
    reg<&helios_state::status>("status", 16, 2),
    reg<&helios_state::mode>("mode", 3, 16),
    reg<&helios_state::count>("count", 8, 16, buffer_size),
    reg<&helios_state::buffer>("buffer", 8, 16),
};

const chip_detail helios_chip_detail{"Helios printer", chip_type::nut_helios, helios_reg_detail,
                                     helios_event_fn};

}  // namespace

// Allows one printer for each simulator and returns null for a second one or for another
// architecture. The architecture is checked before the Nut registers are touched.
chip* helios_install(sim_handle& sim, plugin_module* module, chip_type, int, int) {
    if (sim.arch != arch_nut) {
        std::fputs("Helios only supports Nut architecture\n", stderr);
        return nullptr;
    }
    nut_reg& r = nut(sim);
    if (r.helios_chip) return nullptr;
    r.helios_chip = &install_chip<helios_state>(sim, module, helios_chip_detail);
    // Captures nothing and finds the printer through the handle it is given, so the same function
    // serves every simulator.
    r.selpf_fcn[helios_selpf] = [](sim_handle& of, int word) {
        return helios_pertct_op(of, nut(of), *nut(of).helios_chip, word);
    };
    return r.helios_chip;
}

// Connects a receiver, or disconnects the present one when given an empty function. A new receiver
// is refused while another is connected, so the old one has to be removed first.
bool helios_transport(chip& c, const void* owner, std::function<void(uint8_t)> receiver) {
    // The address of the detail record tells whether the chip is a Helios, and must match before
    // its data is read as helios_state.
    if (c.detail != &helios_chip_detail) return false;
    helios_state& h = chip_data<helios_state>(c);
    if (receiver && h.transport) return false;
    // Has to come before the move, after which receiver can no longer be tested.
    h.transport_owner = receiver ? owner : nullptr;
    h.transport = std::move(receiver);
    return true;
}

bool helios_transport_owned(chip& c, const void* owner) {
    if (c.detail != &helios_chip_detail) return false;
    const helios_state& h = chip_data<helios_state>(c);
    // Without a receiver nobody owns the transport, not even a caller that passes null.
    return h.transport && h.transport_owner == owner;
}
