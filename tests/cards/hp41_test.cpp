// Cards on an HP-41 with a reader: through it, and as offers of the library. A few words of
// microcode stand in for its ROM: they read a card to its end and sleep.
#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>
#include <fstream>

#include "../engine/minimal_definition.h"
#include "../engine/module_writer.h"
#include "../engine/registers.h"
#include "../engine/temporary_file.h"
#include "../programs/made_up_hp41.h"
#include "cards/card_file.h"
#include "cards/hp41_cards.h"
#include "cards/hp41_dump.h"
#include "cards/hp41_reader.h"
#include "core/app.h"
#include "core/display_text.h"
#include "engine/memory.h"
#include "engine/modules.h"
#include "programs/hp41/files.h"
#include "programs/hp41/memory.h"

namespace {

struct Hp41Cards : testing::Test {
    // One app serves a whole test. A test may call open() more than once, to go on with another
    // model, size or reader, while the library and its folder stay.
    qdq_app app;
    std::string message;
    qd_card_library library;
    std::string folder;

    void SetUp() override {
        folder = testing::TempDir() + "qdq-hp41-XXXXXX";
        // mkdtemp writes the real name over the six X's, which must be the end of the text, so the
        // slash is added only afterwards.
        ASSERT_TRUE(mkdtemp(folder.data()));
        folder += '/';
        library.directory = folder;
    }
    void TearDown() override { std::filesystem::remove_all(folder); }
    sim_handle& sim() { return *app.machine.sim; }

    // Makes a calculator from a minimal definition, memory with the given SIZE and the few words
    // of microcode below, then plugs in the reader if it is wanted. Failures are fatal only within
    // this function, so a test goes on after them.
    void open(const std::string& model, int size, bool with_reader) {
        std::string definition = minimal_definition(minimal_platform_named("coconut"), model);
        // The definition's one character is exchanged for those the reader's prompt needs. Letters
        // have their place in the alphabet as id, and digits their ASCII code, such as 48 for 0.
        const size_t begin = definition.find("count='1'"), end = definition.find("</chargen>");
        // R, D, Y, O, F, 0 and 2, each with segments of its own.
        definition.replace(begin, end - begin,
                           "count='2'><char id='18'>ab</char><char id='4'>ac</char>"
                           "<char id='25'>ad</char><char id='15'>ae</char><char id='6'>af</char>"
                           "<char id='48'>bc</char><char id='50'>bd</char>");
        const temporary_file file(definition);
        ASSERT_TRUE(machine_open(app.machine, file.path, message)) << message;
        const hp41_ram_image ram = fresh_hp41(size);
        // Only addresses that the image has are written, as the memory has gaps.
        for (int address = 0; address < 0x200; ++address)
            if (ram.has(address)) sim_write_ram(sim(), address, ram[address]);
        // The page must be there before words can be written to it.
        sim_create_page(sim(), 0, 0, false, nullptr);
        // The carry after the first question chooses the loop: a written card goes to 11 and is
        // read, and a blank one falls through to 07 and is recorded. Both loops go round while the
        // card is inside and then sleep. The jump 3EF is relative, three words back, so the same
        // word closes both: from 0E to 0B and from 16 to 13.
        constexpr int program[] = {
            0x04E,         // 00 C=0   W       wakes with a card in the reader
            0x130, 0x0FC,  // 01 LDI   0FC
            0x3F0,         // 03 PFAD=C
            0x168, 0x32C,  // 04 is it written already?
            0x05F,         // 06 GOC 11
            0x2DC, 0x150,  // 07 PT=13, LC 5   words of a data track
            0x068, 0x1E8,  // 09 writing, motor
            0x2F0,         // 0B DATA=C
            0x268, 0x32C,  // 0C is it still inside?
            0x3EF,         // 0E GOC 0B
            0x060, 0x000,  // 0F POWOFF
            0x0E8, 0x1E8,  // 11 reading, motor
            0x038,         // 13 C=DATA
            0x268, 0x32C,  // 14 is it still inside?
            0x3EF,         // 16 GOC 13
            0x060, 0x000,  // 17 POWOFF
        };
        int address = 0;
        for (const int word : program) sim_write_rom(sim(), 0, address++, word);
        // The machine has to be asleep at first, since it is the card that wakes it to run the
        // program from 00.
        set_registers(*sim().chips.front(), "awake=0");
        if (!with_reader) return;
        written_module reader{.title = "CARD READER", .hardware = hardware_card_reader};
        reader.with("F");
        ASSERT_TRUE(sim_install_module(sim(), reader.write("reader.mod"), 4, false, message))
            << message;
    }
    // Adds a card to the library in the test's folder; the file itself is written by the test. The
    // reference is into the list, so the callers copy the entry before they add another.
    const qd_card_entry& add(const std::string& id, const std::string& file, bool hp65) {
        qd_card_entry entry;
        entry.hp65 = hp65;
        entry.pac = "p";
        entry.id = entry.title = id;
        entry.file = file;
        library.entries.push_back(entry);
        return library.entries.back();
    }
};

// The kind lies in the bits of word 0 from 24 up, so this one word is enough to make a track that
// is recognised.
crc_card track(track_kind kind) {
    crc_card card;
    card.words[0] = static_cast<uint32_t>(kind) << 24;
    return card;
}

TEST_F(Hp41Cards, PassThroughTheReader) {
    open("41cx", 30, false);
    EXPECT_FALSE(qd_hp41_data_track(app, folder + "x", false, message));
    EXPECT_EQ(message, "Install the 82104A Card Reader in port 4.");
    open("41cx", 30, true);
    translation_report report;
    // A data track is complete after one pass, as nothing on the display asks for another side.
    EXPECT_EQ(qd_hp41_card_read_track(app, track(track_kind::data_1), report), track_read::complete)
        << report.message;
    EXPECT_EQ(report.message, "Card read complete.");

    ASSERT_TRUE(qd_magcard_write(folder + "data", track(track_kind::hp41_data)));
    ASSERT_TRUE(qd_magcard_write(folder + "program", track(track_kind::program_1)));
    EXPECT_TRUE(qd_card41_read(app, folder + "data", message)) << message;
    // The file can be read, but a track of a program is turned away by its kind: of the XML files,
    // only data tracks are taken this way.
    EXPECT_FALSE(qd_card41_read(app, folder + "program", message));
    EXPECT_EQ(message, "Choose an HP-41 or HP-67/97 data track XML file.");
    // No prompt is on the display here. AreAskedForOnTheDisplay makes the same call with one, and
    // there it succeeds.
    EXPECT_FALSE(qd_hp41_data_track(app, folder + "new", true, message));
    EXPECT_EQ(message, "Run the program to its WDTA prompt before recording a blank track.");
}

TEST_F(Hp41Cards, AreDumpsOfPrograms) {
    open("41c", 30, false);
    const hp41_bytes code = assembled("LBL \"AREA\"\nX^2\nPI\n*\nEND\n");
    std::ofstream(folder + "area.raw")
        .write(reinterpret_cast<const char*>(code.data()), static_cast<long>(code.size()));
    ASSERT_TRUE(qd_card41_read(app, folder + "area.raw", message)) << message;
    EXPECT_EQ(message, "Program card read into program memory.");
    EXPECT_TRUE(qd_hp41_export_program(app, folder + "again.raw", 0));
    ASSERT_TRUE(qd_card41_read(app, folder + "again.raw", message)) << message;
    // The first program is number 0, which was exported above; reading that file again adds number
    // 1 and does not replace the first.
    ASSERT_EQ(qd_hp41_programs(app).size(), 2u);
    EXPECT_EQ(qd_hp41_programs(app)[1].name, "AREA");
    hp41_bytes cut = code;
    // One whole program, followed by a copy without its last three bytes, which are its END. The
    // whole one is read, so the call succeeds, and the message tells of the rest.
    cut.insert(cut.end(), code.begin(), code.end() - 3);
    std::ofstream(folder + "cut.raw")
        .write(reinterpret_cast<const char*>(cut.data()), static_cast<long>(cut.size()));
    ASSERT_TRUE(qd_card41_read(app, folder + "cut.raw", message)) << message;
    EXPECT_TRUE(message.ends_with("left out: the file is not whole.")) << message;
    std::ofstream(folder + "area.txt")
        << "01 LBL \"AREA\"\n02 X^2\ntimes pi\n03 PI\n04 *\n05 END\n";
    ASSERT_TRUE(qd_card41_read(app, folder + "area.txt", message)) << message;
    EXPECT_TRUE(message.ends_with("Line 3 was left out, as it is no step: times pi.")) << message;
    std::ofstream(folder + "none.raw") << "\x90";
    EXPECT_FALSE(qd_card41_read(app, folder + "none.raw", message));
    EXPECT_EQ(message, "This file holds no HP-41 program. Only program cards can be read.");
}

TEST_F(Hp41Cards, AreAskedForOnTheDisplay) {
    open("41cx", 30, true);
    // The display reads RDY 02 OF 02. A digit of b and the digit of a at the same place make the
    // id of a character: 1 and 2 give hexadecimal 12, or 18, which is R; 0 and 4 give D.
    set_registers(*sim_find_chip(sim(), "Coconut LCD"), "enable=1 a=2490020F6002 b=101233200233");
    translation_report report;
    // The microcode never changes the display, so the prompt is still there when the card has
    // passed, and the app takes it as a wish for side 2.
    EXPECT_EQ(qd_hp41_card_read_track(app, track(track_kind::program_1), report),
              track_read::wants_more);
    EXPECT_EQ(report.message, "Insert card side 2 of 2.") << qd_display_text(app);
    // The same prompt also allows a blank track to be recorded, which was refused in
    // PassThroughTheReader.
    ASSERT_TRUE(qd_hp41_wants_blank_track(app));
    EXPECT_TRUE(qd_hp41_data_track(app, folder + "new", true, message)) << message;
    EXPECT_EQ(message, "Data track recorded. RDY 02 OF 02");
    const auto written = qd_magcard_read(folder + "new");
    ASSERT_TRUE(written);
    // The track holds the words that the microcode's writing loop sent to the reader, so this
    // checks the way from the machine to the file.
    EXPECT_EQ(kind_of(written->side), track_kind::hp41_data);
}

// The reader's result, made up here, under the name of its card.
TEST_F(Hp41Cards, AreOfferedWithAProof) {
    open("41c", 30, true);
    std::ofstream(folder + "65.prog") << "PROG 4\n23\n11\n61\n24\n";
    // Hyphens go first: ABC-12-34 becomes ABC1234, seven characters, the most an HP-41 label can
    // have. MATH1234X is too long and loses its leading letters. CRD takes the place of names that
    // give no usable label, among them the second SD-03A, as the first is in program memory by
    // then. The order of the rows therefore matters.
    const struct {
        const char *card, *label;
    } names[] = {
        {"SD-03A", "SD-03A"}, {"ABC-12-34", "ABC1234"}, {"MATH1-234X", "1234X"}, {"a.b", "CRD"},
        {"A", "CRD"},         {"SD-03A", "CRD"},        {"12345678", "CRD"}};
    hp41_card_proof proof;
    for (const auto& [card, label] : names) {
        const qd_card_entry entry = add(card, "65.prog", true);
        // Without a proof the card is refused in each round, also after an earlier round has made
        // one.
        EXPECT_EQ(qd_card_hp41_preview(app, library, entry, nullptr).message,
                  "Validate this card on the current calculator first.");
        // Only the first round comes here. No HP-67 or HP-97 is there to record the program, so
        // the proof has no code; it is put in by hand, and the same proof then serves the other
        // names, which share one file.
        if (proof.code.empty()) {
            proof = qd_card_hp41_prove(app, folder + "65.prog");
            EXPECT_EQ(qd_card_hp41_preview(app, library, entry, &proof).message,
                      "An HP-67 or HP-97 is needed among the calculators to record the program.");
            proof.code = assembled("LBL F\n+\nEND\n");
        }
        const auto offer = qd_card_hp41_preview(app, library, entry, &proof);
        ASSERT_EQ(offer.answer, hp41_answer::ready) << offer.message;
        // The search has no closing quote, so the label only has to begin with this text.
        EXPECT_NE(offer.message.find("GTO \"" + std::string(label)), std::string::npos)
            << offer.message;
        EXPECT_NE(offer.message.find("press A–J."), std::string::npos);
        // A ticket belongs to one preview. A wrong one changes nothing, so the right one still
        // works below; that load changes program memory, and the next round needs a preview of its
        // own.
        EXPECT_FALSE(qd_card_hp41_load(app, library, entry, &proof, "another", message));
        EXPECT_EQ(message,
                  "The card, reader or program memory changed. Preview the translation again.");
        ASSERT_TRUE(qd_card_hp41_load(app, library, entry, &proof, offer.ticket, message))
            << message;
        EXPECT_EQ(message, "Translated card appended to program memory.");
    }
    // One program for each name, so the refused loads have added none.
    EXPECT_EQ(qd_hp41_programs(app).size(), std::size(names));
}

TEST_F(Hp41Cards, NeedAReaderOrAnHp41cx) {
    std::ofstream(folder + "65.prog") << "PROG 4\n23\n11\n61\n24\n";
    const qd_card_entry program = add("P", "65.prog", true);
    ASSERT_TRUE(qd_magcard_write(folder + "side2", track(track_kind::program_2)));
    ASSERT_TRUE(qd_magcard_write(folder + "data", track(track_kind::data_1)));
    const qd_card_entry second = add("S-2", "side2", false), data = add("D", "data", false);

    open("41c", 30, false);
    EXPECT_EQ(qd_card_hp41_preview(app, library, program, nullptr).message,
              "Plug the HP-41 Card Reader into port 4.");
    open("41cx", 30, false);
    // An HP-41CX without a reader needs no proof for this program: null is passed to both the
    // preview and the load.
    const auto offer = qd_card_hp41_preview(app, library, program, nullptr);
    ASSERT_EQ(offer.answer, hp41_answer::ready) << offer.message;
    EXPECT_TRUE(qd_card_hp41_load(app, library, program, nullptr, offer.ticket, message));
    EXPECT_EQ(qd_hp41_programs(app).size(), 1u);

    // 20 registers are too few for either card, while 26 is just enough to get past this check.
    open("41cx", 20, true);
    EXPECT_EQ(qd_card_hp41_preview(app, library, data, nullptr).answer, hp41_answer::blocked);
    EXPECT_EQ(qd_card_hp41_preview(app, library, second, nullptr).message,
              "Set SIZE 026 or higher before reading a 67/97 program card.");
    open("41cx", 26, true);
    // With enough registers the answer is no longer about the calculator but about the card: a
    // side 2 cannot be read without its side 1.
    const auto refused = qd_card_hp41_preview(app, library, second, nullptr);
    EXPECT_EQ(refused.answer, hp41_answer::refused);
    EXPECT_TRUE(refused.message.starts_with("The 82104A needs a matching side 1."));
    // This is asked of the library alone, without a calculator, and is answered by the kind of the
    // track: yes for side 2, no for data.
    EXPECT_TRUE(qd_card_hp41_is_program(library, second));
    EXPECT_FALSE(qd_card_hp41_is_program(library, data));
}

}  // namespace
