// Microcode for the Woodstock processor: from the disassembler's text back to the word, and from a
// source text to digits on the display.
#include <gtest/gtest.h>
#include <unistd.h>

#include <bit>
#include <fstream>

#include "assemble.h"
#include "disassembly.h"
#include "engine/memory.h"
#include "engine/tables.h"

namespace {

// Adds the digits that are keyed in, and counts them in hexadecimal on the right of the display.
constexpr const char* adding_machine = R"(
            sum  = 3                ; a data register; its units stand in digit 1
            work = 4                ; the ROM of what the keys do

            jsb  clear
wait:       jsb  show
idle:       if s 15 = 1             ; a key is down
              then go to pressed
            go to idle
pressed:    delayed rom work
            keys -> rom address
released:   0 -> s 15
            if s 15 = 1
              then go to released
            go to wait

clear:      clear regs
            m1 exchange c
            0 -> c[w]
            c -> data address
            c -> register sum
            return

show:       display off
            register -> c sum
            c -> a[w]
            shift left a[w]
            m1 -> c
            p <- 1
            c -> a[wp]
            shift left a[w]
            shift left a[w]
            jsb  blank
            display toggle
            return

blank:      0 -> c[w]               ; a 2 in B blanks a 0 in A
            p <- 13
next:       if a[p] # 0
              then go to found
            load constant 2
            if p # 4                ; the units stay
              then go to next
found:      b exchange c[w]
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

            org  work*256+16
            delayed rom 0
            jsb  clear
            go to done

digit:      0 -> a[w]
            keys -> a
            register -> c sum
            decimal
            a + c -> c[w]
            c -> register sum
            binary
            m1 -> c
            c + 1 -> c[x]
            m1 exchange c
done:       delayed rom 0
            go to released
)";

// The place of a character is the number of its segment, which definition() makes equal to the
// digit's code. Place 16 is a blank.
constexpr const char* glyphs = "0123456789ABCDEF ";

// Describes a model whose character n lights segment n and nothing else. A digit on the display is
// then a word with one bit set, and text() can tell the digit from the place of that bit.
std::string definition() {
    std::string characters, keys;
    // The pattern has 20 places, as the chargen element says. Code 3 gives three dots, a d, and 16
    // more dots.
    const auto one = [](int code, int segment) {
        std::string pattern(20, '.');
        pattern[static_cast<size_t>(segment)] = static_cast<char>('a' + segment);
        return "<char id='" + std::to_string(code) + "'>" + pattern + "</char>";
    };
    for (int code = 0; code < 16; ++code) characters += one(code, code);
    // Keys 0 to 9 keep their numbers, and key 10 sends 16. The microcode jumps to work*256 plus
    // this code, so the digits meet the ten go to words and key 10 meets the entry at work*256+16,
    // which clears.
    for (int key = 0; key <= 10; ++key)
        keys += "<key user_keycode='" + std::to_string(key) + "' hw_keycode='" +
                std::to_string(key == 10 ? 16 : key) + "'/>";
    return "<calcdef version='1.0' arch='woodstock' platform='woodstock' model='test'>"
           "<chip id='rom_0_anode_driver' type='woodstock_rom_anode_driver'>"
           "<inst_clock freq='196000'/><chargen type='segment' count='20'>" +
           characters +
           "</chargen><memory addr_space='data' base_addr='0' size='16'/></chip>"
           "<chip id='act' type='woodstock_act'/><keyboard>" +
           keys + "</keyboard></calcdef>";
}

class machine {
public:
    // The process number in the name keeps tests that run side by side from writing the same file.
    // The stream is a temporary, so the file is complete and closed before sim_init reads it. The
    // callback holds this, so a machine must stay where it was made.
    explicit machine(const std::string& source) {
        const std::string path =
            testing::TempDir() + "adding-machine-" + std::to_string(getpid()) + ".qcf";
        std::ofstream(path) << definition();
        std::string error;
        sim = sim_init(
            path, [this](int, const segment_words& words) { shown = words; }, error);
        // Removed before the result is looked at, so that the file goes even if the constructor
        // throws.
        unlink(path.c_str());
        if (!sim) throw std::runtime_error(error);
        for (const rom_line& line : assemble(source, *find_instruction_set(arch_woodstock), error))
            sim_write_rom(*sim, 0, line.address, line.word);
        EXPECT_EQ(error, "");
        sim_start(*sim);
        // Gives the microcode time for clear and show, so that text() has a display to read before
        // the first key.
        sim_advance(*sim, 200);
    }

    // Reads the 12 places from left to right. A word of 0 is a blank and is caught first; a word
    // with bit 7 alone has 7 trailing zeros and gives a 7.
    std::string text() const {
        std::string out;
        for (size_t n = 0; n < 12; ++n) out += shown[n] ? glyphs[std::countr_zero(shown[n])] : ' ';
        return out;
    }
    // Presses and releases each key, with time to run after both. The microcode stays in its loop
    // at released while the key is down, so without the second half the next key would not count.
    std::string press(std::initializer_list<int> keys) {
        for (const int key : keys)
            for (const bool down : {true, false}) {
                sim_key(*sim, key, down);
                sim_advance(*sim, 200);
            }
        return text();
    }

    // Public because the assembler's test writes words into the ROM and changes the variant.
    std::unique_ptr<sim_handle> sim;

private:
    segment_words shown{};
};

// The last two places count the keys in hexadecimal, and the sum stands to their left. 7 and 8
// give 15 and 02; nine more nines give 15 + 81 = 96 and 11 keys, shown as 0B. After clearing, the
// keys 0 and 4 show 402, because a 0 is counted, too.
TEST(woodstock_microcode, scans_computes_and_shows) {
    constexpr int clear = 10;
    machine m(adding_machine);
    EXPECT_EQ(m.text(), "         000");
    EXPECT_EQ(m.press({7}), "         701");
    EXPECT_EQ(m.press({8}), "        1502");
    EXPECT_EQ(m.press({9, 9, 9, 9, 9, 9, 9, 9, 9}), "        960B");
    EXPECT_EQ(m.press({9}), "       1050C");
    EXPECT_EQ(m.press({clear}), "         000");
    EXPECT_EQ(m.press({0, 4}), "         402");
}

// Every word, as an instruction behind a clear and an unknown carry, and as a test's second word.
TEST(woodstock_assembler, gives_every_word_back_from_its_text) {
    machine m("nop");
    for (const bool four_banks : {false, true}) {
        m.sim->arch_variant = four_banks ? variant::four_rom_banks : 0;
        for (int kind = 0; kind < 3; ++kind)
            for (int word = 0; word < 0x400; ++word) {
                // Puts the word at 0100 and reads it with a new state each time, so that nothing
                // is left from the word before.
                const auto text_of = [&](int at) {
                    sim_write_rom(*m.sim, 0, 0100, at);
                    disassembly_state state;
                    state.address = 0100;
                    state.carry_clear = kind == 1;
                    state.word_state = kind == 2;
                    return text_with_target(*m.sim, state);
                };
                const std::string text = text_of(word);
                std::string error;
                // The text is assembled at the address where it was read, so that a branch is seen
                // from the same place.
                const auto back =
                    assemble("org 0100\n" + text, *find_instruction_set(arch_woodstock), error);
                ASSERT_EQ(back.size(), 1u) << text << ": " << error;
                // The text has to agree for each word, the word itself only where the text leaves
                // no choice.
                EXPECT_EQ(text_of(back[0].word), text);
                // Some operands stand for the same pointer value.
                if (text.find("p = ") == std::string::npos &&
                    text.find("p # ") == std::string::npos &&
                    text.find("p <- ") == std::string::npos) {
                    EXPECT_EQ(back[0].word, word) << text;
                }
            }
    }
}

// An empty error means that the source is accepted. A plain go to stays within its 256 words, so
// 0400 needs delayed rom 1 directly before it; a nop in between uses the delay up. The second word
// of a test reaches 0400 but not 02000, which is 1024 and too large for ten bits.
TEST(woodstock_assembler, knows_how_far_a_branch_reaches) {
    const struct {
        const char* source;
        const char* error;
    } cases[] = {
        {"go to far\norg 0400\nfar: nop", "line 1: \"far\" is out of reach"},
        {"delayed rom 1\ngo to far\norg 0400\nfar: nop", ""},
        {"delayed rom 2\ngo to far\norg 0400\nfar: nop", "line 2: \"far\" is out of reach"},
        {"delayed rom 1\nnop\ngo to far\norg 0400\nfar: nop", "line 3: \"far\" is out of reach"},
        {"if p = 4\nthen go to far\norg 0400\nfar: nop", ""},
        {"if p = 4\nthen go to far\norg 02000\nfar: nop", "line 2: \"far\" is out of reach"},
        {"a + 1 -> a[w]\ngo to 0", "line 2: carry can be set here: write the condition"},
        {"if p = 4\nthen go to 0672\ngo to 0", ""},  // 0672 as an instruction would set carry
    };
    for (const auto& c : cases) {
        std::string error;
        assemble(c.source, *find_instruction_set(arch_woodstock), error);
        EXPECT_EQ(error, c.error) << c.source;
    }
}

}  // namespace
