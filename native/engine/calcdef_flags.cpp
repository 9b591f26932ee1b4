/*
 * Translates the flag names of a definition into the chip and flag number behind them. Key return
 * lines and switch flags both go through find_flag, which walks a fixed table and returns a
 * pointer into it; the pointer stays valid for the whole run, so key definitions can keep it.
 */
#include "engine/calcdef_flags.h"

#include "base/text.h"

namespace {
// Numbers count within one chip: 4 is f2 on act, pka on pick and cf4 on crc.
constexpr flag_row flags[] = {
    {arch_classic, "ctc", "f1", 0},
    {arch_classic, "ctc", "f2", 1},
    {arch_classic, "ctc", "power_off", 2},
    {arch_woodstock, "act", "power_off", 17},
    {arch_woodstock, "act", "f1", 1},
    {arch_woodstock, "act", "f1-cond-s0", 2},
    {arch_woodstock, "act", "f2", 4},
    {arch_woodstock, "act", "f2-cond-s0", 5},
    {arch_woodstock, "act", "ka", 7},
    {arch_woodstock, "act", "kb", 8},
    {arch_woodstock, "act", "kc", 9},
    {arch_woodstock, "act", "kd", 10},
    {arch_woodstock, "act", "ke", 11},
    {arch_woodstock, "act", "ka-cond-s0", 12},
    {arch_woodstock, "act", "kb-cond-s0", 13},
    {arch_woodstock, "act", "kc-cond-s0", 14},
    {arch_woodstock, "act", "kd-cond-s0", 15},
    {arch_woodstock, "act", "ke-cond-s0", 16},
    {arch_woodstock, "pick", "pka", 4},
    {arch_woodstock, "pick", "pkc", 1},
    {arch_woodstock, "pick", "pkd", 8},
    {arch_woodstock, "pick", "pke", 0},
    {arch_woodstock, "crc", "cf1", 1},
    {arch_woodstock, "crc", "cf2", 2},
    {arch_woodstock, "crc", "cf3", 3},
    {arch_woodstock, "crc", "cf4", 4},
};
}  // namespace

const flag_row* find_flag(int arch, std::string_view chip, std::string_view name) {
    // Upper and lower case are equal in flag names but not in chip names.
    for (const flag_row& row : flags)
        if (row.arch == arch && (chip.empty() || chip == row.chip) &&
            equal_ignoring_case(name, row.name))
            return &row;
    return nullptr;
}
