// A Woodstock calculator that shows the digits which are keyed in, and is as slow about it as a
// real one: while it works the display is dark, and a key pressed then is lost.
#pragma once

#include <gtest/gtest.h>

#include "../displays/programs.h"
#include "core/calculator.h"

namespace digit_machine {

// The data register holds the number so far. A key sets s 15, and its code picks one of the ten
// jumps in ROM 4, which all lead to digit. There the old number moves up one place and the key's
// digit is added. Then, with the display off, the counter runs in decimal from 800 until it
// overflows, 200 passes, before show turns the display on again. After that, released waits until
// the key is up, so one press gives one digit. In show, position 2 is never blanked, so an empty
// number appears as 0.
constexpr const char* microcode = R"(
            value = 3               ; a data register
            work  = 4               ; the ROM of what the keys do

            clear regs
            0 -> c[w]
            c -> data address
            c -> register value
            jsb  show
idle:       if s 15 = 1             ; a key is down
              then go to pressed
            go to idle
pressed:    delayed rom work
            keys -> rom address
shown:      jsb  show
released:   0 -> s 15
            if s 15 = 1
              then go to released
            go to idle

show:       register -> c value
            c -> a[w]
            shift left a[w]         ; the display ends at digit 2
            0 -> c[w]               ; a 2 in B blanks a 0 in A
            p <- 13
next:       if a[p] # 0
              then go to found
            load constant 2
            if p # 2
              then go to next
found:      b exchange c[w]
            display toggle
            return

            org  work*256           ; one word for each key
            go to digit
            go to digit
            go to digit
            go to digit
            go to digit
            go to digit
            go to digit
            go to digit
            go to digit
            go to digit

digit:      display off
            0 -> a[w]
            keys -> a
            b exchange c[w]
            a exchange b[w]
            register -> c value
            c -> a[w]
            shift left a[w]
            a + b -> a[w]
            a exchange c[w]
            c -> register value
            p <- 2                  ; now it is busy for a while
            0 -> c[w]
            load constant 8
            decimal
busy:       c + 1 -> c[x]
            if n/c go to busy
            binary
            delayed rom 0
            go to shown
)";

inline std::string definition() {
    std::string characters, keys;
    for (int code = 0; code < 10; ++code) {
        constexpr const char* segments[] = {"abcdef.", ".bc....", "ab.de.g", "abcd..g", ".bc..fg",
                                            "a.cd.fg", "a.cdefg", "abc....", "abcdefg", "abcd.fg"};
        // A glyph is seven places for the segments a to g, with a dot for a dark one: 1 is
        // \".bc....\".
        characters += "<char id='" + std::to_string(code) + "'>" + segments[code] + "</char>";
        // The hardware code must equal the digit, because the microcode uses it both as the jump
        // address and as the value to add. The user code is one higher, as it starts from 1: the
        // key for 5 has user code 6.
        keys += "<key user_keycode='" + std::to_string(code + 1) + "' hw_keycode='" +
                std::to_string(code) + "'/>";
    }
    return "<calcdef version='1.0' arch='woodstock' platform='woodstock' model='mini'>"
           "<chip id='rom_0_anode_driver' type='woodstock_rom_anode_driver'>"
           "<inst_clock freq='196000'/><chargen type='segment' count='7'>" +
           characters +
           "</chargen><memory addr_space='data' base_addr='0' size='16'/>"
           "<memory addr_space='inst' base_addr='0' size='4096'/></chip>"
           "<chip id='act' type='woodstock_act'/><keyboard>" +
           keys + "</keyboard></calcdef>";
}

// The key numbers in the face are the user codes from definition, again digit + 1, and the two
// must stay in step.
inline std::string face() {
    std::string text =
        "face 1\nsize 200 200\nfont regular \"DejaVuSans.ttf\"\n"
        "display 10 10 120 30 #ffffff #000000\ndigits 12 10 10 10 20\n"
        "segment a 0 0 8 0 8 2 0 2\n";
    for (int digit = 0; digit < 10; ++digit) {
        // Keys are 18 wide and 19 apart, so none overlap, and the last one ends at 5 + 171 + 18 =
        // 194 of 200. The label is centred 9 further right, in the middle of its key.
        const std::string left = std::to_string(5 + 19 * digit);
        text += "key " + std::to_string(digit + 1) + " " + left + " 100 18 20\ntext " +
                std::to_string(14 + 19 * digit) + " 110 14 #ffffff center \"" +
                std::to_string(digit) + "\"\n";
    }
    return text;
}

// Writes face and program into the given place and opens the result, so a second call writes the
// same files again. If opening fails, the test is marked as failed but null is still returned, and
// the caller has to check it.
inline std::unique_ptr<qdq_app> open(const MiniCalculator& place) {
    place.write("mini/mini.face", face());
    install_program(place, definition(), microcode);
    std::string error;
    auto app = qd_open(place.path(), error);
    EXPECT_TRUE(app) << error;
    return app;
}

}  // namespace digit_machine
