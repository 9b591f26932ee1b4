// A small Classic calculator for the tests, with a key for each code from 1 to 99.
#pragma once

#include <bit>

#include "engine/classic/classic.h"
#include "machine.h"

// Builds a calculator from a definition in XML, starts it and turns each display update back into
// text. The arch_variant chooses the model, such as "2" for the HP-65. The display callback keeps
// a pointer to this object, which therefore must stay at its address while the simulator runs.
class ClassicMachine : public Machine<classic_state> {
public:
    explicit ClassicMachine(const std::string& arch_variant = "0") {
        std::string characters;
        for (size_t n = 0; n < glyphs.size(); ++n) {
            std::string segments(glyphs.size(), '.');
            // Each glyph lights one segment of its own, so the lowest set bit names it again: 3
            // lights only d, bit 3, and glyphs[3] is 3.
            segments[n] = static_cast<char>('a' + n);
            characters += std::string("<char id=\"'") + glyphs[n] + "'\">" + segments + "</char>";
        }
        open(
            "<calcdef version='1.0' arch='classic' platform='classic' model='test' arch_variant='" +
                arch_variant +
                "'><chip id='ctc' type='classic_ctc'><inst_clock freq='200000'/></chip>"
                "<chip id='ram' type='classic_ram'>"
                "<memory addr_space='data' base_addr='0' size='8'/></chip>"
                "<chip id='anode_driver' type='classic_anode_driver'>"
                "<chargen type='segment' count='12'>" +
                characters + "</chargen></chip>" + keyboard() + "</calcdef>",
            [this](int digits, const segment_words& words) {
                shown.clear();
                for (int n = 0; n < digits; ++n) {
                    const uint64_t word = words[static_cast<size_t>(n)];
                    shown += word ? glyphs[static_cast<size_t>(std::countr_zero(word))] : ' ';
                }
                ++updates;
            });
        sim_start(*sim);
    }

    std::string shown;  // the display as text
    int updates = 0;

private:
    // The count of 12 in the chargen element has to follow the length of this string.
    static constexpr std::string_view glyphs = "0123456789-.";
};
