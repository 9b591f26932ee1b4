// How the Voyagers share out their memory.
#include <algorithm>
#include <array>

#include "base/text.h"
#include "engine/calcdef.h"
#include "inspection/ram_groups.h"

namespace {

constexpr int memory_end = 0x100;

// Upwards: what SOLVE, integration and complex numbers need, data, matrices A to E, free registers,
// the program.
void group_15c(sim_handle& sim, RamGroups& map) {
    constexpr int pointers = 21, program_pointer = 22;
    int start = 0x20;
    while (start < memory_end && !map[start].installed) ++start;
    int data = static_cast<int>(map[pointers].byte(6));
    std::array<int, 6> ends;  // of the data registers, then of matrices A to E
    for (int n = 0; n < 6; ++n) {
        const auto end = static_cast<int>(map[pointers].byte(5 - n));
        ends[static_cast<size_t>(n)] = end ? end : memory_end;
    }
    const int program = static_cast<int>(map[program_pointer].byte(0));
    const bool sound = start <= data && data <= ends[0] && std::ranges::is_sorted(ends) &&
                       (program == 0 || program >= ends[5]);
    if (sound) {
        if (program) map.group("PRGM", program, memory_end - 1);
        map.group("Free (uncommitted)", ends[5], (program ? program : memory_end) - 1);
        for (int n = 4; n >= 0; --n) {
            // Rows and columns are two bytes each: A to C in register 25, D and E in 26.
            const int first_byte = 6 - 2 * (n % 3);
            const int columns = static_cast<int>(map[25 + n / 3].byte(first_byte - 1));
            const int rows = static_cast<int>(map[25 + n / 3].byte(first_byte));
            const int first = ends[static_cast<size_t>(n)], end = ends[static_cast<size_t>(n) + 1];
            for (int k = 0; k < rows * columns && first + k < end; ++k)
                map.tag(first + k,
                        format_text("%c%d,%d", 'a' + n, k / columns + 1, k % columns + 1));
            map.group(format_text("Matrix %c (%d×%d)", 'A' + n, rows, columns), first, end - 1);
        }
        map.group("Data", data, ends[0] - 1);
        const int special_end = data;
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
        map.group("Special (SOLVE, ∫, complex)", start, special_end - 1);
    }
    map.tag(20, "Program line count (BCD, low digits)");
    map.tag(21, "Pointers: data start; ends of data and matrices A–E");
    map.tag(22, "Program end: lowest program register, lines in it");
    map.tag(23, "Current program line: register, byte");
    map.tag(25, "Matrix A, B, C dimensions");
    map.tag(26, "Matrix D, E dimensions");
    map.group("Scratch", 19, 31);
    map.group("Data/Index", 16, 18, true);
}

void group_12c(RamGroups& map) {
    map.group("Scratch", 0xFF, 0xFF);
    const int data = static_cast<int>(map[0xFE].value >> 8 & 0x1F);
    map.group("Data", 0xE0, 0xE0 + data - 1);
    map.group("PRGM", 0xE0 + data, 0xFE);
    map.tag(0xE7, "Nj");
}

void group_10c(RamGroups& map) {
    map.group("Stack", 0xFC, 0xFF, true);
    const int lowest = static_cast<int>(map[0xFB].value >> 8 & 0x1F);
    const int program = lowest >= 16 && lowest <= 27 ? 0xE0 + lowest : 0xFC;
    map.group("PRGM", program, 0xFB);
    map.group("Data", 0xF0, std::min(program, 0xFA) - 1);
}

// The 11C keeps twenty data registers, and the 16C as many as there are.
void group_11c_16c(RamGroups& map, int base, int data_registers) {
    const auto pointer = static_cast<int>(map[0xFE].byte(0));
    const int program = pointer < base || pointer > 0xFD ? 0xFD : pointer;
    map.tag(0xFE, "Program end: lowest program register, lines in it");
    map.tag(0xFF, "Current program line: register, byte");
    map.group("Scratch", 0xFE, 0xFF);
    map.group("Index", 0xFD, 0xFD, true);
    map.group("PRGM", program, 0xFC);
    map.group("Data", base, std::min(base + data_registers, program) - 1);
    map.group("Free", base + data_registers, program - 1);
}

}  // namespace

void group_voyager_ram(sim_handle& sim, std::string_view model, RamGroups& map) {
    if (model.starts_with("15c")) group_15c(sim, map);
    if (model.starts_with("12c")) group_12c(map);
    if (model.starts_with("10c")) group_10c(map);
    if (model.starts_with("11c")) group_11c_16c(map, 0xE0, 20);
    if (model.starts_with("16c")) {
        const bool extended =
            calcdef_get_model_name(*sim.definition).find("extended") != std::string::npos;
        group_11c_16c(map, extended ? 0x4D : 0xE0, memory_end);
    }
    map.group("Display/Scratch", 3, 15);
    map.group("Stack", 0, 2, true);
}
