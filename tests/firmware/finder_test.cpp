// A machine whose keys and display nobody knows tells them itself. The one that comes with the
// program stands for it, with a definition that has forgotten them.
#include <gtest/gtest.h>

#include <filesystem>

#include "definition.h"
#include "display_map.h"
#include "key_search.h"

namespace {

// The key codes in another order, and no segment with a bit.
std::string forgetful() {
    std::string error;
    definition d = definition::read(RPN_DEFINITION, error);
    // The codes move on by one key: key 10 gets the code of key 49, and the next key with a code
    // gets the old one of key 10. Key 41 is passed over and keeps its own. No code is lost or
    // given twice, as each is read before it is overwritten.
    int last = *d.key_code(49);
    for (int key = 10; key < 50; ++key)
        if (const auto code = key == 41 ? std::nullopt : d.key_code(key)) {
            d.set_key_code(key, last, "");
            last = *code;
        }
    for (int cell = 0; cell < DisplayMap::cells; ++cell)
        for (char segment = 'a'; segment < 'k'; ++segment) d.set_segment(cell, segment, -1, -1);
    const std::string path = testing::TempDir() + "forgetful.qcf";
    EXPECT_TRUE(d.write(path));
    return path;
}

}  // namespace

TEST(Finder, finds_the_segments_of_a_display_and_then_the_keys) {
    const std::string path = forgetful();
    std::string error;
    const auto bench = Bench::open(path, error);
    ASSERT_TRUE(bench) << error;
    const auto map = find_display_map(*bench, error);
    ASSERT_TRUE(map) << error;
    EXPECT_EQ(map->bit[0][6], 55);  // the minus
    // Bits are counted through the display registers, 56 to each. Cell 6 lies one register after
    // cell 1, so its bits are 56 higher: 48 becomes 104 and 6 becomes 62. The -1 is a segment
    // without a bit.
    const std::array<int, 10> first{48, 49, 50, 51, 52, 53, 54, 6, 11, -1};
    const std::array<int, 10> sixth{104, 105, 106, 107, 108, 109, 110, 62, 67, -1};
    EXPECT_EQ(map->bit[1], first);
    EXPECT_EQ(map->bit[6], sixth);

    // The bits found go into the definition as a register and a place in it. Registers count from
    // 9, so bit 104 is bit 48 of register 10.
    definition d = definition::read(path, error);
    for (size_t cell = 0; cell < map->bit.size(); ++cell)
        for (size_t segment = 0; segment < map->bit[cell].size(); ++segment)
            if (const int bit = map->bit[cell][segment]; bit >= 0)
                d.set_segment(static_cast<int>(cell), static_cast<char>('a' + segment),
                              9 + bit / 56, bit % 56);
    d.write(path);
    // The first bench was opened from the file without segments. Only one opened from the new file
    // can turn the display into text.
    const auto readable = Bench::open(path, error);
    std::filesystem::remove(path);
    ASSERT_TRUE(readable) << error;
    std::map<std::string, int> keys;
    // The names are what to look for, and the zeros only fill the map. Names that are not found
    // are missing from the result, as SIN shows.
    for (const char* name :
         {"0", "1", "2",  "3",   "4",  "5",      "6",   "7",   "8",   "9",   ".", "+",   "−",
          "×", "÷", "√x", "x≷y", "R↓", "ENTER↑", "STO", "RCL", "CHS", "EEX", "←", "CLx", "SIN"})
        keys[name] = 0;
    readable->every_code = true;  // also those that do what another one does
    keys = find_keys(*readable, keys);
    EXPECT_EQ(keys.count("SIN"), 0u);  // it has none
    const auto shows = [&](std::initializer_list<const char*> names) {
        std::vector<int> codes;
        for (const char* name : names) codes.push_back(keys.at(name));
        readable->press(codes);
        return readable->text();
    };
    // The root of 81 is 9, and CHS makes it negative.
    EXPECT_EQ(shows({"8", "1", "√x", "CHS"}), "-9.000000000");
    // 2 / 7 is 0.285714286, and after the exchange it is taken from 5. A wrong code for STO, RCL
    // or the exchange would change the result.
    EXPECT_EQ(shows({"7", "STO", "3", "2", "ENTER↑", "RCL", "3", "÷", "5", "x≷y", "−"}),
              "4.714285714");
    // 6.5 EEX 2 is 650, to which + adds a y of 0. The arrow takes back the 9, so 650 is multiplied
    // by 4.
    EXPECT_EQ(shows({"6", ".", "5", "EEX", "2", "+", "4", "9", "←", "×"}), "2,600.000000");
    EXPECT_EQ(shows({"8", "ENTER↑", "3", "CLx"}), "0.000000000");
}
