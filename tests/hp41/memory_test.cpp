/*
 * Tests how HP-41 memory is read, written and reported: registers, flags, alpha, extended memory
 * files, the layout of main memory and the display of values. The memory tests put raw contents
 * into a fresh simulator and compare what the qd_ functions return or leave behind. link() and
 * curtains() build the pointers that the file and layout tests start from.
 */
#include "hp41/memory.h"

#include <gtest/gtest.h>

#include "hp41.h"
#include "hp41/layout.h"
#include "hp41/register_value.h"

namespace {

// The pointers share one register: curtains(0x1F0, 0x1E0) gives 0x1F01E0, the curtain in the upper
// three digits and the end in the lower three.
constexpr int alpha_p = 0x008, flags = 0x00E, pointers = 0x00D;

// Where the curtain and the .END. stand.
uint64_t curtains(int curtain, int end) { return static_cast<uint64_t>(curtain) << 12 | end; }

// X-Functions alone, or followed by extended memory modules.
void link(Hp41& m, std::initializer_list<int> chain) {
    constexpr int blocks[] = {0x040, 0x201, 0x301};
    // A block outside the chain keeps FFF, which is not its own address.
    for (const int block : blocks) m.ram(block, 0xFFF);
    for (const int* at = chain.begin(); at != chain.end(); ++at) {
        // The numbers in a chain are indices into `blocks`. {0, 2, 1} writes 301040 to 040, 201301
        // to 301 and 201 to 201: the next block, zero for none, and then the block's own address.
        const int next = at + 1 == chain.end() ? 0 : blocks[at[1]];
        m.ram(blocks[*at], static_cast<uint64_t>(next) << 12 | blocks[*at]);
    }
}

TEST(Hp41Memory, RegistersTakeFourteenDigits) {
    Hp41 m;
    // Fourteen digits are 56 bits, so this is the first value too large. The refused write must
    // leave the register as it was.
    EXPECT_EQ(qd_mem_write_register(*m.sim, 0x0C0, uint64_t{1} << 56), QD_MEM_NOT_REPRESENTABLE);
    EXPECT_EQ(m.ram(0x0C0), 0u);
    EXPECT_EQ(qd_mem_write_register(*m.sim, 0x0C0, 0xFF'FFFF'FFFF'FFFF), QD_MEM_OK);
    EXPECT_EQ(*qd_mem_read_register(*m.sim, 0x0C0), 0xFF'FFFF'FFFF'FFFFu);
    for (const int address : {-1, 1024})
        EXPECT_EQ(qd_mem_write_register(*m.sim, address, 0), QD_MEM_NO_REGISTER);
}

TEST(Hp41Memory, FlagsCountFromTheLeft) {
    Hp41 m;
    EXPECT_EQ(qd_mem_flag_write(*m.sim, 0, true), QD_MEM_OK);
    EXPECT_EQ(qd_mem_flag_write(*m.sim, 55, true), QD_MEM_OK);
    // Flag n is bit 55 - n: flag 0 is the top bit of the register and flag 55 the lowest.
    EXPECT_EQ(m.ram(flags), 0x80'0000'0000'0001u);
    EXPECT_EQ(qd_mem_flag_write(*m.sim, 0, false), QD_MEM_OK);
    EXPECT_FALSE(*qd_mem_flag_read(*m.sim, 0));
    EXPECT_TRUE(*qd_mem_flag_read(*m.sim, 55));
    EXPECT_EQ(qd_mem_flag_write(*m.sim, 56, true), QD_MEM_NO_REGISTER);
}

TEST(Hp41Memory, AlphaIsRightAlignedAndLeavesItsNeighboursAlone) {
    Hp41 m;
    // Only the lower three bytes belong to alpha. The upper four must survive each write, and the
    // FFs must go even when the text is short.
    m.ram(alpha_p, 0x12'3456'78FF'FFFF);
    ASSERT_EQ(qd_mem_alpha_write(*m.sim, "AB"), QD_MEM_OK);
    EXPECT_EQ(m.ram(0x005), 0x4142u);
    EXPECT_EQ(m.ram(alpha_p), 0x12'3456'7800'0000u);
    EXPECT_EQ(*qd_mem_alpha_read(*m.sim), "AB");
    const std::string full = "ABCDEFGHIJKLMNOPQRSTUVWX";
    EXPECT_EQ(qd_mem_alpha_write(*m.sim, full), QD_MEM_OK);
    // Registers 005 to 007 take 21 characters, so the first three of 24 end up here. A 25th has no
    // place.
    EXPECT_EQ(m.ram(alpha_p), 0x12'3456'7841'4243u);
    EXPECT_EQ(*qd_mem_alpha_read(*m.sim), full);
    EXPECT_EQ(qd_mem_alpha_write(*m.sim, full + "Y"), QD_MEM_NOT_REPRESENTABLE);
}

TEST(Hp41Memory, OtherCalculatorsHaveRegistersAlone) {
    const auto sim = open_platform("voyager");
    EXPECT_EQ(qd_mem_write_register(*sim, 3, 7), QD_MEM_OK);
    EXPECT_EQ(qd_mem_flag_read(*sim, 0).status, QD_MEM_UNSUPPORTED);
    EXPECT_EQ(qd_mem_alpha_write(*sim, "A"), QD_MEM_UNSUPPORTED);
    EXPECT_EQ(qd_mem_xm_report(*sim).status, QD_MEM_UNSUPPORTED);
    EXPECT_EQ(qd_mem_report(*sim).status, QD_MEM_UNSUPPORTED);
    EXPECT_FALSE(qd_mem_layout_read(*sim));
    // This one returns text and no status, so the refusal is a sentence.
    EXPECT_EQ(qd_mem_blocks(*sim, false), "RAM block reports apply to HP-41 (Coconut) models.\r\n");
}

TEST(ExtendedMemory, FilesGoOnInTheNextBlock) {
    Hp41 m;
    link(m, {0, 2, 1});
    EXPECT_TRUE(qd_mem_xm_report(*m.sim)->empty());

    // A program of 7 bytes: its checksum stands in a register of its own.
    m.ram(0x0BF, 0x41'4220'2020'2020);
    m.ram(0x0BE, 0x10'0000'0000'7002);
    // The bytes add up to 105 hexadecimal, of which the checksum keeps 05. They fill the register,
    // so the checksum begins the next one.
    m.ram(0x0BD, 0x01'0203'0405'06F0);
    m.ram(0x0BC, 0x99'0000'0000'0000);
    // Data that reaches into the second extended memory module, and a text behind it.
    m.ram(0x0BB, 0x44'4154'4100'0000);
    // The registers 0B9 to 041 are 0B9 - 040, as 040 holds the link. Ten more, 3EF to 3E6, lie in
    // the next block of the chain, and the text therefore begins at 3E5.
    m.ram(0x0BA, 0x20'0000'0000'0000 | (0x0B9 - 0x040 + 10));
    m.ram(0x3E5, 0x54'0000'0000'0000);
    m.ram(0x3E4, 0x30'0000'0000'0001);
    m.ram(0x3E2, 0xFF'FFFF'FFFF'FFFF);

    const auto files = qd_mem_xm_report(*m.sim);
    ASSERT_TRUE(files);
    ASSERT_EQ(files->size(), 3u);
    const qd_mem_xm_file& program = (*files)[0];
    EXPECT_EQ(program.name, "AB");
    // One more than the 7 in the header, for the checksum.
    EXPECT_EQ(program.byte_count, 8);
    EXPECT_EQ(program.computed_checksum, 0x05);
    EXPECT_EQ(program.stored_checksum, 0x99);
    EXPECT_EQ((*files)[1].area_mask, 1u << 4 | 1u << 6);
    EXPECT_EQ((*files)[2].name, "T");
    EXPECT_EQ((*files)[2].address, 0x3E5);

    const std::string report = *qd_mem_report(*m.sim);
    EXPECT_NE(report.find("X-Memory 0bf: AB      P 2 regs, checksum 05=99 MISMATCH\r\n"),
              std::string::npos)
        << report;
    EXPECT_EQ(qd_mem_xm_repair_checksum(*m.sim, program.address), QD_MEM_OK);
    EXPECT_EQ(m.ram(0x0BC), 0x05'0000'0000'0000u);
    EXPECT_EQ(qd_mem_xm_repair_checksum(*m.sim, 0x3E5), QD_MEM_CORRUPT) << "has none";
    // This is the second register of the program's header, and a file is addressed by its first.
    EXPECT_EQ(qd_mem_xm_repair_checksum(*m.sim, 0x0BE), QD_MEM_NO_REGISTER);
}

TEST(ExtendedMemory, ABrokenChainIsReported) {
    Hp41 m;
    link(m, {0});
    m.ram(0x0BF, 0x41'0000'0000'0000);
    m.ram(0x0BE, 0x20'0000'0000'0FFF);
    EXPECT_EQ(qd_mem_xm_report(*m.sim).status, QD_MEM_CORRUPT) << "a file longer than the memory";
    // Fills both blocks down to their links, so the search has to follow the link in 201, which
    // leads back to 201.
    m.ram(0x0BE, 0x20'0000'0000'0000 | (0x0BD - 0x040 + 0x2EF - 0x201));
    m.ram(0x040, 0x201'040);
    m.ram(0x201, 0x201'201);
    EXPECT_EQ(qd_mem_xm_report(*m.sim).status, QD_MEM_CORRUPT) << "a block that follows itself";
}

std::string kinds(const qd_mem_layout& layout, std::initializer_list<int> addresses) {
    std::string text;
    for (const int at : addresses) text += std::string(qd_mem_kind_name(layout[at].kind)) + "|";
    return text;
}

TEST(Hp41Layout, FollowsThePointersAndTheBuffers) {
    Hp41 m;
    m.ram(pointers, curtains(0x1F0, 0x1E0));
    m.ram(0x0C0, 0xF0'0000'0000'0000);  // key assignments
    m.ram(0x0C1, 0xAA'0300'0000'0000);  // a buffer of three registers
    const auto layout = qd_mem_layout_read(*m.sim);
    ASSERT_TRUE(layout && layout->chain_ok);
    // The buffer takes 0C1 to 0C3. Data runs from the curtain at 1F0 to 1FF, which makes 16
    // registers, and the free ones end below 1E0.
    EXPECT_EQ(layout->first_free, 0x0C4);
    EXPECT_EQ(layout->data_registers(), 16);
    EXPECT_EQ(layout->free_registers(), 0x1E0 - 0x0C4);
    EXPECT_EQ(kinds(*layout, {0, 0x20, 0x40, 0xC3, 0xC4, 0x1E0, 0x1F0, 0x200, 0x201, 0x301}),
              "Status|IR-Memory|X-Functions|Buffer|Free Registers|PRGM|Data|Unknown|X-Memory 1|"
              "X-Memory 2|");
    const std::string report = qd_mem_blocks(*m.sim, true);
    for (const char* line : {"Curtains: Data=1F0 END=1E0; installed main RAM=0C0..1FF\r\n",
                             "[Buffer 0C0..0C3]\r\n", "0C0: F0000000000000 (Key assignment)\r\n",
                             "0C1: AA030000000000 (buffer ID AA: TIME; 3 regs)\r\n",
                             "00D: 000000001F01E0 (c)\r\n", "003: 00000000000000 (X)\r\n"})
        EXPECT_NE(report.find(line), std::string::npos) << line << report;
    // Data registers that hold zero are left out, although X is listed above with zeros.
    EXPECT_EQ(report.find("1F0: "), std::string::npos) << "it is zero";
}

TEST(Hp41Layout, TellsWhatIsWrong) {
    // In order: no pointers, an end above the curtain, a buffer of 255 registers that runs past
    // the end at 1B0, a buffer of length zero that would never lead on, and a curtain at 0C0,
    // where all is data and the 1 is not taken for a buffer.
    struct {
        uint64_t pointers, first;
        bool pointers_ok, chain_ok;
        const char* kinds;  // of 0C0 and 1F0
    } const cases[] = {
        {0, 0, false, false, "Unknown|Unknown|"},
        {curtains(0x1E0, 0x1F0), 0, false, false, "Unknown|Unknown|"},
        {curtains(0x1F0, 0x1B0), 0xAA'FF00'0000'0000, true, false, "Unknown|Data|"},
        {curtains(0x1F0, 0x1E0), 0xAA'0000'0000'0000, true, false, "Unknown|Data|"},
        {curtains(0x0C0, 0x0C0), 1, true, true, "Data|Data|"},
    };
    for (const auto& c : cases) {
        Hp41 m;
        m.ram(pointers, c.pointers);
        m.ram(0x0C0, c.first);
        const auto layout = qd_mem_layout_read(*m.sim);
        EXPECT_EQ(layout->pointers_ok, c.pointers_ok);
        EXPECT_EQ(layout->chain_ok, c.chain_ok);
        EXPECT_EQ(kinds(*layout, {0x0C0, 0x1F0}), c.kinds);
    }
}

TEST(RegisterValue, IsANumberATextOrRaw) {
    struct {
        // A number is a sign digit, ten digits of mantissa and three of exponent, with negative
        // exponents as complements: 998 is 1000 - 2. A text begins with 10, its leading zero bytes
        // are dropped, and the unprintable 07 shows as a question mark. With texts off, the
        // leading 1 is no valid sign, so the value is raw, as is one with the digit A.
        uint64_t value;
        bool text;
        const char* shown;
    } const cases[] = {
        {0x01234567890000, true, "1.234567890e+00"},
        {0x01234567890998, true, "1.234567890e-02"},
        {0x91000000000099, true, "-1.000000000e+99"},
        {0x100048454C4C4F, true, "\"HELLO\""},
        {0x10000000410742, true, "\"A?B\""},
        {0x10004845400000, false, "raw 0x10004845400000"},
        {0x0123456789A000, true, "raw 0x0123456789A000"},
    };
    for (const auto& c : cases) EXPECT_EQ(qd_debug_value(c.value, c.text), c.shown);
}

}  // namespace
