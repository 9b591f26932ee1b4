/*
 * Finds where a calculator keeps its registers and program at this moment by reading the pointers
 * in its own RAM. The caller takes the fixed places from voyager_places_of and hands them to
 * voyager_memory_of, which uses their kind to choose the row with the movable bounds. The HP-15C
 * then has its data and matrices placed from further pointers. Each step checks that the areas
 * follow one another, and a single contradiction empties the whole result.
 */
#include "core/voyager_memory.h"

#include <algorithm>

#include "engine/calcdef.h"
#include "engine/memory.h"
#include "engine/tables.h"

namespace {

// One past the last address that a byte can hold.
constexpr int memory_end = 256;

// Indexed by kind, as is `shared` below, so both must keep the order of qd_y_kind.
constexpr voyager_places places[] = {
    {.kind = y_10c, .y = 252, .last_x = 255, .display = 1, .index = -1},
    {.kind = y_11c, .y = 0, .last_x = 3, .display = 4, .index = 253},
    {.kind = y_12c, .y = 0, .last_x = 234, .display = 4, .index = -1},
    {.kind = y_15c, .y = 0, .last_x = 19, .display = 4, .index = 18},
    {.kind = y_16c, .y = 0, .last_x = 3, .display = 4, .index = 253},
};

// The program begins at `base` and these bits of the register `pointer`. A whole byte of 0 says
// that there is no program.
struct shared_memory {
    int data = 0, most_data = memory_end;
    int lowest_program = 0, program_end = memory_end;
    // On the HP-10C, five bits that hold 0x14 mean 0xE0 + 0x14, so the program begins at 0xF4.
    int pointer, bit = 0, count = 8, base = 0;
};
// clang-format off
constexpr shared_memory shared[] = {
    /* 10C */ {.data = 0xF0, .most_data = 10, .lowest_program = 0xF0, .program_end = 0xFC,
               .pointer = 0xFB, .bit = 8, .count = 5, .base = 0xE0},
    /* 11C */ {.data = 0xE0, .most_data = 20, .lowest_program = 0xE0, .program_end = 0xFD,
               .pointer = 0xFE},
    /* 12C */ {.data = 0xE0, .most_data = 29, .lowest_program = 0xF0, .program_end = 0xFF,
               .pointer = 0xFE, .bit = 8, .count = 5, .base = 0xE0},
    /* 15C */ {.pointer = 22},  // others tell where its data and matrices are
    /* 16C */ {.data = 0xE0, .lowest_program = 0xE0, .program_end = 0xFD, .pointer = 0xFE},
};
// clang-format on
constexpr int extended_16c_data = 0x4D;

// A register that cannot be read counts as 0. From 0xABCD, 8 bits at bit 8 give 0xAB.
int bits(sim_handle& sim, int address, int bit, int count) {
    const uint64_t value = sim_read_ram(sim, address).value_or(0);
    return static_cast<int>(value >> bit & ((uint64_t{1} << count) - 1));
}

// Upwards: what SOLVE, integration and complex numbers need, data, matrices, free registers, and
// the program.
void place_15c(sim_handle& sim, voyager_memory& memory) {
    constexpr int pointers = 21, sizes = 25;
    // An end of 256 does not fit into a byte, so 0 stands for it.
    const auto end = [&](int byte) {
        const int address = bits(sim, pointers, 8 * byte, 8);
        return address ? address : memory_end;
    };
    // The first register that exists from 32 upwards.
    memory.special = 32;
    while (memory.special < memory_end && !sim_read_ram(sim, memory.special)) ++memory.special;
    memory.data = bits(sim, pointers, 48, 8);
    memory.data_end = memory.free = end(5);
    memory.sound = memory.sound && memory.special <= memory.data && memory.data <= memory.data_end;
    for (size_t n = 0; n < memory.matrices.size(); ++n) {
        // Three to a register, each with its rows above its columns.
        const int at = sizes + static_cast<int>(n) / 3, bit = 40 - 16 * (static_cast<int>(n) % 3);
        // Each matrix begins where the one before it ends, so an empty one has equal bounds. For
        // the fifth, n is 4: register 26, rows from bit 32, columns from bit 24, and its end in
        // byte 0 of the pointers.
        auto& matrix = memory.matrices[n];
        matrix = {memory.free, end(4 - static_cast<int>(n)), bits(sim, at, bit + 8, 8),
                  bits(sim, at, bit, 8)};
        memory.sound = memory.sound && matrix.first <= matrix.end;
        memory.free = matrix.end;
    }
    // The program start was set by the caller; the matrices must not reach into it.
    memory.sound = memory.sound && memory.free <= memory.program;
}

// R0 and some others lie apart.
std::vector<int> registers_of(qd_y_kind kind, const voyager_memory& memory) {
    std::vector<int> all;
    const auto add = [&](int first, int end) {
        for (int at = first; at < end; ++at) all.push_back(at);
    };
    // These two lie apart from the movable data, so they are listed even when the pointers make no
    // sense.
    if (kind == y_15c) add(16, 18);
    // The order is that of the register numbers, not of the addresses. The last range adds nothing
    // while data ends at or before 240.
    if (kind == y_12c && memory.sound) {
        add(230, 231);
        add(224, 230);
        add(240, memory.data_end);
    } else if (kind != y_16c) {
        add(memory.data, memory.data_end);
    }
    return all;
}

}  // namespace

const voyager_places* voyager_places_of(const sim_handle& sim) {
    const auto kind = qd_y_kind_of(calcdef_get_model_name(*sim.definition));
    return sim.platform == platform_voyager && kind ? &places[*kind] : nullptr;
}

voyager_memory voyager_memory_of(sim_handle& sim, const voyager_places& of) {
    shared_memory row = shared[of.kind];
    // The row is a copy, so this changes only the current call and not the table.
    if (of.kind == y_16c &&
        calcdef_get_model_name(*sim.definition).find("extended") != std::string::npos)
        row.data = row.lowest_program = extended_16c_data;
    const int pointer = bits(sim, row.pointer, row.bit, row.count);
    voyager_memory memory;
    memory.program_end = row.program_end;
    // With a base, a pointer of 0 is an offset like any other; on the HP-10C it gives 0xE0, which
    // lies below the lowest program and is refused.
    memory.program = pointer || row.base ? row.base + pointer : row.program_end;
    memory.sound = memory.program >= row.lowest_program && memory.program <= row.program_end;
    memory.data = row.data;
    // Data stops at its own limit or at the program, whichever comes first: on the HP-11C with a
    // program from 0xF0, 16 registers are left of 20.
    memory.data_end = memory.free = std::min(memory.program, row.data + row.most_data);
    if (of.kind == y_15c) place_15c(sim, memory);
    // Cleared before the registers are listed, so that none are taken from bounds that failed the
    // checks.
    if (!memory.sound) memory = {};
    memory.registers = registers_of(of.kind, memory);
    return memory;
}
