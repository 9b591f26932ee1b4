// Rows of Capricorn code as the debugger shows them.
#include "hp75/capricorn/disassembler.h"

#include <gtest/gtest.h>

namespace {

// Disassembles short pieces of code that lie at this address and compares each row's text, length,
// kind and target. A listing provides what the disassembler asks for, the bytes and the names of
// addresses, and keeps one decoder state from row to row. Rows that depend on an earlier one must
// therefore be read in order from the same listing.
constexpr uint16_t start = 0x1000;

struct listing {
    std::vector<uint8_t> code;
    capricorn_decoder state = {};

    capricorn_row row(uint16_t address = start) {
        const capricorn_source source{
            [&](uint16_t at) {
                // An address before start gives a huge n, so it reads as 0 like one behind the
                // code.
                const size_t n = at - start;
                return n < code.size() ? code[n] : uint8_t{0};
            },
            [](uint16_t at) {
                // Only this address has a name, and others are shown as numbers.
                return at == 0x8180 ? std::optional<std::string>("INPBUF") : std::nullopt;
            },
        };
        return cap_disassemble(source, address, state);
    }
};

TEST(CapricornDisassembler, ShowsInstructionsWithTheirPointers) {
    using flow = capricorn_flow;
    // Opcodes are in octal, as registers are: 0140 is 0100 + 040 and selects R40. A load of
    // several bytes runs to the end of the group of eight, so from R46 it takes two. The GTO loads
    // 1234H and goes on one byte later, at 1235H, and the JZR goes back two from 1002H.
    struct {
        std::vector<uint8_t> code;
        const char* text;
        size_t length;
        flow kind = flow::plain;
        int target = -1;
    } cases[] = {
        {{012, 0240}, "LDB R#,R12", 2},
        {{012, 0230}, "ARP R12", 1},
        {{001, 0230}, "ARP R*", 1},
        {{0140, 0201}, "ELM R40", 2},
        {{0140, 006, 0245}, "LDMD R40,R6", 3},
        {{0140, 0260, 0x80, 0x81}, "LDBD R40,=INPBUF", 4},
        {{0140, 012, 0267, 0x00, 0xE0}, "STMD R40,X12,0E000H", 5},
        {{0146, 0251, 0xAA, 0x05}, "LDM R46,=0AAH,05H", 4},
        {{0146, 0251, 0x80, 0x81}, "LDM R46,=INPBUF", 4},
        {{0251, 1}, "LDM R#,=... (its length is set by DRP)", 1},
        {{0104, 0251, 0x34, 0x12}, "GTO 1235H", 4, flow::jump, 0x1235},
        {{0252}, "BYT 0AAH", 1, flow::data},
        {{012, 0306, 0x80, 0x81}, "JSB X12,INPBUF", 4, flow::call},
        {{0316, 0x00, 0x20}, "JSB =2000H", 3, flow::call, 0x2000},
        {{0140, 006, 0343}, "POMD R40,-R6", 3},
        {{0140, 006, 0354}, "PUBI R40,+R6", 3},
        {{0367, 0xFE}, "JZR 1000H", 2, flow::conditional_jump, 0x1000},
        {{0236}, "RTN", 1, flow::return_},
        {{0140, 050, 0307}, "ANM R40,R50", 3},
        {{0326, 1, 2}, "NOP3", 3},
    };
    for (const auto& c : cases) {
        listing code{c.code};
        const capricorn_row row = code.row();
        EXPECT_EQ(row.text, c.text);
        EXPECT_EQ(row.bytes.size(), c.length) << c.text;
        EXPECT_EQ(row.flow, c.kind) << c.text;
        // Without a target this gives 0 - 1 = -1, the default in the table, so a real target of 0
        // would not be mistaken for none.
        EXPECT_EQ(row.target.value_or(0) - (row.target ? 0 : 1), c.target) << c.text;
    }
}

TEST(CapricornDisassembler, ShowsTheArgumentsThatFollowACall) {
    listing code{{0316, 0x94, 0x46, 0x80, 0x81, 0x02, 0x00, 0236}};
    // The call takes three bytes and its two arguments two each, so code goes on at 3 + 4 = 7.
    EXPECT_EQ(code.row().continues, start + 7);
    EXPECT_EQ(code.row(start + 3).text, "DEF INPBUF");
    EXPECT_EQ(code.row(start + 5).text, "DEF 0002H");
    EXPECT_EQ(code.row(start + 7).text, "RTN");
}

}  // namespace
