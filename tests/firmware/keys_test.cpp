// Key sequences and what the display shows after them.
#include <gtest/gtest.h>

#include "calculator.h"

namespace {

struct example {
    const char* keys;
    const char* display;
};

// Each example gets a calculator of its own, so it starts with an empty stack and the first
// display format, and a failure does not spoil the next one.
void check(std::initializer_list<example> examples) {
    for (const example& e : examples) {
        calculator c;
        c.press(e.keys);
        EXPECT_EQ(c.text(), e.display) << e.keys;
    }
}

}  // namespace

// Results too large stop at 9.999999 99, with their sign, and those too small become 0. An error
// leaves the operands alone: after 5 ENTER 0 / the 7 only removes the message, and x<>y brings
// back the 5. In 3.000000-98 the minus takes the place of the blank before the exponent.
TEST(calculator, calculates) {
    check({
        {"", "0.000000000"},
        {"2 ENTER 3 /", "0.666666667"},
        {"1 2 . 5 ENTER 4 +", "16.50000000"},
        {"1 ENTER 2 -", "-1.000000000"},
        {"7 CHS ENTER 6 *", "-42.00000000"},
        {"2 sqrt", "1.414213562"},
        {"5 ENTER 0 /", "Error 0"},
        {"4 CHS sqrt", "Error 0"},
        {"5 ENTER 0 / 7", "0.000000000"},  // the next key only ends the message
        {"5 ENTER 0 / 7 x<>y", "5.000000000"},
        {"9 EEX 9 9 ENTER 9 *", "9.999999 99"},
        {"9 CHS EEX 9 9 ENTER 9 *", "-9.999999 99"},
        {"1 EEX CHS 9 9 ENTER 1 0 /", "0.000000000"},
        {"9 EEX 9 8 CHS ENTER 3 /", "3.000000-98"},
    });
}

// A number takes ten digits, and an eleventh is ignored, as are a second point and zeros in front.
// The exponent keeps the last two digits typed, so 1 2 3 CHS gives -23. While it is typed the
// mantissa shows seven digits but loses none: 1.23456789 EEX 4 becomes 12,345.67890 on ENTER. The
// back arrow goes through the exponent first and then the digits before it.
TEST(calculator, shows_a_number_as_it_is_typed) {
    check({
        {"1 2 3 4", "1,234"},
        {"1 2 3 4 .", "1,234."},
        {"1 2 3 4 5 6 7 8 9 0 1", "1,234,567,890"},
        {". 0 5", "0.05"},
        {"0 0 7", "7"},
        {"1 . 2 . 3", "1.23"},
        {"1 2 CHS", "-12"},
        {"1 2 CHS 3 CHS", "123"},
        {"1 . 5 EEX", "1.5      00"},
        {"1 . 5 EEX 1 2 3 CHS", "1.5     -23"},
        {"EEX 5", "1       05"},
        {"1 2 3 4 5 6 7 8 EEX", "12,345,678"},  // no place for an exponent
        {"1 . 2 3 4 5 6 7 8 9 EEX 4", "1.234567 04"},
        {"1 . 2 3 4 5 6 7 8 9 EEX 4 ENTER", "12,345.67890"},
        {"1 2 . 3 <-", "12."},
        {"1 2 . 3 <- <-", "12"},
        {"1 2 . 3 <- <- <-", "1"},
        {"1 2 . 3 <- <- <- <-", "0.000000000"},
        {"1 EEX 1 2 <- <- <- 5", "15"},
        {"1 . 2 3 <- 4 5 ENTER", "1.245000000"},
        {"1 2 3 4 5 6 7 EEX 9 9 ENTER", "9.999999 99"},
    });
}

// Halves are rounded up, and a carry may lengthen the number: 999.995 becomes 1,000.00. A number
// that would show as zero gets an exponent instead, as .004 does with two places, while .005 still
// rounds to 0.01. Ten digits are the limit at the other end, so 1E9 is written out and 1E10 is
// not. With an exponent, a carry raises it: 9.9999999E15 becomes 1.000000 16.
TEST(calculator, rounds_to_the_places_that_fit) {
    check({
        {"FIX 4 2 ENTER 3 /", "0.6667"},
        {"FIX 2 1 2 3 4 . 5 ENTER", "1,234.50"},
        {"FIX 2 9 9 9 . 9 9 5 ENTER", "1,000.00"},
        {"FIX 0 2 . 5 ENTER", "3."},
        {"FIX 2 . 0 0 5 ENTER", "0.01"},
        {"FIX 2 . 0 0 4 ENTER", "4.000000-03"},
        {"1 EEX 9 ENTER", "1,000,000,000."},
        {"1 EEX 1 0 ENTER", "1.000000 10"},
        {"1 EEX 9 CHS ENTER", "0.000000001"},
        {"1 EEX 1 0 CHS ENTER", "1.000000-10"},
        {"9 . 9 9 9 9 9 9 9 EEX 1 5 ENTER", "1.000000 16"},
        {"9 . 9 9 9 9 9 9 9 EEX 1 6 CHS ENTER", "1.000000-15"},
    });
}

// The stack has four levels, and the top one is copied down when the stack drops: three ENTERs and
// four additions of 5 make 25, where an emptied top would leave 20. With 5 STO CLx 6 + the CLx
// only takes back the STO, so the 5 is still there and the sum is 11. In 5 STO + CLx the + has
// already ended the STO, so CLx clears x and the sum is 6.
TEST(calculator, keeps_a_stack_and_ten_memories) {
    check({
        {"1 ENTER 2 ENTER 3 ENTER 4 Rv", "3.000000000"},
        {"1 ENTER 2 ENTER 3 ENTER 4 Rv Rv Rv", "1.000000000"},
        {"1 ENTER 2 ENTER 3 ENTER 4 Rv Rv Rv Rv", "4.000000000"},
        {"1 ENTER 2 ENTER 3 ENTER 4 + + +", "10.00000000"},
        {"5 ENTER ENTER ENTER + + + +", "25.00000000"},  // t fills the stack
        {"1 ENTER 2 x<>y -", "1.000000000"},
        {"8 ENTER 2 / LSTx", "2.000000000"},
        {"9 sqrt LSTx +", "12.00000000"},
        {"3 ENTER 4 CLx 5 *", "15.00000000"},  // CLx and ENTER: the number replaces x
        {"3 ENTER 4 ENTER CLx RCL 0 +", "4.000000000"},
        {"5 ENTER 4 CLx FIX 2 3 +", "8.00"},            // also when FIX comes between
        {"3 ENTER 4 ENTER CHS 2 * *", "-32.00000000"},  // everything else raises the stack
        {"6 STO 0 7 STO 9 CLx RCL 0 RCL 9 *", "42.00000000"},
        {"6 STO 3 1 +", "7.000000000"},
        {"5 STO + ", "5.000000000"},       // another key takes the place of the digit
        {"5 STO CLx 6 +", "11.00000000"},  // but for those that take the first one back
        {"5 RCL <- 6 +", "11.00000000"},
        {"5 STO + CLx 6 +", "6.000000000"},
    });
}

TEST(calculator, tells_which_key_waits_for_a_digit) {
    calculator c;
    // One calculator serves all three, so each digit must finish its command completely before the
    // next one begins.
    for (const char* key : {"STO", "RCL", "FIX"}) {
        c.press(key);
        EXPECT_EQ(c.annunciators(), key);
        c.press("4");
        EXPECT_EQ(c.annunciators(), "");
    }
}

TEST(calculator, keeps_its_memory_while_it_is_off) {
    calculator c;
    // Leaves 4 in memory 2, 5 in y, 12.5 in x and three places in the display. What follows looks
    // for all of these.
    c.press("FIX 3 4 STO 2 5 ENTER 1 2 . 5 ON");
    EXPECT_EQ(c.text(), "");
    c.press("7");  // only ON wakes it
    EXPECT_EQ(c.text(), "");
    c.press("ON");
    EXPECT_EQ(c.text(), "12.500");
    // 12.5 + 4 + 5 = 21.5, from x, memory 2 and y.
    c.press("RCL 2 + +");
    EXPECT_EQ(c.text(), "21.500");
    // Starts the processor anew. The number and its three places must still be in the memory
    // afterwards.
    sim_reset(*c.sim);
    sim_start(*c.sim);
    c.press("ENTER");
    EXPECT_EQ(c.text(), "21.500");
}

// Fast fingers press the next key before they let go of the last one.
TEST(calculator, takes_keys_that_overlap) {
    calculator c;
    // The codes are used directly, because press lets go of a key before it takes the next one.
    const int one = 37, two = 38, three = 39;
    sim_key(*c.sim, one, true);
    sim_advance(*c.sim, 400);
    // The next key goes down while the last one is held, and that one comes up 100 cycles later.
    // Each digit must arrive exactly once.
    for (const auto& [held, next] : {std::pair{one, two}, std::pair{two, three}}) {
        sim_key(*c.sim, next, true);
        sim_advance(*c.sim, 100);
        sim_key(*c.sim, held, false);
        sim_advance(*c.sim, 500);
    }
    // The loop releases only the key before the current one, so the 3 is still down here.
    sim_key(*c.sim, three, false);
    sim_advance(*c.sim, 400);
    EXPECT_EQ(c.text(), "123");
    EXPECT_TRUE(c.asleep());
}

// A person types ten keys a second, which is 380 cycles for each.
TEST(calculator, is_asleep_before_the_next_key) {
    calculator c;
    c.press("1 2 3 4 . 5 6 7 8 9 EEX 1 2 CHS");
    // longest_key is the maximum since the calculator was made, so the strict limit for typing has
    // to be checked before the slower functions are pressed.
    EXPECT_LE(c.longest_key, 380);
    c.press("ENTER 3 / sqrt 1 . 2 3 4 5 6 7 8 9 9 9 9 * 1 EEX 9 CHS +");
    EXPECT_LE(c.longest_key, 1000);
}
