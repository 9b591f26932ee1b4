#include "core/keymap.h"

#include <gtest/gtest.h>

namespace {
TEST(Keymap, FindsCalculatorKeysByTheirLegends) {
    const keymap keys{{11, "√x"},     {12, "SIN"}, {13, "STO"},  {14, "R ↓"}, {15, "ENTER ↑"},
                      {16, "LAST x"}, {17, "•"},   {18, "CL x"}, {19, "7"},   {20, "÷"},
                      {21, "−"},      {22, "f"},   {23, "FIX"},  {24, "x≷y"}, {25, "TAN"}};
    const struct {
        int host_key, code;
    } cases[] = {{'7', 19}, {'8', -1}, {'/', 20}, {'-', 21}, {'.', 17},   {',', 17},
                 {13, 15},  {8, 18},   {'f', 22}, {'s', 13}, {'t', 25},   {'q', 11},
                 {'l', 16}, {'d', 14}, {'x', 24}, {'*', -1}, {0x1001, -1}};
    for (const auto& c : cases) EXPECT_EQ(key_for_host_key(keys, c.host_key), c.code) << c.host_key;
}
}  // namespace
