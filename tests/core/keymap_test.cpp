#include "core/keymap.h"

#include <gtest/gtest.h>

#include "core/calculator.h"
#include "core/host_keys.h"
#include "core/keyboards.h"
#include "mini_calculator.h"

namespace {
std::string name_of(const keymap& keys, std::optional<int> code) {
    for (const auto& key : keys.keys())
        if (key.code == code) return key.name;
    return "";
}

TEST(Keymap, PressesKeysBySenseOrByLetter) {
    constexpr bool semantic = false, alphabetic = true;
    const struct {
        const char* model;
        bool scheme;
        int host_key;
        const char* name;
    } cases[] = {
        {"15c", semantic, '7', "7"},
        {"15c", semantic, '*', "×"},
        {"15c", semantic, host_key::enter, "ENTER↑"},
        {"15c", semantic, host_key::backspace, "←"},
        {"15c", semantic, 's', "STO"},
        {"15c", semantic, 'c', "CHS"},
        {"15c", alphabetic, 'c', "10ˣ"},  // which is labelled C
        {"15c", alphabetic, 's', "STO"},  // no key is labelled S
        {"16c", semantic, 'c', "C"},      // a digit
        {"16c", semantic, 'f', "F"},
        {"16c", semantic, host_key::tab, "f"},
        {"67", semantic, 'a', "A"},
        {"67", semantic, 'e', "EEX"},
        {"67", alphabetic, 'e', "E"},
        {"41cx", semantic, 's', "STO"},
        {"41cx", alphabetic, 's', "8"},
        {"41cx", alphabetic, 'y', "×"},
        {"41cx", alphabetic, ' ', "0"},
        {"41cx", alphabetic, '4', "4"},
        {"41cx", semantic, ' ', "R/S"},
        {"25c", semantic, host_key::backspace, "CLx"},
        {"12c", semantic, 'n', "n"},
        {"12c-old", semantic, 'p', "PV"},
        {"12c", semantic, 'j', ""},
    };
    for (const auto& c : cases) {
        const keymap* keys = qd_keymap_find(c.model);
        ASSERT_TRUE(keys) << c.model;
        EXPECT_EQ(name_of(*keys, keys->pressed_by(c.host_key, c.scheme)), c.name)
            << c.model << (c.scheme ? " by letter " : " by sense ") << c.host_key;
    }
    EXPECT_FALSE(qd_keymap_find("rpn"));
}

// Where programs and key scripts look for them.
TEST(Keymap, KnowsKeyCodes) {
    const struct {
        const char* model;
        const char* name;
        int code;
    } cases[] = {
        {"41cv", "ON", 1},     {"41cv", "ALPHA", 4}, {"41cv", "←", 44},    {"41cv", "R/S", 84},
        {"15c", "÷", 10},      {"15c", "0", 47},     {"15c", "+", 40},     {"97", "9", -34},
        {"97", "ENTER↑", -21}, {"97", "R/S", 51},    {"38e", "SST", 0},    {"55", "SST", 25},
        {"67", "GTO", 22},     {"19c", "RCL", 55},   {"65", "ENTER↑", 41},
    };
    for (const auto& c : cases)
        EXPECT_EQ(qd_keymap_find(c.model)->find(c.name).value_or(0), c.code) << c.model << c.name;
    EXPECT_EQ(qd_keymap_find("41c")->with_letter('Z'), 72);
    EXPECT_EQ(qd_keymap_find("15c")->with_letter('E'), 15);
}

TEST(Keymap, ReachesEveryKeyOfEveryCalculator) {
    for (const auto& keyboard : keyboards()) {
        const keymap keys(keyboard);
        for (const bool alphabetic : {false, true})
            for (const auto& key : keys.keys()) {
                bool reached = false;
                for (const int host : host_keys())
                    reached |= keys.pressed_by(host, alphabetic) == key.code;
                EXPECT_TRUE(reached) << key.name << " of " << keyboard.models << alphabetic;
            }
    }
}
}  // namespace
