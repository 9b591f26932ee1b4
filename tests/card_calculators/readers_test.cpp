// Magnetic cards in the calculators that read them: written, kept, and read again.
#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>

#include "base/files.h"
#include "base/text.h"
#include "cards/card_file.h"
#include "cards/face_card.h"
#include "cards/geometry.h"
#include "cards/library_card.h"
#include "cards/reader.h"
#include "cards/room.h"
#include "cards/slot.h"
#include "cards/translation.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/clock.h"
#include "core/display_text.h"
#include "core/face_size.h"
#include "core/rebuild.h"
#include "core/sockets.h"
#include "core/state_file.h"
#include "engine/memory.h"
#include "programs/editor.h"
#include "programs/hp65_memory.h"

namespace {

// Runs a real calculator with a card reader. Tests open a model, turn its switches, press a key
// that counts, and let time pass between the steps, because a card moves only while the machine
// runs.
struct Cards : testing::Test {
    std::unique_ptr<qdq_app> app;
    std::string folder;

    void SetUp() override {
        // Empties the sockets first, so that only the cards are plugged in, whatever ran before.
        sockets() = {};
        plug_in_cards();
        folder = std::filesystem::temp_directory_path() / "qdq-cards-XXXXXX";
        ASSERT_TRUE(mkdtemp(folder.data()));
        folder += '/';
    }
    void TearDown() override { std::filesystem::remove_all(folder); }

    std::unique_ptr<qdq_app> make(const std::string& model) const {
        std::string error;
        // Only an expectation: on failure the test goes on and a null pointer is returned.
        auto made = qd_open(CARD_CALCULATORS + model + "/" + model + ".kml", error);
        EXPECT_TRUE(made) << error;
        return made;
    }
    void open(const std::string& model) {
        app = make(model);
        run();
    }
    void run() const {
        // Half a second in ten ticks, enough for a card to pass through the reader.
        for (int i = 0; i < 10; ++i) qd_tick(*app, 0.05);
    }
    void set_mode(bool program) const {
        const bool desktop = qd_active_model(*app) == "97", hp65 = qd_is_hp65(*app);
        // The mode switch is number 2 on the 97 and 1 on the others, and its positions are
        // reversed on the HP-65: there 1 is program mode, elsewhere 1 is RUN. Comparing the two
        // flags gives the position in both cases.
        sim_set_switch(*app->machine.sim, desktop ? 2 : 1, program == hp65);
        run();
    }
    void press() const {
        // Time passes while the key is down and again after it is up, so the machine registers
        // both. Each press raises the displayed count by one.
        for (const bool down : {true, false}) {
            sim_key(*app->machine.sim, 52, down);
            run();
        }
    }
    std::string shown() const { return std::string(trim(qd_display_text(*app))); }
};

TEST_F(Cards, KeepWhatTheCalculatorWroteOnThem) {
    for (const char* model : {"67", "97"}) {
        SCOPED_TRACE(model);
        open(model);
        for (int i = 0; i < 3; ++i) press();
        EXPECT_EQ(shown(), "0000003");
        set_mode(true);
        // In program mode the calculator writes its memory, here the count 3, onto the card
        // passing through.
        ASSERT_TRUE(qd_card_insert_blank(*app));
        EXPECT_FALSE(qd_card_insert_blank(*app)) << "one card at a time";
        run();
        // The card has left the reader but still lies above the keys, so it keeps its band and can
        // be labelled.
        EXPECT_FALSE(qd_card_in_reader(*app));
        EXPECT_TRUE(qd_card_is_unsaved(*app));
        EXPECT_TRUE(qd_card_label(*app, "Three", {"A", "B\nb", "", "x²", "→"}));
        // A copy, since the card and its band are removed before the comparison.
        const card_band band = *qd_card_band(*app);
        ASSERT_TRUE(qd_card_save(*app, folder + "three.xml"));
        EXPECT_FALSE(qd_card_is_unsaved(*app));

        // The count is now 4 and the same card is recorded again, but the file still holds 3.
        press();
        EXPECT_TRUE(qd_card_record(*app));
        run();
        EXPECT_TRUE(qd_card_is_unsaved(*app));
        EXPECT_TRUE(qd_card_remove(*app));
        EXPECT_FALSE(qd_card_band(*app));
        // Removing the card does not touch the memory of the calculator.
        EXPECT_EQ(shown(), "0000004");

        set_mode(false);
        ASSERT_TRUE(qd_card_insert(*app, folder + "three.xml"));
        run();
        // In RUN the card is read instead, and the 3 from the file replaces the 4 in memory.
        EXPECT_EQ(shown(), "0000003");
        EXPECT_EQ(*qd_card_band(*app), band);
        EXPECT_FALSE(qd_card_is_unsaved(*app));
        ASSERT_TRUE(qd_card_label(*app, "Three again", {}));
        EXPECT_TRUE(qd_card_is_unsaved(*app)) << "no file has this label";
    }
}

// At every moment: before the card moves, half way through, and afterwards.
TEST_F(Cards, AreInSavedStates) {
    open("67");
    for (int i = 0; i < 7; ++i) press();
    set_mode(true);
    const std::string state = folder + "card.qsv";
    // With 0 the card has not moved yet, after 200 instructions it is on its way, and after 20000
    // it is through.
    for (const int instructions : {0, 200, 20000}) {
        SCOPED_TRACE(instructions);
        // Succeeds with no card there as well, as in the first round.
        ASSERT_TRUE(qd_card_remove(*app));
        ASSERT_TRUE(qd_card_insert_blank(*app));
        ASSERT_TRUE(qd_card_label(*app, "Seven & more", {"\"A\"", "B\nb", "<C>", "", "÷"}));
        // Advances the machine directly, as ticks would be too coarse to stop in the middle of a
        // card.
        for (int done = 0; done < instructions; done += 100) sim_advance(*app->machine.sim, 100);
        EXPECT_EQ(qd_card_is_moving(*app), instructions == 200);
        // A moving card cannot be taken out. In the other cases this call does remove it, which is
        // why the steps are repeated below.
        EXPECT_EQ(qd_card_remove(*app), instructions != 200);
        if (instructions != 200) {  // it was free to go: once more
            ASSERT_TRUE(qd_card_insert_blank(*app));
            ASSERT_TRUE(qd_card_label(*app, "Seven & more", {"\"A\"", "B\nb", "<C>", "", "÷"}));
            for (int done = 0; done < instructions; done += 100)
                sim_advance(*app->machine.sim, 100);
        }
        ASSERT_TRUE(qd_state_save(*app, state));
        const card_band band = *qd_card_band(*app);
        run();

        // Not open(), which would let the fresh machine run before the state is restored.
        app = make("67");
        ASSERT_TRUE(qd_state_restore(*app, state)) << qd_state_notice();
        // A card saved half way finishes its passage here; only then is its content complete
        // enough to be saved and compared.
        run();
        EXPECT_EQ(*qd_card_band(*app), band);
        EXPECT_TRUE(qd_card_is_unsaved(*app));
        ASSERT_TRUE(qd_card_save(*app, folder + "seven.xml"));
        const auto card = qd_magcard_read(folder + "seven.xml");
        ASSERT_TRUE(card);
        // The second word holds the count, seven presses.
        EXPECT_EQ(card->side.words[1], 7u);
        EXPECT_EQ(card->band, band);
    }
}

// Its machine is replaced: the card that lies in the reader of a calculator that is off stays.
TEST_F(Cards, StayWhenTheMachineIsReplaced) {
    open("67");
    press();
    // Position 0 of switch 0 turns the calculator off, so the motor cannot draw the card in.
    sim_set_switch(*app->machine.sim, 0, 0);
    run();
    ASSERT_TRUE(qd_card_insert_blank(*app));
    run();
    EXPECT_TRUE(qd_card_in_reader(*app));
    // A card lying still in the reader does not prevent saving, unlike what one might expect of
    // qd_card_in_reader().
    EXPECT_TRUE(qd_save_ready(*app));
    std::string error;
    ASSERT_TRUE(qd_factory_reset(*app, folder + "fresh.qsv", error)) << error;
    // The new machine knows nothing of the card, but the slot still holds its side. Restoring the
    // fresh state has to keep it too.
    EXPECT_FALSE(qd_card_in_reader(*app));
    EXPECT_TRUE(qd_card_slot(*app).side);
    ASSERT_TRUE(qd_state_restore(*app, folder + "fresh.qsv")) << qd_state_notice();
    EXPECT_TRUE(qd_card_slot(*app).side);
}

TEST_F(Cards, AreNotWrittenWhenProtected) {
    open("67");
    press();
    set_mode(true);
    // The second argument makes the blank write-protected.
    ASSERT_TRUE(qd_card_insert_blank(*app, true));
    run();
    const CardSlot& slot = qd_card_slot(*app);
    EXPECT_TRUE(slot.side->write_blocked);
    // The memory holds a count of 1, so a zero here shows that the machine wrote nothing. The card
    // is therefore not unsaved either, and recording it again is refused.
    EXPECT_EQ(slot.side->words[1], 0u);
    EXPECT_FALSE(slot.unsaved);
    EXPECT_FALSE(qd_card_record(*app));

    ASSERT_TRUE(qd_card_remove(*app));
    open("65");
    set_mode(true);
    // The HP-65 takes no protected blank, and the refusal must leave no card above the keys.
    EXPECT_FALSE(qd_card_insert_blank(*app, true));
    EXPECT_FALSE(qd_card_band(*app));
}

TEST_F(Cards, HoldProgramsOfTheHP65) {
    open("65");
    std::string message;
    ASSERT_TRUE(qd_hp65_import_text(*app, "PROG 3\n23\n11\n35 01\n", message)) << message;
    // In RUN the HP-65 reads the blank and loses its program to it; in program mode it writes to
    // the card instead. The answer therefore follows the mode switch.
    EXPECT_TRUE(qd_card_blank_clears_program(*app));
    set_mode(true);
    EXPECT_FALSE(qd_card_blank_clears_program(*app));
    ASSERT_TRUE(qd_card_insert_blank(*app));
    EXPECT_TRUE(qd_card_is_unsaved(*app));
    ASSERT_TRUE(qd_card_label(*app, "Label", {"one\ntwo\nthree", "", "", "", ""}));
    const card_band band = *qd_card_band(*app);

    ASSERT_TRUE(qd_state_save(*app, folder + "65.qsv"));
    open("65");
    ASSERT_TRUE(qd_state_restore(*app, folder + "65.qsv")) << qd_state_notice();
    EXPECT_TRUE(qd_card_is_unsaved(*app));
    ASSERT_TRUE(qd_card_save(*app, folder + "65.prog"));
    // The first 27 characters cover the steps and the heading of the label. Three steps were
    // imported, but the closing 35 01 is not written, so the count is 2.
    EXPECT_EQ(read_whole(folder + "65.prog", 1000)->substr(0, 27),
              "PROG 2\n23\n11\nCARD QD-LABEL\n");

    open("65");
    // The calculator was opened afresh and is in RUN, so the blank is read and leaves an empty
    // program.
    ASSERT_TRUE(qd_card_insert_blank(*app));
    EXPECT_EQ(qd_hp65_card_text(*app), "PROG 0\n");
    ASSERT_TRUE(qd_card_insert(*app, folder + "65.prog"));
    EXPECT_EQ(qd_hp65_card_text(*app), "PROG 2\n23\n11\n");
    EXPECT_EQ(*qd_card_band(*app), band);
}

TEST_F(Cards, LeaveTheHP65sEditorItsComments) {
    open("65");
    qd_editor editor;
    ASSERT_TRUE(editor.open(*app, 0)) << editor.message;
    // Comments and the title have no place in the memory of the calculator, so the editor has to
    // keep them itself when the program is applied.
    ASSERT_TRUE(editor.import("# title: Square\nLBL\nA  # entry\ng\nx≠y\nf-1\n9"))
        << editor.message;
    const std::string shown = editor.text();
    ASSERT_TRUE(editor.apply()) << editor.message;
    EXPECT_EQ(editor.text(), shown);
    EXPECT_NE(shown.find("# entry"), shown.npos) << shown;
}

// A collection with cards of both kinds; the second one for the HP-67 is its second side.
struct Collection : Cards {
    // Entries 0 and 1 are the two sides of one program for the HP-67, entry 2 is a card for the
    // HP-65. load() takes these positions.
    qd_card_library library;
    std::string message;

    void SetUp() override {
        Cards::SetUp();
        crc_card side;
        for (const uint32_t number : {5u, 6u}) {
            // The top byte of the first word is 3 for the first side and 4 for the second. The
            // second word is the number that the display shows once the card has been read.
            side.words[0] = (number - 2) << 24;
            side.words[1] = number;
            ASSERT_TRUE(qd_magcard_write(folder + std::to_string(number), side));
        }
        // Starts with a byte order mark, which reading must skip.
        ASSERT_TRUE(qd_hp65_card_file_write(folder + "65", "\uFEFFPROG 4\n23\n11\n61\n24\n"));
        for (const char* file : {"5", "6", "65"}) {
            qd_card_entry entry;
            entry.hp65 = file == std::string("65");
            entry.pac = "p";
            entry.file = file;
            entry.id = file == std::string("6") ? "M-2" : file == std::string("5") ? "M-1" : "P";
            entry.title = "Title";
            entry.labels[0] = "a";
            library.entries.push_back(entry);
        }
        // The entries name their files relative to this folder.
        library.directory = folder;
    }
    bool load(size_t card) { return qd_card_load(*app, library, library.entries[card], message); }
};

TEST_F(Collection, IsReadByItsCalculators) {
    for (const char* model : {"67", "97"}) {
        open(model);
        set_mode(true);
        // In program mode the reader would write, so loading is refused before a card goes in.
        EXPECT_FALSE(load(0));
        EXPECT_EQ(message, "Switch to RUN before loading a library card.");
        set_mode(false);
        ASSERT_TRUE(load(0)) << message;
        EXPECT_EQ(message, "Loaded M-1 (write-protected).");
        run();
        EXPECT_EQ(shown(), "0000005");
        EXPECT_EQ(qd_card_band(*app)->title, "Title");
        EXPECT_FALSE(qd_card_writable(*app));
        qd_card_entry other = library.entries[0];
        other.labels[0] = "new";
        // Labels edited in the library reach the card above the keys only if the id matches. The
        // second call has another id and changes nothing.
        qd_card_sync_labels(*app, other);
        EXPECT_EQ(qd_card_band(*app)->labels[0], "new");
        other.id = "another card";
        other.labels[0] = "old";
        qd_card_sync_labels(*app, other);
        EXPECT_EQ(qd_card_band(*app)->labels[0], "new");

        // Showing puts the card above the keys without reading it, so the count stays 5 until the
        // next load.
        ASSERT_TRUE(qd_card_show(*app, library, library.entries[0], message));
        EXPECT_EQ(
            message,
            "M-1 is shown above A–E. Memory is unchanged. It stays shown while you load cards "
            "from the same program.");
        ASSERT_TRUE(load(1)) << message;  // at once: the motor runs on for a moment
        EXPECT_EQ(message, "Loaded M-2 (write-protected). M-1 stays shown above A–E.");
        // The slot tracks the card that was read apart from the one shown: side 2 went in while
        // M-1 remains visible.
        EXPECT_EQ(qd_card_slot(*app).inserted.side, 2);
        run();
        EXPECT_EQ(shown(), "0000006");
        // A card for the HP-65 does not go into these models, and the HP-65 refuses theirs below.
        EXPECT_FALSE(load(2));
    }
    open("65");
    ASSERT_TRUE(load(2)) << message;
    EXPECT_EQ(qd_hp65_card_text(*app), "PROG 4\n23\n11\n61\n24\n");
    EXPECT_FALSE(load(0));
}

// Each side has a corner of its own, and a file that says whether it is clipped.
TEST_F(Collection, KnowsWhichSidesOfAnOwnCardAreProtected) {
    // Marks the collection as the user's own, whose protection comes from the card files instead
    // of applying to every card.
    library.root.attributes = {{"media", "user"}};
    card_band band;
    band.side = 1;
    crc_card first, second;
    first.words[0] = 3u << 24;
    second.words[0] = 4u << 24;
    second.write_protect = true;
    // Overwrites the second side from SetUp with a protected one; the first stays unprotected.
    ASSERT_TRUE(qd_magcard_write(folder + "6", second));
    open("67");
    ASSERT_TRUE(qd_card_show(*app, library, library.entries[0], message));
    // One bit for each side: 1 is the first, 2 the second. So only the second corner is clipped,
    // and this is known from the other file while the first side is shown.
    EXPECT_EQ(qd_card_band(*app)->clipped, 2u);
    const qd_card_vector picture = qd_card_entry_picture(library, library.entries[1]);
    EXPECT_TRUE(picture.tab1_intact && !picture.tab2_intact);
    ASSERT_TRUE(load(0)) << message;
    // Loading either side gives the same value, as both describe one physical card.
    EXPECT_EQ(qd_card_slot(*app).inserted.clipped, 2u);
    ASSERT_TRUE(load(1)) << message;
    EXPECT_EQ(qd_card_slot(*app).inserted.clipped, 2u);
    qd_card_library alone = library;
    // The library now holds the second side alone, so its protection must be found without a
    // partner.
    alone.entries = {library.entries[1]};
    ASSERT_TRUE(qd_card_load(*app, alone, alone.entries[0], message)) << message;
    EXPECT_FALSE(qd_card_writable(*app)) << "a second side that has no first one here";

    band.clipped = 2;  // says the first side's own file when the other one is lost
    ASSERT_TRUE(qd_magcard_write(folder + "5", first, &band, "67"));
    ASSERT_TRUE(std::filesystem::remove(folder + "6"));
    ASSERT_TRUE(load(0)) << message;
    EXPECT_EQ(qd_card_slot(*app).inserted.clipped, 2u);
}

// Nothing reads it later, when nobody expects it.
TEST_F(Collection, LeavesNoCardInACalculatorThatIsOff) {
    open("67");
    sim_set_switch(*app->machine.sim, 0, 0);
    run();
    // The switch is off, so the card would never be drawn in; a failed load has to take it out
    // again, with its band.
    EXPECT_FALSE(load(0));
    EXPECT_EQ(message, "Card load failed. Check RUN mode and the card reader.");
    EXPECT_FALSE(qd_card_in_reader(*app));
    EXPECT_FALSE(qd_card_band(*app));
}

TEST_F(Collection, IsTranslatedWhileNothingChanges) {
    open("67");
    const auto& card = library.entries[2];
    ASSERT_TRUE(qd_card_can_show(*app, card));
    // The offer carries a ticket for the card and the program memory as they are now. Loading
    // accepts the ticket only while both are unchanged.
    const card_offer offer = qd_card_translation_offer(*app, library, card);
    ASSERT_TRUE(offer.possible) << offer.message;
    EXPECT_TRUE(offer.message.starts_with("Translate from HP-65 to HP-67 ("));
    EXPECT_FALSE(qd_card_translation_load(*app, library, card, "", message));
    EXPECT_EQ(message, "The card or program memory changed. Preview the translation again.");
    const auto before = sim_read_ram(*app->machine.sim, 20);
    // One changed word of memory is enough to make the ticket stale.
    sim_write_ram(*app->machine.sim, 20, *before + 1);
    EXPECT_FALSE(qd_card_translation_load(*app, library, card, offer.ticket, message));
    EXPECT_EQ(message, "The card or program memory changed. Preview the translation again.");
    // The memory still differs here, yet the message is about the switch: the mode is checked
    // before the ticket.
    set_mode(true);
    EXPECT_FALSE(qd_card_translation_load(*app, library, card, offer.ticket, message));
    EXPECT_EQ(message, "Switch to RUN before loading the translation.");
    // A card made for this calculator needs no translation.
    EXPECT_FALSE(qd_card_translation_candidate(*app, library.entries[0]));
}

// A skin may show the picture of a card small. Its texts are laid out for the whole place.
TEST_F(Cards, KeepTheirTextsWholeWhereTheirPictureIsSmall) {
    open("67");
    // Shows the picture of the card at half size; this is set before the card goes in.
    app->skin.kml.card_scale = 50;
    ASSERT_TRUE(qd_card_insert_blank(*app));
    const Picture& shown = app->view.shown.live_pixels;
    const qd_card_geometry& geometry = qd_card_place(*app)->geometry;
    const qd_rect &card = geometry.card_rect, &title = geometry.band_rect;
    // White and only as large as the card, so positions on the face are shifted by card.x and
    // card.y when a pixel is looked up.
    Picture texts(card.w, card.h, 0xffffffff);
    ASSERT_TRUE(qd_face_card_cut(*app, texts, {0, 0, shown.width, shown.height}, card));
    // One pixel inside each end of the band, at its bottom edge; both must still be white.
    for (const int x : {title.x + 1, title.right() - 1})
        EXPECT_EQ(Canvas(texts).row(title.bottom() - card.y)[x - card.x], 0xffffffff) << x;
}

// The faces of these calculators have a window for it, or a holder.
TEST_F(Cards, HaveAPlaceAboveTheKeys) {
    for (const char* model : {"65", "67", "97"})
        for (const double size : {0.5, 0.77, 1.0, 1.31, 2.0}) {
            // Opened anew for each size, so that width and height are always scaled from the
            // natural size.
            open(model);
            const Picture& shown = app->view.shown.live_pixels;
            // The odd factors 0.77 and 1.31 give sizes with fractions, which are cut off, so that
            // rounding in the layout is tested as well.
            const int width = static_cast<int>(shown.width * size);
            const int height = static_cast<int>(shown.height * size);
            ASSERT_TRUE(qd_set_render_size(*app, width, height));
            const CardPlace* place = qd_card_place(*app);
            ASSERT_TRUE(place) << model << " at " << size;
            const qd_rect& card = place->geometry.card_rect;
            // The card has to end above the first key and be higher than half the width of that
            // key, so that it is neither covered nor squeezed to a strip.
            EXPECT_LT(card.bottom(), place->keys[0].y);
            EXPECT_GT(card.h, place->keys[0].w / 2);
        }
}

}  // namespace
