// Calculators whose microcode writes one line on the display and leaves it there.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "../core/mini_calculator.h"
#include "../display/machine.h"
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

inline std::string classic_definition() {
    return "<calcdef version='1.0' arch='classic' platform='classic' model='45'>"
           "<chip id='ctc' type='classic_ctc'><inst_clock freq='200000'/></chip>"
           "<chip id='rom' type='classic_rom'>"
           "<memory addr_space='inst' base_addr='0' size='256'/></chip>"
           "<chip id='anode_driver' type='classic_anode_driver'>" +
           led_characters('0', '.') + "</chip></calcdef>";
}

inline std::string woodstock_definition() {
    const std::string letters = character(10, "eg.......") + character(11, "aefg.....") +
                                character(12, "cdeg.....") + character(13, "abefg....") +
                                character(14, "adefg....");
    return "<calcdef version='1.0' arch='woodstock' platform='woodstock' model='25'>"
           "<chip id='rom_0_anode_driver' type='woodstock_rom_anode_driver'>"
           "<inst_clock freq='196000'/>" +
           led_characters(0, '.', "i........", letters) +
           "<memory addr_space='inst' base_addr='0' size='256'/></chip></calcdef>";
}

// Segments a to f surround a character, g and h are its middle bar, i to k hang from its top and l
// to n stand on its bottom: leaning in, upright, leaning out.
inline std::string hp41_definition(const std::string& chips = "") {
    constexpr std::pair<int, const char*> characters[] = {
        {' ', "."},           {'-', "gh"},        {'0', "abcdef"},
        {'1', "bc"},          {'2', "abdegh"},    {'3', "abcdgh"},
        {'4', "bcfgh"},       {'5', "acdfgh"},    {'A' - 64, "abcefgh"},
        {'M' - 64, "bcefik"}, {'X' - 64, "ikln"},
    };
    std::string text =
        "<calcdef version='1.0' arch='nut' platform='coconut' model='41cv'>"
        "<chip id='coconut_lcd_0' type='coconut_lcd'><chargen type='segment' count='14'>";
    for (const auto& [code, segments] : characters) {
        std::string pattern = segments;
        pattern.resize(14, '.');
        text += character(code, pattern);
    }
    return text +
           "</chargen></chip><chip id='cpu' type='nut_cpu'><inst_clock freq='360000'/>"
           "<memory addr_space='inst' base_addr='0' size='4096'/></chip>" +
           chips + "</calcdef>";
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
