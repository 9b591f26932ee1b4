// A calculator that adds and tells the time, for the Cricket processor: from key presses to the
// display of the watch.
#include "../engine/cricket_machine.h"
#include "assemble.h"

namespace {

// After sleep the program jumps to the address that equals the key's code. The codes of 1, 2 and 3
// follow each other, so each has room for a single jump there. The subroutine append leaves p at
// 3, and the load constant after its call relies on that to put the new digit in the last place.
// Both show and time keep A in B while they use it for the display, and bring it back afterwards.
constexpr const char* adding_watch = R"(
; A holds the number shown, from digit 3 on, and M the sum. s 5: the next digit begins a number. The
; processor sleeps between keys.

        clear registers
        c -> m
        1 -> s 5
        display on
        go to done
idle:   sleep
        keys -> rom address

; A key's code is the address that it leads to. At every full hour the clock sends a code too.
        org 43          ; +
        go to add
        org 49          ; 1, 2, 3
        go to one
        go to two
        go to three
        org 58          ; :
        go to time
        org 63
        go to idle

one:    jsb append
        load constant 1
        go to done
two:    jsb append
        load constant 2
        go to done
three:  jsb append
        load constant 3
        go to done

append: if s 5 = 0
        go to longer
        0 -> a[w]
        0 -> s 5
longer: shift left a[ms]
        3 -> p
        return

add:    m -> c
        a + c -> c[ms]
        c -> m
        c -> a[w]
        1 -> s 5
done:   0 -> c[s]
        delayed rom 1
        jsb show
        go to idle

; Hours, minutes and seconds with colons between them. With a 3 in the first digit of C the watch
; itself goes on showing minutes and seconds.
time:   a -> b[w]
        cl -> a
        6 -> p
turn:   shift left a[w]
        p - 1 -> p
        if p # 3        ; the code for 0
        go to turn
        9 -> p
        op @1430        ; load a colon
        6 -> p
        op @1430
        3 -> p
        op @1730        ; and a blank
        a -> dsp
        cl -> dsp
        11 -> p
        load constant 3
        a exchange c[s]
        a exchange b[w]
        go to idle

; Zeros before the number become blanks.
        org 0400
show:   a -> b[w]
        11 -> p
next:   if a[p] # 0
        go to number
        if p # 11       ; the code for 3
        go to blank
        go to number
blank:  op @1730
        go to next
number: a -> dsp
        a exchange b[w]
        return
)";

// A failed assembly is reported here and the test goes on, since ASSERT cannot be used in a
// function that returns a value.
std::vector<rom_line> assembled() {
    std::string error;
    const auto words = assemble(adding_watch, *find_instruction_set(arch_cricket), error);
    EXPECT_EQ(error, "");
    return words;
}

// The characters themselves are the key codes: '+' is 43 and '1' is 49, as in the org lines of the
// program.
std::string press(CricketMachine& m, const std::string& keys) {
    for (const char key : keys)
        for (const bool down : {true, false}) {
            sim_key(*m.sim, key, down);
            sim_advance(*m.sim, 200);
            // The program has to be asleep again after the press and also after the release, or it
            // would not be ready for the next key.
            EXPECT_TRUE(m.r().sleeping);
        }
    return m.shown;
}

}  // namespace

TEST(cricket_program, adds_numbers) {
    CricketMachine m(assembled());
    EXPECT_EQ(m.shown, "        0");
    EXPECT_EQ(press(m, "12"), "       12");
    EXPECT_EQ(press(m, "+3"), "        3");
    // The 1 joins the 3 typed before it, so this adds 31 to the sum of 12.
    EXPECT_EQ(press(m, "1+"), "       43");
    // Nine digits fill the display: 333333333 + 43 = 333333376.
    EXPECT_EQ(press(m, "333333333+"), "333333376");
}

TEST(cricket_program, tells_the_time) {
    CricketMachine m(assembled());
    // This number has to outlast the time on the display; the 3 typed further down joins it to
    // make 123.
    press(m, "12");
    m.wait(59 * CricketMachine::second);
    EXPECT_EQ(press(m, ":"), "12:00:59 ");
    m.wait(2 * CricketMachine::second);
    // No key was pressed in these two seconds: the watch moves the display on by itself, here
    // across a full minute.
    EXPECT_EQ(m.shown, "12:01:01 ");
    EXPECT_EQ(press(m, "3"), "      123");
    // A second later the number must still be there. The program clears the first digit of C
    // before it shows a number, and so ends the running display of the time.
    m.wait(CricketMachine::second);
    EXPECT_EQ(m.shown, "      123");
}
