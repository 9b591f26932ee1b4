// HP-41 programs, from the bytes of its manuals.
#include <cstdlib>
#include <map>

#include "machine.h"

namespace {

// Functions of one byte, from 0x40.
constexpr const char* ONE_BYTE[] = {
    "+",     "-",    "*",     "/",     "x<y",   "x>y",   "x<=y",    "sum+",  // 40
    "sum-",  "hms+", "hms-",  "mod",   "%",     "%ch",   "->r",     "->p",   // 48
    "ln",    "x^2",  "sqrt",  "y^x",   "chs",   "e^x",   "log",     "10^x",  // 50
    "e^x-1", "sin",  "cos",   "tan",   "asin",  "acos",  "atan",    "?dec",  // 58
    "1/x",   "abs",  "n!",    "x!=0",  "x>0",   "ln1+x", "x<0",     "x=0",   // 60
    "int",   "frac", "->rad", "->deg", "->hms", "->h",   "rnd",     "?oct",  // 68
    "clsum", "x<>y", "pi",    "clst",  "rup",   "rdn",   "lastx",   "clx",   // 70
    "x=y",   "x!=y", "sign",  "x<=0",  "mean",  "sdev",  "?aview",  "?cld",  // 78
    "deg",   "rad",  "grad",  "enter", "r/s",   "rtn",   "?beep",   "?cla",  // 80
    "?ashf", "pse",  "clrg",  "?aoff", "?aon",  "?off",  "?prompt", "nop",   // 88
};

machine_step storage(int byte) {
    // Commands of two bytes whose second byte is the operand; the caller fills it in, so the zeros
    // here are placeholders beside the op.
    static const std::map<int, machine_step> known = {
        {0x90, {"rcl"}},         {0x91, {"sto"}},         {0x92, {"sto", 0, '+'}},
        {0x93, {"sto", 0, '-'}}, {0x94, {"sto", 0, '*'}}, {0x95, {"sto", 0, '/'}},
        {0x96, {"isg"}},         {0x97, {"dse"}},         {0x99, {"sumreg"}},
        {0x9c, {"fix", 0, 'F'}}, {0x9d, {"fix", 0, 'S'}}, {0x9e, {"fix", 0, 'E'}},
        {0xa8, {"sf"}},          {0xa9, {"cf"}},          {0xaa, {"fs?c"}},
        {0xac, {"fs?"}},         {0xad, {"fc?"}},         {0xce, {"x<>reg"}},
    };
    const auto found = known.find(byte);
    return found == known.end() ? machine_step{"?"} : found->second;
}

}  // namespace

std::vector<machine_step> decode_hp41(const std::vector<uint8_t>& bytes) {
    std::vector<machine_step> steps;
    for (size_t i = 0; i < bytes.size();) {
        // Reads 0 behind the end, so a command cut short at the end of the bytes still decodes.
        const auto at = [&](size_t n) { return i + n < bytes.size() ? bytes[i + n] : 0; };
        const int b = bytes[i];
        machine_step step{"?" + std::to_string(b)};
        size_t length = 1;
        if (b == 0) {
            step.what = "null";  // keeps two numbers apart
        } else if (b < 0x10) {
            // One byte holds command and label: 0x01 is label 0 and 0x0f label 14.
            step = {"lbl", b - 1};
        } else if (b < 0x1d) {
            step = b < 0x1a ? machine_step{"digit", b - 0x10}
                            : machine_step{b == 0x1a   ? "."
                                           : b == 0x1b ? "eex"
                                                       : "-entry"};
        } else if (b == 0x1d || b == 0x1e) {
            step = {b == 0x1d ? "gto-global" : "xeq-global"};
            // The second byte has the length of the name in its low half, so 0xf3 means three
            // characters and five bytes in all.
            length = 2 + (at(1) & 15);
        } else if (b < 0x40) {
            // The low half is the register: 0x25 recalls 5 and 0x35 stores there.
            step = {b < 0x30 ? "rcl" : "sto", b & 15};
        } else if (b < 0x90) {
            step = {ONE_BYTE[b - 0x40]};
        } else if (b == 0xa7) {
            step = {at(1) == 0x54 ? "prx" : at(1) == 0x53 ? "prstk" : "?xrom"};
            length = 2;
        } else if (b == 0xae) {
            // The top bit of the second byte tells call from jump, and the other seven bits name
            // the register that holds the target.
            step = {at(1) & 0x80 ? "gsb" : "gto", at(1) & 0x7f, 0, true};
            length = 2;
        } else if (b > 0xb0 && b < 0xc0) {
            // The label is in the first byte, 0xb1 for 0. The second byte is skipped.
            step = {"gto", b - 0xb1};
            length = 2;
        } else if (b >= 0xc0 && b < 0xce) {
            const bool label = at(2) >= 0xf0;  // else an END
            // What follows the END is not decoded, and the END gives no step itself.
            if (!label) return steps;
            step = {"global"};
            length = 3 + (at(2) & 15);
        } else if (b == 0xcf) {
            step = {"lbl", at(1)};
            length = 2;
        } else if (b >= 0xd0 && b < 0xf0) {
            // The label is in the low seven bits of the third byte; the middle byte is passed
            // over.
            step = {b < 0xe0 ? "gto" : "gsb", at(2) & 0x7f};
            length = 3;
        } else if (b < 0xd0) {
            // Has to stay behind the branches for 0xa7, 0xae and the others, which lie in the same
            // range but read their second byte differently.
            step = storage(b);
            step.operand = at(1) & 0x7f;
            // The top bit makes the operand indirect: 0x90 0x85 recalls through register 5.
            step.indirect = at(1) & 0x80;
            length = 2;
        }
        steps.push_back(step);
        // A byte that no branch knows keeps its number in the name and length 1, so the loop still
        // moves on.
        i += length;
    }
    return steps;
}
