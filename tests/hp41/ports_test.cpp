/*
 * Checks which modules an HP-41 may hold together in its four ports, how module files and standard
 * modules are recognised, and how a set of modules is spread over the ports. Short texts such as
 * "MATH 82160A" become port tables through ports and module_named, so the rules can be tried
 * without files or a running calculator. The tests of files and taken pages write module files or
 * plug them into a simulated machine. A refusal comes with a sentence for the user, whose words
 * are compared too.
 */
#include "hp41/ports.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "hp41.h"
#include "hp41/standard_modules.h"

namespace {

// Ports as text: part numbers or titles, "-" for an empty port. "82143A - MATH -"
qd_port_module module_named(const std::string& name) {
    if (name == "-") return {};
    qd_port_module module;
    module.present = true;
    module.title = name;
    // Six characters that begin with 82 count as a part number, so 82143A sets both title and
    // part, while MATH sets the title alone.
    const bool part = name.size() == 6 && name.starts_with("82");
    if (part) module.part = name;
    if (name == "PRINTER") module.hardware = hardware_printer;
    if (name == "RAMBOX") module.hardware = hardware_rambox;
    if (name == "FIXED2" || name == "LARGE2") module.fixed_port = 2;
    if (name == "LARGE2") module.last_port = 3;
    return module;
}
qd_port_table ports(const std::string& text) {
    qd_port_table table;
    std::istringstream words(text);
    std::string name;
    // When the words run out, the ports that are left keep their default and stay empty, so an
    // empty text gives an empty table. A title with a blank in it would fill two ports.
    for (qd_port_module& module : table)
        if (words >> name) module = module_named(name);
    return table;
}

struct rule_case {
    const char* model;
    const char* ports;
    const char* reason;  // its beginning; empty: they go together
};

TEST(Hp41Ports, KnowWhatGoesTogether) {
    // Several cases differ in one point. Two 82181A pass in ports 1 and 4 but not in 1 and 3,
    // which lie one above the other. LARGE2 is refused in port 3 by itself and allowed there with
    // RAMBOX in port 4. The case of the model name counts: 41CX is accepted with an 82106A,
    // although the 41cx has full memory built in.
    const rule_case cases[] = {
        {"41c", "", ""},
        {"41c", "82143A 82143A", "HP 82143A Printer is already in port 1; a module can be"},
        {"41c", "82143A 82160A",
         "The HP 82143A Printer and HP 82160A HP-IL Module cannot be installed together."},
        {"41c", "PRINTER - - 82242A",
         "The HP 82143A Printer and HP 82242A Infrared Printer Module cannot"},
        {"41c", "MATH STAT GAMES 82104A", ""},
        {"41c", "82104A", "The 82104A Card Reader fits only in port 4."},
        {"41c", "FIXED2", "FIXED2 has fixed addresses: it fits only in port 2."},
        {"41c", "- FIXED2", ""},
        {"41c", "- - LARGE2", "LARGE2 has fixed addresses: it fits only in port 2."},
        {"41c", "- - LARGE2 RAMBOX", ""},
        {"41c", "82106A 82106A", ""},
        {"41c", "82106A - 82106A", "82106A Memory Modules go in port 1, then 2, 3 and 4, with no"},
        {"41c", "82170A 82106A", "82106A Memory Modules cannot be used with the 82170A Quad"},
        {"41c", "82170A 82170A", "Only one 82170A Quad Memory Module can be plugged in."},
        {"41cv", "82106A", "The HP-41CV has full memory built in"},
        {"41cx", "82170A", "The HP-41CX has full memory built in"},
        {"41cv", "82180A 82182A", ""},
        {"41cx", "82180A", "The HP-41CX has the Extended Functions built in: it takes no 82180A."},
        {"41cx", "82182A", "The HP-41CX has the Time module built in: it takes no 82182A."},
        {"41CX", "82106A", ""},
        {"41cx", "82181A - - 82181A", ""},
        {"41cx", "82181A - 82181A", "Two 82181A Extended Memory Modules must not be one above"},
        {"41cx", "82181A 82181A 82181A", "At most two 82181A Extended Memory Modules can be"},
    };
    for (const rule_case& c : cases) {
        // The question mark must be gone after a valid case, which shows that an old reason is
        // cleared.
        std::string reason = "?";
        const bool valid = qd_ports_valid(qd_hp41_model_of(c.model), ports(c.ports), reason);
        EXPECT_EQ(valid, !*c.reason) << c.ports;
        EXPECT_TRUE(*c.reason ? reason.starts_with(c.reason) : reason.empty()) << reason;
    }
}

TEST(Hp41Ports, ACandidateTakesThePlaceOfWhatIsThere) {
    const auto table = ports("MATH 82160A");
    std::string reason;
    // Port 2 holds the 82160A, which does not go with the printer. Put there, the printer replaces
    // it; put in port 3, it would stand beside it.
    EXPECT_TRUE(qd_port_accepts(hp41_cx, table, 2, module_named("82143A"), reason)) << reason;
    EXPECT_FALSE(qd_port_accepts(hp41_cx, table, 3, module_named("82143A"), reason));
    EXPECT_FALSE(qd_port_accepts(hp41_cx, table, 3, module_named("MATH"), reason));
    EXPECT_EQ(reason, "MATH is already in port 1; a module can be plugged in only once.");
    EXPECT_FALSE(qd_port_accepts(hp41_cx, table, 5, module_named("STAT"), reason));
    EXPECT_EQ(reason, "Choose a module and a port from 1 to 4.");
    // Ports count from 1, so 0 is none of them; the answer is the port of the 82160A.
    EXPECT_EQ(qd_ports_peripheral_conflict(table, module_named("82242A"), 0, reason), 2);
}

TEST(Hp41Ports, ReadModuleFilesAndNoticeWhenTheyChange) {
    written_module file{.title = "CAF\xC9", .part_number = "X-1", .mem_modules = 1};
    const std::string path = file.with("9 1F").write("port-module.mod");
    const auto module = qd_port_module_read(path);
    ASSERT_TRUE(module);
    EXPECT_EQ(module->title, "CAF?");
    // Pages 8 and 9 belong to port 1, so page 9 ties the module to it. In the second file C and D
    // belong to port 3 and E to port 4, and the lowest port is given.
    EXPECT_EQ(module->fixed_port, 1);
    EXPECT_EQ(module->page_count, 2);
    EXPECT_EQ(qd_port_module_label(*module), "X-1 CAF?");
    file.pages.clear();
    file.with("C D E").write("port-module.mod");
    // The same path was read before with other pages; the answer must come from the new contents.
    EXPECT_EQ(qd_port_module_read(path)->fixed_port, 3);
    // 700 bytes are too few for even one page, so the reading fails as it does when the file is
    // gone.
    std::filesystem::resize_file(path, 700);
    EXPECT_FALSE(qd_port_module_read(path));
    std::filesystem::remove(path);
    EXPECT_FALSE(qd_port_module_read(path));
}

TEST(Hp41Ports, KnowAModuleWhoseFileIsGone) {
    Hp41 m;
    const std::string path = m.plug(written_module{.title = "MATH"}.with("1F"), 3).path;
    EXPECT_EQ((*qd_ports_current(*m.sim))[2].page_count, 1);
    std::filesystem::remove(path);
    const auto table = qd_ports_current(*m.sim);
    EXPECT_EQ(qd_port_module_label((*table)[2]), "MATH");
    EXPECT_EQ(qd_port_module_label((*table)[0]), "Empty");
    EXPECT_FALSE(qd_ports_current(*open_platform("voyager")));
}

TEST(Hp41Ports, NameThePageThatIsTaken) {
    Hp41 m;
    // One word of ROM in page 5 is enough to make the whole page count as taken.
    m.rom(0x5000, {1});
    const std::string path = written_module{.title = "TIMER"}.with("5").write("fixed.mod");
    EXPECT_EQ(qd_port_module_fixed_page_in_use(*m.sim, path),
              "TIMER needs page 05 inside the calculator, and this calculator's own ROM uses it. "
              "Nothing changed.");
    const std::string free = written_module{.title = "FREE"}.with("6").write("free.mod");
    EXPECT_FALSE(qd_port_module_fixed_page_in_use(*m.sim, free));
    m.plug(written_module{.title = "OTHER"}.with("6"), 2);
    EXPECT_EQ(qd_port_module_fixed_page_in_use(*m.sim, free),
              "FREE needs page 06 inside the calculator, which the module in port 2 uses. Nothing "
              "changed.");
}

TEST(StandardModules, AreKnownByNumberOrByNameAndTitle) {
    EXPECT_EQ(qd_standard_modules().size(), 32u);
    qd_port_module module = module_named("82182A");
    module.file_name = "card-rdr.mod";  // whatever the file is called
    EXPECT_STREQ(qd_standard_module_of(module)->label, "HP 82182A Time Module");
    // Without a part number the title decides: it finds the entry with no file name given, and a
    // known file name under another title finds none.
    qd_port_module service = module_named("HP Extended I/O Module");
    EXPECT_STREQ(qd_standard_module_of(service)->file_name, "EXTIO-1A.MOD");
    service.title = "My own";
    service.file_name = "EXTIO-1A.MOD";
    EXPECT_FALSE(qd_standard_module_of(service));
}

TEST(Hp41Ports, AreFoundForModulesOfWhichOnlyTheMemoryIsKnown) {
    const auto memory = [](int main, int extended, const char* part) {
        qd_port_module module = module_named(part);
        module.mem_modules = main;
        module.xmem_modules = extended;
        return module;
    };
    const std::vector<qd_port_module> modules = {memory(1, 0, "82106A"), memory(1, 0, "82106A"),
                                                 memory(0, 1, "82181A")};
    const unsigned functions = 1u << 4;
    const auto kept = qd_ports_for_count_layout(modules, std::vector{1, 2, 3}, functions);
    ASSERT_TRUE(kept);
    EXPECT_EQ(kept->moved, 0);
    // The result below gives each of the three another port, 2 to 1, 1 to 2 and 4 to 3, so moved
    // is 3.
    const auto moved = qd_ports_for_count_layout(modules, std::vector{2, 1, 4}, functions);
    ASSERT_TRUE(moved);
    EXPECT_EQ(moved->ports, (std::vector{1, 2, 3}));
    EXPECT_EQ(moved->moved, 3);
    // Extended memory that was plugged in before the functions, which bring its first part.
    std::vector<qd_port_module> turned = {module_named("TIME"), memory(0, 1, "82181A"),
                                          memory(0, 1, "82180A")};
    // Bound to port 2, this module pushes the 82181A from there to port 3, while TIME stays in
    // port 1.
    turned.back().fixed_port = 2;
    const auto together = qd_ports_for_count_layout(turned, std::vector{1, 2, 3}, 0);
    ASSERT_TRUE(together);
    EXPECT_EQ(together->ports, (std::vector{1, 3, 2}));
    EXPECT_EQ(qd_ports_for_count_layout({}, {}, 0)->moved, 0);
    EXPECT_FALSE(qd_ports_for_count_layout(std::vector(5, module_named("MATH")),
                                           std::vector{1, 2, 3, 4, 1}, 0));
}

}  // namespace
