// The templates for the calculators of people who have their ROM.
#include <gtest/gtest.h>

#include <filesystem>
#include <set>

#include "../engine/module_writer.h"
#include "../engine/registers.h"
#include "base/keyboards.h"
#include "base/text.h"
#include "definition.h"
#include "engine/calcdef.h"
#include "engine/memory.h"
#include "engine/tables.h"
#include "rom_words.h"

namespace {

namespace fs = std::filesystem;

// When something fails, sim is empty and error has the reason, so a test can assert the one and
// print the other.
struct made {
    std::unique_ptr<sim_handle> sim;
    std::string error;
};

// The template with the words of a file, as make-definition joins them.
made make(const std::string& model, const std::string& words_path) {
    made result;
    definition d = definition::read(TEMPLATES "/" + model + ".qcf", result.error);
    const auto words = read_rom_words(words_path, d.arch(), result.error);
    if (result.error.empty()) d.put(words, result.error);
    // Returns before anything is written or opened. After this point an error can only come from
    // sim_init.
    if (!result.error.empty()) return result;
    const std::string path = testing::TempDir() + "made-" + model + ".qcf";
    d.write(path);
    result.sim = sim_init(path, {}, result.error);
    fs::remove(path);
    return result;
}

std::string dump(const std::string& text) {
    // There is one file for all dumps, and the next call overwrites it. A path is therefore good
    // only until then.
    const std::string path = testing::TempDir() + "templates_test.txt";
    std::ofstream(path) << text;
    return path;
}

}  // namespace

TEST(Templates, open_with_a_dump_and_have_every_key) {
    int count = 0;
    for (const auto& file : fs::directory_iterator(TEMPLATES)) {
        // The file's name without its ending is the model, which make puts together again into the
        // path.
        const std::string model = file.path().stem();
        SCOPED_TRACE(model);
        ++count;
        std::string error;
        // The Nut gets its dump in hexadecimal and the others get theirs in octal, but the words
        // are the same: 1740 is 3E0 and 0443 is 123. The second page ends at 1FFF with pages of
        // 4096 words, and at octal 3777 with pages of 1024.
        const bool nut = definition::read(file.path(), error).arch() == arch_nut;
        // The last word of the second page.
        const auto made =
            make(model, dump(nut ? "0000:3e0\n1fff:123\n" : "0000:1740\n3777:0443\n"));
        ASSERT_TRUE(made.sim) << made.error;
        EXPECT_EQ(calcdef_get_model_name(*made.sim->definition), model);
        EXPECT_EQ(sim_read_rom(*made.sim, 0, 0), 0x3E0);
        EXPECT_EQ(sim_read_rom(*made.sim, 0, nut ? 0x1FFF : 03777), 0x123);
        const Keyboard* keyboard = keyboard_of(model);
        // A set drops what comes twice, so it is smaller than the number of keys when two of them
        // share a hardware code.
        std::set<int> codes;
        size_t keys = 0;
        // Goes through negative codes as well, since some rows of keys are numbered below zero.
        for (int code = -99; code < 100; ++code)
            if (const auto key = calcdef_get_key(*made.sim->definition, code))
                codes.insert(key->hw_keycode), ++keys;
        EXPECT_EQ(codes.size(), keys) << "two keys have one code";
        // Without a description of its keyboard, a model is only checked for codes that are used
        // twice.
        if (!keyboard) continue;
        for (const KeyboardRow& row : keyboard->rows) {
            // Codes count away from zero along a row: from 31 to 32, but from -11 to -12.
            int code = row.first_code;
            std::istringstream names(row.names);
            for (std::string name; names >> name; code += row.first_code < 0 ? -1 : 1)
                EXPECT_TRUE(calcdef_get_key(*made.sim->definition, code)) << name;
        }
    }
    // A directory that is empty or lacks a template would otherwise go unnoticed. The number
    // changes with each template that is added or removed.
    EXPECT_EQ(count, 36);
}

// Of some models nobody has told what is on their keys. With a printer, its chip has them.
TEST(Templates, get_the_keys_that_they_do_not_have) {
    for (const char* model : {"10", "91"}) {
        std::string error;
        definition d = definition::read(TEMPLATES "/" + std::string(model) + ".qcf", error);
        d.put({{1, 0, 01740}}, error);
        // The key must be absent at first, or the test would not show that it can be added.
        ASSERT_FALSE(d.key_code(-11));
        // The second code takes the place of the first, so 0x35 is expected below.
        for (const int code : {0x21, 0x35}) d.set_key_code(-11, code, "FIX");
        const std::string path = testing::TempDir() + "keys.qcf";
        d.write(path);
        const auto sim = sim_init(path, {}, error);
        fs::remove(path);
        ASSERT_TRUE(sim) << error;
        const auto key = calcdef_get_key(*sim->definition, -11);
        ASSERT_TRUE(key);
        EXPECT_EQ(key->hw_keycode, 0x35);
        // With a PICK chip in the machine the key must lead to it. Without one both sides are
        // null.
        EXPECT_EQ(key->line1 ? key->line1->to : nullptr, sim_find_chip(*sim, "PICK"));
    }
}

// On f2 the card reader and the printer answer, and f1 is the button that feeds the paper.
TEST(Templates, have_switches_that_readers_and_printers_leave_alone) {
    for (const char* model : {"19c", "67", "91", "92", "95c", "97"}) {
        const auto made = make(model, dump("0000:1740\n"));
        ASSERT_TRUE(made.sim) << made.error;
        chip& processor = *made.sim->chips.front();
        chip* printer = sim_find_chip(*made.sim, "PICK");
        const int flags = sim_find_register(processor, "ext_flag");
        for (const int number : {1, 2})
            for (int position = 0; position < 3; ++position) {
                // Not each model has both switches with three positions; those that cannot be set
                // are passed over.
                if (!sim_set_switch(*made.sim, number, position)) continue;
                SCOPED_TRACE(format_text("%s, switch %d at %d", model, number, position));
                uint64_t inputs = 0;
                EXPECT_TRUE(sim_read_register(processor, flags, 0, inputs));
                // Bit 4 of ext_flag must be clear in each position, because a switch that held it
                // would hide the answers of the card reader and the printer.
                EXPECT_FALSE(inputs >> 4 & 1) << "f2";
                // Taken after the switch is set, so that only the paper button can make a
                // difference. No cycles run between this and the comparison, and pressing and
                // releasing it must leave the processor's registers as they were.
                const std::string before = all_registers(processor);
                if (printer)
                    for (const uint32_t pressed : {1, 0})
                        sim_event(*made.sim, *printer, event_paper_key, pressed);
                EXPECT_EQ(all_registers(processor), before);
            }
    }
}

// Which flag writes programs is found out with the ROM.
TEST(Templates, exchange_the_flags_of_switches) {
    std::string error;
    definition timer = definition::read(TEMPLATES "/55.qcf", error);
    // The two flags change places, so both remain in use: position 1 now has f2, and position 0
    // has f1.
    timer.exchange_flags(timer.flag_of(1, 1), "f2");
    EXPECT_EQ(timer.flag_of(1, 0), "f1");
    EXPECT_EQ(timer.flag_of(1, 1), "f2");
    definition printer = definition::read(TEMPLATES "/97.qcf", error);
    // The positions looked at belong to two switches. Afterwards they still have cf1, cf2 and cf3
    // once each.
    printer.exchange_flags(printer.flag_of(2, 0), "cf3");
    EXPECT_EQ(printer.flag_of(1, 1), "cf2");
    EXPECT_EQ(printer.flag_of(1, 2), "cf1");
    EXPECT_EQ(printer.flag_of(2, 0), "cf3");
}

// A listing has the word first, and the source behind the address.
TEST(Templates, take_a_listing_or_a_dump) {
    // In these lines the first number only counts the lines; then come the word and its address,
    // both octal. The heading has neither and is skipped.
    const std::string heading = "  the source\n", first = "   12    1740  0000  nop\n",
                      second = "   13    0001  0002\n";
    const auto made = make("25", dump(heading + first + second));
    ASSERT_TRUE(made.sim) << made.error;
    EXPECT_EQ(sim_read_rom(*made.sim, 0, 0), 01740);
    EXPECT_EQ(sim_read_rom(*made.sim, 0, 2), 1);
    // The listing goes from address 0 to 2, and the word left out between them reads as 0.
    EXPECT_EQ(sim_read_rom(*made.sim, 0, 1), 0);
    // The second line has an address and a word but no number in front, so it counts as a dump.
    // The two forms put their columns in opposite order and may not be mixed.
    EXPECT_EQ(make("25", dump(first + "0001  0002\n")).error.substr(0, 54),
              "line 2 is of a dump, and others are of a listing. A du");
}

TEST(Templates, tell_what_a_dump_lacks) {
    // Makes a dump from address 0 up to end, without the lost addresses. The words are all 0,
    // which still counts as being there: only an absent address is missing.
    const auto missing = [](const std::set<int>& lost, int end, int arch, unsigned banks = 1) {
        std::vector<rom_line> words;
        for (int address = 0; address < end; ++address)
            if (!lost.contains(address)) words.push_back({banks, address, 0});
        return missing_words(words, arch);
    };
    EXPECT_EQ(missing({}, 768, arch_classic), "");
    // 920 words stop inside a page, and the gap reaches to the end of it at 1023. The Nut has this
    // in hexadecimal, 0398 to 03ff, and the Woodstock in octal, 1630 to 1777.
    EXPECT_EQ(missing({}, 920, arch_nut), "0398 to 03ff");
    EXPECT_EQ(missing({}, 920, arch_woodstock, 2), "1630 to 1777");
    // Address 300 is missing too, but only the first gap is told.
    EXPECT_EQ(missing({0, 1, 300}, 768, arch_nut), "0000 to 0001");
    EXPECT_EQ(missing({300, 301}, 768, arch_nut), "012c to 012d");
}

TEST(Templates, take_a_module_file_with_its_banks) {
    written_module rom;
    // The pages are numbered in the order of this list, not by their place. Page 5 is therefore
    // number 4, as there is no page 4, and its second bank is number 5. The simulation counts
    // banks from 0, so that one is read as bank 1.
    rom.with("0 1 2 3 5 5b2");
    const std::string path = rom.write("system.mod");
    const auto made = make("41cx", path);
    ASSERT_TRUE(made.sim) << made.error;
    EXPECT_EQ(sim_read_rom(*made.sim, 0, 0x3007), written_page::word(3, 7));
    EXPECT_EQ(sim_read_rom(*made.sim, 0, 0x5007), written_page::word(4, 7));
    EXPECT_EQ(sim_read_rom(*made.sim, 1, 0x5007), written_page::word(5, 7));

    EXPECT_EQ(make("25", path).error, "a module file is for the HP-41 alone");
    written_module plug_in;
    // This page is for whatever port the module is plugged into, so it has no address at which a
    // calculator's own ROM could hold it.
    plug_in.with("1F");
    EXPECT_EQ(make("41c", plug_in.write("plug-in.mod")).error,
              "the page PAGE has no place of its own: this is a module for a port, not a "
              "calculator's ROM");
}
