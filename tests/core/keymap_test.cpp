/*
 * Checks which calculator key a key of the computer presses. The first tests ask the keymaps
 * directly, by sense or by the letters on the calculator's keys; the later ones open a calculator
 * and follow the way from the skin's model to the keymap, the help text and the keys held in the
 * machine. The choice between the two schemes holds for the whole program, so the fixture sets it
 * back after each test.
 */
#include "core/keymap.h"

#include <gtest/gtest.h>

#include "base/keyboards.h"
#include "core/calculator.h"
#include "core/host_keys.h"
#include "families.h"
#include "mini_calculator.h"

namespace {
// No code equals an empty optional, so a host key that presses nothing gives "", the same as a
// code that the keymap lacks. The cases below use "" for such keys.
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
        {"16c", semantic, host_key::del, "←"},
        {"16c", semantic, host_key::escape, "←"},
        {"38e", semantic, 'e', ""},  // its EEX is g CHS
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
        {"67", "GTO", 22},     {"19c", "RCL", 55},   {"65", "ENTER↑", 41}, {"10c", "4", 27},
        {"95c", "−", 49},      {"95c", "SST", 54},   {"95c", "Σ+", 67},
    };
    for (const auto& c : cases)
        EXPECT_EQ(qd_keymap_find(c.model)->find(c.name).value_or(0), c.code) << c.model << c.name;
    EXPECT_EQ(qd_keymap_find("41c")->with_letter('Z'), 72);
    EXPECT_EQ(qd_keymap_find("15c")->with_letter('E'), 15);
}

// Tries all host keys on each key under both schemes. A keyboard added to the table is checked
// without a change here, and fails if one of its keys can be pressed in one scheme but not in the
// other.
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

// A calculator of a known model, on the small face with the keys 17, 35 and 36.
class KnownCalculator : public testing::Test {
protected:
    // Writes over the skin and the definition before opening, as both are read then. The model in
    // the skin chooses the keymap, while the definition chooses the machine, so a 15c's keys can
    // be tried on a Woodstock. A second call in the same test replaces the calculator.
    void open(const std::string& model, const std::string& definition) {
        mini.write("mini/mini.kml", MiniCalculator::skin(model));
        mini.write("mini/mini.qcf", definition);
        std::string error;
        app = qd_open(mini.path(), error);
        ASSERT_TRUE(app) << error;
    }
    void TearDown() override { qd_set_keymap_alphabetic(false); }
    // A space follows each cap, so "Enter = " stands for two host keys, Enter and the equals sign.
    std::string caps(int code) const {
        std::string all;
        for (const int host : qd_key_bindings(*app, code)) all += qd_keymap_host_cap(host) + " ";
        return all;
    }
    MiniCalculator mini;
    std::unique_ptr<qdq_app> app;
};

TEST_F(KnownCalculator, TellsWhichHostKeysPressAKey) {
    open("15c", MiniCalculator::definition);
    EXPECT_EQ(caps(17), "7 ");
    EXPECT_EQ(caps(36), "Enter = ");
    EXPECT_EQ(caps(15), "V \\ ");
    EXPECT_NE(qd_keyboard_help(*app).find("1/x       V, \\\n"), std::string::npos)
        << qd_keyboard_help(*app);
    qd_set_keymap_alphabetic(true);
    // The letter comes in addition to the keys that work by sense, and in front of them: key 15 of
    // this model is labelled E.
    EXPECT_EQ(caps(15), "E V \\ ");
    EXPECT_EQ(qd_key_lookup(*app, 'E'), 15);
    EXPECT_EQ(qd_keymap_host_cap(host_key::page_down), "Page Down");
    EXPECT_EQ(qd_keymap_host_cap(0x1003), "F3");
    EXPECT_EQ(qd_keymap_host_cap(3), "");
}

TEST_F(KnownCalculator, HasOnlyTheHostKeysOfAPictureThatNamesNoKeys) {
    open("mini", MiniCalculator::definition);
    // An empty keymap leaves the skin's own scancodes as the one source of host keys. There are
    // none at first; the one added below maps 7 to key 17, and the help text then names it.
    app->skin.keys = keymap();
    EXPECT_EQ(qd_keyboard_help(*app),
              "This skin lists no keys of the computer: press the calculator's keys with the "
              "mouse.\n");
    kml_command_t map;
    map.kind = kml_command_kind::map;
    map.arg2 = 17;
    app->skin.kml.scancodes.push_back({'7', {map}});
    EXPECT_NE(qd_keyboard_help(*app).find("press the calculator's: 7."), std::string::npos);
}

TEST_F(KnownCalculator, ReleasesWhatTheSameHostKeyPressed) {
    // Host key 7 presses 17 and Enter presses 36. A Voyager holds both, and letting go of the
    // first leaves 36. On a Woodstock 36 takes the place of 17, and releasing either host key
    // empties the list.
    const struct {
        int family;
        std::vector<int> both, left;
    } cases[] = {{0, {17, 36}, {36}},
                 // A Woodstock sees one key at a time, and its keyboard released with any.
                 {2, {36}, {}}};
    for (const auto& c : cases) {
        const auto& family = families()[static_cast<size_t>(c.family)];
        open("15c", family.definition);
        // 75 ticks of 0.02 make 1.5 seconds, time for a press or release that waits its turn to
        // reach the machine.
        const auto settle = [&] {  // there is no microcode that sleeps or shows something
            for (int n = 0; n < 75; ++n) qd_tick(*app, 0.02);
        };
        qd_key(*app, 1, '7');
        settle();
        qd_key(*app, 2, host_key::enter);
        settle();
        EXPECT_EQ(app->machine.keys_down, c.both) << family.name;
        // The release names the number 1 given at the press, not a character, so changing the
        // scheme in between must not matter. The scheme stays changed for the second family, which
        // works because 7 and Enter press the same keys in both.
        qd_set_keymap_alphabetic(true);  // a release needs no keymap
        qd_key_release(*app, 1);
        settle();
        EXPECT_EQ(app->machine.keys_down, c.left) << family.name;
    }
}
}  // namespace
