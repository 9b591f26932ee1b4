/*
 * Works out the Capricorn's decimal arithmetic one byte of two digits at a time. All operations
 * share one loop that hands a carry from the lowest byte upwards; they differ in their step and in
 * the carry they start with. Subtraction starts with it set, because there a carry means that
 * nothing was borrowed.
 */
#include "hp75/capricorn/arithmetic.h"

namespace capricorn {
namespace {

// Goes through the bytes from the lowest on; `step` makes the new byte of each and hands the carry
// on to the next.
template <class Step>
sum each_byte(int bytes, bool carry, Step step) {
    uint64_t value = 0;
    // The step changes the carry through its reference. Its result may be negative or above 0xFF,
    // so it is cut to eight bits before it is put in place.
    for (int n = 0; n < bytes; ++n)
        value |= static_cast<uint64_t>(step(8 * n, carry) & 0xFF) << 8 * n;
    return {value, carry};
}

constexpr int low(uint64_t a, int shift) { return a >> shift & 0x0F; }
constexpr int high(uint64_t a, int shift) { return a >> shift & 0xF0; }
constexpr int byte(uint64_t a, int shift) { return a >> shift & 0xFF; }

int add_digits(int a, int b, bool& carry) {
    const int total = (a > 9 ? a - 8 : a) + b + carry;
    carry = total > 9;
    return carry ? total - 10 : total;
}

}  // namespace

sum decimal_add(uint64_t a, uint64_t b, int bytes) {
    return each_byte(bytes, false, [=](int at, bool& carry) {
        const int right = add_digits(low(a, at), low(b, at), carry);
        return add_digits(high(a, at) >> 4, high(b, at) >> 4, carry) << 4 | right;
    });
}

sum decimal_subtract(uint64_t a, uint64_t b, int bytes) {
    return each_byte(bytes, true, [=](int at, bool& carry) {
        // For 0x42 - 0x17 the right digit gives -5, less 6 is -11, and 0x30 - 11 = 0x25. The 6
        // skips the codes between 9 and 16 when a digit borrows; 0x60 does the same for the left
        // digit.
        int right = low(a, at) - low(b, at) - !carry;
        if (right < 0) right -= 6;
        const int all = high(a, at) - high(b, at) + right;
        carry = all >= 0;
        return carry ? all : all - 0x60;
    });
}

sum decimal_increment(uint64_t a, int bytes) {
    return each_byte(bytes, true, [=](int at, bool& carry) {
        // 0x99 goes to 0x90 + 16 = 0xA0, then to 0x100: the byte is 00 and the carry goes on.
        int right = low(a, at) + carry;
        if (right > 9) right += 6;
        int all = high(a, at) + right;
        if (all > 0x99) all += 0x60;
        carry = all > 0xFF;
        return all;
    });
}

sum decimal_decrement(uint64_t a, int bytes) {
    return each_byte(bytes, false, [=](int at, bool& carry) {
        // Here the carry means that the one is already taken off, and higher bytes stay as they
        // are. 0x40 becomes 0x40 - 7 = 0x39; 0x00 becomes 0x99 and leaves the work to the next
        // byte.
        if (carry) return byte(a, at);
        if (low(a, at)) return carry = true, byte(a, at) - 1;
        carry = high(a, at) != 0;
        return carry ? high(a, at) - 7 : 0x99;
    });
}

sum tens_complement(uint64_t a, int bytes) {
    return each_byte(bytes, true, [=](int at, bool& carry) {
        const int all = byte(a, at);
        // Zero bytes at the low end stay zero and keep the carry. The first other byte is taken
        // from a hundred, as 0x9A - 0x25 = 0x75 or 0xA0 - 0x30 = 0x70, and those above it from
        // 0x99. A carry at the end thus marks an operand of zero.
        if (carry && !all) return 0;
        const int result = (!carry ? 0x99 : low(a, at) ? 0x9A : 0xA0) - all;
        carry = result < 0;
        return result;
    });
}

uint64_t nines_complement(uint64_t a, int bytes) {
    return each_byte(bytes, false, [=](int at, bool&) { return 0x99 - byte(a, at); }).value;
}

}  // namespace capricorn
