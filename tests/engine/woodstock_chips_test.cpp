// The card reader and the printers of the Woodstock family, as their firmware sees them.
#include "engine/printer_font.h"
#include "engine/woodstock/card_reader.h"
#include "engine/woodstock/printer.h"
#include "woodstock_machine.h"

namespace {

// Cards.

constexpr int set_motor = 00260, clear_motor = 00360, set_writing = 00660, test_card = 00560;

// Plugs a card reader into a Woodstock machine and works it with instruction words, as firmware
// does. A card goes in through insert and comes back through the chip's message into returned.
struct CardReader : testing::Test {
    WoodstockMachine m{"topcat", "0", "<chip id='crc' type='woodstock_crc'/>"};
    chip& crc = m.find("CRC");
    std::unique_ptr<crc_card> returned;

    CardReader() {
        // The message owns the card, so it is moved out here; otherwise the card would die with
        // the message.
        crc.message_callback = [this](chip&, chip_message message) {
            returned = std::move(std::get<std::unique_ptr<crc_card>>(message));
        };
    }
    std::unique_ptr<crc_card> card(bool write_protect = false) {
        auto one = std::make_unique<crc_card>();
        one->write_protect = write_protect;
        // Each word tells its own place: word 0 is 0x1234500 and word 33 is 0x1234521.
        for (uint32_t n = 0; n < 34; ++n) one->words[n] = 0x1234500 + n;
        return one;
    }
    // A refused card is destroyed with the parameter. A test that wants to see it stay calls
    // crc_insert itself.
    bool insert(std::unique_ptr<crc_card> one) { return crc_insert(crc, one); }
    // Points the data address at the reader's input port and runs data -> c. A result of 0 means
    // that no word came.
    uint64_t read() {
        m.r().ram_addr = 0x9B;
        m.run({00070});
        return m.r().c;
    }
    void write(uint64_t c) {
        m.r().ram_addr = 0x99;
        m.r().c = c;
        m.run({01360});
    }
    // s is cleared first so that an earlier yes cannot be taken for this one, and the mask leaves
    // out the other status bits that a cycle may set.
    bool answers_yes(int test) {
        m.r().s = 0;
        m.run({test});
        return m.r().s & status(3);
    }
};

TEST_F(CardReader, reads_a_card_and_gives_it_back) {
    ASSERT_TRUE(insert(card()));
    EXPECT_EQ(read(), 0u) << "the motor stands still";
    m.run({set_motor});
    EXPECT_TRUE(answers_yes(00100)) << "the card moves with the motor";
    // One card word has 28 bits and comes twice in the 56 bits of c, once in each half.
    for (uint64_t n = 0; n < 33; ++n) EXPECT_EQ(read(), (0x1234500 + n) << 28 | (0x1234500 + n));
    // After 33 of the 34 words the card is still inside.
    EXPECT_FALSE(returned);
    // Asking for the card does not take it out, since the last word can still be read below.
    EXPECT_TRUE(crc_claim_restored_card(*m.sim));
    // The 34th word, 0x1234521, is the one that sends the card back.
    EXPECT_EQ(read() & 0xFF, 0x21u);
    ASSERT_TRUE(returned);
    EXPECT_FALSE(returned->dirty);
    EXPECT_FALSE(answers_yes(test_card));
    EXPECT_EQ(read(), 0u);
}

TEST_F(CardReader, writes_unless_the_card_is_protected) {
    for (const bool write_protect : {false, true}) {
        // In the second round the motor still runs from the first, and no card enters while it
        // does.
        m.run({clear_motor});
        ASSERT_TRUE(insert(card(write_protect)));
        m.run({set_motor, set_writing});
        // The upper half of c is what reaches the card: for n = 33 it is 0xABCDE00 + 0x21 =
        // 0xABCDE21. A protected card runs through all the same but keeps 0x1234521.
        for (uint64_t n = 0; n < 34; ++n) write(0xABCDE000000000 + (n << 28));
        ASSERT_TRUE(returned);
        EXPECT_EQ(returned->words[33], write_protect ? 0x1234521u : 0xABCDE21u);
        EXPECT_EQ(returned->dirty, !write_protect);
        EXPECT_EQ(returned->write_blocked, write_protect);
        // Emptied so that the next round has to prove its own return.
        returned.reset();
    }
}

TEST_F(CardReader, refuses_a_card_that_cannot_enter) {
    ASSERT_TRUE(insert(card()));
    auto second = card();
    EXPECT_FALSE(crc_insert(crc, second));
    EXPECT_TRUE(second) << "it stays with the caller";
    sim_reset(*m.sim);
    EXPECT_TRUE(returned) << "a reset gives the card back";
    // The reader is empty now, so the running motor alone is the reason for both refusals.
    m.run({set_motor});
    EXPECT_FALSE(crc_can_insert(crc));
    EXPECT_FALSE(crc_insert(crc, second));
}

TEST_F(CardReader, clears_a_flag_that_it_tests_but_no_switch) {
    m.run({00600});  // crc sf 3
    EXPECT_TRUE(answers_yes(00700));
    EXPECT_FALSE(answers_yes(00700));
    // With flags 3 and 12 both set from outside, the same test says yes twice, so testing does not
    // clear what an outside switch holds.
    sim_event(*m.sim, crc, event_set_flag, 3, 1);
    sim_event(*m.sim, crc, event_set_flag, 12, 1);
    EXPECT_TRUE(answers_yes(00700));
    EXPECT_TRUE(answers_yes(00700));
    // This is the same word as set_writing, and the test 00760 finds what it sets.
    m.run({00660});  // crc sf 11
    EXPECT_TRUE(answers_yes(00760));
}

TEST_F(CardReader, has_ports_of_one_direction) {
    m.r().ram_addr = 0x99;
    // c starts as 5, so the 0 shows that reading the output port did change it, while writing to
    // the input port leaves it alone.
    m.r().c = 5;
    m.run({00070});
    EXPECT_EQ(m.r().c, 0u);
    m.r().ram_addr = 0x9B;
    m.r().c = 5;
    m.run({01360});
    EXPECT_EQ(m.r().c, 5u);
}

TEST_F(CardReader, keeps_its_card_in_a_saved_state) {
    ASSERT_TRUE(insert(card()));
    m.run({set_motor});
    // One word is read so that the saved state has a place in the middle of the card.
    read();
    sim_event(*m.sim, event_save_start);

    WoodstockMachine other("topcat", "0", "<chip id='crc' type='woodstock_crc'/>");
    chip& restored = other.find("CRC");
    sim_event(*other.sim, event_restore_start);
    // Both chips are of the same type, so a register's index means the same in each. The card
    // travels as plain register values.
    for (int reg = 0; reg < static_cast<int>(crc.detail->regs.size()); ++reg)
        for (int n = 0; n < crc.detail->regs[static_cast<size_t>(reg)].count; ++n) {
            uint64_t value = 0;
            sim_read_register(crc, reg, n, value);
            EXPECT_TRUE(sim_write_register(restored, reg, n, value));
        }
    // The values are all there, but the card counts as restored after event_restore_done, not
    // before.
    EXPECT_FALSE(crc_claim_restored_card(*other.sim));
    sim_event(*other.sim, event_restore_done);
    ASSERT_TRUE(crc_claim_restored_card(*other.sim));
    EXPECT_EQ(crc_claim_restored_card(*other.sim)->words[33], 0x1234521u);
    // This has to be set by hand, because the loop copied the reader's registers and not the
    // processor's.
    other.r().ram_addr = 0x9B;
    other.run({00070});
    EXPECT_EQ(other.r().c & 0xFF, 1u) << "it goes on with the second word";
}

// The printer and its keys. The glyph of a code is one dot, whose place is the code's.

std::string one_dot_characters() {
    // Glyphs are 5 dots wide and 7 high, written row by row, so the 35 codes use up the 35 places,
    // and a printed dot names its code.
    std::string all;
    for (int code = 0; code < 35; ++code) {
        std::string dots(35, '.');
        dots[static_cast<size_t>(code)] = '*';
        all += "<char id='" + std::to_string(code) + "'>" + dots + "</char>";
    }
    return all;
}

// Puts the printer chip with the dot font into a machine and collects each line it sends. Codes
// print with the words digits and characters; home, cr and key are questions that answers_yes
// asks.
struct Printer : testing::Test {
    WoodstockMachine m;
    chip& pick = m.find("PICK");
    std::vector<printed_line> lines;

    explicit Printer(const char* platform = "topcat")
        : m(platform, "0",
            "<chip id='pick' type='woodstock_pick'><chargen type='bitmap' count='35'>" +
                one_dot_characters() + "</chargen></chip>") {
        pick.message_callback = [this](chip&, chip_message message) {
            lines.push_back(std::move(std::get<printed_line>(message)));
        };
    }
    void print(int word, uint64_t c) {
        m.r().c = c;
        m.run({word});
    }
    bool answers_yes(int test) {
        m.r().s = 0;
        m.run({test});
        return m.r().s & status(3);
    }
    // The codes on a line, each where its dot lies.
    std::string codes(const printed_line& line) const {
        std::string text;
        // A character takes 7 columns, with its glyph in columns 2 to 6. Column 102 with a dot in
        // row 6 is place 14, and 6 * 5 + 4 - 2 gives code 32.
        for (size_t column = 0; column < line.columns.size(); ++column)
            for (size_t row = 0; row < 7; ++row)
                if (line.columns[column] >> row & 1)
                    text += std::to_string(column / 7) + ":" +
                            std::to_string(row * 5 + column % 7 - 2) + " ";
        return text;
    }
};
struct WidePrinter : Printer {
    WidePrinter() : Printer("clyde") {}
};

constexpr int home = 01120, cr = 01220, key = 01320, digits = 01420, characters = 01660;

TEST_F(Printer, fills_its_line_from_the_right) {
    EXPECT_TRUE(answers_yes(home));
    // Digits are taken from the low end, so 2 lands in place 19, 1 in 18 and 0 in 17. An F ends
    // the word.
    print(digits, 0xFFFFFFFFFFF012);
    // Digit 2 becomes 2 + 32 = 34 in place 16. The F above it keeps the leading zeros from being
    // printed.
    print(digits + 0200, 0xF2);                        // the third quarter: 32 and more
    // The low two bits of a six-bit code move to its top: 5 is 000101 and becomes 010001, or 17.
    // The low code goes first, so 17 takes place 15 and 32 takes place 14.
    print(characters, 0xFFFFFFFFFFF000 | 2 << 6 | 5);  // 2 and 5 turned: 32 and 17
    EXPECT_FALSE(answers_yes(cr));
    sim_advance(*m.sim, 295);
    // Each question runs a word itself and so lets time pass, which is why the same one can get
    // another answer on the next line.
    EXPECT_FALSE(answers_yes(cr));
    EXPECT_TRUE(answers_yes(cr));
    sim_advance(*m.sim, 298);
    EXPECT_FALSE(answers_yes(home));
    // The line is handed over when the head is home again, not when the last character is printed.
    EXPECT_TRUE(lines.empty());
    EXPECT_TRUE(answers_yes(home));
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_EQ(lines[0].columns.size(), 140u);
    EXPECT_EQ(codes(lines[0]), "14:32 15:17 16:34 17:0 18:1 19:2 ");
}

TEST_F(Printer, drops_what_no_longer_fits) {
    print(digits, 0x11111111111111);
    // 14 + 7 digits are one more than the 20 places. The ones fill 6 to 19, six of the twos fill 0
    // to 5, and the last is lost.
    print(digits, 0xFFFFFFF2222222);
    sim_advance(*m.sim, 2000);
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_EQ(codes(lines[0]).substr(0, 4), "0:2 ");
    // The lost digit does not turn up on a second line.
    sim_advance(*m.sim, 3000);
    EXPECT_EQ(lines.size(), 1u);
}

TEST_F(WidePrinter, has_room_for_21) {
    print(digits, 0x11111111111111);
    // The 3 is the 21st digit from the right and lands in place 0, so nothing was dropped.
    print(digits, 0xFFFFFFF3222222);
    sim_advance(*m.sim, 2100);
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_EQ(lines[0].columns.size(), 147u);
    EXPECT_EQ(codes(lines[0]).substr(0, 4), "0:3 ");
}

TEST_F(Printer, keeps_seven_keys) {
    // Eight keys are pressed and released, one more than the buffer holds; 0x88 is the one that
    // gets lost.
    for (uint32_t code = 0x11; code <= 0x88; code += 0x11) {
        sim_event(*m.sim, pick, event_key, code, 1);
        sim_event(*m.sim, pick, event_key, code, 0);
    }
    std::string read;
    m.r().ram_addr = 255;
    while (answers_yes(key)) {
        m.run({00070});
        // A key arrives in c shifted up by one digit: 0x11 reads as 0x110, which gives 1.
        read += std::to_string(m.r().c >> 4 & 15);
        // Checked after each key, because the ring's registers must agree at every fill level, not
        // just when full or empty.
        EXPECT_EQ(sim_restore_fault(*m.sim, false), "");
    }
    EXPECT_EQ(read, "1234567");
    m.run({00070});
    EXPECT_EQ(m.r().c, 0x770u) << "an empty ring gives the last key again";
}

TEST_F(Printer, shows_the_paper_button_on_flag_1) {
    sim_event(*m.sim, pick, event_paper_key, 1);
    EXPECT_TRUE(m.r().ext_flag & flag_bit(flag_1));
    sim_event(*m.sim, pick, event_paper_key, 0);
    EXPECT_FALSE(m.r().ext_flag & flag_bit(flag_1));
}

TEST_F(Printer, knows_registers_that_do_not_belong_together) {
    EXPECT_EQ(sim_restore_fault(*m.sim, false), "");
    // With the head at 0, three keys would put the tail at 3, not 2. A head of 6 fits, as 6 + 3 =
    // 9 wraps to 2 in a ring of seven.
    set_registers(pick, "key_count=3 key_tail=2");
    EXPECT_NE(sim_restore_fault(*m.sim, false), "");
    set_registers(pick, "key_head=6");
    EXPECT_EQ(sim_restore_fault(*m.sim, false), "");
    EXPECT_FALSE(sim_write_register(pick, sim_find_register(pick, "print_left"), 0, 21));
    // The value passes as a register by itself; the check across registers is what finds it too
    // long for the line.
    set_registers(pick, "cr_timer=41a");
    EXPECT_NE(sim_restore_fault(*m.sim, false), "") << "the line has 20 characters";
}

TEST(woodstock_chips, go_without_a_trace) {
    WoodstockMachine m("topcat", "0",
                       "<chip id='crc' type='woodstock_crc'/><chip id='pick' "
                       "type='woodstock_pick'><chargen type='bitmap' count='35'>" +
                           one_dot_characters() + "</chargen></chip>");
    // A machine without the two chips is the measure for what must be left after they are removed.
    const WoodstockMachine plain("topcat");
    const woodstock_state& without = woodstock(*plain.sim);
    EXPECT_NE(m.r().op_table, without.op_table);
    bool returned = false;
    m.find("CRC").message_callback = [&](chip&, chip_message) { returned = true; };
    auto card = std::make_unique<crc_card>();
    ASSERT_TRUE(crc_insert(m.find("CRC"), card));
    sim_remove_chip(*m.sim, m.find("CRC"));
    EXPECT_TRUE(returned) << "with its card";
    sim_remove_chip(*m.sim, m.find("PICK"));
    EXPECT_EQ(m.r().op_table, without.op_table);
    EXPECT_EQ(m.r().ram_present, without.ram_present);
    EXPECT_TRUE(std::ranges::none_of(m.r().port, [](auto& one) { return one.read || one.write; }));
    // Running on shows that nothing still calls into the removed chips.
    sim_reset(*m.sim);
    sim_advance(*m.sim, 100);
}

// The HP-10 prints by itself.

TEST(hp10, prints_characters_and_digits) {
    WoodstockMachine m("kiss", "0x10");
    std::vector<printed_line> lines;
    // There is no printer chip here, so the line comes as a message from the processor's own chip.
    m.cpu().message_callback = [&](chip&, chip_message message) {
        lines.push_back(std::move(std::get<printed_line>(message)));
    };
    m.run({01120});
    // An empty line sends nothing, yet the status bits are set.
    EXPECT_TRUE(lines.empty());
    EXPECT_EQ(m.r().s, status(3) | status(5));
    // The low code goes first: 40 is the A in place 19, 48 the C in 18, and 63 the blank in 17,
    // which also ends the word.
    m.r().c = uint64_t{63} << 12 | 48 << 6 | 40;  // A, C, blank
    m.run({01660});
    EXPECT_EQ(m.r().hp10.position, 17);
    // The 2 goes to place 17 and the 4 to 16; then the F ends the word.
    m.r().c = 0xFFFFFFFFFFFF42;  // takes the place of the blank
    m.run({01720});
    EXPECT_EQ(m.r().hp10.position, 16);
    m.run({01120});
    ASSERT_EQ(lines.size(), 1u);
    ASSERT_EQ(lines[0].columns.size(), 140u);
    const char text[] = "42CA";
    for (size_t n = 0; n < 4; ++n)
        for (size_t column = 0; column < 5; ++column)
            EXPECT_EQ(lines[0].columns[7 * (16 + n) + 1 + column],
                      helios_chargen[static_cast<size_t>(text[n])][column]);
    // Each of the 4 glyphs has dots in all its 5 columns, so 20 filled columns mean that the rest
    // of the line is empty.
    EXPECT_EQ(std::count(lines[0].columns.begin(), lines[0].columns.end(), 0), 140 - 20);
    EXPECT_EQ(m.r().hp10.lines, 1u);
}

TEST(hp10, never_prints_beyond_the_left_end) {
    WoodstockMachine m("kiss", "0x10");
    // A code of 0 does not end the word as 63 does, so these words ask for more characters than
    // the line has places.
    m.r().c = 0;
    m.run({01660, 01660, 01660, 01660});
    EXPECT_EQ(m.r().hp10.position, 0);
    m.run({01720});
    EXPECT_EQ(m.r().hp10.position, 0);
}

TEST(hp10, reads_a_key_once) {
    WoodstockMachine m("kiss", "0x10");
    set_registers(m.cpu(), "ram_addr=ff c=11111 key_buf=42");
    m.run({01770});
    // The key 42 and a 0 replace the low three digits of c, and the digits above stay. Reading
    // empties the buffer, so the next read puts 000 there.
    EXPECT_EQ(m.r().c, 0x11420u);
    m.run({01770});
    EXPECT_EQ(m.r().c, 0x11000u);
}

}  // namespace
