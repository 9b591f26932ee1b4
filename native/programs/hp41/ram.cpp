/*
 * Maps HP-41 registers to a flat run of program bytes and back. read_ram copies what the simulator
 * has, and valid_layout must accept the image before its addresses are used, as the index
 * operators check nothing. Programs lie from below the curtain down to the .END., so addresses
 * fall while positions rise. commit_program writes back only the registers that differ.
 */
#include "programs/hp41/ram.h"

#include <algorithm>

#include "engine/memory.h"
#include "engine/tables.h"
#include "programs/hp41/code.h"

namespace {

constexpr int main_memory = 0x0C0, main_memory_end = 0x200;
constexpr int returns_register = 11, pointer_register = 12, pointers_register = 13,
              line_register = 15;
constexpr uint64_t status_pointer_in_rom = 1 << 10;

// Gives false in every case, so that commit_program can return it directly. Registers from end
// upward were not changed yet and are left out.
bool put_back(sim_handle& sim, const hp41_ram_image& before, const hp41_ram_image& now, int end) {
    for (int address = 0; address < end; ++address)
        if (before.has(address) && before[address] != now[address])
            sim_write_ram(sim, address, before[address]);
    return false;
}

}  // namespace

// Starts with byte 6 of the register below the curtain. A curtain at 0x1A0 and an .END. at 0x19E
// give 14 bytes.
hp41_bytes hp41_ram_image::programs() const {
    hp41_bytes bytes;
    for (int address = curtain() - 1; address >= end(); --address)
        for (int n = hp41_register_bytes - 1; n >= 0; --n)
            bytes.push_back(static_cast<uint8_t>(byte(address, n)));
    return bytes;
}

// The length must be a multiple of seven, since a last register filled in part would hold its
// bytes too low. The room below the old .END. must be known to be free. With the curtain at 0x1A0,
// 14 bytes fill 0x19F and 0x19E, and 0x19E becomes the new end.
void hp41_ram_image::set_programs(const hp41_bytes& bytes) {
    const int top = curtain();
    for (int address = end(); address < top; ++address) (*this)[address] = 0;
    int address = top;
    for (size_t at = 0; at < bytes.size(); ++at) {
        if (at % hp41_register_bytes == 0) (*this)[--address] = 0;
        (*this)[address] = (*this)[address] << 8 | bytes[at];
    }
    uint64_t& pointers = (*this)[pointers_register];
    // Only the low twelve bits change; the curtain in the bits above must survive.
    pointers = (pointers & ~uint64_t{0xFFF}) | static_cast<uint64_t>(address);
}

std::optional<int> hp41_ram_image::pointer() const {
    const auto pointer = static_cast<int>((*this)[pointer_register] & 0xFFFF);
    // The upper four of the 16 bits number the byte, the lower twelve the register. Byte 6 of the
    // register below the curtain is position 0, its byte 0 is position 6.
    const int address = pointer & 0xFFF, n = pointer >> 12;
    if (pointer_in_rom || n >= hp41_register_bytes || address < end() || address >= curtain())
        return std::nullopt;
    return hp41_register_bytes * (curtain() - address) - n - 1;
}

void hp41_ram_image::set_pointer(std::optional<int> position) {
    uint64_t& pointer = (*this)[pointer_register];
    pointer &= 0xFFFF;
    if (position && !pointer_in_rom) {
        // The reverse of pointer(): position 0 gives byte 6 below the curtain, and -1 gives byte 0
        // of the curtain register itself.
        const int byte = hp41_register_bytes * curtain() - 1 - *position;
        pointer =
            static_cast<uint64_t>(byte % hp41_register_bytes << 12 | byte / hp41_register_bytes);
    }
    (*this)[returns_register] = 0;
    (*this)[line_register] |= 0xFFF;
}

std::optional<hp41_ram_image> read_ram(sim_handle& sim) {
    if (sim.platform != platform_coconut || sim.chips.empty()) return std::nullopt;
    hp41_ram_image ram;
    const int installed = std::min(sim_get_max_ram_addr(sim), hp41_registers);
    // A register that cannot be read stays zero and is marked absent, so later writes pass it by.
    for (int address = 0; address < installed; ++address)
        if (const auto value = sim_read_ram(sim, address)) {
            ram[address] = *value;
            ram.present[static_cast<size_t>(address)] = true;
        }
    ram.pointer_in_rom = sim_register(*sim.chips.front(), "s").value_or(0) & status_pointer_in_rom;
    return ram;
}

bool valid_layout(const hp41_ram_image& ram) {
    const int end = ram.end(), curtain = ram.curtain();
    // Must come before the byte tests: a damaged pointer may be as high as 0xFFF, far outside the
    // 1024 registers.
    if (end < main_memory || end >= curtain || curtain > main_memory_end) return false;
    for (int address = end; address < curtain; ++address)
        if (!ram.has(address)) return false;
    return ram.byte(end, 2) >> 4 == 0xC && ram.byte(end, 0) & 0x20;
}

bool is_whole_memory(const hp41_ram_image& ram) {
    const bool used = std::ranges::any_of(ram.registers, [](uint64_t value) { return value != 0; });
    return !used || (valid_layout(ram) && is_hp41_memory(ram.programs()));
}

int free_address(const hp41_ram_image& ram) {
    constexpr int key_assignment = 0xF;
    int address = main_memory;
    while (address < ram.end() && ram.has(address) && ram[address] != 0) {
        // A key assignment takes one register; a buffer tells its length in byte 5. Two
        // assignments from 0x0C0 and a buffer of 3 lead to 0x0C5.
        const int size = ram.byte(address, 6) >> 4 == key_assignment ? 1 : ram.byte(address, 5);
        // A length of zero would keep the loop in place for good.
        if (size == 0) break;
        address += size;
    }
    // A buffer's length may point past the .END.
    return std::min(address, ram.end());
}

bool commit_program(sim_handle& sim, const hp41_ram_image& before, const hp41_ram_image& now) {
    for (int address = 0; address < hp41_registers; ++address)
        if (before.has(address) && before[address] != now[address] &&
            !sim_write_ram(sim, address, now[address]))
            return put_back(sim, before, now, address);
    return true;
}
