/*
 * Spells the processor's instruction words in four assembler dialects and tells which of them can
 * set the carry. Arithmetic words, those ending in binary 10, combine an operation with a field;
 * the remaining ones go through a table of sixteen groups that leads to fixed texts or to a text
 * with an operand. Branches have their own tables, because their target is filled in by the
 * caller. The tables are indexed directly by bits of the word, so the order of their rows is part
 * of the decoding, and the functions expect ten-bit words and a valid dialect.
 */
#include "engine/nut/mnemonics.h"

#include <array>

#include "base/text.h"
#include "engine/disassembler.h"
#include "engine/tables.h"

namespace {

// One text a dialect: default, HP factory, MCODE, ZENROM.
using spelling = std::array<const char*, dialect_count>;

// For texts that read alike in all dialects; with nullptr it marks a word that has no name in any
// of them.
constexpr spelling same(const char* text) { return {text, text, text, text}; }

// Indexed by bits 4..2 of an arithmetic word.
const spelling nut_field_mnem[8] = {
    {"p", "PT", "@R", "PT"},  {"x", "X", "S&X", "X"},    {"wp", "WPT", "R<", "WPT"},
    {"w", "W", "ALL", "ALL"}, {"pq", "PQ", "P-Q", "PQ"}, {"xs", "XS", "XS", "XS"},
    {"m", "M", "M", "M"},     {"s", "S", "MS", "S"},
};

// Indexed by bits 9..5 of an arithmetic word. The carry range below counts on this order.
const spelling nut_arith_mnem[32] = {
    {"a=0", "A=0", "A=0", "A=0"},         {"b=0", "B=0", "B=0", "B=0"},
    {"c=0", "C=0", "C=0", "C=0"},         {"ab ex", "ABEX", "A<>B", "A<>B"},
    {"b=a", "B=A", "B=A", "B=A"},         {"ac ex", "ACEX", "A<>C", "A<>C"},
    {"c=b", "C=B", "C=B", "C=B"},         {"bc ex", "BCEX", "B<>C", "B<>C"},
    {"a=c", "A=C", "A=C", "A=C"},         {"a=a+b", "A=A+B", "A=A+B", "A=A+B"},
    {"a=a+c", "A=A+C", "A=A+C", "A=A+C"}, {"a=a+1", "A=A+1", "A=A+1", "A=A+1"},
    {"a=a-b", "A=A-B", "A=A-B", "A=A-B"}, {"a=a-1", "A=A-1", "A=A-1", "A=A-1"},
    {"a=a-c", "A=A-C", "A=A-C", "A=A-C"}, {"c=c+c", "C=C+C", "C=C+C", "C=C+C"},
    {"c=a+c", "C=A+C", "C=A+C", "C=A+C"}, {"c=c+1", "C=C+1", "C=C+1", "C=C+1"},
    {"c=a-c", "C=A-C", "C=A-C", "C=A-C"}, {"c=c-1", "C=C-1", "C=C-1", "C=C-1"},
    {"c=-c", "C=-C", "C=0-C", "C=-C"},    {"c=-c-1", "C=-C-1", "C=-C-1", "C=-C-1"},
    {"? b<>0", "?B#0", "?B#0", "?B#0"},   {"? c#0", "?C#0", "?C#0", "?C#0"},
    {"? a<c", "?A<C", "?A<C", "?A<C"},    {"? a<b", "?A<B", "?A<B", "?A<B"},
    {"? a#0", "?A#0", "?A#0", "?A#0"},    {"? a#c", "?A#C", "?A#C", "?A#C"},
    {"a sr", "ASR", "RSHFA", "ASR"},      {"b sr", "BSR", "RSHFB", "BSR"},
    {"c sr", "CSR", "RSHFC", "CSR"},      {"a sl", "ASL", "LSHFA", "ASL"},
};
// Rows of nut_arith_mnem, from a=a+b to the last comparison. Clearing, copying and exchanging come
// before them, the shifts after.
constexpr int first_with_carry = 9, last_with_carry = 27;

// Indexed by bits 9..6, like the other tables of sixteen. A null text makes misc_mnemonic print
// the word as a constant: row 2 is word 0x080 and appears as "con $080" in the default dialect.
const spelling nut_op00[16] = {
    {"nop", "NOP", "NOP", "NOP"},
    {"wrrom", "WMLDL", "WROM", "WMLDL"},
    {nullptr, "#080", "#080", "#080"},
    {nullptr, "#0C0", "#0C0", "#0C0"},
    {"enbank 1", "ENROM1", "ENROM1", "ENBANK1"},
    {"enbank 3", "ENROM3", "ENROM3", "ENBANK3"},
    {"enbank 2", "ENROM2", "ENROM2", "ENBANK2"},
    {"enbank 4", "ENROM4", "ENROM4", "ENBANK4"},
    {"wr pil0", "HPIL=C 0", "HPIL=C 0", "HPIL=C 0"},
    {"wr pil1", "HPIL=C 1", "HPIL=C 1", "HPIL=C 1"},
    {"wr pil2", "HPIL=C 2", "HPIL=C 2", "HPIL=C 2"},
    {"wr pil3", "HPIL=C 3", "HPIL=C 3", "HPIL=C 3"},
    {"wr pil4", "HPIL=C 4", "HPIL=C 4", "HPIL=C 4"},
    {"wr pil5", "HPIL=C 5", "HPIL=C 5", "HPIL=C 5"},
    {"wr pil6", "HPIL=C 6", "HPIL=C 6", "HPIL=C 6"},
    {"wr pil7", "HPIL=C 7", "HPIL=C 7", "HPIL=C 7"},
};

const spelling nut_op18[16] = {
    same(nullptr),
    {"g=c", "G=C", "G=C", "G=C"},
    {"c=g", "C=G", "C=G", "C=G"},
    {"c<>g", "CGEX", "C<>G", "C<>G"},
    same(nullptr),
    {"m=c", "M=C", "M=C", "M=C"},
    {"c=m", "C=M", "C=M", "C=M"},
    {"c<>m", "CMEX", "C<>M", "C<>M"},
    same(nullptr),
    {"f=sb", "F=SB", "T=ST", "F=ST"},
    {"sb=f", "SB=F", "ST=T", "ST=F"},
    {"f<>sb", "FEXSB", "ST<>T", "ST<>F"},
    same(nullptr),
    {"st=c", "ST=C", "ST=C", "ST=C"},
    {"c=st", "C=ST", "C=ST", "C=ST"},
    {"c<>st", "CSTEX", "C<>ST", "C<>ST"},
};

const spelling nut_op20[16] = {
    {"pop stk", "SPOPND", "XQ>GO", "CLRRTN"},
    {"powoff", "POWOFF", "POWOFF", "POWOFF"},
    {"sel p", "SELP", "SLCTP", "PT=P"},
    {"sel q", "SELQ", "SLCTQ", "PT=Q"},
    {"? p=q", "?P=Q", "?P=Q", "?P=Q"},
    {"lld", "?LLD", "?LOWBAT", "?BAT"},
    {"clr abc", "CLRABC", "A=B=C=0", "ABC=0"},
    {"goto c", "GOTOC", "GOTOADR", "GTOC"},
    {"c=keys", "C=KEYS", "C=KEY", "C=KEY"},
    {"set hex", "SETHEX", "SETHEX", "SETHEX"},
    {"set dec", "SETDEC", "SETDEC", "SETDEC"},
    {"disp off", "DISOFF", "DSPOFF", "DISOFF"},
    {"disp toggle", "DISTOG", "DSPTOG", "DISTOG"},
    {"?c rtn", "RTNC", "?CRTN", "CRTN"},
    {"?nc rtn", "RTNNC", "?NCRTN", "NCRTN"},
    {"rtn", "RTN", "RTN", "RTN"},
};
// Rows 4 and 5 of nut_op20 as whole words: 4 << 6 | 8 << 2 is 0x120. They are the two tests in
// that group.
constexpr int test_p_q = 0x120, test_low_battery = 0x160;

const spelling nut_op30[16] = {
    {"romblk", "ROMBLK", "ROMBLK", "ROMBLK"},
    {"n=c", "N=C", "N=C", "N=C"},
    {"c=n", "C=N", "C=N", "C=N"},
    {"c<>n", "CNEX", "C<>N", "C<>N"},
    {"ldi", "LDI", "LDIS&X", "LDI"},
    {"stk=c", "STK=C", "PUSHADR", "STK=C"},
    {"c=stk", "C=STK", "POPADR", "C=STK"},
    {"wptog", "WPTOG", "WPTOG", "WPTOG"},
    {"goto keys", "GOKEYS", "GTOKEY", "GTOKEY"},
    {"sel ram", "DADD=C", "RAMSLCT", "RAMSLCT"},
    same("clr regs"),
    {"data=c", "DATA=C", "WRITDATA", "WDATA"},
    {"cxisa", "CXISA", "FETCHS&X", "RDROM"},
    {"c=c|a", "C=CORA", "C=CORA", "C=CORA"},
    {"c=c&a", "C=C&A", "C=CANDA", "C=CANDA"},
    {"sel pfad", "PFAD=C", "PRPHSLCT", "PERSLCT"},
};
// Row 0 of nut_op30, which reads "romblk" unless the machine is a Voyager.
constexpr int display_blink = 0x030;

// Replaces the flag tests in the ZENROM dialect. The index is the raw operand, not the flag number
// it is mapped to; a null entry keeps the general text.
const char* const zenrom_flags[16] = {
    "?PF 3", "?PF 4", "?EDAV", "?ORAV", "?FRAV", "?IFCR", "?TFAIL", nullptr,
    "?WNDB", "?FRNS", "?SRQR", "?SERV", "?CRDR", "?ALM",  "?PBSY",  nullptr,
};

// The miscellaneous words by bits 2..5: a table of sixteen, or a text with an operand, of which one
// value is an instruction of its own.
struct misc_row {
    // If set, it supplies the texts and the field text goes unused.
    const spelling* table;
    spelling text;
    bool mapped;  // the operand stands in nut_operands
    // The operand value that stands for other_text. It is compared before any mapping, and -1
    // matches none.
    int other = -1;
    spelling other_text{};
};
// The row number is bits 5..2 of the word. Row 13 has neither table nor text, so its words print
// as constants.
const misc_row misc[16] = {
    {nut_op00, {}, false},
    {nullptr,
     {"s=0 %d", "S%d=0", "CLRF %d", "CF %d"},
     true,
     15,
     {"clr s", "CLRST", "ST=0", "ST=0"}},
    {nullptr,
     {"s=1 %d", "S%d=1", "SETF %d", "SF %d"},
     true,
     15,
     {"clr kb", "RSTKB", "CLRKEY", "CLRKEY"}},
    {nullptr,
     {"? s=1 %d", "?S%d=1", "?FSET %d", "?FS %d"},
     true,
     15,
     {"? kb", "CHKKB", "?KEY", "?KEY"}},
    {nullptr, {"lc %d", "LC %d", "LD@R %X", "LC %X"}, false},
    {nullptr,
     {"? pt= %d", "?PT= %d", "?R= %d", "?PT= %d"},
     true,
     15,
     {"dec pt", "DECPT", "R=R-1", "-PT"}},
    {nut_op18, {}, false},
    {nullptr,
     {"pt= %d", "PT= %d", "R= %d", "PT= %d"},
     true,
     15,
     {"inc pt", "INCPT", "R=R+1", "+PT"}},
    {nut_op20, {}, false},
    {nullptr, {"selpf %d", "SELPF %d", "SELPF %X", "PERTCT %X"}, false},
    {nullptr, {"reg=c %d", "REGN=C %d", "WRIT %d", "REG=C %d"}, false},
    {nullptr, {"? ext %d", "?F%d=1", "?FI= %d", "? ext %d"}, true},
    {nut_op30, {}, false},
    {nullptr, {}, false},
    {nullptr,
     {"c=reg %d", "C=REGN %d", "READ %d", "C=REG %d"},
     false,
     0,
     {"c=data", "C=DATA", "READDATA", "RDATA"}},
    {nullptr, {"rcr %d", "RCR %d", "RCR %d", "RCR %d"}, true, 15, same("disp compensation")},
};
// Row numbers in misc; they must follow if rows are moved.
enum : int { group_test_status = 3, group_test_pointer = 5, group_test_flag = 11 };

// Later choices override earlier ones: the group's text, then the Voyager blink, the special
// operand and the ZENROM flag name. Word 0x3FC has group 15 and n 15, so "rcr %d" gives way to
// "disp compensation". Bits 1..0 are not looked at, so branch words must be sorted out beforehand.
std::string misc_mnemonic(int word, int dialect, bool voyager) {
    const auto d = static_cast<size_t>(dialect);
    const int group = word >> 2 & 15, n = word >> 6;
    const misc_row& row = misc[group];
    const char* text = row.table ? row.table[n][d] : row.text[d];
    if (word == display_blink && voyager) text = "disp blink";
    if (n == row.other) text = row.other_text[d];
    if (group == group_test_flag && dialect == 3 && zenrom_flags[n]) text = zenrom_flags[n];
    if (!text) return format_text("con $%03x", static_cast<unsigned>(word));
    // Mapped groups print the number that nut_operands holds for n, the others print n itself.
    return format_text(text, row.mapped ? nut_operands[n] : n);
}

// Indexed by branch, then by condition. MCODE and ZENROM spell an unconditional branch like one on
// no carry.
const spelling branch_mnem[3][3] = {
    {{"?nc goto %s", "GONC %s", "JNC %s", "JNC %s"},
     {"?c goto %s", "GOC %s", "JC %s", "JC %s"},
     {"goto %s", "GOTO %s", "JNC %s", "JNC %s"}},
    {{"?nc golong %s", "GOLNC %s", "?NCGO %s", "NCGO %s"},
     {"?c golong %s", "GOLC %s", "?CGO %s", "CGO %s"},
     {"golong %s", "GOLONG %s", "?NCGO %s", "NCGO %s"}},
    {{"?nc gosub %s", "GSUBNC %s", "?NCXQ %s", "NCXQ %s"},
     {"?c gosub %s", "GSUBC %s", "?CXQ %s", "CXQ %s"},
     {"gosub %s", "GOSUB %s", "?NCXQ %s", "NCXQ %s"}},
};
// The default dialect has no text for relative branches, so callers can get a null pointer.
const spelling rel_jump = {nullptr, "GOL41C %s", "?NCGOREL %s", "NCGOREL %s"};
const spelling rel_call = {nullptr, "GSB41C %s", "?NCXQREL %s", "NCXQREL %s"};

}  // namespace

std::string nut_word_mnemonic(int word, int dialect, bool voyager) {
    if ((word & 3) != 2) return misc_mnemonic(word, dialect, voyager);
    const auto d = static_cast<size_t>(dialect);
    // Word 0x146 has operation 0x146 >> 5 = 10 and field 0x51 & 7 = 1, which the factory dialect
    // prints as "A=A+C", padded to eight characters, and "X".
    return format_text("%-8s%s", nut_arith_mnem[word >> 5][d], nut_field_mnem[word >> 2 & 7][d]);
}

// True for arithmetic that can carry or borrow and for the tests. Words ending in binary 01 or 11
// give false.
bool nut_can_set_carry(int word) {
    if ((word & 3) == 2) return word >> 5 >= first_with_carry && word >> 5 <= last_with_carry;
    if ((word & 3) != 0) return false;
    const int group = word >> 2 & 15, n = word >> 6;
    // The pointer group also holds "dec pt" at operand 15, which is no test and is left out. The
    // status group counts as a whole, since its special operand is the keyboard test.
    return group == group_test_status || group == group_test_flag || word == test_p_q ||
           word == test_low_battery || (group == group_test_pointer && n != misc[group].other);
}

// The default dialect writes the constant in octal, the others in hexadecimal: 16 becomes "ldi
// 0020" or "LDI 010".
std::string nut_ldi_mnemonic(int constant, int dialect) {
    static const spelling nut_ldi_mnem = {"ldi %04o", "LDI %03X", "LDIS&X %03X", "LDI %03X"};
    return format_text(nut_ldi_mnem[static_cast<size_t>(dialect)], constant);
}

const char* nut_branch_mnemonic(nut_branch branch, nut_condition condition, int dialect) {
    const auto d = static_cast<size_t>(dialect);
    // Relative branches are handled first because branch_mnem has no rows for them. Their
    // condition plays no part.
    if (branch == nut_rel_jump) return rel_jump[d];
    if (branch == nut_rel_call) return rel_call[d];
    return branch_mnem[branch][condition][d];
}

// Bit 0 of flags means on carry and bit 1 means jump rather than call, so 3 is a long jump on
// carry. The second text is the relative form of the same jump or call, null in the default
// dialect.
nut_branch_spelling nut_long_branch_spelling(unsigned flags) {
    const int dialect = qd_dialect_for(arch_nut);
    const bool jump = flags & 2;
    return {nut_branch_mnemonic(jump ? nut_long_jump : nut_long_call,
                                flags & 1 ? nut_on_carry : nut_on_no_carry, dialect),
            nut_branch_mnemonic(jump ? nut_rel_jump : nut_rel_call, nut_always, dialect)};
}
