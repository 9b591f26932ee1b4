// A fingerprint of the program memory, to notice that a program has changed.
#include "engine/digits.h"
#include "engine/lowpower/lowpower.h"
#include "engine/record.h"
#include "engine/stepping_firmware.h"

namespace {

// A register that cannot be read counts as 0, so it does not interrupt the fingerprint.
uint64_t ram(sim_handle& sim, int number) { return program_ram(sim, number).value_or(0); }
int low_byte(uint64_t reg) { return static_cast<int>(reg & 0xFF); }

// Over the registers from `first` up to `end`.
uint64_t mix(sim_handle& sim, uint64_t hash, int first, int end) {
    constexpr uint64_t fnv_prime = 0x100'0000'01B3;
    // Each register is mixed in before the multiplication, as in FNV-1a but by whole words, so the
    // same values in another order give another number. An empty range returns the seed unchanged.
    for (int n = first; n < end; ++n) hash = (hash ^ ram(sim, n)) * fnv_prime;
    return hash;
}

uint64_t mix_hp41(sim_handle& sim, uint64_t hash) {
    constexpr int lowest = 192, highest = 512;
    const uint64_t limits = ram(sim, 13);
    // Register 13 holds the first register in its low 12 bits and the end in the next 12: 0x2000C0
    // gives 192 and 512, just inside the bounds.
    const int first = static_cast<int>(limits & 0xFFF),
              end = static_cast<int>(limits >> 12 & 0xFFF);
    if (first < lowest || end > highest) return 0;
    // Programs in modules are not in these registers, so a change in rom_changes has to alter the
    // number as well.
    return mix(sim, hash, first, end) ^ (sim.record ? sim.record->rom_changes : 0);
}

// The pointer stands among the HP-65's steps, but is none.
uint64_t mix_hp65(sim_handle& sim, uint64_t hash) {
    const auto length = static_cast<int>(program_register(sim, "hp65_length"));
    for (int n = 1; n < length; ++n) {
        const uint64_t cell = program_register(sim, "hp65_program", n);
        // Leaving out both pointer codes keeps the number steady while the pointer moves through
        // the program.
        if (cell != 071 && cell != 075) hash = hash * 257 + cell;
    }
    return hash;
}

uint64_t hp95c_programs(sim_handle& sim) {
    // Different shifts keep the four registers from simply trading places in the sum.
    return ram(sim, 49) + (ram(sim, 50) << 12) + (ram(sim, 57) << 24) +
           ((ram(sim, 60) & 0xFFFF'FFFF) << 36);
}

}  // namespace

uint64_t sim_program_storage_version(sim_handle& sim) {
    const bool board = qd_lp_present(sim);
    const program_firmware* firmware = board        ? program_firmware_of(sim)
                                       : sim.record ? sim.record->program.firmware
                                                    : nullptr;
    // On a board the seed depends on what is running, so equal memory under another program still
    // gives another number.
    const uint64_t seed = board ? static_cast<uint64_t>(qd_lp_running(sim) + 1) : 1;
    if (!firmware) return board ? seed : 0;
    switch (firmware->layout) {
        case program_layout::hp25:
        case program_layout::hp33:
            // The end is exclusive: registers 9 to 15 hold 7 x 7 = 49 steps. The HP-33's pointer
            // is in register 8 and stays out, or every step executed would look like a change.
            return mix(sim, seed, 9, 16);
        case program_layout::hp67:
            return mix(sim, seed, 16, 48);
        case program_layout::hp95c:
            return mix(sim, seed, 16, 48) ^ hp95c_programs(sim);
        case program_layout::hp29c:
            return mix(sim, seed, 32, 46);
        case program_layout::hp55:
            return mix(sim, seed, 35, 42);
        case program_layout::hp65:
            return mix_hp65(sim, seed);
        case program_layout::hp34c:
            // The program begins at the register named in the low byte of register 31 and ends at
            // 30. A start above that mixes in nothing.
            return mix(sim, seed, low_byte(ram(sim, 31)), 31);
        case program_layout::hp38e:
            // The shift binds tighter than the exclusive or. Registers 16 to 29 make 98 steps and
            // the top byte of register 8 brings the 99th; the pointer in its low byte is shifted
            // out.
            return mix(sim, seed, 16, 30) ^ ram(sim, 8) >> 48;
        case program_layout::hp38c:
            return mix(sim, seed, 16, 30) ^ ram(sim, 30) >> 48;
        case program_layout::hp10c:
            // Eleven registers make 77 steps, and the two top bytes of register 251 bring the
            // limit of 79.
            return mix(sim, seed, 240, 251) ^ ram(sim, 251) >> 40;
        case program_layout::hp12c:
            return mix(sim, seed, 240, 254) ^ ram(sim, 254) >> 48;
        case program_layout::hp11c:
            return mix(sim, seed, low_byte(ram(sim, 254)), 253);
        case program_layout::hp15c:
            return mix(sim, seed, low_byte(ram(sim, 22)), 256);
        case program_layout::hp41:
            return mix_hp41(sim, seed);
    }
    return 0;
}
