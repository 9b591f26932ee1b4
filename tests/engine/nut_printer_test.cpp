// Lines from the HP-41's printer, sent to it byte by byte.
#include "engine/nut/helios.h"
#include "engine/printer_font.h"
#include "nut_state.h"

namespace {

// A Nut machine with the printer installed, which collects the dot columns of each printed line.
// Tests send bytes through the calculator's own instructions, so the path from C through the
// selected printer to the message callback is exercised as a whole. The callback holds `this`, so
// the object must not be moved.
struct PrinterMachine : NutMachine {
    PrinterMachine() : NutMachine("coconut") {
        printer = helios_install(*sim, nullptr, chip_type::nut_helios, 0, 0);
        printer->message_callback = [this](chip&, chip_message message) {
            lines.push_back(std::get<printed_line>(message).columns);
        };
    }
    // SELP 9 and a word for the printer. An odd one gives control back, as does 005 after an even
    // one.
    uint64_t instruction(int word) {
        r().pc = 0x100;
        run({0x264, word});
        if (!(word & 1)) run({0x005});
        // For a word that reads from the printer, such as the one in status(), the answer is left
        // in C.
        return r().c;
    }
    void send(std::string_view bytes) {
        for (const char byte : bytes) {
            // Without the cast, a byte such as 0xE0 could be sign-extended where char is signed
            // and fill the upper digits of C.
            r().c = static_cast<uint8_t>(byte);
            instruction(0x007);
        }
    }
    // The status is the top 16 of the 56 bits of C, hence the shift by 40.
    unsigned status() { return static_cast<unsigned>(instruction(0x03A) >> 40); }

    chip* printer;
    std::vector<std::vector<uint8_t>> lines;
};

// The columns of characters as the printer's font has them, each `wide` columns wide.
std::vector<uint8_t> dots(std::string_view text, size_t wide = 1) {
    // With one blank column on either side of its five font columns, a character is 7 columns
    // wide, so 24 of them fill a line of 168.
    std::vector<uint8_t> columns;
    for (const char c : text) {
        columns.insert(columns.end(), wide, 0);
        for (const uint8_t column : helios_chargen[static_cast<size_t>(c)])
            columns.insert(columns.end(), wide, column);
        columns.insert(columns.end(), wide, 0);
    }
    return columns;
}

struct line_case {
    const char* name;
    // Built from string literals that end at the first zero byte, so a case can't contain the byte
    // 0.
    std::string bytes;
    // Without the blank columns that fill the line up; the test adds those.
    std::vector<uint8_t> columns;
    bool right = false;
};
void PrintTo(const line_case& c, std::ostream* out) { *out << c.name; }

class NutPrinterLine : public testing::TestWithParam<line_case> {};

// 0xE0 ends a line at the left and 0xE8 at the right. 0xA3 stands for three spaces and 0xBA for
// two empty columns, so 0xA0 and 0xB8 are runs of length zero. Some literals are split because a
// hex escape takes in every hex digit after it: in one piece, "\xD1" and the "A" behind it would
// be read as a single escape.
INSTANTIATE_TEST_SUITE_P(
    lines, NutPrinterLine,
    testing::Values(line_case{"at the left", "HELLO\xE0", dots("HELLO")},
                    line_case{"at the right", "HELLO\xE8", dots("HELLO"), true},
                    line_case{"empty", "\xE0", {}},
                    line_case{"lower case",
                              "\xD1"
                              "AZ[1\xE0",
                              dots("az[1")},
                    line_case{"double width",
                              "\xD4"
                              "A\xE0",
                              dots("A", 2)},
                    line_case{"wide columns", "\xD6\x7F\xE0", {0x7F, 0x7F}},
                    line_case{"columns, then characters",
                              "\xD2\x01\x02\xD0"
                              "A\xE0",
                              [] {
                                  auto all = dots("A");
                                  all.insert(all.begin(), {1, 2});
                                  return all;
                              }()},
                    line_case{"spaces",
                              "\xA3"
                              "A\xE0",
                              dots("   A")},
                    line_case{"empty columns", "\xBA\xD2\x11\xE0", {0, 0, 0x11}},
                    line_case{"runs of nothing",
                              "\xA0\xB8"
                              "A\xE0",
                              dots("A")}));

TEST_P(NutPrinterLine, comes_out_as_dots) {
    PrinterMachine m;
    m.send(GetParam().bytes);
    std::vector<uint8_t> line = GetParam().columns;
    // Fills the line up to 168 columns, in front for a line at the right: HELLO takes 35 columns
    // and gets 133 blank ones.
    line.insert(GetParam().right ? line.begin() : line.end(), 168 - line.size(), 0);
    ASSERT_EQ(m.lines.size(), 1u);
    EXPECT_EQ(m.lines[0], line);
    EXPECT_EQ(m.status() & ~0xE0u, 0x0308u) << "printed out, and the last byte ended a line";
}

TEST(nut_printer, keeps_what_a_line_has_no_room_for) {
    PrinterMachine m;
    const std::string text = "ABCDEFGHIJKLMNOPQRSTUVWXYZ";
    m.send(text + "\xE0");
    ASSERT_EQ(m.lines.size(), 1u);
    // 24 letters of 7 columns fill the line exactly, so Y and Z stay in the buffer. Bit 0x100 of
    // the status stays clear until the next end of line prints them.
    EXPECT_EQ(m.lines[0], dots(text.substr(0, 24)));
    EXPECT_FALSE(m.status() & 0x100);
    m.send("\xE0");
    EXPECT_TRUE(m.status() & 0x100);
    EXPECT_EQ(std::vector(m.lines[1].begin(), m.lines[1].begin() + 14), dots("YZ"));
}

TEST(nut_printer, prints_a_full_buffer_by_itself) {
    PrinterMachine m;
    // 42 characters still wait. The 43rd makes the printer put out a line of 24, leaving 18 A's
    // and the B for the 0xE0 to print.
    m.send(std::string(42, 'A'));
    EXPECT_TRUE(m.lines.empty());
    m.send("B\xE0");
    ASSERT_EQ(m.lines.size(), 2u);
    EXPECT_EQ(m.lines[0], dots(std::string(24, 'A')));
    const std::vector<uint8_t> rest = dots(std::string(18, 'A') + "B");
    EXPECT_TRUE(std::equal(rest.begin(), rest.end(), m.lines[1].begin()));
    m.send("\xB7\xB7\xE0");  // 46 spaces take two lines
    // Each 0xB7 is a run of 23 spaces. A line uses 24 of the 46, and the other 22 remain as the
    // single byte 0xB6.
    EXPECT_EQ(*sim_register(*m.printer, "count"), 1u);
    EXPECT_EQ(*sim_register(*m.printer, "buffer"), 0xB6u);
}

// Spaces of double width can take a whole line and more, and then the buffer stays full.
TEST(nut_printer, makes_room_for_the_next_byte) {
    PrinterMachine m;
    // The 0xE0 prints an empty line. The run of 23 spaces and 42 A's then make 43 bytes, which
    // prints 12 double-width spaces; the 11 left over still need a byte, so there are 43 again.
    // Only the B forces out the third line, of 11 spaces and one A, after which 41 A's and the B
    // remain.
    m.send("\xD4\xE0\xB7" + std::string(42, 'A'));
    EXPECT_EQ(m.lines.size(), 2u);
    m.send("B");
    ASSERT_EQ(m.lines.size(), 3u);
    EXPECT_EQ(m.lines[2], dots(std::string(11, ' ') + "A", 2));
    EXPECT_EQ(*sim_register(*m.printer, "count"), 42u);
    EXPECT_EQ(*sim_register(*m.printer, "buffer", 41), uint64_t{'B'});
}

TEST(nut_printer, answers_flags_switch_and_keys) {
    PrinterMachine m;
    std::string flags;
    // These words are odd, so control comes back by itself, with the answer in carry.
    for (const int flag : {0x003, 0x043, 0x083}) {
        m.instruction(flag);
        flags += m.r().carry ? '1' : '0';
    }
    EXPECT_EQ(flags, "011");
    for (const auto& [position, status] :
         {std::pair{0u, 0x0300u}, {1, 0x8300}, {2, 0x4300}, {3, 0x4300}}) {
        sim_event(*m.sim, *m.printer, event_printer_mode, position);
        EXPECT_EQ(m.status(), status);
    }
    m.run({0x060, 0x000});
    // An ASSERT, since the wake-up checks below mean nothing unless the machine really sleeps.
    ASSERT_FALSE(m.r().awake);
    sim_event(*m.sim, *m.printer, event_paper_key, 0);
    EXPECT_FALSE(m.r().awake);
    sim_event(*m.sim, *m.printer, event_print_key, 1);
    EXPECT_TRUE(m.r().awake);
    // 0x4300 from the switch, still in position 3, plus 0x2000 for the print key that is held. The
    // reset below clears both.
    EXPECT_EQ(m.status(), 0x6300u);
    m.instruction(0x123);  // no instruction of the printer's
    sim_event(*m.sim, *m.printer, event_reset);
    EXPECT_EQ(m.status(), 0x0300u);
}

TEST(nut_printer, tells_one_listener_of_every_byte) {
    PrinterMachine m;
    std::string heard;
    const auto listen = [&](uint8_t byte) { heard += static_cast<char>(byte); };
    // The address of `heard` serves as the owner's identity. While it is registered another owner
    // is refused, and the owner lets go by passing a null listener.
    EXPECT_TRUE(helios_transport(*m.printer, &heard, listen));
    EXPECT_FALSE(helios_transport(*m.printer, &m, listen));
    EXPECT_TRUE(helios_transport_owned(*m.printer, &heard));
    EXPECT_FALSE(helios_transport_owned(*m.printer, &m));
    m.send("A\xE0\xFF");
    EXPECT_EQ(heard, "A\xE0\xFF");
    EXPECT_TRUE(helios_transport(*m.printer, &heard, nullptr));
    // With no owner registered, a null pointer must not count as the owner.
    EXPECT_FALSE(helios_transport_owned(*m.printer, nullptr));
    EXPECT_FALSE(helios_transport(m.cpu(), &heard, listen));
    sim_remove_chip(*m.sim, *m.printer);
    m.r().pc = 0x100;
    m.run({0x264, 0x007});
    EXPECT_EQ(heard.size(), 3u);
}

}  // namespace
