/*
 * Emulates the registers of the Expansion Pod. Each of four pointers has an even register for its
 * address and an odd one through which the memory at that address is read or written. The control
 * register sets the mode, without which no memory is reached, chooses the pointers that move on
 * after use, and starts a block move.
 */
#include "hp75/pod.h"

#include <algorithm>

#include "hp75/bus.h"

namespace {

constexpr int pointers_end = 8;  // even registers before it are pointers, odd ones their data
constexpr int control_register = 11, identity_register = 15;
constexpr uint8_t start_move = 0x02, move_upwards = 0x04;
constexpr uint32_t memory_mode = 2;

using pointer = std::array<uint8_t, 4>;

// The fourth byte is left out, as an address has 24 bits: 0x34, 0x12, 0x04 give 0x41234.
constexpr uint32_t number_of(const pointer& p) {
    return static_cast<uint32_t>(p[0] | p[1] << 8 | p[2] << 16);
}

void put(pointer& p, uint32_t value, int bytes) {
    for (int n = 0; n < bytes; ++n)
        p[static_cast<size_t>(n)] = static_cast<uint8_t>(value >> 8 * n);
}

// Banks 4 and 5 are the memory.
std::optional<size_t> place_of(const hp75_pod& pod, const pointer& p) {
    if (pod.mode != memory_mode || p[2] < 4 || p[2] > 5) return std::nullopt;
    // The pointer 0x41234 gives place 0x1234. With 32 KB, 0x48000 gives 0x8000, the first place
    // past the end.
    const size_t place = number_of(p) - 0x40000u;
    if (place >= pod.memory.size()) return std::nullopt;
    return place;
}

void advance(hp75_pod& pod, int p, int bytes) {
    auto& moved = pod.pointers[static_cast<size_t>(p)];
    // The bit is 0x08 for pointer 0 and 0x40 for pointer 3. Three bytes are stored, so the address
    // wraps at 24 bits. The callers come here even if the pointer leads to no memory.
    if (pod.status[0] & 8 << p) put(moved, number_of(moved) + static_cast<uint32_t>(bytes), 3);
}

// From pointer 0 to pointer 2, as many bytes as pointer 3 says, up to the memory's end either way.
void move_block(hp75_pod& pod) {
    const auto from = place_of(pod, pod.pointers[0]), to = place_of(pod, pod.pointers[2]);
    if (!from || !to || *from == *to) return;
    const size_t wanted = number_of(pod.pointers[3]);
    if (pod.status[0] & move_upwards) {
        const size_t count = std::min(wanted, pod.memory.size() - std::max(*from, *to));
        // One byte at a time from the low end, so an overlap repeats what was just written: from
        // place 0 to place 1 with 3 bytes wanted, A B C D becomes A A A A.
        for (size_t n = 0; n < count; ++n) pod.memory[*to + n] = pod.memory[*from + n];
    } else {
        // Place 0 is the last that can be moved: from 5 to 2, at most 3 bytes go.
        const size_t count = std::min(wanted, std::min(*from, *to) + 1);
        for (size_t n = 0; n < count; ++n) pod.memory[*to - n] = pod.memory[*from - n];
    }
}

}  // namespace

void hp75_set_pod(hp75_machine& m, int kb) {
    // Pointers, status and mode go back to their defaults too, also when only the size changes.
    m.pod = {};
    m.pod.kb = kb;
    m.pod.memory.resize(static_cast<size_t>(kb) * 1024);
}

void hp75_pod_write(hp75_machine& m, int number, uint64_t value, int bytes) {
    hp75_pod& pod = m.pod;
    if (!pod.kb) return;
    if (number < pointers_end && number % 2 == 0)
        return put(pod.pointers[static_cast<size_t>(number / 2)], static_cast<uint32_t>(value),
                   std::min(bytes, 3));
    if (number < pointers_end) {
        if (const auto place = place_of(pod, pod.pointers[static_cast<size_t>(number / 2)]))
            for (size_t n = 0; n < static_cast<size_t>(bytes); ++n)
                if (*place + n < pod.memory.size())
                    pod.memory[*place + n] = static_cast<uint8_t>(value >> 8 * n);
        return advance(pod, number / 2, bytes);
    }
    if (number != control_register) return;
    for (int n = 0; n < std::min(bytes, 3); ++n)
        pod.status[static_cast<size_t>(n)] = static_cast<uint8_t>(value >> 8 * n);
    // The mode is in bits 3 and 4 of the third byte, so 0x10 there selects memory_mode. A shorter
    // write leaves the mode alone.
    if (bytes >= 3) pod.mode = pod.status[2] >> 3 & 3;
    if (pod.status[0] & start_move) move_block(pod);
    // The move is complete within the write, so a later read finds the start bit clear.
    pod.status[0] &= static_cast<uint8_t>(~start_move);
}

uint64_t hp75_pod_read(hp75_machine& m, int number, int bytes) {
    hp75_pod& pod = m.pod;
    const uint64_t mask = hp75_bytes_mask(bytes);
    if (number < pointers_end && number % 2 == 0) {
        const pointer& p = pod.pointers[static_cast<size_t>(number / 2)];
        return (number_of(p) | static_cast<uint64_t>(p[3]) << 24) & mask;
    }
    if (number < pointers_end) {
        uint64_t value = 0;
        if (const auto place = place_of(pod, pod.pointers[static_cast<size_t>(number / 2)]))
            for (size_t n = 0; n < static_cast<size_t>(bytes) && *place + n < pod.memory.size();
                 ++n)
                value |= static_cast<uint64_t>(pod.memory[*place + n]) << 8 * n;
        // A read can move the pointer as a write does, so it is not without effect on the Pod.
        advance(pod, number / 2, bytes);
        return value;
    }
    constexpr uint64_t identity = 0x00'00'1C'E3'00'00'00'00, second_status = 0xC5;
    if (number == control_register)
        return (pod.status[0] | second_status << 8 | static_cast<uint64_t>(pod.status[2]) << 16 |
                static_cast<uint64_t>(pod.status[3]) << 24) &
               mask;
    return number == identity_register ? identity & mask : 0;
}
