// An HP-41 as a configuration file with its modules, and back.
#include <gtest/gtest.h>

#include "../inspection/own_hp41.h"
#include "base/files.h"
#include "core/rebuild.h"
#include "core/settings.h"
#include "core/state_file.h"
#include "engine/debug.h"
#include "engine/nut/module_pages.h"
#include "made_up_hp41.h"
#include "programs/hp41/files.h"
#include "programs/hp41/lod.h"
#include "programs/hp41/memory.h"

namespace {

// Each test gets its own HP-41 with a folder lod for configurations and a folder user, where an
// import puts the module files that it rebuilds. Exports go to all.lod and altered texts to
// changed.lod in the same folder, so both see the same module files beside them.
struct Hp41Lod : testing::Test {
    Hp41Lod() {
        own.mini.write("lod/empty", "");
        own.mini.write("user/empty", "");
        settings().user_modules = own.mini.root + "user";
        // R00 is at 0xFA and the .END. in the register below it, whose bytes C0 00 2D the next
        // line writes. A test that makes a new calculator and exports it has to repeat both.
        own.curtain(0xFA, 0xF9);
        own.ram(0xF9, 0xC0002D);
    }
    // The settings outlive the fixture, so the folder of this test must not stay in them for the
    // next one.
    ~Hp41Lod() override { settings().user_modules.clear(); }

    // A failed ASSERT leaves just this helper, not the test that called it.
    void plug(const std::string& name, const written_module& file, int port) {
        std::string error;
        ASSERT_TRUE(sim_install_module(own.sim(), own.module(name, file), port, false, error))
            << error;
    }
    // It writes over the same all.lod each time, so two exports can be compared as text. EXPECT is
    // used because ASSERT cannot leave a function that returns a value.
    std::string exported() {
        std::string error;
        EXPECT_TRUE(qd_hp41_export_lod(*own.app, path, error)) << error;
        return read_whole(path, longest_lod).value_or("");
    }
    bool import(const std::string& text) {
        own.mini.write("lod/changed.lod", text);
        // The reason of an earlier refusal must not pass for that of this import.
        error.clear();
        return qd_hp41_import_lod(*own.app, own.mini.root + "lod/changed.lod", error);
    }
    // This counts all entries directly in lod, also the file "empty" from the constructor.
    size_t files() const {
        const auto all = std::filesystem::directory_iterator(own.mini.root + "lod");
        return static_cast<size_t>(std::distance(begin(all), end(all)));
    }

    OwnHp41 own;
    // The path is built from own, so own has to be declared before it.
    std::string path = own.mini.root + "lod/all.lod", error;
};

}  // namespace

TEST_F(Hp41Lod, BringsBackTheWholeCalculator) {
    plug("Two words.mod", written_module{.title = "ROM"}.with("A"), 2);
    plug("memory.mod", written_module{.title = "RAM"}.with("Cr"), 3);
    const plugin_module& memory = *own.sim().modules[1];
    // This word is in no module file yet, so the export has to take it from the running
    // calculator.
    ASSERT_TRUE(sim_module_page_write(own.sim(), memory, 0, 5, 0x123));
    own.ram(register_x, 0x12345678901234);
    sim_set_breakpoint(own.sim(), 0xA001, 0);
    const std::string before = exported();
    EXPECT_NE(before.find("$MODULE Two%20words\n"), std::string::npos) << before;
    // These are the placeholder, all.lod and one file for each of the two modules.
    EXPECT_EQ(files(), 4u);
    EXPECT_EQ(exported(), before) << "the modules are there already";
    EXPECT_EQ(files(), 4u);

    // A new calculator comes first, so that what is found afterwards can only come from the file.
    ASSERT_TRUE(qd_hp41_new(*own.app, true, error)) << error;
    ASSERT_TRUE(qd_hp41_import_lod(*own.app, path, error)) << error;
    ASSERT_EQ(own.sim().modules.size(), 2u);
    EXPECT_EQ(sim_module_page_read(own.sim(), *own.sim().modules[1], 0, 5), 0x123);
    EXPECT_EQ(own.ram(register_x), 0x12345678901234);
    // The rebuilt module file is where saved states look.
    EXPECT_EQ(file_name_of(own.sim().modules[1]->path).substr(0, 7), "memory-");
    EXPECT_NE(own.sim().modules[1]->path.find("/user/"), std::string::npos);
    EXPECT_EQ(exported(), before);
}

TEST_F(Hp41Lod, LoadsProgramsBesideTheFile) {
    // The length 4 is given because a zero byte would end the string early. The bytes are PI and
    // an END. $GET one has to find them in the folder RAW and with the ending that the line leaves
    // out.
    own.mini.write("lod/RAW/one.RAW", std::string("\x72\xC0\x00\x0D", 4));
    std::string lines = "$module nut-c.rom\n$GET one\n";
    // A memory of 64 registers: R00 at 0FF, the .END. below it.
    lines += ":RAM D 00 00 00 00 0F F0 FE\n:RAM FE 00 00 00 00 C0 00 2D\n";
    ASSERT_TRUE(import(lines)) << error;
    ASSERT_EQ(qd_hp41_programs(*own.app).size(), 1u);
    EXPECT_EQ(qd_hp41_program_bytes(*own.app, 0), (hp41_bytes{0x72, 0xC0, 0x00, 0x0D}));
}

TEST_F(Hp41Lod, LosesNoProgramToAFileThatWasCutOff) {
    const auto append = [](hp41_ram_image& ram, std::string& reason) {
        return append_programs(ram, assembled("LBL \"ONE\", 1, END\nLBL \"TWO\", 2, END"), reason);
    };
    ASSERT_TRUE(change_hp41_memory(*own.app, append, error)) << error;
    const hp41_bytes programs = qd_hp41_all_program_bytes(*own.app);
    const std::string whole = exported();
    // Each turn cuts the text at the end of a line and drops that newline too. The loop stops at
    // the last newline, where end + 1 is the size: of "a\nb\n" it tries "a" and stops at index 3.
    for (size_t end = 0; (end = whole.find('\n', end + 1)) + 1 < whole.size();) {
        ASSERT_FALSE(import(whole.substr(0, end))) << whole.substr(0, end);
        ASSERT_EQ(qd_hp41_all_program_bytes(*own.app), programs);
    }
    EXPECT_FALSE(import(whole.substr(0, whole.size() - 2))) << "half of the last byte";
    EXPECT_TRUE(import(whole)) << error;
    // Others leave out what is 0.
    std::string short_text = whole.substr(whole.find('\n') + 1);
    // A register is seven bytes, so this finds the lines whose register is 0. In the first line
    // rfind gives npos, and npos + 1 is 0, the start of the text. The heading line was cut off
    // before, and the import still has to give the same programs.
    for (size_t at; (at = short_text.find(" 00 00 00 00 00 00 00\n")) != short_text.npos;) {
        const size_t start = short_text.rfind('\n', at) + 1;
        short_text.erase(start, short_text.find('\n', at) + 1 - start);
    }
    EXPECT_TRUE(import(short_text)) << error;
    EXPECT_EQ(qd_hp41_all_program_bytes(*own.app), programs);
}

TEST_F(Hp41Lod, LeavesThePortsToModulesThatNeedThem) {
    plug("memory.mod", {.title = "XMEM", .part_number = "82181A", .xmem_modules = 1}, 3);
    plug("large.mod",
         written_module{.title = "LARGE", .hardware = hardware_hepax}.with(
             "2Fg1k1 2Fg1b2k1 2Fg1b3k1 2Fg1b4k1 1Fr 1Fr 1Fr 1Fr"),
         1);
    plug("functions.mod",
         written_module{.title = "XFUNC", .part_number = "82180A", .xmem_modules = 1}.with("1F"),
         2);
    // The value lies in extended memory. It shows that the memory itself comes back, although one
    // of the three modules gets no port.
    own.ram(0x210, 5);
    exported();
    ASSERT_TRUE(qd_hp41_import_lod(*own.app, path, error)) << error;
    EXPECT_EQ(own.sim().modules.size(), 2u) << "the memory is there without its module";
    EXPECT_EQ(own.ram(0x210), 5);
}

TEST_F(Hp41Lod, FindsModulesWhateverTheirNames) {
    // The names hold characters with a meaning in a configuration, such as % and ;, or resemble
    // the name of the system ROM. The module is still plugged in when the import runs, so a count
    // of 1 also shows that it is replaced and not added.
    for (const char* name : {"a:b.mod", "NUT-CX.mod", "nut-.mod", ".hidden.mod", "50% off;.mod"}) {
        plug(name, written_module{.title = "ROM"}.with("A"), 2);
        exported();
        EXPECT_TRUE(qd_hp41_import_lod(*own.app, path, error)) << name << ": " << error;
        EXPECT_EQ(own.sim().modules.size(), 1u) << name;
        ASSERT_TRUE(qd_hp41_new(*own.app, true, error)) << error;
        own.curtain(0xFA, 0xF9);
        own.ram(0xF9, 0xC0002D);
    }
}

TEST_F(Hp41Lod, TakesTheModuleBesideTheFile) {
    plug("GAMES.MOD", written_module{.title = "THEIRS"}.with("A"), 2);
    exported();
    // These files are just written, not plugged in. Both spellings exist among the calculator's
    // own modules, so for "games" one of them matches exactly, and the file beside the
    // configuration still has to win.
    for (const char* name : {"GAMES.MOD", "games.mod"})
        own.module(name, written_module{.title = "OURS"}.with("A"));
    ASSERT_TRUE(qd_hp41_import_lod(*own.app, path, error)) << error;
    EXPECT_EQ(own.sim().modules.front()->name, "THEIRS");
    ASSERT_TRUE(import("$MODULE NUT-C\n$MODULE games\n")) << error;
    EXPECT_EQ(own.sim().modules.front()->name, "THEIRS")
        << "also when only the other is so spelled";
}

TEST_F(Hp41Lod, FindsModulesAsWindowsDoes) {
    own.mini.write("lod/GAMES.MOD", written_module{.title = "ROM"}.with("A").bytes());
    own.mini.write("lod/Mod/Math 1.mod", written_module{.title = "ROM"}.with("A").bytes());
    // Upper and lower case, a path of another computer, a relative path and %20 for a space all
    // have to lead to the two files, also to the one in Mod when no folder is named.
    for (const char* name :
         {"games", "C:\\V41\\GAMES", "..\\Games.mod", "MATH%201", "mod\\math%201"})
        EXPECT_TRUE(import("$MODULE C:\\V41\\NUT-C\r\n$MODULE " + std::string(name) + "\r\n"))
            << name << ": " << error;
}

TEST_F(Hp41Lod, RefusesWhatDoesNotFitAndChangesNothing) {
    const std::string before = exported();
    const std::string system = "$MODULE NUT-C\n";
    const struct {
        std::string text;
        const char* reason;
    } cases[]{
        {"", "The file is no V41 configuration."},
        {std::string("a\0b", 3), "The file is no V41 configuration."},
        {":G_REG 12\n", "The configuration names no HP-41."},
        {"$MODULE NUT-CX\n", "The configuration is for another HP-41."},
        {system + system, "The configuration is for another HP-41."},
        {system + ":G_REG 100\n",
         "Line 2 of the configuration does not fit this calculator: "
         ":G_REG."},
        {system + ":G_REG 1 1\n", "Line 2"},
        {system + ":A_REG -1\n", "Line 2"},
        {system + ":RAM 3FF 0 0 0 0 0 0 0\n", "Line 2"},
        {system + ":active_bank 111111111111111\n", "Line 2"},
        {system + "$FORMAT C:\n", "Line 2"},
        {system + ":PC_REG 0 ; Quenderil HEPAX ROM page 10\n",
         "Line 2 of the configuration is "
         "damaged."},
        {system + ":PC_REG 0 ; Quenderil HEPAX ROM page 9\n", "The HEPAX module"},
        {system + "$MODULE ../../etc/passwd\n", "The module file ../../etc/passwd is missing"},
        {system + "$GET none\n", "The program file none is missing."},
    };
    for (const auto& one : cases) {
        EXPECT_FALSE(import(one.text)) << one.text;
        EXPECT_EQ(error.substr(0, std::string(one.reason).size()), one.reason);
        EXPECT_EQ(exported(), before);
    }
    // A byte order mark, both kinds of comment and a clock register that this model does not have
    // are no reason to refuse the file.
    EXPECT_TRUE(
        import("\xEF\xBB\xBF* a comment\n; another\n" + system + ":CLOCK_A 5 ; no clock here\n"))
        << error;
}
