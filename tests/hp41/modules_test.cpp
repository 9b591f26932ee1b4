/*
 * Plugs made-up modules into a simulated HP-41 and checks what the page report, the page list and
 * the lookups by name and by address make of them. Tests build a page as a map of words, change
 * single words for a special case, and give it to plug with a port number: port 1 puts it at 8000,
 * port 2 at A000. A page begins with its XROM number and count of functions, then two words for
 * each function.
 */
#include "hp41/modules.h"

#include <gtest/gtest.h>

#include "hp41.h"

namespace {

// A module with an XROM number, a heading and two functions.
written_module math_module(const std::string& title, int xrom = 1) {
    written_page page{.empty = true};
    add_function(page.words, xrom, 0, "-MATH 1A", 0x100);
    // The two zero words at its start go with Nonprogrammable Immediate in the report, while ROOT,
    // added without words, is Programmable.
    add_function(page.words, xrom, 1, "SINH", 0x200, {0x000, 0x000, 0x3E0});
    add_function(page.words, xrom, 2, "ROOT", 0x300);
    return {.title = title, .pages = {page}};
}

bool has(const std::string& text, const std::string& part) {
    return text.find(part) != std::string::npos;
}

TEST(Hp41Modules, AreExplainedPageByPage) {
    Hp41 m;
    written_module file = math_module("MATH\xC9");
    file.pages[0].words[0xFF5] = 0x155;
    // The checksum makes the sum of all words 1, with the carry brought round.
    int sum = 0;
    for (size_t at = 0; at < 0xFFF; ++at) sum += file.pages[0].word_at(0, at);
    while (sum > 0x3FF) sum = (sum & 0x3FF) + (sum >> 10);
    // Folded, the sum is from 1 to 3FF, so the result fits a word of ten bits: a sum of 155 gives
    // 2AB, together 400, which folds to 1.
    file.pages[0].words[0xFFF] = 0x400 - sum;
    m.plug(file, 1);

    const std::string report = qd_module_report(*m.sim);
    for (const char* part :
         {"[page 8 bank 1] * module: MATHÉ\r\n", "  ROM: PAGE  ID:   (actual ID: \"@@@@\")\r\n",
          "  RAM: no  WRITE ENABLE: no\r\n", " (Correct)\r\n", "  XROM: 1  FCNS: 3\r\n",
          "  01,01 8200 SINH        4K MCODE Nonprogrammable Immediate\r\n",
          "  01,02 8300 ROOT        4K MCODE Programmable\r\n", " main FF5 wake 000 "})
        EXPECT_TRUE(has(report, part)) << part << report;
    EXPECT_TRUE(has(qd_module_pages(*m.sim), "08: -MATH 1A    [ MATHÉ]\r\n"))
        << qd_module_pages(*m.sim);

    const auto voyager = open_platform("voyager");
    EXPECT_EQ(qd_module_pages(*voyager), qd_module_report(*voyager));
    EXPECT_EQ(qd_module_pages(*voyager),
              "Module page reports apply to HP-41 (Coconut) models.\r\n");
}

TEST(Hp41Modules, ShowTheLabelsOfTheirPrograms) {
    Hp41 m;
    written_module file = math_module("USER");
    auto& words = file.pages[0].words;
    words[2] = 0x204;  // user code at 0x400
    words[3] = 0x00;
    size_t at = 0x400;
    // F4 announces four characters: a 00 that is not shown, then 41, 02 and 42, which read A, x̄
    // and B.
    for (const int word : {0xC0, 0x00, 0xF4, 0x00, 0x41, 0x02, 0x42}) words[at++] = word;
    m.plug(file, 2);
    EXPECT_TRUE(has(qd_module_report(*m.sim), "  01,00 A400 Ax̄B        USER CODE\r\n"))
        << qd_module_report(*m.sim);
}

TEST(Hp41Modules, FindTheirFunctionsByNameAndByAddress) {
    Hp41 m;
    m.plug(math_module("ONE"), 1);
    EXPECT_EQ(qd_module_symbol(*m.sim, {0, 0x8200}), "SINH");
    EXPECT_FALSE(qd_module_symbol(*m.sim, {0, 0x8201}));
    EXPECT_EQ(qd_module_resolve(*m.sim, "sinh"), (rom_place{0, 0x8200}));
    EXPECT_FALSE(qd_module_resolve(*m.sim, "2:SINH"));
    EXPECT_FALSE(qd_module_resolve(*m.sim, "SINH", 1)) << "in another bank";

    m.plug(math_module("TWO", 2), 2);
    EXPECT_FALSE(qd_module_resolve(*m.sim, "SINH")) << "there are two";
    EXPECT_EQ(qd_module_resolve(*m.sim, "2:SINH"), (rom_place{0, 0xA200}));

    EXPECT_TRUE(qd_module_xrom_named(*m.sim, 2, 1, "SINH"));
    // In turn: the wrong case, which qd_module_resolve lets pass; the number of ROOT; a number
    // past the table; an XROM number that is not plugged in.
    for (const auto& [xrom, function, name] :
         {std::tuple{2, 1, "sinh"}, {2, 2, "SINH"}, {2, 3, "SINH"}, {3, 1, "SINH"}})
        EXPECT_FALSE(qd_module_xrom_named(*m.sim, xrom, function, name));
}

TEST(Hp41Modules, ATableWithoutAnEndIsNone) {
    Hp41 m;
    written_module file = math_module("BAD");
    // Three functions fill words 2 to 7, and two zeros after them close the table; word 9 is the
    // second of these.
    file.pages[0].words[9] = 1;
    m.plug(file, 1);
    EXPECT_FALSE(has(qd_module_report(*m.sim), "XROM"));
    EXPECT_FALSE(qd_module_resolve(*m.sim, "SINH"));
    // The calculator's own ROM is no module, whatever its table says.
    m.rom(0x3000, {4, 1, 0x01, 0x00, 0, 0});
    m.rom(0x30FF, {0x81, 0x3E0});
    EXPECT_FALSE(qd_module_symbol(*m.sim, {0, 0x3100}));
}

TEST(Hp41Modules, TitlesAreShownAsText) {
    EXPECT_EQ(qd_state_module_title("CAF\xC9 \x01\t"), "CAFÉ \uFFFD\t");
}

}  // namespace
