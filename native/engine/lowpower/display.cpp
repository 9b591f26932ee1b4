// The display is lit one position at a time, and the same lines ask the keyboard for one row. This
// reads both out of what the firmware puts on the core's ports.
#include "engine/lowpower/board_parts.h"

namespace {

constexpr uint64_t shortest = 29;  // cycles; what is lit no longer is on its way to something else

void select_row(lp_board& b, uint8_t row) {
    if (row == b.scan.row) return;
    b.scan.row = row;
    lp_present_keys(b);
}

void woodstock(lp_board& b, uint8_t lata, uint8_t latd) {
    // By the three lower bits of port A, with bit 7 or with bit 6 set.
    constexpr uint8_t rows_7[] = {3, 4, 5, 2, 1, 12, 0, 0}, rows_6[] = {0, 0, 6, 7, 11, 10, 9, 8};
    auto& scan = b.scan;
    const auto light = [&](uint8_t segments) {
        if (!scan.row) return;
        scan.segments[scan.row - 1u] = segments;
        scan.driven = b.pic.cycle;
    };
    if (lata != scan.lata) {
        // What stood there already when the row was selected may have been meant for another one.
        if (scan.fresh && b.pic.cycle - scan.since > shortest) light(scan.latd);
        scan.lata = lata;
        scan.row = lata & 0x80 ? rows_7[lata & 7] : lata & 0x40 ? rows_6[lata & 7] : 0;
        scan.fresh = scan.row != 0;
        scan.since = b.pic.cycle;
        lp_present_keys(b);
    }
    if (latd == scan.latd) return;
    scan.latd = latd;
    if (scan.fresh) light(latd);
    scan.fresh = false;
}

// The position from 1, or 0. One of two drivers is on, and port D says which of its outputs.
uint8_t spice_slot(uint8_t lata, uint8_t latd) {
    constexpr uint8_t driver_7[] = {1, 11, 10, 9, 8, 7, 6, 0},
                      driver_6[] = {5, 4, 0, 0, 3, 0, 2, 0};
    if ((lata & 0xC0) == 0x80) return driver_7[latd & 7];
    return (lata & 0xC0) == 0x40 ? driver_6[latd & 7] : 0;
}

uint16_t spice_pattern(uint8_t lata, uint8_t latd, uint8_t late) {
    const int segments[] = {lata >> 5, late,      latd >> 6, late >> 2, latd >> 4,
                            lata >> 4, late >> 1, latd >> 5, latd >> 7};
    uint16_t pattern = 0;
    for (int n = 0; n < 9; ++n) pattern |= static_cast<uint16_t>((segments[n] & 1) << n);
    return pattern;
}

void spice(lp_board& b, uint8_t lata, uint8_t latd) {
    auto& scan = b.scan;
    const uint64_t now = b.pic.cycle;
    const uint8_t slot = spice_slot(lata, latd);
    if (slot != scan.slot) {
        if (scan.slot && now - scan.since > shortest) {
            const int left = scan.slot - 1;
            scan.segments[static_cast<size_t>(left)] = static_cast<uint8_t>(scan.pattern);
            scan.comma = static_cast<uint16_t>((scan.comma & ~(1 << left)) | (scan.pattern >> 8 & 1)
                                                                                 << left);
            scan.driven = now;
        }
        scan.slot = slot;
        scan.since = now;
        select_row(b, slot >= 2 && slot <= 8 ? static_cast<uint8_t>(9 - slot) : 0);
    }
    scan.pattern = slot ? spice_pattern(lata, latd, b.pic.mem[sfr::late]) : 0;
    scan.lata = lata;
    scan.latd = latd;
}

}  // namespace

void lp_scan_display(lp_board& b) {
    const uint8_t lata = b.pic.mem[sfr::lata], latd = b.pic.mem[sfr::latd];
    b.board_type == lp_spice ? spice(b, lata, latd) : woodstock(b, lata, latd);
}

// Five lines, pulled up; a pressed key pulls its column down.
void lp_present_keys(lp_board& b) {
    constexpr uint8_t columns = 0x3E;
    lp_pic_set_pins(b.pic, 1, static_cast<uint8_t>(~b.keys[b.scan.row]), columns);
}

void lp_board_key(lp_board& b, int row, int column, bool down) {
    if (row < 1 || row > 12 || column < 1 || column > 5) return;
    uint8_t& keys = b.keys[static_cast<size_t>(row)];
    keys = static_cast<uint8_t>(down ? keys | 1 << column : keys & ~(1 << column));
    lp_present_keys(b);
}

lp_display lp_board_display(const lp_board& b) {
    constexpr uint64_t longest_gap = 80000;  // 20 ms without a scan, and it is dark
    lp_display shown{};
    if (b.pic.sleeping || b.pic.cycle - b.scan.driven > longest_gap) return shown;
    for (size_t n = 0; n < lp_positions; ++n)
        shown[n] = static_cast<uint16_t>(b.scan.segments[n] | (b.scan.comma >> n & 1) << 8);
    return shown;
}
