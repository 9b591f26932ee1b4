/*
 * Takes HP-41 programs from text to bytes and back. Single rows go through the encoder, whole
 * listings through the strict assembler or the more lenient one of the editor, and bytes through
 * the disassembler. The tables fix the expected bytes, texts and messages. The last test closes
 * the circle with random programs: bytes are listed, the listing is assembled, and the result must
 * equal the start.
 */
#include <gtest/gtest.h>

#include <random>

#include "listing/hp41/assembler.h"
#include "listing/hp41/disassembler.h"
#include "listing/hp41/encoder.h"

namespace {
// A refused row gives an empty string, which the table uses as its sign for refusal.
std::string encoded(const char* text) {
    const auto bytes = qd_hp41_encode_row(text);
    return bytes ? hexadecimal(*bytes) : "";
}

TEST(Assembler41, EncodesInstructions) {
    // Small numbers fit into the instruction byte: RCL 15 is 2F, while RCL 16 needs 90 10. IND
    // adds 80 to the operand, so 10, which is 0A, becomes 8A. XROM 25,1 is A000 plus 25 times 64
    // plus 1, hence A6 41; module 32 is out of range.
    const struct {
        // Text starts with F and its length. In a global label a 00 precedes the name and is
        // counted, so "AB" gives F3 00 41 42.
        const char *text, *bytes;  // empty: refused
    } rows[] = {
        {"LBL 14", "0F"},
        {"LBL 15", "CF 0F"},
        {"LBL A", "CF 66"},
        {"LBL a", "CF 7B"},
        {"GTO 14", "BF 00"},
        {"GTO 15", "D0 00 0F"},
        {"XEQ 05", "E0 00 05"},
        {"XEQ BEEP", "86"},
        {"GTO IND X", "AE 73"},
        {"XEQ IND 20", "AE 94"},
        {"RCL 15", "2F"},
        {"RCL 16", "90 10"},
        {"STO IND Z", "91 F1"},
        {"STO05", "35"},
        {"FIX 10", ""},
        {"FIX IND 10", "9C 8A"},
        {"SREG 11", "99 0B"},
        {"LBL \"AB\"", "C0 00 F3 00 41 42"},
        {"XEQ \"AB\"", "1E F2 41 42"},
        {"LBL \"ABCDEFGH\"", ""},
        {"◆LBL \"A\"", "C0 00 F2 00 41"},
        {"*LBL \"A\"", "C0 00 F2 00 41"},
        {"XROM 25,1", "A6 41"},
        {"XROM 32,0", ""},
        {"ALENG", "A6 41"},
        {"1.5E-3", "11 1A 15 1B 1C 13"},
        {"1.2.3", ""},
        {"E", ""},
        {"X≠Y?", "79"},
        {"√X", "52"},
        {"|-\"AB\"", "F3 7F 41 42"},
        {">\"AB\"", "F3 7F 41 42"},
        {"⊢“Σ”", "F2 7F 7E"},
        {"\"A;B\"", "F3 41 3B 42"},
        {"BYTES 9f 0A", "9F 0A"},
        {"BYTES 9", ""},
        {"STO + 05", "92 05"},
        {"STO+ 05", "92 05"},
        {"R/S", "84"},
        {"sto ind x", "91 F3"},
        {".END.", "C0 00 2D"},
        {"LAST X", "76"},
        {"SIN ; sine", "59"},
    };
    for (const auto& row : rows) EXPECT_EQ(encoded(row.text), row.bytes) << row.text;
}

TEST(Assembler41, ReadsListings) {
    // A listing without an END gets C0 00 0D. Two numbers in a row need a 00 between them, as in
    // 11 12 00 13 14, or they would run together as 1234.
    const struct {
        // Bytes and message are independent: an unknown mnemonic with a BYTES column is assembled
        // from these bytes and still reported.
        const char *text, *bytes, *message;
        bool editor = false;
    } rows[] = {
        {"SIN, COS", "59 5A C0 00 0D", ""},
        {"01;SIN;sine\n02;COS;", "59 5A C0 00 0D", ""},
        {"; a comment\n000\n001 SIN\n002 12  months", "59 11 12 C0 00 0D", ""},
        {"12\n34", "11 12 00 13 14 C0 00 0D", ""},
        {"1 LBL 01\n2 5\n3 END", "02 15 C0 00 0D", ""},
        // Names as displays and forums write them, and a number with its keys.
        {"00 { 9-Byte Prgm }\n01▸LBL ᵀAB\n02 XEQ AB\n03 ᵀHI\n04 1.5ᴇ3 // much",
         "C0 00 F3 00 41 42 1E F2 41 42 F2 48 49 11 1A 15 1B 13 C0 00 0D", ""},
        {"LBL ''AB''\nXEQ ᵀAB (again)\nXEQ 'AB' (again)\nᵀHI (AB)",
         "C0 00 F3 00 41 42 1E F2 41 42 1E F2 41 42 F7 48 49 20 28 41 42 29 C0 00 0D", ""},
        {"LBL ^TAB", "", "Invalid HP-41 listing or insufficient memory at line 1."},
        {"SIN\n5 CHS\nCOS\n1 EEX 3", "59 1C 15 5A 11 1B 13 C0 00 0D", ""},
        {"1 SIN\n2 COS\n4 TAN", "", "Invalid HP-41 listing or insufficient memory at line 3."},
        {"1 SIN\n2 COS\n4 TAN", "59 5A 5B C0 00 0D", "", true},
        {"SIN\n.END.", "59 C0 00 2D", "", true},
        {"01 SIN\n2 E3\n02 COS", "59 12 1B 13 5A C0 00 0D", "", true},
        {"\"A\", \"B\"", "F1 41 F1 42 C0 00 0D", ""},
        {"LBL \"A\"  start here\nCHS  R/S\n1  ENTER", "",
         "Line 1: ambiguous listing. Use a step number or mark the code and mnemonic columns with "
         "a tab.",
         true},
        {"Keys|Comment\nLBL 16|\n0|\nRCL 00|\n12|ENTER\nSIN|\nENTER|\n1000|\nCOS|", "",
         "Line 5 holds more than one step. Write each in a line of its own, and \"#\" before "
         "comments.",
         true},
        {"1,5", "", "Invalid HP-41 listing or insufficient memory at line 1."},  // no step 1
        {"SIN\n6.E7\nCOS", "59 16 1A 1B 17 5A C0 00 0D", "", true},
        {"01 SIN\n6. E7\n02 COS", "59 16 1A 1B 17 5A C0 00 0D", "", true},
        {"1. SIN\n2. E7\n3. COS", "59 1B 17 5A C0 00 0D", "", true},
        {"SIN\n5 E-3\n03 E5", "59 15 1B 1C 13 00 1B 15 C0 00 0D", "", true},
        {"# model: 41c\nSIN\n2 E3", "59 12 1B 13 C0 00 0D", "", true},
        // As printers write it.
        {"01◆LBL \"A\"\n02 +\n03*LBL 01\n04 END", "C0 00 F2 00 41 40 02 C0 00 0D", ""},
        {"# model: 41cx\n01 1 E3\n02 XROM 25,1, SIN", "11 1B 13 A6 41 59 C0 00 0D", ""},
        {"# model: 41c\n01 SIN  # 03 COS\n# 03 TAN\n02 +", "59 40 C0 00 0D", ""},
        {"# model: 15c\nSIN", "", "Invalid HP-41 listing or insufficient memory at line 1."},
        {"01 BYTES F2 02 41", "F2 02 41 C0 00 0D", ""},  // not step 02
        {"STO 01  BYTES 91 01", "",
         "Line 1: listing has HP-41 bytes 91 01, but the mnemonic STO 01 encodes 31."},
        {"WHAT  BYTES 91 01", "91 01 C0 00 0D",
         "Line 1: unrecognized HP-41 mnemonic WHAT. Used bytes 91 01."},
        {"", "", "Invalid HP-41 listing or insufficient memory at line 0."},
    };
    for (const auto& row : rows) {
        std::string message;
        // Both leave the message empty when there is nothing to report, so it is compared for each
        // row, also after success.
        const auto code = row.editor ? qd_hp41_assemble_editor(row.text, message)
                                     : qd_hp41_assemble(row.text, message);
        EXPECT_EQ(code ? hexadecimal(code->bytes) : "", row.bytes) << row.text;
        EXPECT_EQ(message, row.message) << row.text;
    }
}

TEST(Disassembler41, NamesInstructions) {
    // Codes that the encoder refuses to make still need a text: 9C 0A reads FIX 10. An instruction
    // cut short, such as a lone 90, is shown as its byte. In B3 00 the low digit is one more than
    // the label, so it is GTO 02.
    const struct {
        const char *bytes, *text;
    } rows[] = {
        {"11 1A 15 1B 1C 13", "1.5 E-3"},
        {"90 85", "RCL IND 05"},
        {"9C 04", "FIX 4"},
        {"9C 0A", "FIX 10"},
        {"CF 66", "LBL A"},
        {"CF 7B", "LBL a"},
        {"A7 41", "ACA"},
        {"A7 81", "MRG"},
        {"A7 BF", "XROM 30,63"},
        {"F3 7F 41 42", "|-\"AB\""},
        {"AE 94", "XEQ IND 20"},
        {"B3 00", "GTO 02"},
        {"E0 00 66", "XEQ A"},
        {"C0 00 0D", "END"},
        {"C0 00 2F", ".END."},
        {"C0 00 F3 00 41 7E", "LBL \"AΣ\""},
        {"1D F2 41 42", "GTO \"AB\""},
        {"90", "90"},
    };
    for (const auto& row : rows) {
        const auto bytes = bytes_of_hexadecimal(row.bytes);
        const auto step = render_step(*bytes, 0);
        EXPECT_EQ(step.text, row.text) << row.bytes;
        // The size tells a caller where the next step begins, so it must cover all the bytes of
        // the row.
        EXPECT_EQ(step.size, bytes->size()) << row.bytes;
    }
}

// Whatever lies in the memory, its listing gives the same bytes.
TEST(Disassembler41, WritesListingsThatAssembleIntoTheSameBytes) {
    // The fixed seed gives the same programs in every run, so a failure can be repeated.
    std::mt19937 random(41);
    for (int round = 0; round < 2000; ++round) {
        hp41_bytes code;
        // Stops at the first whole instruction that reaches 40 bytes, so a program may be somewhat
        // longer.
        while (code.size() < 40) {
            hp41_bytes step{static_cast<uint8_t>(random() & 0xFF)};
            // A size of 0 means that the instruction is not complete yet. Adding bytes until it is
            // keeps the last one from swallowing the END that follows.
            while (instruction_bytes(step, 0) == 0)
                step.push_back(static_cast<uint8_t>(random() & 0xFF));
            code.insert(code.end(), step.begin(), step.end());
        }
        // The assembler would add this END to a listing without one, and the bytes would then
        // differ from those at the start.
        const hp41_bytes end{0xC0, 0x00, 0x0D};
        code.insert(code.end(), end.begin(), end.end());
        const auto listing = qd_hp41_disassemble(code);
        ASSERT_TRUE(listing) << hexadecimal(code);
        std::string message;
        const auto again = qd_hp41_assemble(*listing, message);
        ASSERT_TRUE(again) << message << "\n" << *listing;
        // Compared as hexadecimal text, so that a failure shows both programs beside the listing.
        ASSERT_EQ(hexadecimal(again->bytes), hexadecimal(code)) << *listing;
    }
}
}  // namespace
