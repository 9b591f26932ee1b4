#include "instruction_set.h"

#include "engine/tables.h"

std::string single_blanks(const std::string& text) {
    std::string out;
    for (const char c : text) {
        const bool blank = c == ' ' || c == '\t' || c == '\r';
        if (!blank)
            out += c;
        else if (!out.empty() && out.back() != ' ')
            out += ' ';
    }
    if (!out.empty() && out.back() == ' ') out.pop_back();
    return out;
}

const instruction_set* find_instruction_set(int arch) {
    static const std::map<int, instruction_set> sets = {
        {arch_classic, classic_instruction_set()},
        {arch_woodstock, woodstock_instruction_set()},
        {arch_cricket, cricket_instruction_set()},
        {arch_nut, nut_instruction_set()},
    };
    const auto found = sets.find(arch);
    return found == sets.end() ? nullptr : &found->second;
}
