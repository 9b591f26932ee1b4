// Where a program stands and how deep in subroutines, read from the calculator's own registers.
#include <algorithm>

#include "engine/digits.h"
#include "engine/stepping_firmware.h"

namespace {

hp41_step_fn hp41_pointer_step = nullptr;
hp41_step_fn hp41_rom_step = nullptr;

uint64_t ram(sim_handle& sim, int number) { return program_ram(sim, number).value_or(0); }

uint64_t bits(uint64_t value, int first, int last) {
    return value >> first & ((uint64_t{1} << (last - first + 1)) - 1);
}

// Two decimal digits from digit 3 on.
int decimal_step(uint64_t reg) {
    const int units = digit_of(reg, 3), tens = digit_of(reg, 4);
    return units > 9 || tens > 9 ? 0 : tens * 10 + units;
}

// The HP-67 and HP-29C fill their registers from the highest down, seven steps each; a pointer is a
// register and a place in it.
int step_below(int highest_register, uint64_t pointer) {
    const auto reg = static_cast<int>(pointer & 0xFF), place = digit_of(pointer, 2);
    if (!(pointer & 0xFFF) || reg > highest_register || place > 6) return 0;
    return 7 * (highest_register + 1 - reg) - place;
}

// The HP-34C and HP-11C the same, from the place that follows the registers of the program.
int step_from(int top, uint64_t pointer, int gap = -1) {
    const auto reg = static_cast<int>(pointer & 0xFF), place = digit_of(pointer, 2);
    if (reg > top || reg == gap || place < 1 || place > 7) return 0;
    return 7 * (top - reg - (reg < gap)) + place;
}

// The financial calculators have a byte: the place, and the register below it.
int financial_step(uint64_t pointer) {
    const int place = digit_of(pointer, 1), reg = digit_of(pointer, 0);
    return place < 7 ? place + 7 * (15 - reg) - 5 : 0;
}

int hp38e_step(uint64_t pointer) { return (pointer & 0xFF) == 0x10 ? 1 : financial_step(pointer); }

int hp10c_step(uint64_t pointer) {
    const int place = digit_of(pointer, 1), reg = digit_of(pointer, 0);
    return place < 7 && reg <= 12 ? place - 7 * reg + 80 : 0;
}

// Steps of the HP-15C take one byte or two, so they are counted from the first.
int hp15c_step(sim_handle& sim) {
    constexpr int top = 255, bytes = 7, two_byte_prefix = 15;
    const uint64_t pointer = ram(sim, 23);
    const int place = digit_of(pointer, 2);
    if (place < 1 || place > bytes) return 0;
    const int target = place - 1 + bytes * (top - static_cast<int>(pointer & 0xFF));
    int step = 0;
    for (int at = 0; at <= target;) {
        const auto reg = program_ram(sim, top - at / bytes);
        if (!reg) return 0;
        ++step;
        if (at == target) return step;
        at += digit_of(*reg, 2 * (at % bytes)) == two_byte_prefix ? 2 : 1;
    }
    return 0;
}

// The HP-65's pointer stands among the steps; while it searches there are two.
int hp65_step(sim_handle& sim) {
    constexpr uint64_t search_pointer = 071, pointer = 075, usual_length = 102;
    const uint64_t length = program_register(sim, "hp65_length");
    if (length != usual_length && length != usual_length + 1) return 0;
    int step = 0;
    for (int n = 1; n < static_cast<int>(length); ++n) {
        const uint64_t cell = program_register(sim, "hp65_program", n);
        if (cell == (length == usual_length ? pointer : search_pointer)) return step;
        if (cell != pointer && cell != search_pointer) ++step;
    }
    return 0;
}

program_position hp41_position(sim_handle& sim, bool at_hook) {
    if (!hp41_pointer_step || !hp41_rom_step) return {};
    constexpr uint64_t runs_in_rom = 1 << 10;
    if (at_hook)
        return program_register(sim, "s") & runs_in_rom ? hp41_rom_step(sim, true)
                                                        : hp41_pointer_step(sim, true);
    const program_position in_ram = hp41_pointer_step(sim, false);
    return in_ram.step ? in_ram : hp41_rom_step(sim, false);
}

// The HP-95C counts from the start of the program that the pointer is in.
program_position hp95c_position(sim_handle& sim) {
    const uint64_t current = ram(sim, 58);
    const int step = step_below(47, ram(sim, 61)) - step_below(47, current >> 12);
    return {static_cast<uint32_t>(bits(current, 48, 49)), static_cast<uint32_t>(std::max(step, 0))};
}

int step_of(sim_handle& sim, program_layout layout) {
    switch (layout) {
        case program_layout::hp25:
            return decimal_step(program_register(sim, "m1"));
        case program_layout::hp55:
            return decimal_step(program_register(sim, "c"));
        case program_layout::hp33:
            return decimal_step(ram(sim, 8));
        case program_layout::hp67:
            return step_below(47, ram(sim, 61));
        case program_layout::hp29c:
            return step_below(45, program_register(sim, "m2"));
        case program_layout::hp34c:
            return step_from(30, ram(sim, 47), 15);
        case program_layout::hp11c:
            return step_from(252, ram(sim, 255));
        case program_layout::hp15c:
            return hp15c_step(sim);
        case program_layout::hp65:
            return hp65_step(sim);
        case program_layout::hp38e:
            return hp38e_step(ram(sim, 8));
        case program_layout::hp38c:
            return financial_step(ram(sim, 30));
        case program_layout::hp12c:
            return financial_step(ram(sim, 254));
        case program_layout::hp10c:
            return hp10c_step(ram(sim, 251));
        case program_layout::hp41:
        case program_layout::hp95c:
            break;
    }
    return 0;
}

// Whether the firmware has moved the pointer on before it executes a step.
bool pointer_runs_ahead(sim_handle& sim, program_layout layout) {
    using enum program_layout;
    constexpr uint64_t moved_on = 1 << 12;
    return (layout == hp38e || layout == hp38c || layout == hp10c || layout == hp12c) &&
           program_register(sim, "s") & moved_on;
}

// Entries of a packed stack, up to the highest that is in use.
int used_entries(uint64_t stack, int entry_bits) {
    int count = 0;
    for (; stack; stack >>= entry_bits) ++count;
    return count;
}

// Seven returns of three digits, the fourth across both registers. The upper register holds other
// things below them; there the lowest digit of a return tells that it is in use.
int voyager_depth(uint64_t upper, uint64_t lower) {
    if (digit_of(upper, 4)) return 7;
    if (digit_of(upper, 7)) return 6;
    if (digit_of(upper, 10)) return 5;
    if (digit_of(upper, 13)) return 4;
    return used_entries(lower >> 12, 12);
}

// Six returns of two bytes, across two registers.
int hp41_depth(uint64_t upper, uint64_t lower) {
    return 3 + (bits(upper, 48, 55) || bits(lower, 0, 7)) + (bits(upper, 32, 47) != 0) +
           (bits(upper, 16, 31) != 0) - !bits(lower, 8, 23) - !bits(lower, 24, 39) -
           !bits(lower, 40, 55);
}

}  // namespace

void sim_register_hp41_steps(hp41_step_fn pointer_step, hp41_step_fn rom_step) {
    hp41_pointer_step = pointer_step;
    hp41_rom_step = rom_step;
}

program_position program_position_of(sim_handle& sim, const program_firmware& firmware,
                                     bool at_hook) {
    program_position at;
    if (firmware.layout == program_layout::hp41)
        at = hp41_position(sim, at_hook);
    else if (firmware.layout == program_layout::hp95c)
        at = hp95c_position(sim);
    else
        at.step = static_cast<uint32_t>(std::max(step_of(sim, firmware.layout), 0));
    if (at_hook && at.step && pointer_runs_ahead(sim, firmware.layout)) --at.step;
    const int limit = at.in_rom() ? rom_step_limit : firmware.step_limit;
    if (at.step > static_cast<uint32_t>(limit)) at.step = 0;
    return at;
}

int program_depth(sim_handle& sim, program_layout layout) {
    switch (layout) {
        case program_layout::hp67:
        case program_layout::hp95c:
            return used_entries(bits(ram(sim, 61), 12, 47), 12);
        case program_layout::hp29c:
            return used_entries(bits(program_register(sim, "m2"), 12, 47), 12);
        case program_layout::hp33:
            return used_entries(bits(ram(sim, 8), 20, 43), 8);
        case program_layout::hp15c:
            return voyager_depth(ram(sim, 22), ram(sim, 23));
        case program_layout::hp34c:
            return voyager_depth(ram(sim, 46), ram(sim, 47));
        case program_layout::hp11c:
            return voyager_depth(ram(sim, 254), ram(sim, 255));
        case program_layout::hp41:
            return hp41_depth(ram(sim, 12), ram(sim, 11));
        case program_layout::hp65:
            return program_register(sim, "hp65_length") == 103;
        default:
            return 0;
    }
}
