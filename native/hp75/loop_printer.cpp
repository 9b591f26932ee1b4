/*
 * Acts as a printer on an HP-IL loop: a frame comes in through frame(), is sorted into ready,
 * command or data, and the frame to pass on is returned. Commands set the role, and the role
 * decides whether a data byte is text to print or the echo of an answer. Text gathers in a line
 * that feed() hands to the print function. A saved state holds the loop's side only, not a line
 * that is half full.
 */
#include "hp75/loop_printer.h"

#include <algorithm>
#include <string_view>

#include "engine/printer_font.h"
#include "hp75/frames.h"

using namespace hpil;

namespace {

// Answering has the bits of both other roles, so "role & talker" holds for a talker with or
// without an answer under way, while listening has to be tested with ==.
constexpr uint8_t listener = 0x80, talker = 0x40, answering = 0xC0;
constexpr uint8_t assigned = 0x80, default_address = 4;
constexpr uint8_t accessory_id = 0x40, all_is_well = 0x10;
constexpr std::string_view name = "LPRTER1";
constexpr size_t line_length = 24, character_width = 7;

}  // namespace

void hp75_printer::command(uint16_t in) {
    const bool own = (in & 0x1F) == (address & 0x1F);
    if (in == unl) {
        if (role == listener) role = 0;
    } else if ((in & group) == lad && own) {
        role = listener;
    } else if ((in & group) == tad) {
        // Another device's talk address, or UNT, ends this one's turn, even in the middle of an
        // answer.
        if (own && in != unt)
            role = talker;
        else if (role & talker)
            role = 0;
    } else if (in == ifc) {
        role = 0;
    } else if (in == aau) {
        address = default_address;
    }
}

uint16_t hp75_printer::ready(uint16_t in) {
    // Only a device without an address takes one; it hands on the next number for the device
    // behind it.
    if (in >= aad && in < aad + 0x1E && !(address & assigned)) {
        address = static_cast<uint8_t>(in);
        return in + 1;
    }
    if (!(role & talker)) return in;
    const auto answer = [&](uint8_t byte, uint8_t next) -> uint16_t {
        role = answering;
        next_of_name = next;
        return byte;
    };
    switch (in) {
        case nrd:
            // Drops the rest of the name, so the byte that is still under way is followed by the
            // end.
            next_of_name = 0;
            return in;
        case sst:
            return answer(status = all_is_well, 0);
        case sdi:
            return answer(static_cast<uint8_t>(name[0]), 1);
        case sai:
            return answer(accessory_id, 0);
        default:
            return in;
    }
}

uint16_t hp75_printer::frame(uint16_t in) {
    if (is_ready(in)) return ready(in);
    if (is_command(in)) {
        command(in);
    } else if (is_data(in) && role == listener) {
        receive(static_cast<uint8_t>(in));
    } else if (is_data(in) && role == answering) {
        // The device's own byte has come round and calls for the next. After SDI, "L" goes out
        // with next_of_name 1; "1" is sent from index 6, and at 7 ETO ends the answer.
        if (next_of_name && next_of_name < name.size())
            return static_cast<uint8_t>(name[next_of_name++]);
        next_of_name = 0;
        role = talker;
        return eto;
    }
    return in;
}

void hp75_printer::feed() {
    if (print) print(line);
    line.clear();
}

// A carriage return prints, also nothing; a line feed behind it belongs to it.
void hp75_printer::receive(uint8_t byte) {
    constexpr uint8_t line_feed = 10, form_feed = 12, carriage_return = 13;
    if (byte >= ' ') {
        // A full line waits for its 25th character, so 24 characters and a carriage return print
        // one line, not two.
        if (line.size() == line_length) feed();
        line += static_cast<char>(byte);
    } else if (byte == carriage_return) {
        feed();
    } else if (byte == line_feed) {
        // After CR LF LF the first line feed does nothing and the second prints an empty line.
        if (!line.empty() || !returned) feed();
    } else if (byte == form_feed) {
        if (!line.empty()) feed();
        feed();
    }
    returned = byte == carriage_return;
}

std::vector<uint8_t> hp75_printer::save() const {
    std::vector<uint8_t> block{'I', 'L', 2, 'P', status, address, role, next_of_name};
    block.resize(block_size);
    return block;
}

bool hp75_printer::load(std::span<const uint8_t> block) {
    constexpr uint8_t signature[] = {'I', 'L', 2, 'P'};
    if (block.size() != block_size || !std::ranges::equal(block.first(4), signature) ||
        block[7] > name.size())
        return false;
    status = block[4];
    address = block[5];
    role = block[6] & answering;
    next_of_name = block[7];
    return true;
}

std::vector<uint8_t> hp75_line_dots(const std::string& line) {
    constexpr uint8_t unknown = 63;
    std::vector<uint8_t> dots(line_length * character_width);
    for (size_t n = 0; n < std::min(line.size(), line_length); ++n) {
        const auto code = static_cast<uint8_t>(line[n]);
        // Each glyph starts one column into its cell: that of the third character at 2 * 7 + 1 =
        // 15.
        std::ranges::copy(helios_chargen[code < 128 ? code : unknown],
                          dots.begin() + static_cast<ptrdiff_t>(n * character_width + 1));
    }
    return dots;
}
