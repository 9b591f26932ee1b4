// A small Woodstock or Spice calculator for the tests: 4K of ROM in bank 0, registers 0 to 63, a
// display whose characters can be read back, and the chips that a model has beside its processor.
#pragma once

#include "engine/woodstock/woodstock.h"
#include "machine.h"

// The calculator is described as XML text and opened like a real model, so these tests also pass
// through the reading of the definition.
class WoodstockMachine : public Machine<woodstock_state> {
public:
    explicit WoodstockMachine(const std::string& platform, const std::string& arch_variant = "0",
                              const std::string& chips = "", const std::string& scanner = "") {
        // A Spice has its display driver in another chip type, while the memory and the characters
        // inside it are the same.
        const char* display = platform == "spice"
                                  ? "id='act' type='spice_act'"
                                  : "id='rom_0_anode_driver' type='woodstock_rom_anode_driver'";
        // `scanner` lands inside the display chip and `chips` beside it, so what is passed must be
        // whole elements that fit there.
        open("<calcdef version='1.0' arch='woodstock' platform='" + platform +
                 "' model='test' arch_variant='" + arch_variant + "'><chip " + display +
                 "><inst_clock freq='196000'/>" + scanner + "<chargen type='segment' count='9'>" +
                 characters() +
                 "</chargen><memory addr_space='inst' base_addr='0' size='4096'/>"
                 "<memory addr_space='data' base_addr='0' size='64'/></chip>" +
                 chips + "</calcdef>",
             [this](int digits, const segment_words& words) {
                 EXPECT_EQ(digits, max_display_digits);
                 shown = words;
                 ++updates;
             });
        // Reset comes before start, so a test begins with a processor in its initial state.
        sim_reset(*sim);
        sim_start(*sim);
    }

    chip& find(const char* name) { return *sim_find_chip(*sim, name); }

    void put(int address, std::initializer_list<int> words, int bank = 0) {
        // A word outside the ROM fails the test here, not later as a puzzling result.
        for (const int word : words) EXPECT_TRUE(sim_write_rom(*sim, bank, address++, word));
    }

    // The display as text: a digit, then its point or comma.
    std::string text() const {
        std::string out;
        for (const uint64_t word : shown) {
            // The low seven bits are the digit itself; point and comma are compared apart from it.
            const auto* digit = std::find(std::begin(glyphs), std::end(glyphs), word & 0x7F);
            out += digit == std::end(glyphs) ? '?' : "0123456789-E "[digit - std::begin(glyphs)];
            // The comma is asked first, so a word with both bits reads as a comma.
            if (word & comma)
                out += ',';
            else if (word & point)
                out += '.';
        }
        // With blanks alone nothing is found, npos + 1 is 0, and the whole text goes.
        out.erase(out.find_last_not_of(' ') + 1);
        return out;
    }

    segment_words shown{};
    int updates = 0;

private:
    static constexpr uint64_t point = 0x80, comma = 0x100;
    // In the order of the string in text(): ten digits, minus, E and blank. Both must change
    // together.
    static constexpr uint64_t glyphs[13] = {0x3F, 0x06, 0x5B, 0x4F, 0x66, 0x6D, 0x7D,
                                            0x07, 0x7F, 0x6F, 0x40, 0x79, 0};

    static std::string characters() {
        const auto character = [](int code, uint64_t segments) {
            std::string text = "<char id='" + std::to_string(code) + "'>";
            // Bit 0 is segment a and bit 8 is i, with a dot for a dark one: 0x06 becomes
            // ".bc......".
            for (int n = 0; n < 9; ++n)
                text += segments >> n & 1 ? static_cast<char>('a' + n) : '.';
            return text + "</char>";
        };
        std::string all = character('-', 0x40) + character('.', point) + character(',', comma);
        for (int digit = 0; digit < 10; ++digit) all += character(digit, glyphs[digit]);
        // The E has the code 14.
        return all + character(14, 0x79);
    }
};
