// The Capricorn's registers. R0 to R77 (octal, as everywhere with this processor) are bytes; below
// R40 they form pairs, from there on banks of eight.
#pragma once

#include <array>
#include <cstdint>

namespace capricorn {

enum flag : uint8_t {
    lsb = 0x01,  // the result is odd
    rdz = 0x02,  // its right digit is zero
    zero = 0x04,
    carry = 0x08,
    dcm = 0x10,  // decimal mode
    ovf = 0x20,
    ldz = 0x40,  // its left digit is zero
    msb = 0x80,
};

struct registers {
    // An operand that begins near R77 runs on into the eight bytes behind it.
    std::array<uint8_t, 72> r{};
    uint8_t arp = 0;  // names the register of the second operand,
    uint8_t drp = 0;  // and that of the first one, which takes the result
    uint8_t e = 0;    // the extend register, one digit
    uint8_t flags = 0;
    int len_dr = 1;  // bytes of an operand at DRP, less one

    uint16_t pair(unsigned n) const { return static_cast<uint16_t>(r[n] | r[n + 1] << 8); }
    void set_pair(unsigned n, unsigned value) {
        r[n] = static_cast<uint8_t>(value);
        r[n + 1] = static_cast<uint8_t>(value >> 8);
    }
    uint16_t pc() const { return pair(4); }
    uint16_t sp() const { return pair(6); }
    void set_pc(unsigned address) { set_pair(4, address); }
    void set_sp(unsigned address) { set_pair(6, address); }
    void set_drp(unsigned n) {
        drp = static_cast<uint8_t>(n);
        len_dr = static_cast<int>(n < 040 ? 1 - n % 2 : 7 - n % 8);
    }
};

}  // namespace capricorn
