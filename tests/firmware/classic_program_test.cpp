// A calculator that adds, for the Classic processor: from key presses to its LED display.
#include "../engine/classic_machine.h"
#include "assemble.h"

namespace {

// The loop at release clears s0 until it stays clear, which means that the key is up, and the loop
// at press waits until it is set again. So one press counts once, however long it lasts. The
// subroutine show lies in ROM 1, hence the delayed rom before the jsb and the one before its
// return.
constexpr const char* adding_machine = R"(
; A holds what is shown, data register 5 the sum. s5: the next digit begins a number.

        clear registers
        1 -> s5
        display toggle
        delayed rom 1
        jsb show
release: 0 -> s0
        if s0 = 0
        go to press
        go to release
press:  if s0 = 0
        go to press
        0 -> c[w]
        3 -> p
        keys -> rom address

; A key's code is the address that it leads to.
        org 040
        load constant 0
        go to digit
        org 050
        load constant 1
        go to digit
        org 060
        load constant 2
        go to digit
        org 070
        load constant 9
        go to digit
        org 072
        go to add

digit:  if s5 = 0
        go to append
        0 -> a[w]
        0 -> s5
append: shift left a[m]
        a + c -> a[m]
        if no carry go to done  ; there is none

add:    12 -> p
        load constant 5
        c -> data address
        data -> c
        a + c -> c[m]
        c -> data
        c -> a[w]
        1 -> s5
done:   delayed rom 1
        jsb show
        go to release

; Zeros before the number stay dark, and so does the place of the exponent. In B a 9 darkens a digit
; and a 2 sets the point behind it.
        org 0400
show:   0 -> c[w]
        1 -> p
        load constant 9
        load constant 9
        12 -> p
next:   if a[p] >= 1
        go to number
        if p # 3
        go to dark
        go to number
dark:   load constant 9
        go to next
number: 3 -> p
        load constant 2
        b exchange c[w]
        delayed rom 0
        return
)";

// Octal like the org lines of the program: a code has to be the address where its key's
// instructions begin.
enum key { key_0 = 040, key_1 = 050, key_2 = 060, key_9 = 070, key_add = 072 };

struct AddingMachine : ClassicMachine {
    AddingMachine() {
        std::string error;
        for (const rom_line& line :
             assemble(adding_machine, *find_instruction_set(arch_classic), error))
            sim_write_rom(*sim, 0, line.address, line.word);
        // EXPECT and not ASSERT, which cannot be used in a constructor.
        EXPECT_EQ(error, "");
        // Time for the program to show its first 0 and to reach the loop that waits for a key.
        sim_advance(*sim, 200);
    }
    // Each key goes down and up with 200 cycles after either, because the program takes no further
    // key before it has seen the release.
    std::string press(std::initializer_list<key> keys) {
        for (const key one : keys)
            for (const bool down : {true, false}) {
                sim_key(*sim, one, down);
                sim_advance(*sim, 200);
            }
        return shown;
    }
};

}  // namespace

TEST(classic_program, adds_numbers) {
    AddingMachine m;
    EXPECT_EQ(m.shown, "          0.   ");
    EXPECT_EQ(m.press({key_1, key_2}), "         12.   ");
    // The sum becomes 0 + 12, and s5 makes the 9 begin a new number instead of 129.
    EXPECT_EQ(m.press({key_add, key_9, key_0}), "         90.   ");
    EXPECT_EQ(m.press({key_add}), "        102.   ");
    // The mantissa begins at digit 3, above the three digits of the exponent, so 102 is kept as
    // 0x102000.
    EXPECT_EQ(sim_read_ram(*m.sim, 5), 0x102000u);
    // Ten nines fill the mantissa. Adding 102 gives 10000000101, which has eleven digits; the
    // first one is lost and 101 remains.
    for (int n = 0; n < 10; ++n) m.press({key_9});
    EXPECT_EQ(m.shown, " 9999999999.   ");
    EXPECT_EQ(m.press({key_add}), "        101.   ") << "the carry has nowhere to go";
}
