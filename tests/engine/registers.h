// A chip's registers as text, to compare machines with.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <sstream>

#include "engine/chip.h"

// Registers as text, "a=123 stack[1]=7": hexadecimal, by the names that the debugger shows.
inline void set_registers(chip& c, const std::string& text) {
    std::istringstream words(text);
    for (std::string word; words >> word;) {
        const size_t equals = word.find('='), bracket = word.find('[');
        const int element = bracket < equals ? std::stoi(word.substr(bracket + 1)) : 0;
        const int reg = sim_find_register(c, word.substr(0, std::min(equals, bracket)));
        const uint64_t value = std::stoull(word.substr(equals + 1), nullptr, 16);
        EXPECT_TRUE(sim_write_register(c, reg, element, value)) << word;
    }
}

// The same the other way, all of them, one a line.
inline std::string all_registers(const chip& c) {
    std::ostringstream text;
    for (size_t reg = 0; reg < c.detail->regs.size(); ++reg)
        for (int n = 0; n < c.detail->regs[reg].count; ++n) {
            uint64_t value = 0;
            sim_read_register(c, static_cast<int>(reg), n, value);
            if (n && !value) continue;
            text << c.detail->regs[reg].name;
            if (n) text << '[' << n << ']';
            text << '=' << std::hex << value << '\n';
        }
    return text.str();
}
