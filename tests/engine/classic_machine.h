// A small Classic calculator for the tests, with a key for each code from 1 to 99.
#pragma once

#include <bit>
#include <fstream>

#include "engine/classic/classic.h"
#include "engine/memory.h"
#include "registers.h"

class ClassicMachine {
public:
    explicit ClassicMachine(const std::string& arch_variant = "0") {
        const std::string path = testing::TempDir() + "classic.qcf";
        std::ofstream file(path);
        file << "<calcdef version='1.0' arch='classic' platform='classic' model='test' "
                "arch_variant='"
             << arch_variant
             << "'><chip id='ctc' type='classic_ctc'><inst_clock freq='200000'/></chip>"
                "<chip id='ram' type='classic_ram'>"
                "<memory addr_space='data' base_addr='0' size='8'/></chip>"
                "<chip id='anode_driver' type='classic_anode_driver'>"
                "<chargen type='segment' count='12'>";
        for (size_t n = 0; n < glyphs.size(); ++n) {
            std::string segments(glyphs.size(), '.');
            segments[n] = static_cast<char>('a' + n);
            file << "<char id=\"'" << glyphs[n] << "'\">" << segments << "</char>";
        }
        file << "</chargen></chip><keyboard>";
        for (int key = 1; key < 100; ++key)
            file << "<key user_keycode='" << key << "' hw_keycode='" << key << "'/>";
        file << "</keyboard></calcdef>";
        file.close();
        std::string error;
        sim = sim_init(
            path,
            [this](int digits, const segment_words& words) {
                shown.clear();
                for (int n = 0; n < digits; ++n) {
                    const uint64_t word = words[static_cast<size_t>(n)];
                    shown += word ? glyphs[static_cast<size_t>(std::countr_zero(word))] : ' ';
                }
                ++updates;
            },
            error);
        if (!sim) throw std::runtime_error(error);
        sim_start(*sim);
    }

    classic_state& r() { return classic(*sim); }
    chip& cpu() { return *sim->chips.front(); }

    // Puts words where the machine stands and runs as many instructions.
    void run(const std::vector<int>& words) {
        int address = r().rom_address();
        for (const int word : words) sim_write_rom(*sim, 0, address++, word);
        sim_advance(*sim, words.size());
    }

    std::unique_ptr<sim_handle> sim;
    std::string shown;  // the display as text
    int updates = 0;

private:
    static constexpr std::string_view glyphs = "0123456789-.";
};
