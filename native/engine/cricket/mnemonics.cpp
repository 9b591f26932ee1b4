/*
 * Turns a ten-bit instruction word into its mnemonic and its kind of control flow. The two lowest
 * bits send a word to the arithmetic table or to sixteen miscellaneous rows, where bits 2 to 5
 * choose the row and bits 6 to 9 give the operand or the text within it. Words with no mnemonic
 * come out as an octal code. The carry query reads the marks in the same arithmetic table.
 */
#include "engine/cricket/mnemonics.h"

#include "base/text.h"

// The two maps differ at codes 0 and 7: pointer 1 is code 7 when set and code 0 when tested.
const int cricket_p_set_map[16] = {-1, 11, 8, 0, 5, -1, 9, 1, 4, 2, -1, 3, 7, 6, 10, -1};
const int cricket_p_test_map[16] = {1, 11, 8, 0, 5, -1, 9, -1, 4, 2, -1, 3, 7, 6, 10, -1};

namespace {

// 32 operations by 8 fields make 256, as many as the ten-bit words that end in 10.
constexpr arithmetic_mnemonics arithmetic{
    {
        {"if c[%s] = 0"},
        {"0 -> c[%s]"},
        {"c + 1 -> c[%s]", sets_carry},
        {"c - 1 -> c[%s]", sets_carry},
        {"if c[%s] # 0"},
        {"c + c -> c[%s]", sets_carry},
        {"0 - c -> c[%s]", sets_carry},
        {"0 - c - 1 -> c[%s]", sets_carry},
        {"a exchange c[%s]"},
        {"c -> a[%s]"},
        {"a + c -> a[%s]", sets_carry},
        {"a - c -> a[%s]", sets_carry},
        {"if a >= c[%s]"},
        {"if a[%s] # 0"},
        {"a + c -> c[%s]", sets_carry},
        {"a - c -> c[%s]", sets_carry},
        {"if a >= b[%s]"},
        {"0 -> a[%s]"},
        {"a + 1 -> a[%s]", sets_carry},
        {"a - 1 -> a[%s]", sets_carry},
        {"a -> b[%s]"},
        {"a exchange b[%s]"},
        {"a + b -> a[%s]", sets_carry},
        {"a - b -> a[%s]", sets_carry},
        {"0 -> b[%s]"},
        {"if b[%s] = 0"},
        {"b -> c[%s]"},
        {"b exchange c[%s]"},
        {"shift right a[%s]"},
        {"shift left a[%s]"},
        {"shift right b[%s]"},
        {"shift right c[%s]"},
    },
    {"p", "m", "x", "w", "wp", "ms", "xs", "s"},
};

// The miscellaneous words by bits 2..5: sixteen texts by bits 6..9, or one with an operand. A
// missing text prints as the word.
using texts = const char* const[16];

constexpr texts control = {
    "clear s 0-7", "clear s 8-15", "keys -> rom address", "p + 1 -> p", "p - 1 -> p",
    "return",      "sleep",
};
constexpr texts registers = {
    "clear registers",
    "c exchange d",
    "m -> c",
    "d -> c",
    "c -> m",
    nullptr,
    nullptr,
    "display on",
    "display off",
    "display blink",
    "f -> a[p]",
    "a[p] -> f",
    "wakeup every second",
    "wakeup off",
    nullptr,
    "dsp -> a",
};
constexpr texts watch = {
    "cl -> a", "a -> cl (rs)", "a -> cl", "cl -> dsp", "a -> al", "sw -> a",
    "a -> sw", "sw -> dsp",    "sw dec",  "al -> dsp", "sw inc",  "a -> dsp",
    "al -> a", "sw start",     "sw stop", "al toggle",
};

struct misc_row {
    const texts* table;
    const char* text = nullptr;
    flow_type flow = flow_none;
};
constexpr misc_row misc[16] = {
    {nullptr, "nop"},
    {nullptr, "1 -> s %d"},
    {nullptr},
    {nullptr, "%d -> p"},
    {&control},
    {nullptr, "if s %d = 0", flow_conditional},
    {nullptr, "load constant %d"},
    {&registers},
    {nullptr, "select rom %d"},
    {nullptr, "0 -> s %d"},
    {nullptr},
    {nullptr, "if p # %d", flow_conditional},
    {nullptr},
    {nullptr, "delayed rom %d"},
    {nullptr},
    {&watch},
};
enum : int { group_set_p = 3, group_load_constant = 6 };
constexpr int keys_to_rom_address = 0220, return_word = 0520;

// A row has one flow for all its sixteen texts, so the two control words that leave the sequence
// are recognised whole: 0520 is group 4, text 5.
flow_type flow_of(int word, const misc_row& row) {
    return word == keys_to_rom_address ? flow_keys_jump
           : word == return_word       ? flow_return
                                       : row.flow;
}

}  // namespace

described_word cricket_describe(int word) {
    if ((word & 3) == 2) return {arithmetic.text(word, 0)};
    // The word must not exceed 0x3FF, or n would pass 15 and run beyond the tables.
    const int group = word >> 2 & 15, n = word >> 6;
    const misc_row& row = misc[group];
    const char* text = row.table ? (*row.table)[n] : row.text;
    // Setting p shows the mapped pointer, testing it the bare code: n = 4 gives "5 -> p" in group
    // 3 and "if p # 4" in group 11.
    const int operand = group == group_set_p ? cricket_p_set_map[n] : n;
    // A constant is one decimal digit, so word 01230, with n = 10, prints as "op @1230".
    if (!text || operand < 0 || (group == group_load_constant && n > 9))
        return {format_text("op @%04o", static_cast<unsigned>(word))};
    return {format_text(text, operand), flow_of(word, row)};
}

bool cricket_can_set_carry(int word) { return arithmetic.can_set_carry(word); }
