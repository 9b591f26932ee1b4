// The board's serial flash: commands that begin when it is selected, and take effect when it is
// not selected any more.
#include <algorithm>

#include "engine/lowpower/board_parts.h"

namespace {

enum : uint8_t {
    write_status = 0x01,
    page_program = 0x02,
    read_data = 0x03,
    write_disable = 0x04,
    read_status = 0x05,
    write_enable = 0x06,
    sector_erase = 0x20,
};
constexpr uint8_t busy_bit = 0x01, enabled_bit = 0x02;
constexpr int first_data = 5;  // after the command and three bytes of address

// The chip is busy while the processor's cycle counter is below a deadline, so no step has to
// clear the state. The flash array itself changes at once when a command finishes; only the status
// lags behind.
bool busy(const lp_board& b) { return b.pic.cycle < b.sst_busy_until; }
void keep_busy(lp_board& b, unsigned cycles) { b.sst_busy_until = b.pic.cycle + cycles; }

bool is_protected(const lp_board& b, uint32_t address) {
    constexpr struct {
        uint32_t from, to;
    } ranges[16] = {{},
                    {0x70000, 0x80000},
                    {0x60000, 0x80000},
                    {0x40000, 0x80000},
                    {0, 0x10000},
                    {0, 0x20000},
                    {0, 0x40000},
                    {0, 0x80000},
                    {0x70000, 0x80000},
                    {0x60000, 0x80000},
                    {0x40000, 0x80000},
                    {0, 0x20000},
                    {0, 0x10000}};
    // Bits 2 to 5 of the status pick the row: status 0x04 gives row 1, which protects 0x70000 to
    // 0x7FFFF. Row 0 and the unlisted rows 13 to 15 are empty ranges and protect nothing.
    const auto& range = ranges[b.sst_status >> 2 & 15];
    return address >= range.from && address < range.to;
}

uint8_t read_byte(const lp_board& b, uint32_t address) {
    constexpr uint32_t blocks = 0x6D000, blocks_end = 0x6DA00, block = 128;
    if (busy(b)) return 0xFF;
    const uint8_t byte = b.flash[address];
    if (byte || address < blocks || address >= blocks_end) return byte;
    // The firmware clears blocks that it gives up, and takes them for erased ones later.
    const auto first = b.flash.begin() + address / block * block;
    // A zero reads as erased only when its whole 128-byte block is zero, so a lone zero among
    // other data still reads as 0. Address 0x6D085 tests 0x6D080 to 0x6D0FF.
    return std::all_of(first, first + block, [](uint8_t other) { return !other; }) ? 0xFF : 0;
}

// Where the firmware keeps the number of the model that it plays.
void note_model(lp_board& b) {
    constexpr uint32_t model_at = 0x6F003, area = 0x6F000;
    const uint32_t address = b.sst_address & 0x7FFFF;
    // The distance from the start address to the model's byte wraps within 256 bytes, as the
    // programming does: a start at 0x6F0FE gives 5, so at least six bytes must have been sent to
    // reach it.
    const uint32_t offset = (model_at - address) & 0xFF;
    if ((address & 0x7FF00) != area || offset >= b.sst_count) return;
    if (lp_model_fits(b.board_type, b.flash[model_at])) b.type = b.flash[model_at];
}

void program(lp_board& b) {
    const uint32_t address = b.sst_address & 0x7FFFF;
    if (!(b.sst_status & enabled_bit) || busy(b) || !b.sst_count || is_protected(b, address))
        return;
    // Programming can only clear bits, hence the AND, and the address wraps within its 256-byte
    // page: four bytes from 0x123FE go to 0x123FE, 0x123FF, 0x12300 and 0x12301.
    for (uint32_t n = 0; n < b.sst_count; ++n)
        b.flash[((address + n) & 0xFF) | (address & 0x7FF00)] &= b.sst_data[n];
    note_model(b);
    ++b.writes;
    keep_busy(b, 6000);
}

void erase(lp_board& b) {
    constexpr uint32_t sector = 4096;
    const uint32_t address = b.sst_address & 0x7F000;
    // sst_pos is the position of the next byte, so 5 means that the command and all three address
    // bytes have come.
    if (!(b.sst_status & enabled_bit) || busy(b) || b.sst_pos < first_data ||
        is_protected(b, address))
        return;
    std::fill_n(b.flash.begin() + address, sector, 0xFF);
    ++b.writes;
    keep_busy(b, 180000);
}

void finish_command(lp_board& b) {
    constexpr unsigned active = 80000;
    switch (b.sst_command) {
        case write_status:
            if (!(b.sst_status & enabled_bit) || busy(b) || b.sst_pos <= 2) return;
            // The mask 0xFC also drops the enabled bit, so the next write needs a new
            // write_enable.
            b.sst_status = static_cast<uint8_t>((b.sst_data[0] & 0xFC) | (b.sst_status & busy_bit));
            return keep_busy(b, 20000);
        case page_program:
        case sector_erase:
            b.flash_active_until = b.pic.cycle + active;
            b.sst_command == page_program ? program(b) : erase(b);
            // This is reached even when program or erase refused to act, so either command uses up
            // the write enable.
            [[fallthrough]];
        case write_disable:
            b.sst_status &= static_cast<uint8_t>(~enabled_bit);
            return;
        case write_enable:
            if (!busy(b)) b.sst_status |= enabled_bit;
            return;
    }
}

}  // namespace

void lp_select_flash(lp_board& b, bool selected) {
    if (selected == b.sst_selected) return;
    // The command takes effect before anything is reset. Position, count and address are cleared
    // only at the next selection, so finish_command still finds all that was sent.
    if (!selected) finish_command(b);
    b.sst_selected = selected;
    if (!selected) return;
    b.sst_pos = 1;
    b.sst_command = 0;
    b.sst_count = 0;
    b.sst_address = 0;
}

uint8_t lp_flash_byte(lp_board& b, uint8_t sent) {
    const int pos = b.sst_pos;
    if (b.sst_pos < 0xFFFF) ++b.sst_pos;  // a read may go on through the whole chip
    if (pos == 1) {
        b.sst_command = sent;
        b.sst_count = 0;
        b.sst_address = 0;
        return 0;
    }
    switch (b.sst_command) {
        case read_status:
            return b.sst_status | (busy(b) ? busy_bit : 0);
        case write_status:
            if (pos == 2) b.sst_data[0] = sent;
            return 0;
        case page_program:
        case read_data:
        case sector_erase:
            break;
        default:
            return 0;
    }
    if (pos < first_data) {
        b.sst_address = (b.sst_address << 8 | sent) & 0xFFFFFF;
    } else if (b.sst_command == read_data) {
        const uint32_t address = b.sst_address;
        b.sst_address = (address + 1) & 0xFFFFFF;
        return read_byte(b, address & (lp_flash_size - 1));
    } else if (b.sst_command == page_program && b.sst_count < b.sst_data.size()) {
        b.sst_data[b.sst_count++] = sent;
    }
    return 0;
}
