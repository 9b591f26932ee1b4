/*
 * Turns an instruction word into its text and answers what a word does to the flow of a program.
 * The two lowest bits decide the way: arithmetic words go to one table of operations and fields,
 * and the words ending in 0 are looked up first by bits 2..5 and then, where that row has a table,
 * by bits 6..9. Calls and conditional branches are not handled and must be sorted out by the
 * caller. The position of an entry in a table is its encoding, so nothing may be inserted or
 * reordered.
 */
#include "engine/woodstock/mnemonics.h"

#include "base/text.h"

namespace {

// The 32 operations and 8 fields together make the 256 arithmetic words. The "%s" takes the name
// of the field. Rows marked as a test take the next word as an address.
constexpr arithmetic_mnemonics arithmetic{
    {
        {"0 -> a[%s]"},
        {"0 -> b[%s]"},
        {"a exchange b[%s]"},
        {"a -> b[%s]"},
        {"a exchange c[%s]"},
        {"c -> a[%s]"},
        {"b -> c[%s]"},
        {"b exchange c[%s]"},
        {"0 -> c[%s]"},
        {"a + b -> a[%s]", sets_carry},
        {"a + c -> a[%s]", sets_carry},
        {"c + c -> c[%s]", sets_carry},
        {"a + c -> c[%s]", sets_carry},
        {"a + 1 -> a[%s]", sets_carry},
        {"shift left a[%s]"},
        {"c + 1 -> c[%s]", sets_carry},
        {"a - b -> a[%s]", sets_carry},
        {"a - c -> c[%s]", sets_carry},
        {"a - 1 -> a[%s]", sets_carry},
        {"c - 1 -> c[%s]", sets_carry},
        {"0 - c -> c[%s]", sets_carry},
        {"0 - c - 1 -> c[%s]", sets_carry},
        {"if b[%s] = 0", test, "if 0 = B[%s]"},
        {"if c[%s] = 0", test, "if 0 = C[%s]"},
        {"if a >= c[%s]", test, "if A >= C[%s]"},
        {"if a >= b[%s]", test, "if A >= B[%s]"},
        {"if a[%s] # 0", test, "if 0 # A[%s]"},
        {"if c[%s] # 0", test, "if 0 # C[%s]"},
        {"a - c -> a[%s]", sets_carry},
        {"shift right a[%s]"},
        {"shift right b[%s]"},
        {"shift right c[%s]"},
    },
    {"p", "wp", "xs", "x", "s", "m", "w", "ms"},
};

// Sixteen instructions of one group, by bits 6..9. A missing one prints as its word.
struct misc_entry {
    const char* text = nullptr;
    flow_type flow = flow_none;
    const char* factory = nullptr;
};
using misc_table = misc_entry[16];
// For entries that read alike in both dialects.
constexpr misc_entry same(const char* text) { return {text, flow_none, text}; }

const misc_table card_reader_low = {
    {same("nop")},      {same("crc fs?c 0")}, {same("crc sf 1")}, {same("crc fs?c 1")},
    {same("crc sf 2")}, {same("crc fs?c 2")}, {same("crc sf 3")}, {same("crc fs?c 3")},
    {same("crc sf 4")}, {same("crc fs?c 4")}, {same("crc sf 5")}, {same("crc fs?c 5")},
    {same("crc sf 6")}, {same("crc fs?c 6")}, {same("crc sf 7")}, {same("crc fs?c 7")},
};

// Entry 13 is empty because its word, 01510, has a meaning only with four ROM banks, where
// woodstock_word_mnemonic finds "bank 2 on" before it looks here.
const misc_table registers = {
    {"clear regs", flow_none, "CLEAR REGISTERS"},
    {"clear status"},
    {"display toggle"},
    {"display off"},
    {"m1 exchange c"},
    {"m1 -> c"},
    {"m2 exchange c"},
    {"m2 -> c"},
    {"stack -> a"},
    {"down rotate"},
    {"y -> a"},
    {"c -> stack"},
    {"decimal"},
    {},
    {"f -> a[x]"},
    {"f exchange a[x]"},
};

// From the tenth entry on these are the words that pick_install gives to the printer: entry 12 is
// 01420, the first of the four that print digits.
const misc_table keys_and_pointer = {
    {"keys -> rom address", flow_keys_jump},
    {"keys -> a"},
    {"a -> rom address", flow_register_jump},
    {"reset twf"},
    {"binary"},
    {"rotate left a"},
    {"p - 1 -> p"},
    {"p + 1 -> p"},
    {"return", flow_return},
    {same("pick print home?")},
    {same("pick print cr?")},
    {same("pick key?")},
    {same("pick print 0")},
    {same("pick print 1")},
    {same("pick print 2")},
    {same("pick print 3")},
};

const misc_table memory = {
    {"crc sf 8"},
    {"crc fs?c 8"},
    {"crc sf 9"},
    {"crc fs?c 9"},
    {"crc sf 10"},
    {"crc fs?c 10"},
    {"crc sf 11"},
    {"crc fs?c 11"},
    {"bank toggle", flow_bank_switch, "BANK SWITCH"},
    {"c -> data address"},
    {"clear data registers"},
    {"c -> data"},
    {"rom checksum", flow_return},
    {},
    {same("pick print 6")},
    {"hi i'm woodstock"},
};

// The miscellaneous words by bits 2..5: a table of sixteen, or a text with an operand.
struct misc_row {
    // When this is set, it alone counts and the other members are not looked at.
    const misc_table* table;
    const char* text = nullptr;
    const char* factory = nullptr;
    // Translates the operand into the number to show, for the pointer, whose values are encoded.
    // Without it the operand is shown as it is.
    const int* map = nullptr;
    // Replaces the whole text when the number to show is 0.
    const char* text_for_0 = nullptr;
};
// Indexed by bits 2..5. The word 0530 gives row 6 and operand 5, so it reads "load constant 5".
// The doubled "%%s" of "select rom" survives the formatting as a "%s", which the caller fills with
// the target.
const misc_row misc_info[16] = {
    {&card_reader_low},
    {nullptr, "1 -> s %d"},
    {&registers},
    {nullptr, "0 -> s %d", "0 -> S%d"},
    {&keys_and_pointer},
    {nullptr, "if s %d = 1", "if 1 = S %d"},
    {nullptr, "load constant %d", "load constant %d"},
    {nullptr, "if 0 = s %d", "if 0 = S %d"},
    {nullptr, "select rom @%02o (%%s)", "select rom %02o (%%s)"},
    {nullptr, "if p = %d", "if p = %d", woodstock_tested_p},
    {nullptr, "c -> register %d", "c -> register %d"},
    {nullptr, "if p # %d", "if p # %d", woodstock_tested_p},
    {&memory},
    {nullptr, "delayed rom @%02o", "delayed rom %02o"},
    {nullptr, "register -> c %d", "register -> c %d", nullptr, "data -> c"},
    {nullptr, "p <- %d", "p <- %d", woodstock_set_p},
};
// The two tests of status bits and the two of the pointer.
constexpr bool is_misc_test(int group) {
    return group == 5 || group == 7 || group == 9 || group == 11;
}

struct bank_word {
    int word;
    const char* text;
};
constexpr bank_word four_bank_words[] = {
    {01510, "bank 2 on"}, {01560, "bank 2 off"}, {00200, "bank 3 on"}, {00600, "bank 3 off"}};

}  // namespace

std::string woodstock_word_mnemonic(int word, int dialect, bool four_banks) {
    if ((word & 3) == 2) return arithmetic.text(word, dialect);
    // These must be tried before the tables, which know some of the same words by another meaning:
    // 00200 would otherwise read "crc sf 1".
    if (four_banks)
        for (const bank_word& b : four_bank_words)
            if (b.word == word) return b.text;
    const misc_row& row = misc_info[word >> 2 & 15];
    const int n = word >> 6;
    if (row.table) {
        const misc_entry& entry = (*row.table)[n];
        return entry.text ? spelled(entry.text, entry.factory, dialect)
                          : format_text("op @%04o", static_cast<unsigned>(word));
    }
    const int value = row.map ? row.map[n] : n;
    // Zero is judged after the mapping, although the only row with such a text, "register -> c",
    // has no map.
    if (row.text_for_0 && !value) return row.text_for_0;
    return format_text(spelled(row.text, row.factory, dialect).c_str(), value);
}

flow_type woodstock_flow(int word) {
    if ((word & 3) != 0) return flow_none;
    // Must come before the table lookup: "select rom" is a row with a text, which carries no flow
    // of its own.
    if (woodstock_is_select_rom(word)) return flow_jump;
    const misc_row& row = misc_info[word >> 2 & 15];
    return row.table ? (*row.table)[word >> 6].flow : flow_none;
}

bool woodstock_can_set_carry(int word) { return arithmetic.can_set_carry(word); }

bool woodstock_is_test(int word) {
    if ((word & 3) == 2) return arithmetic.row(word).kind == test;
    return (word & 3) == 0 && is_misc_test(word >> 2 & 15);
}
