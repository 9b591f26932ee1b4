/*
 * Holds what both directions of the HP-41 translation need: how long an instruction is, and which
 * names belong to its bytes. instruction_bytes measures from the first byte and, where that is not
 * enough, from the second or third; the other functions then name a byte or an operand. The tables
 * are indexed by position, so the order of their entries is part of the data. The list of module
 * functions is built from its table on first use and shared from then on.
 */
#include "listing/hp41/code.h"

#include <algorithm>
#include <array>

#include "base/text.h"
#include "base/words.h"

namespace {
// The index is the byte less 0x40, so 0x51 is entry 17, X^2. An entry added or taken out would
// shift the names of those after it.
constexpr std::string_view functions[] = {
    // from 0x40
    "+",       "-",    "*",    "/",      "X<Y?", "X>Y?",  "X<=Y?",  "SIGMA+",  //
    "SIGMA-",  "HMS+", "HMS-", "MOD",    "%",    "%CH",   "P-R",    "R-P",     //
    "LN",      "X^2",  "SQRT", "Y^X",    "CHS",  "E^X",   "LOG",    "10^X",    //
    "E^X-1",   "SIN",  "COS",  "TAN",    "ASIN", "ACOS",  "ATAN",   "DEC",     //
    "1/X",     "ABS",  "FACT", "X#0?",   "X>0?", "LN1+X", "X<0?",   "X=0?",    //
    "INT",     "FRC",  "D-R",  "R-D",    "HMS",  "HR",    "RND",    "OCT",     //
    "CLSIGMA", "X<>Y", "PI",   "CLST",   "R^",   "RDN",   "LASTX",  "CLX",     //
    "X=Y?",    "X#Y?", "SIGN", "X<=0?",  "MEAN", "SDEV",  "AVIEW",  "CLD",     //
    "DEG",     "RAD",  "GRAD", "ENTER^", "STOP", "RTN",   "BEEP",   "CLA",     //
    "ASHF",    "PSE",  "CLRG", "AOFF",   "AON",  "OFF",   "PROMPT", "ADV",     //
};

// The empty entries keep the places of 0xA0 to 0xA7, so that SF falls on 0xA8.
constexpr std::string_view with_operand[] = {
    // from 0x90; those of modules have none
    "RCL",  "STO", "ST+", "ST-", "ST*",  "ST/",  "ISG", "DSE", "VIEW", "SIGMAREG", "ASTO",
    "ARCL", "FIX", "SCI", "ENG", "TONE", "",     "",    "",    "",     "",         "",
    "",     "",    "SF",  "CF",  "FS?C", "FC?C", "FS?", "FC?", "GTO",  "XEQ",
};

// The place in this string is added to 102: X is at 13, so its operand is 115.
constexpr std::string_view letters = "ABCDEFGHIJTZYXLMNOPQ";  // from 102; "|-" and a to e follow
constexpr int first_letter = 102, append_mark = 122, first_small = 123;

// From function 0 on, by semicolons.
constexpr struct {
    // The place of a name is its function number, and an empty name keeps a number free. The
    // literals of a row join up, so a line break between two names still needs the semicolon. A
    // module may have further rows, as for another header.
    int module;
    std::string_view names;
    bool assembled = true;
} modules[] = {
    {25,
     "-EXT FCN "
     "1C;ALENG;ANUM;APPCHR;APPREC;ARCLREC;AROT;ATOX;CLFL;CLKEYS;CRFLAS;CRFLD;DELCHR;DELREC;"
     "EMDIR;FLSIZE;GETAS;GETKEY;GETP;GETR;GETREC;GETRX;GETSUB;GETX;INSCHR;INSREC;PASN;PCLPS;POSA;"
     "POSFL;PSIZE;PURFL;RCLFLAG;RCLPT;RCLPTA;REGMOVE;REGSWAP;SAVEAS;SAVEP;SAVER;SAVERX;SAVEX;"
     "SEEKPT;"
     "SEEKPTA;SIZE?;STOFLAG;X<>F;XTOA;-CX EXT FCN;ASROOM;CLRGX;ED;EMDIRX;EMROOM;GETKEYX;RESZFL;"
     "SIGMAREG?;X=NN?;X#NN?;X<NN?;X<=NN?;X>NN?;X>=NN?"},
    {25, "-EXT FCN 2D"},
    {26,
     "-TIME  2C;ADATE;ALMCAT;ALMNOW;ATIME;ATIME24;CLK12;CLK24;CLKT;CLKTD;CLOCK;CORRECT;DATE;DATE+;"
     "DDAYS;DMY;DOW;MDY;RCLAF;RCLSW;RUNSW;SETAF;SETDATE;SETIME;SETSW;STOPSW;SW;T+X;TIME;XYZALM;"
     "-CX TIME;CLALMA;CLALMX;CLRALMS;RCLALM;SWPT"},
    {26, "-TIME- C"},
    {27, "- WAND 1F -;WNDDTA;WNDDTX;WNDLNK;WNDSUB;WNDSCN"},
    {28,
     ";CREATE;DIR;NEWM;PURGE;READA;READK;READP;READR;READRX;READS;READSUB;RENAME;SEC;SEEKR;UNSEC;"
     "VERIFY;WRTA;WRTK;WRTP;WRTPV;WRTR;WRTRX;WRTS;ZERO;--;-CTL FNS;AUTOIO;FINDID;INA;IND;INSTAT;"
     "LISTEN;LOCAL;MANIO;OUTA;PWRDN;PWRUP;REMOTE;SELECT;STOPIO;TRIGGER",
     false},
    {29,
     "-PRINTER-;ACA;ACCHR;ACCOL;ACSPEC;ACX;BLDSPEC;LIST;PRA;;PRBUF;PRFLAGS;PRKEYS;PRP;;;PRREG;"
     "PRREGX;"
     "PR?;PRSTK;PRX;REGPLOT;SKPCHR;SKPCOL;STKPLOT"},
    {30,
     "CARD RDR 1G;MRG;RDTA;RDTAX;RSUB;VER;WALL;WDTA;WDTAX;WPRV;WSTS;7CLREG;7DSP0;7DSP1;7DSP2;7DSP3;"
     "7DSP4;7DSP5;7DSP6;7DSP7;7DSP8;7DSP9;7DSPI;7DSZ;7DSZI;7ENG;7FIX;7GSBI;7GTOI;7ISZ;7ISZI;7P<>S;"
     "7PRREG;7PRSTK;7PRTX;7RCL?;7SCI"},
};
}  // namespace

size_t instruction_bytes(hp41_code code, size_t position) {
    const auto byte = [&](size_t at) {
        // -1 stands for a byte beyond the end and fails the range tests below.
        return position + at < code.size() ? code[position + at] : -1;
    };
    const int first = byte(0);
    size_t length = 1;
    if (first < 0) {
        return 0;
    } else if (first >= 0xF0) {
        // The low digit counts the characters that follow: F3 and three characters make 4 bytes.
        length = static_cast<size_t>(first & 0x0F) + 1;
    } else if (first >= 0xD0) {
        length = 3;
    } else if (is_hp41_global(first)) {
        // The third byte tells an END from a label, so without it there is no length. F5 there
        // adds five bytes to the three.
        if (byte(2) < 0) return 0;
        length = 3 + static_cast<size_t>(byte(2) >= 0xF0 ? byte(2) & 0x0F : 0);
    } else if (first >= 0x90) {
        // What is left here is 0x90 to 0xBF, 0xCE and 0xCF, because the tests above have taken the
        // rest. Their order matters.
        length = 2;
    } else if (first >= 0x1D && first <= 0x1F && byte(1) >= 0xF0) {
        // A text follows with its own length byte: 1D F3 and three characters make 5 bytes.
        // Without that byte the length stays 1.
        length = static_cast<size_t>(byte(1) & 0x0F) + 2;
    }
    return position + length <= code.size() ? length : 0;
}

std::string hp41_canonical(int byte) {
    // The label is one less than the byte, as 0x01 is LBL 00. The registers below are simply the
    // low digit.
    if (byte >= 0x01 && byte <= 0x0F) return format_text("LBL %02d", byte - 1);
    if (byte >= 0x20 && byte <= 0x3F)
        return format_text(byte < 0x30 ? "RCL %02d" : "STO %02d", byte & 0x0F);
    if (byte >= 0x40 && byte <= 0x8F) return std::string(functions[byte - 0x40]);
    return "";
}

std::string_view operand_fn(int byte) {
    return byte >= 0x90 && byte <= 0xAF ? with_operand[byte - 0x90] : "";
}

// The top bit means IND, and the other seven are the operand: 0xF3 is 0x80 and 115, so "IND X".
std::string operand_text(int operand) {
    const std::string indirect = operand & 0x80 ? "IND " : "";
    operand &= 0x7F;
    if (operand < first_letter) return indirect + format_text("%02d", operand);
    if (operand == append_mark) return indirect + "|-";
    if (operand >= first_small) return indirect + static_cast<char>('a' + operand - first_small);
    return indirect + letters[static_cast<size_t>(operand - first_letter)];
}

// Goes back from the text to the number. Capitals and small letters differ: "A" is 102 and "a" is
// 123. A number may have two digits at most.
std::optional<int> operand_value(std::string_view text) {
    if (text == "|-") return append_mark;
    if (text.size() <= 2 && all_digits(text)) return static_cast<int>(*parse_integer(text, 10));
    if (text.size() != 1) return std::nullopt;
    if (text[0] >= 'a' && text[0] <= 'e') return first_small + text[0] - 'a';
    const size_t letter = letters.find(text[0]);
    if (letter == letters.npos) return std::nullopt;
    return first_letter + static_cast<int>(letter);
}

// The names are views into the constant table, so they stay valid for the whole run.
const std::vector<hp41_module_function>& hp41_module_functions() {
    static const std::vector<hp41_module_function> all = [] {
        std::vector<hp41_module_function> list;
        for (const auto& row : modules) {
            std::string_view names = row.names;
            for (int function = 0; !names.empty(); ++function) {
                // The last name of a row has no semicolon after it; the min makes it end with the
                // row. An empty name is left out of the list, but its number is still counted.
                const size_t end = std::min(names.find(';'), names.size());
                if (end)
                    list.push_back({row.module, function, names.substr(0, end), row.assembled});
                names.remove_prefix(std::min(end + 1, names.size()));
            }
        }
        return list;
    }();
    return all;
}

// The assembled mark is not looked at, so names that are just for showing are found as well.
std::string_view hp41_xrom_fn(int module, int function) {
    if (function == 0) return "";  // a module's header, which differs from one to the next
    for (const auto& known : hp41_module_functions())
        if (known.module == module && known.function == function) return known.name;
    return "";
}
