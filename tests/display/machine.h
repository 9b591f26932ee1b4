// A calculator of each kind of display, without a program: only what the display room asks of it.
#pragma once

#include <gtest/gtest.h>

#include <fstream>
#include <memory>
#include <string>

#include "engine/sim.h"

// Writes a definition file into the test folder and starts a simulator from it. The definition
// begins with attributes of the calcdef tag and must close that tag itself with '>'. The name
// becomes part of the file name, so machines with different definitions need different names.
// Throws with the simulator's message if it does not start.
inline std::unique_ptr<sim_handle> machine(const std::string& name, const std::string& definition) {
    const std::string path = testing::TempDir() + "display_" + name + ".qcf";
    // The stream is a temporary: it is closed at the end of this statement, before sim_init reads
    // the file.
    std::ofstream(path) << "<calcdef version='1.0' " << definition << "</calcdef>";
    std::string error;
    auto sim = sim_init(path, {}, error);
    if (!sim) throw std::runtime_error(error);
    return sim;
}

// The code is written in decimal, so '0' becomes id 48.
inline std::string character(int code, const std::string& segments) {
    return "<char id='" + std::to_string(code) + "'>" + segments + "</char>";
}

// Digits and signs of an LED calculator, as its definition has them: by digit or by letter. Some
// have more.
inline std::string led_characters(int zero, int point, const char* comma = "i........",
                                  const std::string& more = "") {
    // Segments lit for 0 to 9, padded with dots to the nine of count. The 6 has no top bar and the
    // 9 no bottom bar.
    const char* digits[] = {"abcdef...", "bc.......", "abged....", "abgcd....", "fgbc.....",
                            "afgcd....", "fedcg....", "abc......", "abcdefg..", "abcfg...."};
    std::string all = "<chargen type='segment' count='9'>";
    // With zero = '0' the ids are 48 to 57, with zero = 0 they are 0 to 9. The minus and the comma
    // keep their ASCII codes either way.
    for (int n = 0; n < 10; ++n) all += character(zero + n, digits[n]);
    return all + character('-', "g........") + character(point, "h........") +
           character(',', comma) + more + "</chargen>";
}

// The model is in the file name too, so a test can have a 15c and a 16c without one overwriting
// the other's definition.
inline std::unique_ptr<sim_handle> voyager(const std::string& model = "15c") {
    return machine(
        "voyager" + model,
        "arch='nut' platform='voyager' model='" + model +
            "'><chip id='lcd' type='voyager_r2d2'><lcd digits='11' segments='10'/></chip>"
            "<chip id='cpu' type='nut_cpu'><inst_clock freq='220000'/>"
            "<memory addr_space='data' base_addr='0' size='8'/></chip>");
}

// The digits have their ASCII codes here, unlike in spice(), where the code of a digit is its
// value.
inline std::unique_ptr<sim_handle> classic() {
    return machine("classic",
                   "arch='classic' platform='classic' model='55'>"
                   "<chip id='ctc' type='classic_ctc'><inst_clock freq='200000'/></chip>"
                   "<chip id='anode_driver' type='classic_anode_driver'>" +
                       led_characters('0', '.') + "</chip>");
}

inline std::unique_ptr<sim_handle> spice() {
    std::string characters = led_characters(0, '.');
    return machine("spice",
                   "arch='woodstock' platform='spice' model='34c'><chip id='act' type='spice_act'>"
                   "<inst_clock freq='196000'/>" +
                       characters + "</chip>");
}
