// The stack, flags and registers of calculators without microcode, by what lies in their memory.
#include "programs/registers/report.h"

#include <algorithm>
#include <random>

#include "../core/mini_calculator.h"
#include "../models.h"
#include "core/calculator.h"
#include "engine/memory.h"
#include "programs/registers/edit.h"
#include "programs/registers/flags.h"
#include "programs/registers/needs.h"
#include "programs/registers/status_16c.h"

namespace {

// Each test makes its calculator with open(), lays contents into it with put(), and then reads or
// changes them through the report by value() and set().
struct Registers : testing::Test {
    const MiniCalculator mini;
    std::unique_ptr<qdq_app> app;

    void open(const std::string& model, const std::vector<int>& microcode = {}) {
        mini.add(model, model, MiniCalculator::skin(model));
        mini.write(model + "/" + model + ".qcf", model_definition(model, "", microcode));
        std::string error;
        app = qd_open(mini.root + model + "/" + model + ".kml", error);
        ASSERT_TRUE(app) << error;
        // Stopped, so that nothing but the test changes the memory. Tests that need a display
        // start it again.
        app->machine.sim->running = false;
    }
    // By its address, or the name of the processor's register.
    void put(const std::string& place, uint64_t value) {
        sim_handle& sim = *app->machine.sim;
        chip& cpu = *sim.chips.front();
        // Addresses are decimal: "254" is RAM, while "m1" starts with a letter and is looked up as
        // a register of the first chip.
        if (isdigit(place[0])) {
            ASSERT_TRUE(sim_write_ram(sim, std::stoi(place), value)) << place;
        } else {
            ASSERT_TRUE(sim_write_register(cpu, sim_find_register(cpu, place), 0, value)) << place;
        }
    }
    // Gives the first row that fits. Rows of kind value match whatever kind is asked for, so X
    // needs none, and a label that is not shown gives "(none)".
    std::string value(const std::string& label, row_kind kind = row_kind::user) const {
        for (const auto& row : qd_register_report(*app).rows)
            if (row.label == label && (row.kind == kind || row.kind == row_kind::value))
                return row.value;
        return "(none)";
    }
    // An empty text means that the change was made; otherwise it is the message.
    std::string set(row_kind kind, const std::string& label, const std::string& text) {
        std::string error;
        return qd_register_set(*app, kind, label, text, error) ? "" : error;
    }
};

// A sign digit, ten digits of mantissa and three of exponent. Twelve_hundred is 1234.567891; small
// has 9 for minus and 997 for an exponent of -3, so it is -0.001234567891.
constexpr uint64_t one_and_half = 0x01500000000000, twelve_hundred = 0x01234567891003,
                   small = 0x91234567891997;

struct Case {
    const char* model;
    std::vector<std::pair<std::string, uint64_t>> contents;
    std::vector<std::pair<std::string, std::string>> shown;
};

TEST_F(Registers, AreShownAsEachModelShowsThem) {
    // Rows often show the last register there is and the first that is not. On the 11C the pointer
    // ends in 0xEF, 239: R0 is at 224, so R.4 at 238 is still a register and R.5 belongs to the
    // program. On the 41CX the curtain is 0x1F0, 496, so R15 at 511 is the last. A leading 1 in an
    // HP-41 register marks text, as in R00.
    const std::vector<Case> cases = {
        {"35", {{"m", one_and_half}, {"d", 0x05000000000999}}, {{"M", "1.5"}, {"Y", ".5"}}},
        {"45",
         {{"m", 0x10000000000200}, {"0", one_and_half}, {"7", 0x02000000000000}},
         {{"Last X", "1.50"}, {"Angle", "GRD"}, {"Σx (R7)", "2.00"}, {"R7", "2.00"}}},
        {"65", {{"m", 0x311}, {"b", 1}, {"90", one_and_half}}, {{"R9", "1.500"}, {"Angle", "DEG"}}},
        // FIX 2, then SCI 9, of which eight digits fit.
        {"25",
         {{"m1", 0x20000000000202}, {"0", twelve_hundred}, {"8", small}},
         {{"R0", "1234.57"}, {"Last X", "-1.2345679-03"}, {"Angle", "DEG"}}},
        {"25", {{"m1", 0x109}, {"4", twelve_hundred}}, {{"Σy (R4)", "1.2345679 03"}}},
        {"29c", {{"46", 0x400}, {"16", one_and_half}}, {{"R16", "1.5000"}, {"R.5", "0.0000"}}},
        {"34c", {{"31", 0x00000000940247}, {"19", one_and_half}}, {{"R.8", "1.5000"}}},
        {"38c", {{"f", 2}, {"15", twelve_hundred}}, {{"n", "1,234.57"}}},
        {"67",
         {{"62", 0x3201000}, {"57", one_and_half}, {"s", 1}},
         {{"n (Σ) (RS9)", "1.500"}, {"RS9", "1.500"}, {"Angle", "RAD"}}},
        {"92", {{"f", 2}, {"32", one_and_half}}, {{"n (Σ) (RΣ0)", "1.50"}}},
        // The program pointers; the second one is where the calculator stands.
        {"11c",
         {{"254", 0x1EF}, {"255", 0x1FC}, {"238", one_and_half}},
         {{"R.4", "1.5000"}, {"R.5", "(none)"}}},
        {"16c",
         {{"254", 0x1E2}, {"255", 0x1FC}, {"225", one_and_half}},
         {{"R1", "1.5000"}, {"R2", "(none)"}}},
        {"10c", {{"251", 0x1200}, {"241", one_and_half}}, {{"R1", "1.5000"}, {"R2", "(none)"}}},
        {"12c", {{"254", 0x1F00}, {"224", one_and_half}}, {{"n (Σ) (R1)", "1.5000"}}},
        {"41cx",
         {{"14", 0x04048000},
          {"13", 0x1F01F0000},
          {"496", 0x10000000414243},
          {"3", twelve_hundred}},
         {{"X", "1.234,5679"}, {"R00", "\"ABC\""}, {"R15", "0,0000"}, {"R16", "(none)"}}},
        {"41c", {{"14", 0x04044000}, {"3", 0x01234567891004}}, {{"X", "12,346    03"}}},  // ENG 4
        {"01", {{"m", 0x00012500000007}}, {{"M", "12500000"}}},
        {"01", {{"m", 0x00912500000008}}, {{"M", "-1.2500000E8"}}},
    };
    for (const Case& one : cases) {
        SCOPED_TRACE(one.model);
        // An ASSERT inside open() leaves only open(). Without this check the test would go on with
        // no calculator.
        ASSERT_NO_FATAL_FAILURE(open(one.model));
        for (const auto& [place, contents] : one.contents) put(place, contents);
        for (const auto& [label, shown] : one.shown) EXPECT_EQ(value(label), shown) << label;
    }
}

// Two by two, with an element in the LU form that the calculator marks.
TEST_F(Registers, MatricesOfAn15c) {
    open("15c");
    put("21", 0xC8F0F4F8F8F8F8);
    put("25", 0x02020000000000);
    // The number is 1.5, with a 1 in the place of the exponent's sign. That is the mark, which
    // must not change the value shown.
    put("243", 0x01500000000100);
    put("16", 0x1A000000000000);
    EXPECT_EQ(value("", row_kind::matrix), "Matrix A, 2×2, LU decomposed (A--)");
    EXPECT_EQ(value("a2,2", row_kind::element), "1.5000");
    EXPECT_EQ(value("R0"), "A--   2  2");
    // The same number is written back, so that any difference in memory would be the lost mark.
    EXPECT_EQ(set(row_kind::element, "a2,2", "1.5000"), "");
    EXPECT_EQ(sim_read_ram(*app->machine.sim, 243), 0x01500000000100) << "its mark stays";
    // Now 8×8, which would need 64 elements.
    put("25", 0x08080000000000);
    EXPECT_EQ(value("", row_kind::matrix), "(none)") << "it does not fit";
}

TEST_F(Registers, AreChangedWhereTheyLie) {
    open("41cx");
    // The digit C in place of the 4 used above sets flag 28 too, so the point is the decimal mark
    // and the comma parts the thousands.
    put("14", 0x0C048000);
    // The curtain is at 0x1F0, 496, which puts R01 at 497.
    put("13", 0x1F01F0000);
    EXPECT_EQ(set(row_kind::user, "R01", "-1,234.5"), "");
    EXPECT_EQ(value("R01"), "-1,234.5000");
    EXPECT_EQ(set(row_kind::user, "R01", "2.500000-20"), "") << "as the display shows it";
    // A negative exponent is stored as its complement to 1000: -20 becomes 980.
    EXPECT_EQ(sim_read_ram(*app->machine.sim, 497), 0x02500000000980);
    EXPECT_EQ(set(row_kind::user, "R01", "\"AB C\""), "");
    // Text is set against the right end, after the leading 1: 41 42 20 43 for A, B, space and C.
    EXPECT_EQ(sim_read_ram(*app->machine.sim, 497), 0x10000041422043);
    EXPECT_EQ(set(row_kind::user, "R01", "\"ABCDEFG\""),
              "An HP-41 register holds at most six ALPHA characters.");
    put("497", 0x10'0000'0D7E'1D5E);
    // Substr(1) drops the opening quote, so an A is put before the four signs already there. Those
    // must keep their codes, even where several codes look alike.
    EXPECT_EQ(set(row_kind::user, "R01", "\"A" + value("R01").substr(1)), "");
    EXPECT_EQ(sim_read_ram(*app->machine.sim, 497), 0x10'0041'0D7E'1D5E) << "its signs stay";
    EXPECT_EQ(set(row_kind::flag, "07", "1"), "");
    // Flag n is bit 55 - n, so flag 07 is bit 48.
    EXPECT_EQ(sim_read_ram(*app->machine.sim, 14), 0x0C048000 | uint64_t{1} << 48);
    EXPECT_EQ(set(row_kind::flag, "07", "yes"), "A flag is 1 (set) or 0 (clear).");
    EXPECT_EQ(set(row_kind::value, "Alpha", "ABCx≠Σ"), "");
    EXPECT_EQ(value("Alpha"), "ABCx≠Σ");
    EXPECT_EQ(sim_read_ram(*app->machine.sim, 5), 0x41424378'1D7E);
    // C1 looks like A, 02 like x and C2 like B. Only the third character differs from what is
    // shown, so just 42 becomes 43 and the others keep their unusual codes.
    put("5", 0xC1024203C2);
    EXPECT_EQ(set(row_kind::value, "Alpha", "AxC←B"), "");
    EXPECT_EQ(sim_read_ram(*app->machine.sim, 5), 0xC1024303C2)
        << "what looks alike stays as it was";
    // R15 is the last register with this curtain, so the report has no row for R99.
    EXPECT_EQ(set(row_kind::user, "R99", "1"),
              "The calculator no longer shows this value. Look again and retry.");

    open("67");
    put("62", 0x3201000);
    EXPECT_EQ(value("0", row_kind::flag), "1");
    EXPECT_EQ(set(row_kind::flag, "3", "1"), "");
    // Flag 3 is the lowest bit here, and the rest of the word must not change.
    EXPECT_EQ(sim_read_ram(*app->machine.sim, 62), 0x3201001);
}

// An HP-16C tells its word size only by its STATUS key. This one shows what lies in RAM from 0xF0
// on, by the last digit of the key's code: 3 is f, and 7 the key below STATUS.
const std::vector<int> shows_by_key = {0x260, 0x220, 0x03C, 0x31C, 0x3D0, 0x21C, 0x010, 0x270,
                                       0x10E, 0x038, 0x070, 0x0AE, 0x226, 0x270, 0x038, 0x158,
                                       0x046, 0x270, 0x0B0, 0x268, 0x198, 0x2A8, 0x2E0, 0x320,
                                       0x3C8, 0x3CC, 0x3F7, 0x060, 0x000};

// Each character takes a byte, the first at bit 48, so a text may have at most seven. A character
// without an entry in the table throws.
uint64_t cells(const std::string& text) {
    const std::map<char, uint64_t> segments = {{' ', 0},    {'-', 0x40}, {'0', 0x3F}, {'1', 0x06},
                                               {'2', 0x5B}, {'6', 0x7D}, {'F', 0x71}, {'h', 0x74}};
    uint64_t value = 0;
    for (size_t n = 0; n < text.size(); ++n) value |= segments.at(text[n]) << (48 - 8 * n);
    return value;
}

TEST_F(Registers, OfAnHp16cHaveItsWordSize) {
    ASSERT_NO_FATAL_FAILURE(open("16c", shows_by_key));
    put("241", cells(" FF h"));
    // Address 247 is 0xF0 + 7, shown once the key for STATUS is pressed. The 16 in it is the word
    // size that the tests below count on.
    put("247", cells("2-16-"));
    put("248", cells("0000 "));
    app->machine.sim->running = true;
    // Lets the microcode bring the cells to the display, from which the report learns that
    // integers are shown.
    qd_run(*app, 1000);
    put("n", 0xFF);
    // With words of 16 bits this register holds two: 0x0089 is R0 and 0x1234 is R1.
    put("224", 0x1234'0089);
    EXPECT_EQ(value("X"), "FF h");
    EXPECT_EQ(value("R1"), "(none)") << "as long as nobody knows how wide it is";

    // If the count is unchanged after the question, the calculator itself did not run and its
    // state was left alone.
    const uint64_t cycles = app->machine.sim->cycle_count;
    EXPECT_TRUE(ask_integer_modes(*app));
    EXPECT_FALSE(ask_integer_modes(*app)) << "it has not worked since";
    EXPECT_EQ(app->machine.sim->cycle_count, cycles) << "a copy was asked";
    EXPECT_EQ(value("R1"), "1234 h");
    // 0x12345 needs 17 bits.
    EXPECT_EQ(set(row_kind::user, "R1", "12345"), "Too large for the 16-bit word size.");
    EXPECT_EQ(set(row_kind::user, "R1", "Ab h"), "");
    // Only bits 16 to 31 were replaced, by 0x00AB; R0 keeps its 0089.
    EXPECT_EQ(sim_read_ram(*app->machine.sim, 224), 0xAB'0089) << "its neighbours stay";
}

// Off or in program mode its display does not tell that it has integers, and a decimal number would
// go over several of them.
TEST_F(Registers, OfAnHp16cThatShowsNoNumber) {
    ASSERT_NO_FATAL_FAILURE(open("16c", shows_by_key));
    put("241", cells("000- "));
    put("247", cells("2-16-"));
    put("248", cells("0000 "));  // what ON shows
    put("249", cells("  F h"));
    app->machine.sim->running = true;
    qd_run(*app, 1000);
    put("224", 0x1234'5678);
    // Nobody has asked for the modes before, so the change has to find out by itself that R0 is 16
    // bits wide. The low half 0x5678 becomes 5, and R1 above it stays.
    EXPECT_EQ(set(row_kind::user, "R0", "5"), "");
    EXPECT_EQ(sim_read_ram(*app->machine.sim, 224), 0x1234'0005);
    EXPECT_EQ(value("R1"), "1234 h");
}

// The display shows the old X until a key is pressed; the report does not.
TEST_F(Registers, ShowANewXBeforeTheDisplayDoes) {
    open("25");
    // Two decimals, which is why the new X is shown as -7.00.
    put("m1", 0x202);
    sim_set_switch(*app->machine.sim, 1, 1);  // RUN
    constexpr uint64_t five = 0x6D, six = 0x7D;
    // Put straight into the display, as the calculator stands still and would not draw it.
    app->machine.display = {0, five};
    EXPECT_EQ(value("X"), "5");
    EXPECT_EQ(set(row_kind::value, "X", "-7"), "");
    EXPECT_EQ(value("X"), "-7.00");
    // Once the display differs from what it was at the change, the report goes by the display
    // again.
    app->machine.display = {0, six};
    EXPECT_EQ(value("X"), "6");
}

// Where a program lies in the same memory, it takes the registers from the last one on.
TEST_F(Registers, LeftForAProgram) {
    open("11c");
    // R0 is at 224, so 226 is where R2 would be. The program begins there and leaves only R0 and
    // R1.
    put("254", 226);
    qd_program program;
    program.model = "11c";
    for (const char* key : {"1", "2"}) {
        qd_program_step step;
        step.codes = {"44", key};
        program.steps.push_back(step);
    }
    translation_report report;
    EXPECT_FALSE(qd_program_check_registers(*app, program, report));
    EXPECT_EQ(report.message,
              "The loaded program would leave no room for register R2, used at step 2.");
    // One address higher and R2 is free again.
    put("254", 227);
    EXPECT_TRUE(qd_program_check_registers(*app, program, report));

    // An HP-16C that shows integers has others than the program will find.
    open("16c", shows_by_key);
    put("241", cells(" FF h"));
    app->machine.sim->running = true;
    qd_run(*app, 1000);
    program.model = "16c";
    program.translation.translated = true;
    EXPECT_TRUE(qd_program_check_registers(*app, program, report)) << report.message;
}

TEST_F(Registers, AsTextForTheClipboard) {
    open("11c");
    put("254", 225);
    // Bit 49 of this word is flag 1, the only one that the text lists as set.
    put("7", uint64_t{1} << 49);
    put("224", one_and_half);
    put("n", one_and_half);
    // Lines end as Windows wants them on the clipboard. R0 appears twice, by its use in statistics
    // and by its own name, and the columns count Σ as one character although it takes two bytes.
    EXPECT_EQ(qd_register_clipboard(*app),
              "11c: Stack and Registers\r\n"
              "\r\nStack\r\n"
              "  T            0.0000\r\n"
              "  Z            0.0000\r\n"
              "  Y            0.0000\r\n"
              "  X            1.5000\r\n"
              "  Last X       0.0000\r\n"
              "\r\nFlags\r\n"
              "  Set: 1\r\n"
              "\r\nRegisters\r\n"
              "  I            0.0000\r\n"
              "  n (Σ) (R0)   1.5000\r\n"
              "  R0           1.5000\r\n");
}

// Whatever lies in memory while a program works or after a crash.
TEST_F(Registers, AreReadFromAnyMemory) {
    // A fixed seed, so that a failure comes back in the next run.
    std::mt19937_64 random(11);
    for (const auto& file : std::filesystem::directory_iterator(TEMPLATES)) {
        const std::string model = file.path().stem();
        SCOPED_TRACE(model);
        ASSERT_NO_FATAL_FAILURE(open(model));
        sim_handle& sim = *app->machine.sim;
        chip& cpu = *sim.chips.front();
        for (int round = 0; round < 20; ++round) {
            // One mask for the whole round: a bit that is clear in it is clear at every address,
            // and about three in four are. Sizes and pointers read from such memory are sometimes
            // plausible, which leads further into the report than pure noise.
            const uint64_t few = random() & random();  // bits, so that sizes stay small at times
            for (int at = 0; at < sim_get_max_ram_addr(sim); ++at)
                sim_write_ram(sim, at, random() & few & 0xFF'FFFF'FFFF'FFFF);
            // The names are those of several processors; a negative index means that this one
            // lacks the register.
            for (const char* name : {"a", "b", "c", "m", "n", "m1", "m2", "s", "f", "y"})
                if (const int index = sim_find_register(cpu, name); index >= 0)
                    sim_write_register(
                        cpu, index, 0,
                        random() & cpu.detail->regs[static_cast<size_t>(index)].highest);
            const auto rows = qd_register_report(*app).rows;
            ASSERT_FALSE(rows.empty());
            // A size taken from nonsense must not make a row grow without bounds.
            for (const auto& row : rows) ASSERT_LT(row.value.size(), 250U) << row.label;
            EXPECT_NE(qd_register_clipboard(*app), "");
        }
    }
}

TEST_F(Registers, QuestionsBeforeAFlagIsChanged) {
    open("41cv");
    // An empty question means that the flag may be changed without asking.
    EXPECT_EQ(qd_flag_question(*app, "07", true), "");
    EXPECT_EQ(qd_flag_question(*app, "26", true), "");
    // The answer depends on the direction: setting flag 26 needs no question, clearing it does.
    EXPECT_TRUE(qd_flag_question(*app, "26", false).ends_with("\n\nClear flag 26?"));
    EXPECT_TRUE(qd_flag_question(*app, "40", false).ends_with("Clear flag 40 anyway?"));
    open("15c");
    EXPECT_TRUE(qd_flag_question(*app, "8", true).ends_with("\n\nSet flag 8?"));
    open("65");
    EXPECT_EQ(qd_flag_describe(*app, "1"), "");
    EXPECT_EQ(qd_flag_describe(*app, "2"), "User Flag");
}

}  // namespace
