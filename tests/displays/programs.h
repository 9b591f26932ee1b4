// Calculators whose microcode writes one line on the display and leaves it there.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "../core/mini_calculator.h"
#include "../models.h"
#include "assemble.h"
#include "definition.h"

// Writes the definition with the program's words into the calculator's folder.
inline void install_program(const MiniCalculator& place, const std::string& text,
                            const std::string& source) {
    place.write("mini/mini.qcf", text);
    std::string error;
    definition machine = definition::read(place.root + "mini/mini.qcf", error);
    machine.put(assemble(source, *find_instruction_set(machine.arch()), error), error);
    if (!error.empty()) throw std::runtime_error(error);
    machine.write(place.root + "mini/mini.qcf");
}

// The LED calculators show register A; a digit of B says what becomes of the one of A.
inline std::string led_program(const std::string& pointer, std::string_view a, std::string_view b) {
    const auto load = [&](std::string_view digits) {
        std::string text = pointer + "\n";
        for (const char digit : digits)
            text += "load constant " +
                    std::to_string(std::stoi(std::string(1, digit), nullptr, 16)) + "\n";
        return text;
    };
    return load(a) + "c -> a[w]\n" + load(b) +
           "b exchange c[w]\n"
           "display toggle\n"
           "stay: go to stay\n";
}

// A character may be followed by its mark.
inline std::string hp41_program(std::string_view line) {
    std::string text = "ldi $010\nsel ram\nldi $0fd\nsel pfad\n";
    for (size_t n = 0; n < line.size(); ++n) {
        unsigned code = static_cast<unsigned>(line[n]);
        if (code >= 'A') code -= 64;
        const char next = n + 1 < line.size() ? line[n + 1] : ' ';
        const unsigned mark = next == '.' ? 1 : next == ':' ? 2 : next == ',' ? 3 : 0;
        if (mark) ++n;
        text += "ldi " +
                std::to_string((code & 15) | (code >> 4 & 3) << 4 | mark << 6 | code >> 6 << 8) +
                "\nreg=c 15\n";
    }
    return text +
           "disp toggle\n"
           "stay: goto stay\n";
}
