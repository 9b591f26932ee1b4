#include "display/text.h"

#include <sstream>

#include "engine/chip.h"
#include "machine.h"

namespace {

// One word a place, from the names of its lit segments; "-" is a dark place.
segment_words lit(const std::string& places) {
    segment_words words{};
    std::istringstream in(places);
    std::string place;
    for (size_t n = 0; in >> place; ++n)
        for (const char segment : place)
            if (segment != '-') words[n] |= uint64_t{1} << (segment - 'a');
    return words;
}

TEST(DisplayText, OfAVoyagerKeepsEveryPlace) {
    const auto sim = voyager();
    struct {
        const char* segments;
        const char* text;
    } cases[] = {
        {"g bchi abdeg abcdg fgbch acdfg abcdef", "-1,234.50    "},
        // Program lines: "045-42,21, 1", a decimal register, and the mark of USER mode.
        {"- abcdef bcfg acdfg g bcfg abdeghi abdeg bchi - bc", " 045-42,21, 1"},
        {"- abcdef abcdef bc cde bcfg bcfg h bc", " 001u44 .1  "},
        {"- - adefg eg eg cdeg eg - abcdfg", "  Error 9  "},
        {"- - eg cde ceg ceg c ceg abcdfg", "  running  "},
        {"- abcefg cdefg adef bcdeg adefg aefg - - - cefg", " AbCdEF   h"},
    };
    for (const auto& c : cases) EXPECT_EQ(qd_display_text(*sim, lit(c.segments)), c.text);
}

TEST(DisplayText, OfLedsFollowsTheDefinition) {
    const auto old = classic();
    // The point has a place of its own.
    EXPECT_EQ(qd_display_text(*old, lit("- - - - abcdef abc h abcdg acdfg - abcdef abcdg")),
              "    07.35 03   ");
    const auto late = spice();
    // This one's 6 has no top, and is no b.
    EXPECT_EQ(qd_display_text(*late, lit("g bchi fedcg fedcg fedcgh abcdef")), "-1,666.0         ");
}

TEST(DisplayText, OfTheHp41ComesFromItsCharacterCodes) {
    const auto sim = machine(
        "coconut",
        "arch='nut' platform='coconut' model='41cv'><chip id='coconut_lcd_0' type='coconut_lcd'>"
        "<chargen type='segment' count='6'>" +
            character(15, "abcdef") + character('0', "abcdef") + character(0x4D, "adg...") +
            "</chargen></chip><chip id='cpu' type='nut_cpu'><inst_clock freq='360000'/></chip>");
    chip& lcd = *sim_find_chip(*sim, "Coconut LCD");
    const auto set = [&](const char* name, uint64_t value) {
        ASSERT_TRUE(sim_write_register(lcd, sim_find_register(lcd, name), 0, value));
    };
    // The letter O, the digit 0 with a point, "≠" and nine blanks.
    set("a", 0xF0D'0000'00000);
    set("b", 0x070'2222'22222);
    set("c", 0x001'0000'00000);
    const auto shown = lit("abcdef abcdefo adg");
    EXPECT_EQ(qd_display_text(*sim, shown), "O0.≠         ");
    EXPECT_EQ(qd_display_text(*sim, {}), "            ") << "switched off";
}

}  // namespace
