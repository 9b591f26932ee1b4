// A small Nut calculator for the tests: 4K of RAM page at 0, registers 0 to 15 and 64 to 79, and
// the display of its platform.
#pragma once

#include <gtest/gtest.h>

#include <fstream>

#include "engine/memory.h"
#include "engine/nut/nut.h"
#include "registers.h"

class NutMachine {
public:
    explicit NutMachine(const std::string& platform, const std::string& arch_variant = "0") {
        const std::string path = testing::TempDir() + "nut_" + platform + ".qcf";
        const bool coconut = platform == "coconut";
        std::ofstream(path) << "<calcdef version='1.0' arch='nut' platform='" << platform
                            << "' model='test' arch_variant='" << arch_variant << "'>"
                            << (coconut ? coconut_display : voyager_display)
                            << "<chip id='cpu' type='nut_cpu'><inst_clock freq='224000'/>"
                               "<memory addr_space='inst' base_addr='0' size='4096'/>"
                               "<memory addr_space='data' base_addr='0' size='8'/>"
                               "<memory addr_space='data' base_addr='64' size='16'/></chip>"
                               "</calcdef>";
        std::string error;
        sim = sim_init(
            path,
            [this](int digits, const segment_words& words) {
                shown.assign(words.begin(), words.begin() + digits);
                ++updates;
            },
            error);
        if (!sim) throw std::runtime_error(error);
        sim_reset(*sim);
        sim_start(*sim);
    }

    nut_reg& r() { return nut(*sim); }
    chip& cpu() { return *sim->chips.front(); }

    // Puts words at the program counter and runs as many cycles as there are words.
    void run(std::initializer_list<int> words) {
        int address = r().pc;
        for (int word : words) sim_write_rom(*sim, r().active_bank[r().pc >> 12], address++, word);
        sim_advance(*sim, words.size());
    }

    std::unique_ptr<sim_handle> sim;
    std::vector<uint64_t> shown;
    int updates = 0;

private:
    static constexpr const char* coconut_display =
        "<chip id='coconut_lcd_0' type='coconut_lcd'><chargen type='segment' count='2'>"
        "<char id='1'>a.</char><char id='0x41'>ab</char></chargen></chip>";
    static constexpr const char* voyager_display =
        "<chip id='lcd' type='voyager_r2d2'><lcd digits='11' segments='10'>"
        "<digit digit='0'><segment segment='a' reg='9' bit='8'/>"
        "<segment segment='j' reg='10' bit='55'/></digit>"
        "<digit digit='10'><segment segment='c' reg='10' bit='7'/></digit></lcd></chip>"
        "<chip id='lcd1' type='voyager_r2d2' index='1'/>";
};
