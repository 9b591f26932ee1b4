#include "engine/woodstock/mnemonics.h"

#include <array>

#include "base/text.h"

namespace {

using spelling = std::array<const char*, 2>;  // default, HP factory

constexpr spelling same(const char* text) { return {text, text}; }

const spelling field_mnem[8] = {
    {"p", "P"}, {"wp", "WP"}, {"xs", "XS"}, {"x", "X"},
    {"s", "S"}, {"m", "M"},   {"w", "W"},   {"ms", "MS"},
};

enum arith_kind { plain, sets_carry, test };
struct arith_row {
    spelling text;
    arith_kind kind = plain;
};
const arith_row arith_info[32] = {
    {{"0 -> a[%s]", "0 -> A[%s]"}},
    {{"0 -> b[%s]", "0 -> B[%s]"}},
    {{"a exchange b[%s]", "A EXCHANGE B[%s]"}},
    {{"a -> b[%s]", "A -> B[%s]"}},
    {{"a exchange c[%s]", "A EXCHANGE C[%s]"}},
    {{"c -> a[%s]", "C -> A[%s]"}},
    {{"b -> c[%s]", "B -> C[%s]"}},
    {{"b exchange c[%s]", "B EXCHANGE C[%s]"}},
    {{"0 -> c[%s]", "0 -> C[%s]"}},
    {{"a + b -> a[%s]", "A + B -> A[%s]"}, sets_carry},
    {{"a + c -> a[%s]", "A + C -> A[%s]"}, sets_carry},
    {{"c + c -> c[%s]", "C + C -> C[%s]"}, sets_carry},
    {{"a + c -> c[%s]", "A + C -> C[%s]"}, sets_carry},
    {{"a + 1 -> a[%s]", "A + 1 -> A[%s]"}, sets_carry},
    {{"shift left a[%s]", "SHIFT LEFT A[%s]"}},
    {{"c + 1 -> c[%s]", "C + 1 -> C[%s]"}, sets_carry},
    {{"a - b -> a[%s]", "A - B -> A[%s]"}, sets_carry},
    {{"a - c -> c[%s]", "A - C -> C[%s]"}, sets_carry},
    {{"a - 1 -> a[%s]", "A - 1 -> A[%s]"}, sets_carry},
    {{"c - 1 -> c[%s]", "C - 1 -> C[%s]"}, sets_carry},
    {{"0 - c -> c[%s]", "0 - C -> C[%s]"}, sets_carry},
    {{"0 - c - 1 -> c[%s]", "0 - C - 1 -> C[%s]"}, sets_carry},
    {{"if b[%s] = 0", "if 0 = B[%s]"}, test},
    {{"if c[%s] = 0", "if 0 = C[%s]"}, test},
    {{"if a >= c[%s]", "if A >= C[%s]"}, test},
    {{"if a >= b[%s]", "if A >= B[%s]"}, test},
    {{"if a[%s] # 0", "if 0 # A[%s]"}, test},
    {{"if c[%s] # 0", "if 0 # C[%s]"}, test},
    {{"a - c -> a[%s]", "A - C -> A[%s]"}, sets_carry},
    {{"shift right a[%s]", "SHIFT RIGHT A[%s]"}},
    {{"shift right b[%s]", "SHIFT RIGHT B[%s]"}},
    {{"shift right c[%s]", "SHIFT RIGHT C[%s]"}},
};

// Sixteen instructions of one group, by bits 6..9. A missing one prints as its word.
struct misc_entry {
    spelling text = same(nullptr);
    flow_type flow = flow_none;
};
using misc_table = misc_entry[16];

const misc_table card_reader_low = {
    {same("nop")},      {same("crc fs?c 0")}, {same("crc sf 1")}, {same("crc fs?c 1")},
    {same("crc sf 2")}, {same("crc fs?c 2")}, {same("crc sf 3")}, {same("crc fs?c 3")},
    {same("crc sf 4")}, {same("crc fs?c 4")}, {same("crc sf 5")}, {same("crc fs?c 5")},
    {same("crc sf 6")}, {same("crc fs?c 6")}, {same("crc sf 7")}, {same("crc fs?c 7")},
};

const misc_table registers = {
    {{"clear regs", "CLEAR REGISTERS"}},
    {{"clear status", "CLEAR STATUS"}},
    {{"display toggle", "DISPLAY TOGGLE"}},
    {{"display off", "DISPLAY OFF"}},
    {{"m1 exchange c", "M1 EXCHANGE C"}},
    {{"m1 -> c", "M1 -> C"}},
    {{"m2 exchange c", "M2 EXCHANGE C"}},
    {{"m2 -> c", "M2 -> C"}},
    {{"stack -> a", "STACK -> A"}},
    {{"down rotate", "DOWN ROTATE"}},
    {{"y -> a", "Y -> A"}},
    {{"c -> stack", "C -> STACK"}},
    {{"decimal", "DECIMAL"}},
    {},
    {{"f -> a[x]", "F -> A[X]"}},
    {{"f exchange a[x]", "F EXCHANGE A[X]"}},
};

const misc_table keys_and_pointer = {
    {{"keys -> rom address", "KEYS -> ROM ADDRESS"}, flow_keys_jump},
    {{"keys -> a", "KEYS -> A"}},
    {{"a -> rom address", "A -> ROM ADDRESS"}, flow_register_jump},
    {{"reset twf", "RESET TWF"}},
    {{"binary", "BINARY"}},
    {{"rotate left a", "ROTATE LEFT A"}},
    {{"p - 1 -> p", "P - 1 -> P"}},
    {{"p + 1 -> p", "P + 1 -> P"}},
    {{"return", "RETURN"}, flow_return},
    {same("pick print home?")},
    {same("pick print cr?")},
    {same("pick key?")},
    {same("pick print 0")},
    {same("pick print 1")},
    {same("pick print 2")},
    {same("pick print 3")},
};

const misc_table memory = {
    {{"crc sf 8", "CRC SF 8"}},
    {{"crc fs?c 8", "CRC FS?C 8"}},
    {{"crc sf 9", "CRC SF 9"}},
    {{"crc fs?c 9", "CRC FS?C 9"}},
    {{"crc sf 10", "CRC SF 10"}},
    {{"crc fs?c 10", "CRC FS?C 10"}},
    {{"crc sf 11", "CRC SF 11"}},
    {{"crc fs?c 11", "CRC FS?C 11"}},
    {{"bank toggle", "BANK SWITCH"}, flow_bank_switch},
    {{"c -> data address", "C -> DATA ADDRESS"}},
    {{"clear data registers", "CLEAR DATA REGISTERS"}},
    {{"c -> data", "C -> DATA"}},
    {{"rom checksum", "ROM CHECKSUM"}, flow_return},
    {},
    {same("pick print 6")},
    {{"hi i'm woodstock", "HI I'M WOODSTOCK"}},
};

// The pointer's value that an operand stands for, in tests and in "p <- n".
constexpr int tested_p[16] = {4, 8, 12, 2, 9, 1, 6, 3, 1, 13, 5, 0, 11, 10, 7, 4};
constexpr int set_p[16] = {14, 4, 7, 8, 11, 2, 10, 12, 1, 3, 13, 6, 0, 9, 5, 14};

// The miscellaneous words by bits 2..5: a table of sixteen, or a text with an operand.
struct misc_row {
    const misc_table* table;
    spelling text = same(nullptr);
    const int* map = nullptr;
    const char* text_for_0 = nullptr;
};
const misc_row misc_info[16] = {
    {&card_reader_low},
    {nullptr, {"1 -> s %d", "1 -> S %d"}},
    {&registers},
    {nullptr, {"0 -> s %d", "0 -> S%d"}},
    {&keys_and_pointer},
    {nullptr, {"if s %d = 1", "if 1 = S %d"}},
    {nullptr, same("load constant %d")},
    {nullptr, {"if 0 = s %d", "if 0 = S %d"}},
    {nullptr, {"select rom @%02o (%%s)", "select rom %02o (%%s)"}},
    {nullptr, same("if p = %d"), tested_p},
    {nullptr, same("c -> register %d")},
    {nullptr, same("if p # %d"), tested_p},
    {&memory},
    {nullptr, {"delayed rom @%02o", "delayed rom %02o"}},
    {nullptr, same("register -> c %d"), nullptr, "data -> c"},
    {nullptr, same("p <- %d"), set_p},
};
constexpr bool is_misc_test(int group) {
    return group == 5 || group == 7 || group == 9 || group == 11;
}

struct bank_word {
    int word;
    const char* text;
};
constexpr bank_word four_bank_words[] = {
    {01510, "bank 2 on"}, {01560, "bank 2 off"}, {00200, "bank 3 on"}, {00600, "bank 3 off"}};

constexpr spelling branches[] = {
    {"jsb %s", "JSB %s"},
    {"go to %s", "GO TO %s"},
    {"if n/c go to %s", "IF N/C GO TO %s"},
    {"  then go to %s", "  THEN GO TO %s"},
};

}  // namespace

const char* woodstock_branch_mnemonic(woodstock_branch branch, int dialect) {
    return branches[branch][static_cast<size_t>(dialect)];
}

std::string woodstock_word_mnemonic(int word, int dialect, bool four_banks) {
    const auto d = static_cast<size_t>(dialect);
    if ((word & 3) == 2)
        return format_text(arith_info[word >> 5].text[d], field_mnem[word >> 2 & 7][d]);
    if (four_banks)
        for (const bank_word& b : four_bank_words)
            if (b.word == word) return b.text;
    const misc_row& row = misc_info[word >> 2 & 15];
    const int n = word >> 6;
    const int value = row.map ? row.map[n] : n;
    if (!row.table)
        return value || !row.text_for_0 ? format_text(row.text[d], value) : row.text_for_0;
    const char* text = (*row.table)[n].text[d];
    return text ? text : format_text("op @%04o", static_cast<unsigned>(word));
}

flow_type woodstock_flow(int word) {
    if ((word & 3) != 0) return flow_none;
    if (woodstock_is_select_rom(word)) return flow_jump;
    const misc_row& row = misc_info[word >> 2 & 15];
    return row.table ? (*row.table)[word >> 6].flow : flow_none;
}

bool woodstock_can_set_carry(int word) {
    return (word & 3) == 2 && arith_info[word >> 5].kind == sets_carry;
}

bool woodstock_is_test(int word) {
    if ((word & 3) == 2) return arith_info[word >> 5].kind == test;
    return (word & 3) == 0 && is_misc_test(word >> 2 & 15);
}
