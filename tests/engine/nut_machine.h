// A small Nut calculator for the tests: 4K of RAM page at 0, registers 0 to 15 and 64 to 79, and
// the display of its platform.
#pragma once

#include "engine/nut/nut.h"
#include "machine.h"

// Writes a calculator definition as XML, opens it with a display callback, then resets and starts
// the machine, so a test can run instructions as soon as the constructor returns. The callback
// holds `this`, so the object must stay where it was built.
class NutMachine : public Machine<nut_reg> {
public:
    explicit NutMachine(const std::string& platform, const std::string& arch_variant = "0") {
        // Any platform other than "coconut" gets the voyager's display.
        open("<calcdef version='1.0' arch='nut' platform='" + platform +
                 "' model='test' arch_variant='" + arch_variant + "'>" +
                 (platform == "coconut" ? coconut_display : voyager_display) +
                 "<chip id='cpu' type='nut_cpu'><inst_clock freq='224000'/>"
                 "<memory addr_space='inst' base_addr='0' size='4096'/>"
                 "<memory addr_space='data' base_addr='0' size='8'/>"
                 "<memory addr_space='data' base_addr='64' size='16'/></chip></calcdef>",
             [this](int digits, const segment_words& words) {
                 // Only the first `digits` words belong to the picture; the rest of the array is
                 // left out.
                 shown.assign(words.begin(), words.begin() + digits);
                 ++updates;
             });
        sim_reset(*sim);
        sim_start(*sim);
    }

    // The picture of the latest display update; empty until the first one.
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
