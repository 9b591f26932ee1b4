/*
 * Puts the terminal on the HP-IL loop as a device that shows what it hears and can report its
 * status and identity. frame sorts what arrives: commands give or take the role of listener or
 * talker, ready frames assign addresses or start an answer, and data goes to the screen or calls
 * for the next byte of an answer. The value returned is the frame that travels on. An answer
 * therefore spreads over several calls, with role, status_left and next_of_name holding its
 * progress.
 */
#include "hp75/video.h"

#include <string_view>

#include "hp75/frames.h"

namespace {

// Roles, and what a talker answers in the low bits.
constexpr uint8_t listener = 0x80, talker = 0x40;
constexpr uint8_t awaits_listen = 0x20, awaits_talk = 0x10;  // its secondary address
// The kind lies in the two lowest bits of role, so giving the device a new role also ends its
// answer.
enum answer_kind { no_answer, one_byte, data_answer, text_answer };

// Bit 7 of both address and secondary.
constexpr uint8_t assigned = 0x80;
constexpr uint8_t default_address = 31;
constexpr uint8_t accessory_id = 0x32;
constexpr std::string_view name = "MC00701A\r\n";

using namespace hpil;

constexpr size_t header_size = 16;
constexpr uint8_t block_version = 1;

}  // namespace

void hp75_video::resize(int new_columns, int new_rows) {
    terminal.resize(new_columns, new_rows);
    // The terminal ignores sizes it cannot have, so the size is read back. Escape sequences can
    // change it later without changing these two, and clear_device returns to them.
    columns_ = terminal.now.columns;
    rows_ = terminal.now.rows;
}

void hp75_video::reset_address() { secondary = next_of_name = status_left = 0; }

void hp75_video::clear_device() {
    terminal.resize(columns_, rows_);
    terminal.reset_modes();
    terminal.clear();
}

// Bit 15 is set at all times. 40 columns and a hidden cursor, with the rest off, give 0x8009.
uint16_t hp75_video::status_word() const {
    const auto& now = terminal.now;
    return static_cast<uint16_t>(0x8000 | now.insert_cursor << 4 | !now.cursor_shown << 3 |
                                 now.alternate << 2 | now.eight_bit << 1 | (now.columns == 40));
}

void hp75_video::command(uint16_t in) {
    const auto become = [&](uint8_t direct, uint8_t waiting) {
        // With a secondary address the device only waits here, and takes the role when that
        // address follows.
        role = secondary & assigned ? waiting : direct;
    };
    // DCL clears in any role, SDC only a listener.
    if (in == dcl || (in == sdc && (role & listener))) return clear_device();
    if (in == ifc) {
        role = 0;
    } else if (in == aau) {
        address = default_address;
        reset_address();
    } else if (in == unl) {
        role &= static_cast<uint8_t>(~(listener | awaits_listen));
    } else if ((in & group) == lad) {
        if (is_own(in) && !(role & listener)) become(listener, awaits_listen);
    } else if ((in & group) == tad) {
        if (in != unt && is_own(in))
            become(talker, awaits_talk);
        else
            role &= listener | awaits_listen;
    } else if ((in & group) == sad && (role & (awaits_listen | awaits_talk))) {
        const bool own = (secondary & 0x1F) == (in & 0x1F);
        // A secondary address for another device ends the waiting and leaves no role.
        role = !own ? 0 : role & awaits_listen ? listener : talker;
    }
}

uint16_t hp75_video::ready(uint16_t in) {
    const bool free = !(address & assigned);
    const bool has_number = (in & 0x1F) != 0x1F;
    const auto own_number = static_cast<uint8_t>(in & 0x9F);
    if (free && has_number) {
        if ((in & group) == aad && !secondary) {
            address = static_cast<uint8_t>(in);
            // The next device on the loop finds the number after this one.
            return in + 1;
        }
        // The primary address is shared by devices with different secondary ones, so the frame
        // goes on with its number unchanged.
        if ((in & group) == aep && (secondary & assigned)) address = own_number;
        if ((in & group) == aes) {
            secondary = own_number;
            return in + 1;
        }
    }
    if ((role & (listener | talker)) != talker) return in;
    switch (in) {
        case nrd:
            // There is nothing more to send, so the next data frame is answered with ETO.
            next_of_name = status_left = 0;
            role = talker | one_byte;
            return in;
        case sst:
            // The word is kept, so that both bytes show the same moment even if the screen changes
            // in between. The high byte goes first.
            status = status_word();
            status_left = 1;
            next_of_name = 0;
            return answer(text_answer, status >> 8);
        case sdi:
            status_left = 0;
            // The first character goes out at once, and next_byte continues with the second.
            next_of_name = 1;
            return answer(text_answer, static_cast<uint8_t>(name[0]));
        case sai:
            return answer(one_byte, accessory_id);
        default:
            return in;
    }
}

// What is left of the answer, with the service request of the frame that came back.
uint16_t hp75_video::next_byte(uint16_t in) {
    const auto with_request = [&](int byte) {
        return answer(text_answer, static_cast<uint16_t>(byte | (in & service_request)));
    };
    if ((role & 3) == text_answer && status_left) {
        status_left = 0;
        return with_request(status & 0xFF);
    }
    if ((role & 3) == text_answer && next_of_name && next_of_name < name.size())
        return with_request(static_cast<uint8_t>(name[next_of_name++]));
    next_of_name = 0;
    return answer(no_answer, eto);
}

uint16_t hp75_video::data(uint16_t in) {
    if ((role & (listener | talker)) == listener) terminal.put(static_cast<uint8_t>(in));
    if ((role & (listener | talker)) != talker || !(role & 3)) return in;
    // A talker's byte has to come back as it was sent, apart from the service request. Otherwise
    // the answer breaks off with ETE.
    if ((in ^ last_sent) & ~service_request) return answer(no_answer, ete);
    return next_byte(in);
}

uint16_t hp75_video::frame(uint16_t in) {
    if (is_data(in)) return data(in);
    if (is_ready(in)) return ready(in);
    if (is_command(in)) command(in);
    return in;
}

std::vector<uint8_t> hp75_video::save() const {
    const auto low = [](int value) { return static_cast<uint8_t>(value); };
    std::vector<uint8_t> block{block_version, address,          secondary,      role,
                               next_of_name,  status_left,      low(last_sent), low(last_sent >> 8),
                               low(status),   low(status >> 8), low(columns_),  low(rows_)};
    // Twelve bytes are in use; zeros fill the rest up to where the terminal's block begins.
    block.resize(header_size);
    const auto screen = terminal.save();
    block.insert(block.end(), screen.begin(), screen.end());
    return block;
}

bool hp75_video::load(std::span<const uint8_t> block) {
    // The terminal's block is loaded last, because success there changes the screen, and a later
    // refusal would leave only half of the state restored. A next_of_name equal to the length is
    // valid: the name has been sent.
    if (block.size() < header_size || block[0] != block_version || block[4] > name.size() ||
        block[10] < 1 || block[10] > hp75_terminal::most_columns || block[11] < 1 ||
        block[11] > hp75_terminal::most_rows || !terminal.load(block.subspan(header_size)))
        return false;
    address = block[1];
    secondary = block[2];
    role = block[3];
    next_of_name = block[4];
    status_left = block[5] != 0;
    last_sent = static_cast<uint16_t>(block[6] | block[7] << 8);
    status = static_cast<uint16_t>(block[8] | block[9] << 8);
    columns_ = block[10];
    rows_ = block[11];
    return true;
}
