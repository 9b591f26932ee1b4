/*
 * Gives a ten-bit word its text and its effect on the flow, and tells which address bits a delayed
 * select changes. Words that end in binary 10 are looked up in the arithmetic table; the others go
 * through lists of masks and values, the HP-65 list before the general one. Branches have no rows
 * here, so an odd word comes out as a bare op number.
 */
#include "engine/classic/mnemonics.h"

#include "base/text.h"

namespace {

// A row carries no code, so its place in the list matters: 32 operations by 8 fields make the 256
// words that end in binary 10. Rows marked test are reported as conditional.
constexpr arithmetic_mnemonics arithmetic{
    {
        {"if b[%s] = 0", test, "IF 0 = B[%s]"},
        {"0 -> b[%s]"},
        {"if a >= c[%s]", test},
        {"if c[%s] >= 1", test, "IF 0 # C[%s]"},
        {"b -> c[%s]"},
        {"0 - c -> c[%s]", sets_carry},
        {"0 -> c[%s]"},
        {"0 - c - 1 -> c[%s]", sets_carry},
        {"shift left a[%s]"},
        {"a -> b[%s]"},
        {"a - c -> c[%s]", sets_carry},
        {"c - 1 -> c[%s]", sets_carry},
        {"c -> a[%s]"},
        {"if c[%s] = 0", test, "IF 0 = C[%s]"},
        {"a + c -> c[%s]", sets_carry},
        {"c + 1 -> c[%s]", sets_carry},
        {"if a >= b[%s]", test},
        {"b exchange c[%s]"},
        {"shift right c[%s]"},
        {"if a[%s] >= 1", test, "IF 0 # A[%s]"},
        {"shift right b[%s]"},
        {"c + c -> c[%s]", sets_carry},
        {"shift right a[%s]"},
        {"0 -> a[%s]"},
        {"a - b -> a[%s]", sets_carry},
        {"a exchange b[%s]"},
        {"a - c -> a[%s]", sets_carry},
        {"a - 1 -> a[%s]", sets_carry},
        {"a + b -> a[%s]", sets_carry},
        {"a exchange c[%s]"},
        {"a + c -> a[%s]", sets_carry},
        {"a + 1 -> a[%s]", sets_carry},
    },
    {"p", "m", "x", "w", "wp", "ms", "xs", "s"},
};

// The miscellaneous words: those that have the value in the bits of the mask. The first row that
// fits counts, and its number, if it has one, stands above the given bit.
struct misc_row {
    // The number printed is word >> number_from: 6 leaves bits 9..6, 7 leaves bits 9..7, and 0
    // leaves the whole word, which marks an illegal one.
    int mask, value;
    const char* text;
    int number_from = 6;
    flow_type flow = flow_none;
    const char* factory = nullptr;
};
constexpr int whole = 01777;

// The exact row for 00040 has to stand before the one with mask 0177, or that word would read as
// setting flag 0. A word that fits nothing here goes on to misc_info.
constexpr misc_row hp65_info[] = {
    {whole, 00200, "memory insert"},
    {whole, 00600, "memory delete"},
    {whole, 00100, "buffer -> rom address"},
    {whole, 00170, "end -> a"},
    {whole, 00400, "mark and search"},
    {whole, 01400, "pointer advance"},
    {whole, 01600, "memory initialize"},
    {whole, 01200, "search for label"},
    {whole, 00040, "op @%04o", 0},
    {0177, 00040, "1 -> f %d", 7},
    {0177, 00140, "fs?c %d", 7},
};

// Bits missing from a mask are free: 00357 leaves out bits 4, 8 and 9, so data -> c covers eight
// words, from 00350 to 01770.
constexpr misc_row misc_info[] = {
    {whole, 00000, "nop", 6, flow_none, "NO OPERATION"},
    {whole, 00064, "clear status"},
    {0177, 00164, "delayed rom %d", 7},
    {whole, 01064, "delayed group 0"},
    {whole, 01264, "delayed group 1"},
    {0177, 00020, "select rom %d", 7, flow_jump},
    {whole, 00060, "return", 6, flow_return},
    {whole, 00320, "keys -> rom address", 6, flow_keys_jump},
    {whole, 01160, "c -> data address"},
    {whole, 01360, "c -> data"},
    {whole, 01000, "rom address -> buffer"},
    {00357, 00350, "data -> c"},
    {01077, 00030, "load constant %d"},
    {01677, 01030, "load constant %d"},  // 8 and 9
    {whole, 00050, "display toggle"},
    {whole, 00250, "c exchange m"},
    {whole, 00450, "c -> stack"},
    {whole, 00650, "stack -> a"},
    {whole, 01050, "display off"},
    {whole, 01250, "m -> c"},
    {whole, 01450, "down rotate"},
    {whole, 01650, "clear registers"},
    {077, 014, "%d -> p"},
    {whole, 034, "p - 1 -> p"},
    {whole, 074, "p + 1 -> p"},
    {077, 054, "if p # %d", 6, flow_conditional},
    {077, 004, "1 -> s%d"},
    {077, 044, "0 -> s%d"},
    {077, 024, "if s%d = 0", 6, flow_conditional, "IF 0 = S%d"},
    {0, 0, "op @%04o", 0},
};

const misc_row& find_row(int word, bool hp65) {
    const auto fits = [word](const misc_row& row) { return (word & row.mask) == row.value; };
    if (hp65)
        for (const misc_row& row : hp65_info)
            if (fits(row)) return row;
    // The loop has no end check: the last row, with mask 0, fits every word and has to stay last.
    const misc_row* row = misc_info;
    while (!fits(*row)) ++row;
    return *row;
}

}  // namespace

described_word classic_describe(int word, int dialect, bool hp65) {
    if ((word & 3) == 2)
        return {arithmetic.text(word, dialect),
                arithmetic.row(word).kind == test ? flow_conditional : flow_none};
    const misc_row& row = find_row(word, hp65);
    const bool illegal = row.number_from == 0;
    // An illegal row passes its own text as both spellings, so that both dialects show the op
    // number.
    const std::string format = spelled(row.text, illegal ? row.text : row.factory, dialect);
    return {format_text(format.c_str(), word >> row.number_from), row.flow};
}

bool classic_can_set_carry(int word) { return arithmetic.can_set_carry(word); }

// 01164 gives 0x400 under mask 0x700, and 01064 gives 0 under mask 0x800, so the mask tells a
// choice of zero from no choice.
delayed_select classic_delayed_select(int word) {
    if ((word & 0177) == 0164) return {0x700, (word >> 7) << 8};
    if (word == 01064 || word == 01264) return {0x800, (word >> 7 & 1) << 11};
    return {};
}
