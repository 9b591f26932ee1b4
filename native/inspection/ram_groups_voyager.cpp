// How the Voyagers share out their memory.
#include "base/text.h"
#include "core/voyager_memory.h"
#include "engine/tables.h"
#include "inspection/ram_groups.h"

namespace {

// Divides the registers from `special` up to the data start from both ends: the imaginary stack
// takes the top five, SOLVE the bottom five, ∫ the next eighteen, and what is left gets the
// general title. With start 100 and data 128 in Complex mode, the stack gets 123 to 127, SOLVE 100
// to 104 and ∫ 105 to 122. With data 127 only 22 registers remain below the stack, so 105 to 121
// go to the general group.
void group_special_15c(sim_handle& sim, const voyager_memory& memory, RamGroups& map) {
    const int start = memory.special;
    int data = memory.data;
    const bool complex = sim_register(*sim.chips.front(), "s").value_or(0) & 8;
    const bool room = data >= start + 5;
    if (complex && room) {
        data -= 5;
        static const char* const stack[] = {"Im Last X", "Im T", "Im Z", "Im Y", "Im X"};
        for (int n = 0; n < 5; ++n) map.tag(data + n, stack[n]);
        map.group("Imaginary stack (Complex mode)", data, data + 4, true);
    }
    if (room && data >= start + 5) {
        static const char* const solve[] = {
            "SOLVE: previous estimate", "SOLVE: latest estimate", "SOLVE: f(previous estimate)",
            "SOLVE: f(latest estimate)", "SOLVE: next estimate (the root when done)"};
        for (int n = 0; n < 5; ++n) map.tag(start + n, solve[n]);
        map.group("SOLVE", start, start + 4, true);
    }
    if (room && data >= start + 23) {
        map.tag(start + 6, "∫: uncertainty (left in Y)");
        map.tag(start + 8, "∫: lower limit");
        map.tag(start + 9, "∫: upper limit");
        map.tag(start + 11, "∫: sample points");
        map.group("∫ (with SOLVE's five: 23 registers)", start + 5, start + 22, true);
    }
    // Must come last, since it spans the whole area and a register stays with its first group.
    map.group("Special (SOLVE, ∫, complex)", start, memory.data - 1);
}

void group_matrices(const voyager_memory& memory, RamGroups& map) {
    for (size_t n = 0; n < memory.matrices.size(); ++n) {
        const voyager_matrix& matrix = memory.matrices[n];
        const char letter = static_cast<char>('A' + n);
        // Elements are numbered by rows: in a 2×3 matrix k = 4 is row 2, column 2, and in matrix A
        // it gets "a2,2". The second test stops the labels at the matrix's end if its dimensions
        // claim more.
        for (int k = 0; k < matrix.rows * matrix.columns && matrix.first + k < matrix.end; ++k)
            map.tag(matrix.first + k, format_text("%c%d,%d", letter + 32, k / matrix.columns + 1,
                                                  k % matrix.columns + 1));
        map.group(format_text("Matrix %c (%d×%d)", letter, matrix.rows, matrix.columns),
                  matrix.first, matrix.end - 1);
    }
}

void group_scratch(qd_y_kind kind, RamGroups& map) {
    constexpr const char *end = "Program end: lowest program register, lines in it",
                         *line = "Current program line: register, byte";
    switch (kind) {
        case y_10c:
            return map.group("Stack", 0xFC, 0xFF, true);
        case y_12c:
            // Only a label: E7 is put into no group here, so it stays in whichever one claimed it
            // earlier.
            map.tag(0xE7, "Nj");
            return map.group("Scratch", 0xFF, 0xFF);
        case y_15c:
            map.tag(20, "Program line count (BCD, low digits)");
            map.tag(21, "Pointers: data start; ends of data and matrices A–E");
            map.tag(22, end);
            map.tag(23, line);
            map.tag(25, "Matrix A, B, C dimensions");
            map.tag(26, "Matrix D, E dimensions");
            map.group("Scratch", 19, 31);
            return map.group("Data/Index", 16, 18, true);
        default:
            map.tag(0xFE, end);
            map.tag(0xFF, line);
            map.group("Scratch", 0xFE, 0xFF);
            return map.group("Index", 0xFD, 0xFD, true);
    }
}

}  // namespace

// Goes from the areas found in memory to fixed addresses, and the order matters: the fixed ranges
// at the end take only registers that no area has claimed. Where there are no Voyager places, only
// those last two groups are made.
void group_voyager_ram(sim_handle& sim, RamGroups& map) {
    if (const voyager_places* places = voyager_places_of(sim)) {
        const voyager_memory memory = voyager_memory_of(sim, *places);
        const bool is_15c = places->kind == y_15c;
        map.group("PRGM", memory.program, memory.program_end - 1);
        map.group(is_15c ? "Free (uncommitted)" : "Free", memory.free, memory.program - 1);
        group_matrices(memory, map);
        map.group("Data", memory.data, memory.data_end - 1);
        if (is_15c && memory.sound) group_special_15c(sim, memory, map);
        group_scratch(places->kind, map);
    }
    map.group("Display/Scratch", 3, 15);
    map.group("Stack", 0, 2, true);
}
