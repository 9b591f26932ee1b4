// Cards through the HP-41's reader, moved by the instructions of its firmware.
#include "engine/nut/hyster.h"
#include "nut_state.h"

namespace {

// Drives a card reader chip with the instructions that firmware would use. The constructor
// installs the chip and selects it, after which command(), read() and write() run one or two words
// at a fixed address and report through carry or C. The tests put a card in, start the motor,
// choose reading or writing, and move the track word by word until the card is out.
struct ReaderMachine : NutMachine {
    ReaderMachine() : NutMachine("coconut") {
        reader = hyster_install(*sim, nullptr, chip_type::nut_hyster, 0, 0);
        r().c = 0xFC;
        run({0x3F0});  // PFAD=C
        r().ram_addr = 0x300;
    }
    // A command, and the reader's answer.
    bool command(int n) {
        // Going back to the same address lets each call overwrite the words of the last one.
        r().pc = 0x100;
        // The number goes into the bits from 6 up: command 7 gives 0x028 + 0x1C0 = 0x1E8. The
        // second word turns the reader's flag into carry.
        run({0x028 | n << 6, 0x32C});  // WRITE n, ?FI= 1
        return r().carry;
    }
    uint64_t read() {
        r().pc = 0x100;
        run({0x038});
        return r().c;
    }
    void write(uint64_t word) {
        r().pc = 0x100;
        // The card word lies above bit 28. The low digits are filler and must not turn up on the
        // track.
        r().c = word << 28 | 0x1234567;
        run({0x2F0});  // DATA=C
    }
    chip* reader;
};

hyster_track some_track() {
    hyster_track track;
    for (uint32_t n = 0; n < track.size(); ++n) track[n] = 0xFFF'FFFF - n * 0x10'0001;
    return track;
}

enum {
    stop = 0,
    to_write = 1,
    to_read = 3,
    is_protected = 5,
    motor = 7,
    is_inserted = 9,
    ready = 11,
    eject = 12
};

TEST(nut_card_reader, reads_a_card) {
    ReaderMachine m;
    // Puts the machine to sleep, so that the insertion has to wake it.
    m.run({0x060, 0x000});  // POWOFF
    const hyster_track track = some_track();
    ASSERT_TRUE(hyster_insert(*m.sim, track));
    EXPECT_TRUE(m.r().awake);
    EXPECT_FALSE(hyster_insert(*m.sim, track)) << "one card at a time";
    EXPECT_FALSE(hyster_insert_blank(*m.sim));
    EXPECT_TRUE(m.command(is_inserted));
    EXPECT_TRUE(m.command(is_protected));
    EXPECT_EQ(m.read(), 0u) << "the card does not move yet";
    EXPECT_TRUE(m.command(motor));
    EXPECT_TRUE(m.command(ready));
    EXPECT_FALSE(m.command(to_read));
    EXPECT_FALSE(m.command(ready));
    // The answer carries the card word twice, once moved up by 28 bits and once in place.
    for (const uint64_t word : track) EXPECT_EQ(m.read(), word << 28 | word);
    EXPECT_FALSE(hyster_inserted(*m.sim));
    EXPECT_EQ(hyster_words_read(*m.sim), 34);
    EXPECT_EQ(m.read(), 0u);
    EXPECT_TRUE(m.command(ready));
    EXPECT_FALSE(hyster_written_track(*m.sim));
}

TEST(nut_card_reader, writes_a_blank_card) {
    ReaderMachine m;
    const hyster_track track = some_track();
    ASSERT_TRUE(hyster_insert_blank(*m.sim));
    EXPECT_FALSE(m.command(is_protected));
    // Five words are offered before the motor runs and three are kept; the fourth and fifth are
    // sent again later.
    for (size_t n = 0; n < 5; ++n) m.write(track[n]);
    EXPECT_EQ(hyster_words_read(*m.sim), 3) << "a standing card takes three words";
    EXPECT_TRUE(m.command(motor));
    m.write(track[3]);
    EXPECT_EQ(hyster_words_read(*m.sim), 3) << "not before the command to write";
    m.command(to_write);
    EXPECT_TRUE(m.command(ready));
    // Asking clears the flag, so a second question is answered with no until another word has been
    // written.
    EXPECT_FALSE(m.command(ready));
    // Three words are there already, and these 31 complete the 34. The written track appears only
    // once the last is in.
    for (size_t n = 3; n < 34; ++n) {
        EXPECT_FALSE(hyster_written_track(*m.sim));
        m.write(track[n]);
        EXPECT_TRUE(m.command(ready));
        EXPECT_FALSE(m.command(ready));
    }
    EXPECT_FALSE(hyster_inserted(*m.sim));
    EXPECT_EQ(hyster_written_track(*m.sim), track);
}

TEST(nut_card_reader, refuses_what_is_no_card) {
    ReaderMachine m;
    hyster_track track = some_track();
    // A track of 33 words is one short.
    EXPECT_FALSE(hyster_insert(*m.sim, std::span(track).first(33)));
    track[33] = 0x1000'0000;
    EXPECT_FALSE(hyster_insert(*m.sim, track));
    EXPECT_FALSE(hyster_inserted(*m.sim));
    ASSERT_TRUE(hyster_insert_blank(*m.sim));
    m.command(eject);
    EXPECT_FALSE(m.command(is_inserted));
    EXPECT_FALSE(m.command(motor));
    NutMachine without("coconut");
    EXPECT_FALSE(hyster_insert_blank(*without.sim));
}

TEST(nut_card_reader, is_emptied_by_a_reset_and_leaves_as_it_came) {
    ReaderMachine m;
    ASSERT_TRUE(hyster_insert_blank(*m.sim));
    sim_reset(*m.sim);
    EXPECT_FALSE(hyster_inserted(*m.sim));
    EXPECT_EQ(m.r().ext_flag, 0);
    ASSERT_TRUE(hyster_insert_blank(*m.sim));
    // The reader is removed with a card still in it. Its flag and its read handler must go too,
    // and a later read then gives 0.
    sim_remove_chip(*m.sim, *m.reader);
    EXPECT_EQ(m.r().ext_flag, 0);
    EXPECT_FALSE(m.r().peripheral[0xFC].rd_n);
    EXPECT_FALSE(hyster_insert_blank(*m.sim));
    EXPECT_EQ(m.read(), 0u);
}

}  // namespace
