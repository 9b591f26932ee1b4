/*
 * Checks the reading and writing of program listings, from raw bytes to steps with keycodes. The
 * strict parser, the Unicode decoder and the tolerant reader are given short texts, and summary()
 * flattens the program or the refusal into one string, so that a table row can hold the whole
 * expectation. The last tests go the other way: they build programs from steps, write them through
 * written_as(), and look at the text or read it back and compare the keycodes. Each test makes its
 * own programs and error strings, so none depends on another having run before.
 */
#include "listing/reader.h"

#include <gtest/gtest.h>

#include "base/words.h"
#include "listing/catalog.h"
#include "listing/formats/formats.h"
#include "listing/hp65.h"
#include "listing/parser.h"
#include "listing/profiles.h"
#include "listing/text.h"
#include "listing/writer.h"

namespace {
// "LBL A=42 21 11; ..." after the model, or why it was refused.
std::string summary(const std::optional<qd_program>& program, const std::string& error) {
    if (!program) return error;
    std::string text = program->model + ":";
    // A step becomes a blank, its slot letter, its number, and in brackets the name, the keycodes
    // and a "u" for USER. A zero bank and a negative number are left out: slot B, number 12, RCL 0
    // with 45 0 reads " B12[RCL 0|45 0]", while a step without both starts with the bracket.
    // Leading zeros of the listing are lost here, so 001 shows as 1.
    for (const auto& step : program->steps)
        text += " " + (step.bank ? std::string(1, step.bank) : "") +
                (step.number >= 0 ? std::to_string(step.number) : "") + "[" + step.text + "|" +
                join(step.codes) + (step.user ? " u" : "") + "]";
    // The warning is added only when there is one, so a row that ends with its last step also
    // proves that reading it raised no warning.
    return text + (program->warning.empty() ? "" : " " + program->warning);
}

// Two blanks part the name from the keycodes, and the rows pin what one blank does instead: "STO 1
// 44 1" gives the name STO with codes 1 44 1, but "STO 1  44 1" gives STO 1 with 44 1. A "#" that
// belongs to a name, as in "g #B", must survive while "# a comment" is dropped. The refusals fix
// the order, too: the model line has to come first, at least one step has to follow, and a step
// takes at most 6 keycodes.
TEST(Parser, ReadsListingsWithPlainHeaders) {
    const struct {
        const char *text, *read;
    } rows[] = {
        {"model: 15C\n001 LBL A  42,21,11", "15c: 1[LBL A|42 21 11]"},
        {"model: 15c\n001 STO 1 44 1", "15c: 1[STO|1 44 1]"},
        {"model: 15c\n001 STO 1  44 1", "15c: 1[STO 1|44 1]"},
        {"model: 15c\n25 u", "15c: [|25 u]"},
        {"model: 95c\nB-012 RCL 0  45 0", "95c: B12[RCL 0|45 0]"},
        {"model: 16c\ng #B  43 6 # a comment", "16c: [g #B|43 6]"},
        {"model: 15c\ng #B  43 6", "line 2: no keycodes"},
        {"title: x\n1 2", "line 2: the listing must start with \"model:\""},
        {"", "the listing has no \"model:\" line"},
        {"model: 15c", "the listing has no steps"},
        {"model: 15c\ncolour: red", "line 2: unknown header \"colour\""},
        {"model: 15c\n1 2 3 4 5 6 7 8", "line 2: more than 6 keycodes"},
    };
    for (const auto& row : rows) {
        // The string is made anew for each row, so that a message from an earlier refusal cannot
        // stand in for one that this row failed to give.
        std::string error;
        const auto program = parse_listing(row.text, error);
        // The rows have no names, so the listing itself is printed to show which one failed.
        EXPECT_EQ(summary(program, error), row.read) << row.text;
    }
}

// Some comments carry settings that the steps cannot express, and the parser has to pick them out
// although it skips other comments. They stand before the model line here, which shows that
// comments do not count as content ahead of that header.
TEST(Parser, KeepsWhatCommentsTellTheTranslator) {
    std::string error;
    const auto program = qd_program_parse(
        "# keyboard-statistics: yes\n# SET STATUS: flags 0-3 off, RAD\n# Data card: R1 R5 R12\n"
        "# indirect-index-max: 7\n# indirect-index-max: 10\nmodel: 67\ntitle: T\nsource: S\n"
        "LBL A  31 25 11\n# indirect-index-max: 3",
        error);
    // The lines below dereference the optional, so the test has to end here if the listing was
    // refused; EXPECT would go on.
    ASSERT_TRUE(program) << error;
    EXPECT_TRUE(program->keyboard_statistics);
    // 7 is bits 0, 1 and 2. The comment names flags 0-3, yet bit 3 is expected to stay clear.
    EXPECT_EQ(program->initial_flag_mask, 7u);
    // Bit n stands for register n: R1 and R5 give 2 + 32 = 34. R12 is named in the comment as well
    // but leaves no bit in the mask.
    EXPECT_EQ(program->data_card_registers, 1u << 1 | 1u << 5);
    // The listing gives 7, then 10, then 3 after the step. The first value stays: neither a larger
    // one later in the head nor one behind the steps replaces it.
    EXPECT_EQ(program->indirect_index_max, 7);
    EXPECT_EQ(program->title, "T");
    EXPECT_EQ(program->sources, std::vector<std::string>{"S"});
}

TEST(Text, IsDecodedFromUnicode) {
    // Gives the decoded text, or the error in its place, so that both kinds of outcome can be
    // compared as one string.
    const auto decode = [](std::string_view bytes) {
        std::string error;
        return qd_listing_decode(bytes, error).value_or(error);
    };
    using namespace std::string_view_literals;
    // CR LF, a lone CR and a lone LF each end one line. Were the pair taken as two ends, an empty
    // line would appear after "a" and the line numbers in later messages would be off.
    EXPECT_EQ(decode("a\r\nb\rc\n"), "a\nb\nc\n");
    // FF FE marks UTF-16 with the low byte first, so 42 26 is U+2642, and the pair D83D DE00 joins
    // to the single character U+1F600. The line end is CR LF in two-byte units and still becomes
    // one "\n". The sv suffix is needed because the bytes include zeros, at the first of which a
    // plain C string would end.
    EXPECT_EQ(decode("\xFF\xFE\x42\x26\x3D\xD8\x00\xDE\r\0\n\0"sv), "♂😀\n");
    // FE FF marks the high byte first, so 00 41 is "A". The mark itself must not appear in the
    // result.
    EXPECT_EQ(decode("\xFE\xFF\x00\x41"sv), "A");
    EXPECT_EQ(decode("a\nb\n\xC0\x80"), "Line 3: invalid Unicode in program listing.");
    // D83D is the first half of a surrogate pair, and the text ends before the second half. It
    // must be refused, not passed on as half a character.
    EXPECT_EQ(decode("\xFF\xFE\x3D\xD8"sv), "Line 1: invalid Unicode in program listing.");
    // 1 << 20 is 1048576 bytes, and this text has one more, all of it valid, so that the size
    // alone can be the reason for the refusal.
    EXPECT_EQ(decode(std::string((1 << 20) + 1, 'a')), "Program listing exceeds 1 MiB.");
}

// Where a listing can be read in more than one way, the rows expect a refusal that says what to
// change, not a guess. What is left out or overruled by a keycode must show up in the warning.
// Numbers are checked as a sequence: 001 followed by 003 is refused with "expected step 2, found
// 3". A row such as "2 10" yields two steps, 2[1|1] and 3[0|0]; the rows after it then lose their
// numbers, and a GTO to such a number is refused because its target may have moved.
TEST(Reader, TakesListingsOfManyKinds) {
    // "model" is what the caller has chosen, and an empty one means no choice. It is not the last
    // word: with 67 chosen, "001 *LBLA 21 11" is read as a listing for the 97, and the expected
    // text starts with "97:". With 15c chosen, codes that fit the 25 are refused with a hint
    // instead. Without a choice the text has to reveal the model by a header or its format, or the
    // reader asks for one.
    const struct {
        const char *model, *text, *read;
    } rows[] = {
        {"", "# model: 15c\n001 42,21,11  LBL A  # start", "15c: 1[LBL A|42 21 11]"},
        {"", "#! 15C under NutEm/PC\n* Title\n000\n001-42 21 11  f LBL A\n002-   36  ENTER",
         "15c: 1[LBL A|42 21 11] 2[ENTER|36]"},
        {"15c-192",
         "#  Program produced by Orvane for the HP-15C.\n 000 { }\n 001 { 45 .1 } RCL .1",
         "15c-192: 1[RCL .1|45 .1]"},
        {"", "001 { 45 .1 } RCL .1", "15c: 1[RCL .1|45 .1]"},
        {"97", "HP67\n\nPROGRAM 1\nNAME T\n\n001 LBL A\n002  x\nDATA\n1 2",
         "97: 1[LBL A|21 11] 2[*|-35] Read the Rezirorev program. Register and mode data were left "
         "in the file."},
        // The HP-97 has a step 71, too.
        {"97", "HP67\nPROGRAM 1\n001  31 25 11 LBL A\n002  71       *",
         "67: 1[LBL A|31 25 11] 2[*|71]"},
        {"",
         "{\"ID\": \"HP-11C\", \"REGS\": [1, {\"a\": null}], \"PRG\": {\"000\": \"\", \"001\": "
         "\"42|21|11\"}}",
         "11c: 1[LBL A|42 21 11] Read the RLM program. Register and mode data were left in the "
         "file."},
        {"", "{\"ID\": \"11C\", \"PRG\": {\"000\": \"1\"}}",
         "Invalid RLM program. Expected a supported Voyager model and a PRG object with numbered "
         "key "
         "codes."},
        {"", "{\"ID\": \"11C\", \"PRG\": {\"1\": \"23\", \"001\": \"24\"}}",
         "Invalid RLM program. Expected a supported Voyager model and a PRG object with numbered "
         "key "
         "codes."},
        {"67", "PROG 1\n23", "The PROG listing is for the HP-65."},
        {"", "PROG\n2\n23\n35 01 ; nothing\nHELP 1\na\nb\nEND",
         "65: 1[LBL|23] 2[NOP|35 01] HP-65 HELP declares 1 lines; retained all 2 lines."},
        {"15c", "LBL A\nSIN\n42 21 11\nsto 01\n12: SIN", "Line 5: expected step 5, found 12."},
        {"15c", "Step  Keys\n----\n1 LBL A\n2 SIN", "15c: 1[LBL A|42 21 11] 2[SIN|23]"},
        {"67", "LBL a\nLBL A\nlbl b", "67: [LBL a|32 25 11] [LBL A|31 25 11] [LBL b|32 25 12]"},
        // As the manuals of these models write them.
        {"67", "LBL f a\nRCL (i)\nx\nST I\nDSZ\nSTO x 1",
         "67: [LBL a|32 25 11] [RCL i|34 24] [*|71] [STO I|35 33] [DSZ I|31 33] [STO * 1|33 71 "
         "01]"},
        {"67", "Sum+\n∑-\nSTO (I)", "67: [SIGMA+|21] [SIGMA-|35 21] [STO i|33 24]"},
        {"15c", "RAN #\nx<0\nŷ,r\n∫ A",
         "15c: [RAN#|42 36] [TEST 2 (X<0?)|43 30 2] [LIN EST, R|42 48] [INTEGRATE A|42 20 11]"},
        {"34c", "ISG I\nDSE", "34c: [ISG|15 24] [DSE|15 23]"},
        {"16c", "GSB b\n43 22 11", "16c: [GSB B|21 b] [LBL A|43 22 A]"},
        {"16c", "HEX\nFF", "16c: [HEX|23] [F|F] [F|F]"},
        {"16c", "HEX\n1E3",
         "Line 2: ambiguous listing. Use a step number or mark the code and mnemonic columns with "
         "a tab."},
        {"15c", "RCL A u\nSTO B", "15c: [RCL A (USER)|45 11 u] [STO B|44 12]"},
        // As the calculators show their steps, and as their handbooks write them.
        {"11c", "001-42,21,11  f LBL A\n002-    20  x\n003- 45 .1",
         "11c: 1[LBL A|42 21 11] 2[*|20] 3[RCL .1|45 .1]"},
        {"12c", "01-43,33 05\n02-  45 43 14  RCL g CFj",
         "12c: 1[GTO 05|43 33 05] 2[RCL CFJ|45 43 14]"},
        {"25", "01 ↑\n02 f REG\n03 f STK", "25: 1[ENTER|31] 2[CLREG|14 33] 3[CLSTK|14 34]"},
        {"15c", "000-\n001-36", "15c: 1[ENTER|36]"},
        {"15c", "001u 44 11  STO A\n002 45 12 u  RCL B",
         "15c: 1[STO A (USER)|44 11 u] 2[RCL B (USER)|45 12 u]"},
        {"15c",
         "Keystrokes  Display\nf LBL A  001-42,21,11\n2  002-    2\ng RTN  003-   43 32 # 12-3",
         "15c: 1[LBL A|42 21 11] 2[2|2] 3[RTN|43 32]"},
        {"33e", "| Step | Codes |\n|----|----|\n| 01- | 23 1 | STO 1 |\n| 02-14 51 | f x>y |",
         "33e: 1[STO 1|23 1] 2[X>Y?|14 51]"},
        {"25", "00\n01 31 ↑\n02 51 +", "25: 1[ENTER|31] 2[+|51]"},
        {"25", "A sum\n00\n01 ↑\n02 +",
         "25: 1[ENTER|31] 2[+|51] Line 1 was left out, as it is no step: A sum."},
        {"25", "24 05\n00\n01    start\n51", "25: [RCL 5|24 05] [0|00] [1|01] [+|51]"},
        {"25", "00\n01\n51", "25: [0|00] [1|01] [+|51]"},
        {"25", "31\n00  ; -\n01  ; one\n51", "25: [ENTER|31] [0|00] [1|01] [+|51]"},
        {"97", "REG\nSTx3", "97: [PRT REG|16 -13] [STO * 3|35 -35 03]"},
        {"34c", "STO f (i)\nRCL f I\nf ∫xy B",
         "34c: [STO (i)|23 14 24] [RCL I|24 14 23] [INTEGRATE B|14 72 12]"},
        {"25", "GTO 12",
         "Line 1: GTO 12 can target an absolute step. Keep the original step numbers."},
        {"25", "01 GTO 12", "25: 1[GTO 12|13 12]"},
        {"15c", "001 42,21,11  SIN",
         "Line 1: listing has keycode 42 21 11, which is LBL A, but the mnemonic SIN, which is "
         "keycode 23, was given instead."},
        {"15c", "# model: 15c\n001 23  sinus\n002 24  cosinus\n003 25 tangens",
         "15c: 1[SIN|23] 2[COS|24] 3[TAN|25] Line 2: unrecognized mnemonic sinus. Used keycode 23 "
         "(SIN). 2 more unrecognized mnemonic(s)."},
        {"15c", "001 what", "Line 1: no keycode or mnemonic recognized for HP-15C."},
        // Rows that count up have step numbers; others begin with a keycode.
        {"25", "01 1\n02 +\n03 GTO 00", "25: 1[1|01] 2[+|51] 3[GTO 00|13 00]"},
        {"29c", "31\n02\n12 04\n14 04", "Line 4: no keycode or mnemonic recognized for HP-29C."},
        {"29c", "31\n02\n12 04", "29c: [ENTER|31] [2|02] [GSB 4|12 04]"},
        {"15c", "-\n-----\n+", "15c: [-|30] [+|40]"},
        {"15c", "001 - 42 21 11 LBL A\n002 - 42 21 12 LBL B\n003 - 30 -\n004 -\n5) 23 SIN",
         "15c: 1[LBL A|42 21 11] 2[LBL B|42 21 12] 3[-|30] 4[-|30] 5[SIN|23]"},
        {"25", "01 f x≥y\n02 GTO 04\n03 -   1/x",
         "Line 3 holds more than one step. Write each in a line of its own, and \"#\" before "
         "comments."},
        {"15c", "002u 44 11  STO A", "Line 1: expected step 1, found 2."},
        {"11c", "001 42,9,5  ENG 5\n003 42,9,5  ENG 5", "Line 2: expected step 2, found 3."},
        // A step that somebody has typed between the others.
        {"25", "01 24 01     RCL 1\nRCL 6\n02 51        +\n03 74        R/S",
         "Line 3: expected step 3, found 2."},
        {"15c", "g P/R  000-\nf CLEAR PRGM  000-\nf LBL A  001-42,21,11\nSTO A  002u 44 11\ng P/R",
         "15c: 1[LBL A|42 21 11] 2[STO A (USER)|44 11 u]"},
        {"65", "KEY ENTRY | CODE SHOWN | COMMENTS\nLBL | 23 |", "65: [LBL|23]"},
        {"15c", "LBL A\nSTO 1  # number\n+  # step", "15c: [LBL A|42 21 11] [STO 1|44 1] [+|40]"},
        {"15c", "001 LBL A   Start\n002 SIN (of the angle)", "15c: 1[LBL A|42 21 11] 2[SIN|23]"},
        {"15c", "01 LBL A   03 SIN\n02 COS   04 RTN",
         "Line 1 holds more than one step. Write each in a line of its own, and \"#\" before "
         "comments."},
        {"15c", "f LBL A  001–42,21,11\n002−43.11  g x²\n003 |x|",
         "15c: 1[LBL A|42 21 11] 2[X^2|43 11] 3[ABS|43 16]"},
        {"15c", "A sine for the HP-15C\n001 LBL A\n002 SIN\nRegisters:",
         "15c: 1[LBL A|42 21 11] 2[SIN|23] Line 1 was left out, as it is no step: A sine for the "
         "HP-15C. So was line 4."},
        {"15c", "LBL A, SIN\nCHS\n1, 1 0 0, STO 1",
         "Line 3: no keycode or mnemonic recognized for HP-15C."},
        {"67", "001 LBL A\n002 2   payments", "67: 1[LBL A|31 25 11] 2[2|02]"},
        // A listing has keycodes, or numbers to key in, and its rows one step or several.
        {"25", "01 24 01 RCL 1\n02 12\n03 51 +",
         "Line 2: no keycode or mnemonic recognized for HP-25."},
        {"25", "RCL 1\n31 ENTER\n+",
         "Line 2: ambiguous listing. Use a step number or mark the code and mnemonic columns with "
         "a tab."},
        {"25", "1, RCL 1\n2, 60\n3, ×", "25: 1[RCL 1|24 01] 2[6|06] 3[0|00] [*|61]"},
        {"25", "1, RCL 1\n2, ENTER\n3, ×",
         "Line 1: ambiguous listing. Use a step number or mark the code and mnemonic columns with "
         "a tab."},
        {"25", "01 RCL 1   RCL 2   both\n02 +",
         "Line 1 holds more than one step. Write each in a line of its own, and \"#\" before "
         "comments."},
        // Rows with several steps. After them the rows may be numbered, or the steps.
        {"15c", "LBL A, 10, ×, 1E-3, RTN",
         "15c: [LBL A|42 21 11] [1|1] [0|0] [*|20] [1|1] [EEX|26] [3|3] [CHS|16] [RTN|43 32]"},
        {"11c", "LBL A, STO 1, 10\n×\n15\nRTN",
         "11c: [LBL A|42 21 11] [STO 1|44 1] [1|1] [0|0] [*|20] [1|1] [5|5] [RTN|43 32]"},
        {"12c", "1, ENTER, g x̂, r, +", "12c: [1|1] [ENTER|36] [XHAT, R|43 1] [+|40]"},
        {"15c", "1,\"LBL A\",\"42 21 11\"", "15c: 1[LBL A|42 21 11]"},
        {"15c", "TEST 3 (x≥0), GSB E", "15c: [TEST 3 (X>=0?)|43 30 3] [GSB E|32 15]"},
        {"15c", "1 LBL A\n2 10\n3 ×\n4 RTN",
         "15c: 1[LBL A|42 21 11] 2[1|1] 3[0|0] [*|20] [RTN|43 32]"},
        {"25", "01 LN\n02 10\n03 ×\n04 GTO 02\n05 SIN",
         "Line 2 holds several steps, so GTO 02 on line 4 may go to another one than it did. Give "
         "each step a line and a number of its own."},
        {"55", "001-32    12\n002-04\n003-34    x\n004-01    sum",
         "55: 1[G|32] 2[4|04] 3[RCL|34] 4[1|01]"},
        {"55", "01 STO + 1\n04 f SIN\n06 GTO 00",
         "55: 1[STO|33] 2[+|61] 3[1|01] 4[F|31] 5[SIN|12] 6[GTO 00|-00]"},
        {"65", "LBL A  23 11\nf⁻¹ √x\n1/x\nDSP .2\ng x≤y\nRTN",
         "65: [LBL|23] [A|11] [F-1|32] [9|09] [G|35] [4|04] [DSP|21] [.|83] [2|02] [X<=Y?|35 22] "
         "[RTN|24]"},
        {"65", "1 LBL A\n2 1\n3 2\n4 3\n5 4\n6 5\n7 6\n8 7\n9 8\n10 9\n11 STO + 5\n12 RTN",
         "65: 1[LBL|23] 2[A|11] [1|01] [2|02] [3|03] [4|04] [5|05] [6|06] [7|07] [8|08] [9|09] "
         "[STO|33] [+|61] [5|05] [RTN|24]"},
        {"65", "LBL A RTN", "Line 1: no keycode or mnemonic recognized for HP-65."},
        {"15c", "SIN\tfirst one\nCHS\tR/S\n3\tENTER",
         "Line 1: ambiguous listing. Use a step number or mark the code and mnemonic columns with "
         "a tab."},
        {"65", "35;g\n3;n!\n;360\n9;x²",
         "Line 3: ambiguous listing. Use a step number or mark the code and mnemonic columns with "
         "a tab."},
        {"25", "A sum\n\n\t01 RCL 1\n\t02 +",
         "25: 1[RCL 1|24 01] 2[+|51] Line 1 was left out, as it is no step: A sum."},
        // A table with semicolons.
        {"67", "01;LBL A;start\n02;RTN;", "67: 1[LBL A|31 25 11] 2[RTN|35 22]"},
        {"67", "01 ; LBL A ; start\n02 ; RTN ;", "67: 1[LBL A|31 25 11] 2[RTN|35 22]"},
        {"15c", "f LBL A | 001-42,21,11 | start\ng RTN | 002- 43 32 |",
         "15c: 1[LBL A|42 21 11] 2[RTN|43 32]"},
        // Pages with two columns.
        {"67", "001 LBL A 31 25 11   003 SIN 31 62\n002 COS 31 63   004 RTN 35 22",
         "Line 1 holds more than one step. Write each in a line of its own, and \"#\" before "
         "comments."},
        {"25", "01 RCL 1   first   03 +\n02 RCL 2   second   04 GTO 00",
         "Line 1 holds more than one step. Write each in a line of its own, and \"#\" before "
         "comments."},
        {"25", "01 - RCL 1   03 - +\n02 - RCL 2   04 - R/S",
         "Line 1 holds more than one step. Write each in a line of its own, and \"#\" before "
         "comments."},
        {"25", "01 - 24 01  RCL 1         03 - 51     +\n02 - 24 02  RCL 2         04 - 74     R/S",
         "Line 1 holds more than one step. Write each in a line of its own, and \"#\" before "
         "comments."},
        {"25", "01 RCL 1 ; first    03 + ; sum\n02 RCL 2 ; second   04 R/S",
         "Line 1 holds more than one step. Write each in a line of its own, and \"#\" before "
         "comments."},
        {"25", "01 RCL 1  ; first    | 03 +\n02 RCL 2  ; second",
         "Line 1 holds more than one step. Write each in a line of its own, and \"#\" before "
         "comments."},
        {"25", "01 RCL 1\n# main loop        03 - +\n02 RCL 2",
         "Line 2 holds more than one step. Write each in a line of its own, and \"#\" before "
         "comments."},
        {"25", "Keys        Keys\nRCL 1  a    x\nRCL 2  b    R/S",
         "Line 2 holds more than one step. Write each in a line of its own, and \"#\" before "
         "comments."},
        {"65",
         "| 01: | CHS |\t| 10: | (g) ABS |\n| 02: | F-1 TF 2 |\t| 12: | GTO 2 |\n| 04: | ENTER "
         "|\t| "
         "14: | 2 |\n| 05: | 3 |\t| 15: | 5 |\n| 06: | STO X 5 |\n| 09: | ENTER |",
         "Line 1 holds more than one step. Write each in a line of its own, and \"#\" before "
         "comments."},
        {"15c", "(01)  44 1   STO 1     (03)  45 1   RCL 1\n(02)  36     ENTER     (04)  20     *",
         "Line 1 holds more than one step. Write each in a line of its own, and \"#\" before "
         "comments."},
        {"65",
         "01  LBL A  (23 11)\n03  f LN   (31 07)  natural\n05  RTN    (24)\n06  LBL B  (23 12)",
         "65: 1[LBL|23] 2[A|11] 3[F|31] 4[7|07] 5[RTN|24] 6[LBL|23] 7[B|12]"},
        {"25", "01  RCL 1  (24 01)\n02  60\n04  ×      (61)\n05  3      (03)  three",
         "25: 1[RCL 1|24 01] 2[6|06] 3[0|00] 4[*|61] 5[3|03]"},
        {"25", "RCL 1  ; first       RCL 3  ; third\nSTO 2\n+",
         "Line 1 holds more than one step. Write each in a line of its own, and \"#\" before "
         "comments."},
        {"15c", "001  36  ENTER   0   0   0\n002  20  ×   4   x\n003  11  √x   2",  // the stack
         "15c: 1[ENTER|36] 2[*|20] 3[SQRT|11]"},
        {"25", "01  RCL 1   a\n02  RCL 2   2    a   (both)\n03  +   c",
         "25: 1[RCL 1|24 01] 2[RCL 2|24 02] 3[+|51]"},
        {"25", "# Begin with   STO 1  (the sum)\n01 RCL 1 # 1 of 2\n02 + # 3 or 4\n03 R/S",
         "25: 1[RCL 1|24 01] 2[+|51] 3[R/S|74]"},
        // Our own comments can say anything.
        {"25",
         "# model: 25\n# Keys:  3  ENTER  4  R/S  (gives 7)\n01 24 01  RCL 1  # 03 SIN\n"
         "# 03 COS, as before\n02 51  +",
         "25: 1[RCL 1|24 01] 2[+|51]"},
        // All in one row, as its line ends got lost.
        {"25", "My program\n01 RCL 1   first 02 RCL 2   second 03 + 04 R/S",
         "Line 2 holds more than one step. Write each in a line of its own, and \"#\" before "
         "comments."},
        // These count the rows, of which the fourth is lost.
        {"25", "01 60\n02 ×\n03 -\n05 R/S", "Line 4: expected step 4, found 5."},
        // What stands between the rows is no step, and the numbers tell.
        {"25", "01 RCL 1\n02 60\nx\n04 GTO 00",
         "Line 3: ambiguous listing. Use a step number or mark the code and mnemonic columns with "
         "a tab."},
        {"25", "01 RCL 1\n02 60\n04 ×\n-\n05 2",
         "Line 4: ambiguous listing. Use a step number or mark the code and mnemonic columns with "
         "a tab."},
        {"25", "A sum of two\nfor the HP-25:\n\n01 - RCL 1\n02 - +",
         "25: 1[RCL 1|24 01] 2[+|51] Line 1 was left out, as it is no step: A sum of two. So was "
         "line 2."},
        {"16c", "01 5\n02 1\n03 10\n04 +\n05 RCL 0",
         "Line 3: ambiguous listing. Use a step number or mark the code and mnemonic columns with "
         "a tab."},
        {"11c", "01,SIN,23  (n)\n02,25,  (start)",
         "Line 2: ambiguous listing. Use a step number or mark the code and mnemonic columns with "
         "a tab."},
        {"25", "01 -,RCL 1,first\n02 -,+,", "25: 1[RCL 1|24 01] 2[+|51]"},
        {"25", "A sum\n01 - ; RCL 1\n02 - ; +",
         "Line 1: no keycode or mnemonic recognized for HP-25."},
        {"25", "[01] RCL 1  (first)\n[02] +", "25: 1[RCL 1|24 01] 2[+|51]"},
        {"16c", "#B;\nAND;", "16c: [#B|43 7] [AND|42 20]"},
        {"16c", "#B\u00A0 <– x\nAND", "16c: [#B|43 7] [AND|42 20]"},
        {"25", "01  24 01  RCL 1   B\n02  51     +       A", "25: 1[RCL 1|24 01] 2[+|51]"},
        {"55", "01 33 STO\n02 61 +\n03 -0 GTO 00", "55: 1[STO|33] 2[+|61] 3[GTO 00|-00]"},
        // "x (radius)" is a comment, or the key x with one.
        {"65", "01 STO    x (radius)\n02 1/x",
         "Line 1: ambiguous listing. Use a step number or mark the code and mnemonic columns with "
         "a tab."},
        // No keycode 3 with its name and a comment.
        {"33c", "1 - 3, 3 1, STO + 1", "Line 1: no keycode or mnemonic recognized for HP-33C."},
        {"16c", "01 45.b  RCL B  (ENTER)\n02 36  ENTER ↑  (x)", "16c: 1[RCL B|45 b] 2[ENTER|36]"},
        // Each name is held against its keycode, also beside one that nobody knows.
        {"33e", "01\t23 1\tSTO 1\n02\t12 08\tGSB 03\n03\t24 5\tR(L 5\n04\t24 6\tRCL 6",
         "Line 2: listing has keycode 12 08, which is GSB 08, but the mnemonic GSB 03, which is "
         "keycode 12 03, was given instead."},
        {"25", "01 24 01 RCL 1\n02 51 +\nO3 23 02 STO 2",
         "Line 3: no keycode or mnemonic recognized for HP-25."},
        {"34c", "LBL A LN STO 9\n1 GTO 5",
         "Line 2: ambiguous listing. Use a step number or mark the code and mnemonic columns with "
         "a tab."},
        // Rows with a keycode and its name are steps, and "1 01" is no first one of a few.
        {"67", "A sum\nSTO 3 33 03\n1 01\nRTN 35 22",
         "Line 1: no keycode or mnemonic recognized for HP-67."},
        {"25", "A sum\n01 24 01 RCL_1\n02 51 +\nThe end\nof it",
         "25: 1[RCL 1|24 01] 2[+|51] Line 2: unrecognized mnemonic RCL_1. Used keycode 24 01 (RCL "
         "1). Line 1 was left out, as it is no step: A sum. So were lines 4 and 5."},
        // A capital tells A from a only where there are others.
        {"67", "f lbl a\nh rtn", "67: [LBL A|31 25 11] [RTN|35 22]"},
        {"67", "lbl a\ngsb f a\nrtn", "67: [LBL A|31 25 11] [GSB a|32 22 11] [RTN|35 22]"},
        {"34c", "LBL A\n12   months\n×\nRTN",
         "34c: [LBL A|25 13 11] [1|1] [2|2] [*|61] [RTN|25 12]"},
        // The shift key tells which function is meant.
        {"12c", "f INT\ng INT\nINTG", "12c: [SIMPLE INTEREST|42 12] [INT|43 25] [INT|43 25]"},
        {"12c", "INT",
         "Line 1: ambiguous listing. Use a step number or mark the code and mnemonic columns with "
         "a tab."},
        {"12c", "INT (interest)",
         "Line 1: ambiguous listing. Use a step number or mark the code and mnemonic columns with "
         "a tab."},
        {"38e", "01 24 61 INT", "38e: 1[INT|24 61]"},
        {"19c", "f REG\nf Σ\nf PRT REG", "19c: [CLREG|16 23] [CLSIGMA|16 24] [PRT REG|16 55]"},
        {"16c", "f 1’s\nf MEM", "Line 2: no keycode or mnemonic recognized for HP-16C."},
        // Listings of other models.
        {"67", "001 *LBLA 21 11\n002 STO1 35 01", "97: 1[LBL A|21 11] 2[STO 1|35 01]"},
        {"29c", "01 25 14 01 g LBL 1\n02 64 R/S", "19c: 1[LBL 1|25 14 01] 2[R/S|64]"},
        {"", "# model: HP-15C\nSIN", "15c: [SIN|23]"},
        {"15c", "01 23 01 STO 1\n02 15 74 g NOP",
         "Line 1: no keycode or mnemonic recognized for HP-15C. The listing reads as one for the "
         "HP-25. To say so, begin it with \"# model: 25\"."},
        {"95c", "# slot: B\nRCL 0\nSIN\nC-001 COS", "95c: B[RCL 0|45 0] B[SIN|61 7] C1[COS|61 8]"},
        {"", "SIN", "Line 1: choose a calculator model or provide a model header."},
        {"15c", "", "The listing has no steps."},
    };
    // Numbers in a listing are keyed in digit by digit, which the expected steps spell out: "10"
    // is [1|1] [0|0] on the 15c, and "1E-3" is 1, EEX, 3, CHS, with the sign after the digit of
    // the exponent. On the 16c, "FF" after HEX is two steps, but "1E3" is refused, as E may be a
    // digit or an exponent there.
    for (const auto& row : rows) {
        std::string error;
        const auto program = qd_program_read_listing(row.text, row.model, false, error);
        // The whole text is compared, warnings included, so a change to the wording of a message
        // has to be made in these rows as well. Names and keycodes check each other: "001 23
        // sinus" is read by its keycode with a warning, as the name is unknown, whereas "42,21,11
        // SIN" is refused, as the known name SIN belongs to keycode 23.
        EXPECT_EQ(summary(program, error), row.read) << row.text;
    }
}

// Files that would exhaust the stack, or lose a step.
TEST(Reader, RefusesJsonThatNobodyWrites) {
    // These are the members of an object without its braces, so that each text below can add one
    // defect of its own.
    const std::string program = "\"ID\": \"15C\", \"PRG\": {\"001\": \"23\"}";
    // The depth is meant to be far beyond what recursion could bear. With its closing brackets it
    // makes about 1000000 bytes, still below the 1 MiB at which qd_listing_decode refuses a text;
    // at 600000 the size could become the reason for the refusal and the depth would no longer be
    // tested.
    const std::string deep(500000, '[');
    // In order: no closing brace, text behind the object, brackets that are never closed, the same
    // brackets closed, both keys given twice, and a byte that is not UTF-8. The fourth is
    // well-formed, so a parser that merely waits for a syntax error would descend all the way.
    // With doubled keys one PRG would hide the other, and its steps would be gone without a word.
    for (const auto& text :
         {"{" + program, "{" + program + "} more", "{" + program + ", \"a\": " + deep + "}",
          "{" + program + ", \"a\": " + deep + std::string(deep.size(), ']') + "}",
          "{" + program + ", " + program + "}", "{" + program + ", \"a\": \"\xFF\"}"}) {
        std::string error;
        EXPECT_FALSE(qd_program_read_listing(text, "15c", false, error));
        // The wording is left open here, but a refusal has to come with some message, as the
        // caller has nothing else to show.
        EXPECT_FALSE(error.empty());
    }
}

TEST(Reader, TellsTheFirstOfManyErrors) {
    std::string text = "SIN\n", error;
    for (int i = 0; i < 50; ++i) text += "what\n";
    std::vector<std::string> errors;
    EXPECT_FALSE(qd_program_read_listing(text, "15c", true, error, &errors));
    EXPECT_EQ(error, "Line 2: no keycode or mnemonic recognized for HP-15C.");
    // The list is cut off before all fifty errors are in it, and its last entry says so. The test
    // leaves open how many come before that.
    EXPECT_EQ(errors.back(), "Further errors are not listed.");
}

// Turns a refusal into an empty string, so callers can test for one with empty(); the reason for
// it is dropped. "quenderil" has to be told apart because its text comes from qd_listing_text()
// and not from qd_format_listing().
std::string written_as(const std::string& format, const qd_program& program) {
    std::string refused;
    if (format == "quenderil") return qd_listing_text(program).value_or("");
    return qd_format_listing(format, program, refused).value_or("");
}

// Both steps have number 1 but lie in slots A and B. Without the slots the file would hold two
// steps numbered 1, or one run of steps, so the writer has to refuse the program.
TEST(Formats, RefuseWhatTheirFilesWouldLose) {
    std::string error;
    const auto program = qd_program_read_listing("A-001 SIN\nB-001 COS", "95c", false, error);
    ASSERT_TRUE(program) << error;
    EXPECT_FALSE(qd_format_listing("orvane", *program, error));
    // Step 2 is a position in the whole program: the COS that is meant has number 1 in its slot.
    // The message also gives the name with its shift key, though the listing said just COS.
    EXPECT_EQ(error,
              "Orvane format cannot hold step 2 (f COS): its file has no way to keep slots apart.");
}

// The orvane rows give keycodes without a name, so the name has to be found from the code, and the
// codes are set flush right: "42 22" and "34" both fill ten places between the braces. The hp41uc
// rows give a name without keycodes, which is respelled for that program: SIGMAREG becomes SREG,
// and a quote inside a text becomes \x22, since a bare one would end the text early.
TEST(Formats, NameInstructionsAsTheirProgramsDo) {
    const struct {
        const char *format, *model, *codes, *text, *row;
    } rows[] = {
        {"orvane", "16c", "42 22", "", "001 {    42 22 } f x↔I"},
        {"orvane", "16c", "34", "", "001 {       34 } x↔y"},
        {"hp41uc", "41cx", "", "SIGMAREG 11", "SREG 11\r\n"},
        {"hp41uc", "41cx", "", "SIGMAREG IND X", "SREG IND X\r\n"},
        {"hp41uc", "41cx", "", "\"A\"\"", "\"A\\x22\"\r\n"},
    };
    for (const auto& row : rows) {
        qd_program program;
        program.model = row.model;
        // The new step is the first one, which the next line relies on when it adds keycodes to
        // steps[0]. No number is set, yet the orvane rows expect 001.
        program.steps.emplace_back().text = row.text;
        for (const auto code : words(row.codes)) program.steps[0].codes.emplace_back(code);
        const std::string text = written_as(row.format, program);
        // The file may have other lines around the step, so the row is searched for and not
        // compared with the whole. A refused program gives an empty text, which holds no row and
        // so fails here, too.
        EXPECT_NE(text.find(row.row), text.npos) << text;
    }
}

// Whatever a file can hold comes back as it was. The steps of each model make programs as long as
// it can hold.
TEST(Formats, ReadBackEveryInstructionAsItself) {
    for (const auto& model : qd_program_list_models()) {
        const auto& instructions = qd_progmem_mnemonic_catalog(model);
        // This is the size of a batch. The lower bound of 49 applies to a model with a smaller
        // maximum, and it keeps the batch from being empty if the maximum is given as 0. The 65
        // takes its own constant and is not raised to 49.
        const size_t most = model == "65" ? hp65_steps : std::max(qd_program_max_steps(model), 49);
        for (const auto& format : qd_program_formats(model)) {
            size_t refused = 0;
            qd_program program;
            program.model = model;
            // Writes the batch gathered so far, reads it back and empties it. It works on the
            // program outside by reference. It must not return a value, because the ASSERT macros
            // leave it with a bare return.
            const auto check = [&] {
                const std::string text = written_as(format.id, program);
                std::string error;
                const auto read = qd_program_read_listing(text, model, false, error);
                ASSERT_TRUE(read) << model << " " << format.id << " " << error << "\n" << text;
                // A warning would mean that the reader left something out or went by the keycode
                // against the name, as the rows of the reader test show. A file that we wrote
                // ourselves must give no cause for that.
                EXPECT_EQ(read->warning, "") << text;
                // Equal sizes are needed before the loop, which uses one index for both programs.
                ASSERT_EQ(read->steps.size(), program.steps.size()) << text;
                for (size_t i = 0; i < program.steps.size(); ++i) {
                    // Keycodes and the USER mark decide whether it is the same step. Names are not
                    // compared, as a format may spell them in its own way.
                    EXPECT_EQ(read->steps[i].codes, program.steps[i].codes) << text;
                    EXPECT_EQ(read->steps[i].user, program.steps[i].user) << text;
                }
                // Starts the next batch. The model stays set, as only the steps are cleared.
                program.steps.clear();
            };
            for (const auto& step : instructions) {
                qd_program alone;
                alone.model = model;
                alone.steps = {step};
                // Each step is first written alone. One that the format cannot hold would
                // otherwise have the whole batch refused, and the good steps in it would go
                // untested.
                if (written_as(format.id, alone).empty())
                    ++refused;
                else
                    program.steps.push_back(step);
                if (program.steps.size() == most) check();
            }
            // The last batch is seldom full. With 120 steps that can be written and batches of 49,
            // two are checked in the loop and the remaining 22 here.
            if (!program.steps.empty()) check();
            // Keeps the count of refusals from hiding a broken writer, which could refuse
            // everything and leave nothing to compare. The division is whole: of 200 instructions
            // fewer than 25 may be refused, so 24 pass and 25 fail.
            EXPECT_LT(refused, instructions.size() / 8) << model << " " << format.id;
            if (format.id == "quenderil") {
                // For this format no refusal is allowed: it has to hold each instruction in the
                // catalog.
                EXPECT_EQ(refused, 0u) << model;
            }
        }
    }
}
}  // namespace
