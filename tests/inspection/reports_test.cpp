/*
 * Compares the texts and rows made from a machine's memory and modules with what was put there.
 * The tests write registers, module pages or module files, then look for parts of a report instead
 * of matching the whole. map_of() flattens the memory map into indented lines, so a part that
 * spans lines also pins down the order and depth of neighbouring rows. The editing tests go the
 * other way: they hand in text and check both the stored value and the reason given for a refusal.
 * The catalog tests follow module files from listing through search and recent choices to a port.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "../engine/minimal_definition.h"
#include "../engine/temporary_file.h"
#include "core/keymap.h"
#include "inspection/machine_report.h"
#include "inspection/module_catalog.h"
#include "inspection/module_changes.h"
#include "inspection/nut_ram.h"
#include "own_hp41.h"

namespace {

bool has(const std::string& text, const std::string& part) {
    return text.find(part) != std::string::npos;
}

// The map as text: a line for each row, deeper rows further in.
std::string map_of(qdq_app& app) {
    std::string text;
    for (const auto& row : qd_nut_ram_read(app)) {
        // Two spaces for each level, so the register row 246 at depth 1 becomes "  R246 R06, Σxy".
        text.append(static_cast<size_t>(2 * row.depth), ' ');
        // The value of the row kind is itself the letter shown, such as G for a group or E for
        // empty registers.
        text += static_cast<char>(row.kind);
        if (row.kind == nut_ram_row::reg) text += std::to_string(row.address);
        text += ' ' + row.text + '\n';
    }
    return text;
}

TEST(NutRam, ShowsWhatAnHp41KeepsWhere) {
    OwnHp41 m;
    // Data begins at 0F0, which makes 0FF the last one, R15. The program area reaches down to 0E0,
    // so the free registers begin at 0DF.
    m.curtain(0x0F0, 0x0E0);
    // The address goes into the top three of the 14 digits, bits 44 to 55; the OR leaves the lower
    // digits as they were. 0F2 is two above 0F0, so the sums begin at R02 and Σx² is in R03.
    m.ram(register_c, m.ram(register_c) | uint64_t{0x0F2} << 44);  // statistics from R02
    m.ram(0x0C0, 0xF0'0000'0000'0000);
    // Only two data registers are filled, which splits the empty ones into runs: 0FF to 0F7 are
    // nine, 0F5 to 0F4 are two.
    for (const int at : {0x0F3, 0x0F6}) m.ram(at, 1);
    const std::string map = map_of(*m.app);
    for (const char* part : {
             "G Data (0FF–0F0)\n  E 9 empty registers (0FF–0F7)\n    R255 R15\n",
             "  R246 R06, Σxy\n  E 2 empty registers (0F5–0F4)\n    R245 R05, Σy²\n",
             "  R243 R03, Σx²\n",
             "G Buffers (0C0)\n  R192 Key assignment\n",
             "G Free registers (0DF–0C1)\n  E 31 empty",
             "G Status (first page) (00F–000)\n  R15 e\n",
         })
        EXPECT_TRUE(has(map, part)) << part << "\nin\n" << map;
}

TEST(NutRam, ShowsAndChangesTheMemoryOfModules) {
    OwnHp41 m;
    // One word is set in an otherwise empty page. Rows hold 8 words, so FF9 is the second word of
    // the row at FF8, and the other 511 of the 512 rows are empty.
    written_page page{.ram = true, .words = {{0xFF9, 0x123}}, .empty = true};
    std::string error;
    ASSERT_TRUE(sim_install_module(m.sim(), m.module("ram.mod", {.title = "BOX", .pages = {page}}),
                                   1, false, error));
    EXPECT_TRUE(has(map_of(*m.app),
                    "M BOX: RAM page 8 (bank 1)\n  W \n  E 511 empty rows "
                    "(8FF7–8000)\n    W \n"))
        << map_of(*m.app).substr(0, 200);
    EXPECT_EQ(qd_nut_ram_words_text(*qd_nut_ram_row(*m.app, 0, 0x8FF8)),
              "000 123 000 000 000 000 000 000");
    // The message is cleared before each call, so what is compared afterwards comes from that
    // call.
    const auto set = [&](int address, const char* words) {
        error.clear();
        return qd_nut_ram_set_words(*m.app, 0, address, words, error);
    };
    // Separated words may leave out leading zeros: C4 is stored as 0C4.
    EXPECT_TRUE(set(0x8000, "0 3FF 1A2 C4 0 0 0 7"));
    EXPECT_EQ(qd_nut_ram_words_text(*qd_nut_ram_row(*m.app, 0, 0x8000)),
              "000 3FF 1A2 0C4 000 000 000 007");
    // Without separators each word needs its three digits, 24 for the row.
    EXPECT_TRUE(set(0x8000, "0003FF1A20C4000000000000"));
    // A row is addressed by its first word. 8FF9 lies inside the row at 8FF8, so no row is found
    // for it.
    EXPECT_FALSE(set(0x8FF9, "0 0 0 0 0 0 0 0"));
    EXPECT_EQ(error, "That module RAM is no longer plugged in.");
    // 400 needs an eleventh bit; 3FF is the largest word.
    EXPECT_FALSE(set(0x8000, "0 400 0 0 0 0 0 0"));
    EXPECT_EQ(error, "A word is 10 bits: 000 to 3FF.");
    EXPECT_FALSE(set(0x8000, "0 0 0 0 0 0 0"));
    EXPECT_TRUE(error.starts_with("A row holds exactly 8 words")) << error;
}

TEST(NutRam, HasTheNamesThatTheCalculatorGivesItsRegisters) {
    const struct {
        const char *platform, *model;
        int address;
        // The name depends on the model as well as on the platform: two of the cases are both
        // voyager.
        const char* name;
    } cases[] = {{"voyager", "12c", 0xED, "PV"},
                 {"voyager", "16c", 0xFD, "I"},
                 {"coconut", "41cx", 0x004, "L, Last X"}};
    for (const auto& one : cases) {
        qdq_app app;
        const temporary_file file(
            minimal_definition(minimal_platform_named(one.platform), one.model));
        std::string error;
        ASSERT_TRUE(machine_open(app.machine, file.path, error)) << error;
        const auto rows = qd_nut_ram_read(app);
        // The kind is compared too, because the list also holds group rows and rows for empty
        // runs.
        const auto row = std::ranges::find_if(rows, [&](const auto& row) {
            return row.kind == nut_ram_row::reg && row.address == one.address;
        });
        ASSERT_NE(row, rows.end());
        EXPECT_EQ(row->text, one.name) << one.model;
    }
}

TEST(NutRam, ShowsWhereTheProgramOfAVoyagerBegins) {
    qdq_app app;
    const temporary_file file(minimal_definition(minimal_platform_named("voyager"), "11c"));
    std::string error;
    ASSERT_TRUE(machine_open(app.machine, file.path, error)) << error;
    // The low two digits, F6, are the lowest register of the program. It reaches from there up to
    // FC, and the free registers lie between it and the data at F3.
    ASSERT_TRUE(sim_write_ram(*app.machine.sim, 0xFE, 0x1F6));
    const std::string map = map_of(app);
    for (const char* part : {"G PRGM (FC–F6)\n", "G Free (F5–F4)\n", "G Data (F3–E0)\n"})
        EXPECT_TRUE(has(map, part)) << part << "\nin\n" << map;
}

TEST(NutRam, TakesARegisterAsItShowsIt) {
    OwnHp41 m;
    std::string error;
    // Spaces, tabs and small letters are accepted; what counts is that 14 digits remain.
    for (const char* text : {"0123456789ABCD", "01 23 45 67 89 AB CD", "0123456789\tabcd"})
        EXPECT_EQ(qd_nut_ram_parse(text, error), 0x0123456789ABCDu) << text;
    const std::pair<const char*, const char*> refused[] = {
        {"0123456789ABC", "A register holds exactly 14 hexadecimal digits"},
        {"0123456789ABCDE", "A register holds exactly 14 hexadecimal digits"},
        {"0x123456789ABCD", "Use hexadecimal digits 0-9 and A-F only."},
    };
    for (const auto& [text, reason] : refused) {
        // A refused text must give both a false result and a reason the user can read.
        EXPECT_FALSE(qd_nut_ram_set(*m.app, 0, text, error));
        EXPECT_TRUE(error.starts_with(reason)) << error;
    }
    EXPECT_TRUE(qd_nut_ram_set(*m.app, 4, "01 23 45 67 89 AB CD", error));
    // The calculator shows a new X when ALPHA was on and off.
    EXPECT_NE(m.app->input.last_key, qd_keymap(*m.app).find("ALPHA"));
    // Only a write to X presses ALPHA; the write to register 4 just before left the last key
    // alone.
    EXPECT_TRUE(qd_nut_ram_set(*m.app, register_x, "01 23 45 67 89 AB CD", error));
    EXPECT_EQ(m.app->input.last_key, qd_keymap(*m.app).find("ALPHA"));
    EXPECT_EQ(m.ram(4), 0x0123456789ABCDu);
    EXPECT_FALSE(qd_nut_ram_set(*m.app, 0x300, "01 23 45 67 89 AB CD", error));
    EXPECT_EQ(error, "That register is not installed.");
}

TEST(MachineReport, SaysWhereEverythingIs) {
    OwnHp41 m;
    // A leading digit 1 marks text in an HP-41 register, and 48 49 are the codes of H and I, so
    // the reports show "HI".
    m.ram(register_x, 0x10'0000'0000'4849);
    const std::string report = qd_debug(*m.app);
    for (const char* part :
         {"(coconut, nut architecture)\r\n", "  active_bank[page]: 0:0 1:0 ",
          "  BK: 11111111 11111111\r\n", "  inst_state[0] = 0 (normal)\r\n", "  a[0] = 0x",
          "  X       \"HI\"  (register 0x003)\r\n", "[Coconut LCD]\r\n"})
        EXPECT_TRUE(has(report, part)) << part << report;
    EXPECT_TRUE(has(qd_debug_disassembly(*m.app), "=> 0x0000  ?c goto 1#0018\r\n"))
        << qd_debug_disassembly(*m.app);
    EXPECT_TRUE(has(qd_memory_debug(*m.app), "003  10000000004849  X  \"HI\"\r\n"));
}

TEST(ModuleCatalog, ListsWhatThereIsAndWhatCouldBe) {
    OwnHp41 m;
    // The title has the Latin-1 byte E4 for ä; the catalog must give it back as UTF-8.
    written_module mine{.title = "W\xE4hrung"}, math{.title = "Math", .part_number = "5061-5261"};
    // The copy has to be made here, because with() adds its page to the module it is called on.
    written_module bound = math;  // to port 1, as an exported configuration has it
    m.module("mine.mod", mine.with("1F"));
    m.module("math-0123.mod", bound.with("8"));
    m.module("renamed.mod", math.with("1F"));
    const auto catalog = qd_module_catalog(*m.app);
    // 32 entries are known HP modules, listed even without a file, and one is the module made
    // here.
    ASSERT_EQ(catalog.size(), 33u);
    EXPECT_EQ(catalog.back().mod_title, "Währung");
    // Two files hold the same pac. The one that is not bound to a port wins, whatever its file
    // name.
    const auto& pac = catalog[18];
    EXPECT_EQ(pac.title, "HP 5061-5261 Math Pac");
    EXPECT_TRUE(pac.path.ends_with("/renamed.mod"));
    EXPECT_TRUE(has(qd_module_details(catalog[0]), "Not available yet: put its file into "));

    const auto found = [&](qd_module_filter filter, const char* words) {
        return std::ranges::count_if(catalog, [&](const qd_module_info& info) {
            return qd_module_browser_shows(info, filter, words);
        });
    };
    EXPECT_EQ(found(qd_module_filter::hp, ""), 32);
    EXPECT_EQ(found(qd_module_filter::others, ""), 1);
    // The search ignores case and the umlaut, so a plain A finds ä.
    EXPECT_EQ(found(qd_module_filter::all, "WAHRUNG"), 1);
    EXPECT_EQ(found(qd_module_filter::all, "no such thing"), 0);

    // The new entry and the old one differ only in case and become one, in the spelling of the
    // file. Names without a file, such as gone.mod, drop out.
    EXPECT_EQ(qd_module_recents_add(*m.app, "MINE.MOD", "mine.mod\nMATH.MOD\ngone.mod\n"),
              "mine.mod\n");
    // Only modules that have a file can be chosen, so two remain of the 33.
    const auto choices = qd_module_choices(*m.app, 2, "mine.mod\n", "");
    ASSERT_EQ(choices.size(), 2u);
    EXPECT_EQ(choices[0].label, pac.title);
    EXPECT_EQ(choices[1].path, catalog.back().path);

    std::string error;
    ASSERT_TRUE(qd_module_install(*m.app, catalog.back().path, 2, error)) << error;
    EXPECT_TRUE(qd_module_choices(*m.app, 2, "mine.mod\n", "")[1].in_port);
    // The file keeps its name but no longer has the contents that are plugged in, so it must not
    // be marked as being in the port.
    mine.pages[0].words[9] = 0;
    m.module("mine.mod", mine);
    EXPECT_FALSE(qd_module_choices(*m.app, 2, "mine.mod\n", "")[1].in_port) << "it is a new one";
}

TEST(ModuleCatalog, ShortensAtAWord) {
    // The full text has 32 characters. It is cut after "numbers", the comma goes too, and with the
    // ellipsis it has 26 of the 28 allowed.
    EXPECT_EQ(qd_module_description_short("Matrices, complex numbers, roots", 28),
              "Matrices, complex numbers…");
    // Length counts characters, not bytes: in UTF-8 this word has eight bytes.
    EXPECT_EQ(qd_module_description_short("Währung", 7), "Währung");
    // With no space to cut at, the word itself is split, and the ellipsis counts as one of the
    // four.
    EXPECT_EQ(qd_module_description_short("Währungsumrechnung", 4), "Wäh…");
}

}  // namespace
