/*
 * Brings the many spellings of a program step down to one ASCII name that can be looked up.
 * qd_listing_name first settles keys that mean something special on a model, then
 * qd_listing_ascii_name replaces signs, strips shift keys and tries tests, aliases, comparisons
 * and operands in that order. qd_listing_further_names turns a name into more candidates, for
 * names that only some models use. qd_listing_hp41_name converts between the shown and the filed
 * form of HP-41 steps and protects what must not be respelled. Nothing here checks that a model
 * has the step.
 */
#include "listing/names.h"

#include <algorithm>
#include <iterator>

#include "base/text.h"
#include "base/words.h"
#include "listing/hp41/code.h"

namespace {
constexpr size_t name_limit = 127;

// clang-format off
// Look-alikes of one sign.
constexpr Spelling glyphs[] = {
    {"√x\u0305", "√x"}, {"√X\u0305", "√X"}, {"√x\u0304", "√x"}, {"√X\u0304", "√X"},
    {"x\u0305", "x\u0304"}, {"x\u203E", "x\u0304"}, {"x\u00AF", "x\u0304"},
    {"X\u0304", "x\u0304"}, {"X\u0305", "x\u0304"},
    {"⬇", "↓"}, {"⇩", "↓"}, {"▼", "↓"}, {"⇓", "↓"}, {"⬆", "↑"}, {"⇧", "↑"}, {"▲", "↑"}, {"⇑", "↑"},
    {"➡", "→"}, {"➔", "→"}, {"➜", "→"}, {"⇒", "→"}, {"⟶", "→"}, {"▶", "→"}, {"►", "→"},
    {"⬅", "←"}, {"⇐", "←"}, {"⟵", "←"}, {"◀", "←"},
    {"⇆", "↔"}, {"⇋", "↔"}, {"⇌", "↔"}, {"⟷", "↔"}, {"≶", "↔"}, {"⮂", "↔"}, {"⮀", "↔"}, {"⇔", "↔"}, {"<->", "↔"}, {"<=>", "↔"}, {"><", "↔"},
    {"–", "−"}, {"\u2012", "−"}, {"\u2010", "−"}, {"\u2011", "−"}, {"－", "−"},
    {"✕", "×"}, {"✖", "×"}, {"⨯", "×"}, {"∕", "÷"}, {"⁄", "÷"}, {"➗", "÷"},
    {"\uFE0E", ""}, {"\uFE0F", ""}, {"’", "'"}, {"′", "'"}, {"][", " "}, {"∑", "Σ"},
};

// Longer spellings stand before the signs they contain, "√x" before "√" and "⁻¹" before "¹"; keep
// that order when adding one. The blank in "<> 0" matters: "X⇄0" becomes "X<> 0", an exchange with
// register 0, and not the comparison "X<>0".
constexpr Spelling spellings[] = {
    {"ENTER ↑", "ENTER"}, {"ENTER↑", "ENTER"}, {"ENT↑", "ENTER"}, {"R↑", "R^"}, {"R↓", "Rv"}, {"r↑", "R^"}, {"r↓", "Rv"},
    {"√X", "SQRT"}, {"√x", "SQRT"}, {"√", "SQRT"},
    {"⇄0", "<> 0"}, {"↔0", "<> 0"}, {"x⇄y", "X<>Y"}, {"x↔y", "X<>Y"}, {"x<>y", "X<>Y"}, {"x²", "X^2"}, {"yˣ", "Y^X"}, {"eˣ", "E^X"},
    {"x\u0304", "MEAN"}, {"x\u0302", "XHAT"}, {"ŷ", "YHAT"}, {"y\u0302", "YHAT"},
    {"÷", "/"}, {"×", "*"}, {"−", "-"}, {"⇄", "<>"}, {"↔", "<>"}, {"≷", "<>"},
    {"→", "->"}, {"←", "<-"}, {"≠", "!="}, {"≤", "<="}, {"≥", ">="},
    {"Σ", "SIGMA"}, {"π", "PI"}, {"∆", "DELTA"}, {"Δ", "DELTA"},
    {"|x|", "ABS"}, {"|X|", "ABS"}, {"²", "^2"}, {"ˣ", "^X"}, {"⁻¹", "^-1"}, {"¹", "1"}, {"•", "."},
    {"\u2009", " "}, {"\u00A0", " "}, {"°", ""}, {"₀", "0"}, {"ⱼ", "J"},
    {"∫xy", "INTEGRATE "}, {"∫yx", "INTEGRATE "}, {"∫", "INTEGRATE "}, {"↑", "^"},
};

// A name, and what else is written for it, in capitals and without blanks.
constexpr Spelling aliases[] = {
    {"LASTX", "LASTX LSTX"}, {"1/X", "1/X INV"}, {"PSE", "PAUSE PSE"}, {"ENTER", "ENTER^ ENT ENT^"},
    {"Rv", "RD RDN ROLL RV RDOWN"}, {"R^", "RUP"}, {"ASIN", "SIN-1 SIN^-1"},
    {"ACOS", "COS-1 COS^-1"}, {"ATAN", "TAN-1 TAN^-1"}, {"SQRT", "SQRTX"},
    {"CLSIGMA", "CLSIGMA CLEARSIGMA CLS"}, {"CLREG", "CLREG CLEARREG CLRREG CLRG"},
    {"CLSTK", "CLSTK CLEARSTACK CLEARSTK CLST"}, {"CL FIN", "CLFIN CLEARFIN"}, {"EEX", "EEX"}, {"FACT", "N! X!"},
    {"FRAC", "FRAC FRC"}, {"INT", "INTG INTGR"}, {"GRAD", "GRD"}, {"D->R", "D-R ->RAD"},
    {"R->D", "R-D ->DEG"}, {"->R", "P-R P->R"}, {"->P", "R-P R->P"},
    {"->H.MS", "HMS ->HMS H->H.MS"}, {"->H", "HR HMS-> H.MS->H"}, {"H.MS+", "HMS+"},
    {"H.MS-", "HMS-"}, {"SIGMA+", "S+ SUM+"}, {"SIGMA-", "S- SUM-"}, {"SIGMAREG", "SREG"},
    {"STD DEV", "SDEV STDDEV S"}, {"WEIGHTED MEAN", "MEANW"}, {"DELTADAYS", "DELTADYS"},
    {"DELTA%", "%CH"}, {"PRT X", "PRINTX PRTX"}, {"PRT REG", "PRINTREG PRTREG"},
    {"PRT STK", "PRINTSTACK PRTSTK"}, {"PRT SIGMA", "PRINTSIGMA PRTSIGMA"},
    {"HYP ASIN", "HYP-1SIN HYP^-1SIN"}, {"HYP ACOS", "HYP-1COS HYP^-1COS"},
    {"HYP ATAN", "HYP-1TAN HYP^-1TAN"},
    {"X!=Y?", "X#Y? X<>Y?"}, {"X!=0?", "X#0? X<>0? X<>0 X#0"}, {"XHAT, R", "XHAT,R"},
    {"YHAT, R", "YHAT,R"}, {"LIN EST, R", "LINEST,R"}, {"DISP ->", "DISPLAY-> DISP->"},
    {"DISP <-", "DISP<-"}, {"BOND PRICE", "BONDPRICE"}, {"BOND YTM", "BONDYTM"},
    {"DEPR DB", "DEPRDB"}, {"DEPR SL", "DEPRSL"}, {"DEPR SOYD", "DEPRSOYD"},
    {"SIMPLE INTEREST", "SIMPLEINTEREST"}, {"SHOW BIN", "SHOWBIN"}, {"SHOW DEC", "SHOWDEC"},
    {"SHOW HEX", "SHOWHEX"}, {"SHOW OCT", "SHOWOCT"}, {"DBL MULT", "DBLMULT"},
    {"DBL DIV", "DBLDIV"},
};

// The same for what only some models call so.
constexpr Spelling further_aliases[] = {
    {"DSZ I", "DSZ"}, {"ISZ I", "ISZ"}, {"DSE", "DSEI"}, {"ISG", "ISGI"}, {"STO I", "STI"},
    {"RCL I", "RCI"}, {"RCL SIGMA+", "RCLSIGMA RCLSUM+ RCLS+"}, {"RCLSIGMA", "RCLSIGMA+"}, {"->H", "H.MS-> H<- H.MS<-"},
    {"SPACE", "SPC"}, {"PRT X", "PRX"}, {"PRT REG", "PREG REG"}, {"PRT STK", "PRST PRINTSTK STK"},
    {"PRT SIGMA", "SIGMA"},
    {"MRG", "MERGE"}, {"WDTA", "W/DATA"}, {"*", "X"}, {"Y^X", "YX"}, {"E^X", "EX"},
    {"10^X", "10X"}, {"X^2", "X2"}, {"L.R.", "LR"}, {"LIN EST, R", "YHAT,R"},
    {"RAN#", "RAN"}, {"STO RAN#", "STORAN"}, {"RCL RAN#", "RCLRAN"}, {"12*", "12X"},
    {"CF 0", "CFO"}, {"WEIGHTED MEAN", "MEAN,W"},
    {"BEG", "BEGIN"}, {"BOND PRICE", "PRICE"}, {"BOND YTM", "YTM"}, {"DEPR SL", "SL"},
    {"DEPR SOYD", "SOYD"}, {"DEPR DB", "DB"}, {"1'S COMP", "1'S"}, {"2'S COMP", "2'S"},
    {"UNSIGN", "UNSGN"}, {"DBL MULT", "DBL*"}, {"DBL DIV", "DBL/"},
    {"ENTER", "^"}, {"CLREG", "REG"}, {"CLSTK", "STK"}, {"CLSIGMA", "SIGMA"},
    {"-X-", "PRTX"}, {"F-1", "F^-1"}, {"X", "*"}, {"SIMPLE INTEREST", "INT"}, {"CL FIN", "FIN"},
    {"X<>Y", "X><Y XY"}, {"CHS", "+/-"}, {"INT", "IP"}, {"FRAC", "FP"}, {"E^X", "EXP"},
    {"ASIN", "ARCSIN"}, {"ACOS", "ARCCOS"}, {"ATAN", "ARCTAN"}, {"MEAN", "XBAR X-BAR"},
    {"SQRT", "SQRT(X)"}, {"Rv", "ROLLDOWN"}, {"R^", "ROLLUP"}, {"DISP <-", "<"}, {"DISP ->", ">"},
};

// Keys that have the same legend twice, with the function that is meant without more words.
constexpr struct {
    std::string_view models, written, read;
} keys_of_models[] = {
    {"38e 38c", "f INT", "SIMPLE INTEREST"},
    {"19c", "f REG", "CLREG"},
    {"19c", "REG", "CLREG"},
    {"19c", "f Σ", "CLSIGMA"},
};

// The position is the number of the test, so the order must stay: entry 5 is "X=Y" and gives "TEST
// 5 (X=Y?)".
constexpr std::string_view tests[] = {"X!=0", "X>0",  "X<0", "X>=0", "X<=0",
                                      "X=Y",  "X!=Y", "X>Y", "X<Y",  "X>=Y"};

// Instructions with an operand.
constexpr Spelling operands[] = {
    {"ST +", "STO +"}, {"ST -", "STO -"}, {"ST *", "STO *"}, {"ST /", "STO /"},
    {"ST+", "STO +"}, {"ST-", "STO -"}, {"ST*", "STO *"}, {"ST/", "STO /"},
    {"DSZ", "DSZ"}, {"ISZ", "ISZ"}, {"GOTO", "GTO"}, {"LBL", "LBL"}, {"GTO", "GTO"}, {"GSB", "GSB"},
    {"XEQ", "XEQ"}, {"STO", "STO"}, {"RCL", "RCL"}, {"FIX", "FIX"}, {"SCI", "SCI"}, {"ENG", "ENG"},
    {"DSP", "DSP"}, {"DSE", "DSE"}, {"ISG", "ISG"}, {"SF", "SF"}, {"CF", "CF"},
    {"FS?C", "FS?C"}, {"FC?C", "FC?C"}, {"FS?", "FS?"}, {"FC?", "FC?"}, {"F?", "F?"}, {"X<>", "X<>"},
};

constexpr Spelling hp41_glyphs[] = {
    {"↑", "\\x5E"}, {"Σ", "\\x7E"}, {"≠", "\\x1D"}, {"∡", "\\x0D"}, {"Δ", "\\x0D"},
};
constexpr Spelling hp41_arithmetic[] = {
    {"ST+ ", "STO + "}, {"ST- ", "STO - "}, {"ST* ", "STO * "}, {"ST/ ", "STO / "},
};
// clang-format on

bool ascii(std::string_view text) {
    // Each byte of a sign outside ASCII has its high bit set in UTF-8, so one such byte is enough.
    return std::none_of(text.begin(), text.end(), [](char c) { return c & 0x80; });
}

std::string without_blanks(std::string_view text) {
    std::string result;
    for (const auto word : words(text, " \t\r\n\v\f")) result += word;
    return result;
}

bool is_shift(std::string_view text) {
    // Needs something behind the blank, so a shift key alone is not stripped to nothing.
    return text.size() > 2 && text[1] == ' ' &&
           std::string_view("fghFGH").find(text[0]) != text.npos;
}

// "TEST 5", "TEST X=Y" and "TEST X=Y?" say the same.
std::optional<std::string> test_name(std::string_view compact) {
    if (!compact.starts_with("TEST")) return std::nullopt;
    compact.remove_prefix(4);
    for (size_t n = 0; n < std::size(tests); ++n)
        if (compact == std::to_string(n) || compact == tests[n] ||
            (compact.ends_with('?') && compact.substr(0, compact.size() - 1) == tests[n]))
            return format_text("TEST %zu (%s?)", n, tests[n].data());
    return std::nullopt;
}

// "X<=Y" with or without its question mark.
std::optional<std::string> comparison_name(std::string_view compact) {
    // "X<>Y" and "X<>I" look like comparisons but exchange two registers, so they are ruled out
    // first.
    if (!compact.starts_with('X') || compact == "X<>Y" || compact == "X<>I") return std::nullopt;
    // In "X<=Y" the signs end at 3, where the Y stands, and "X<=Y?" is returned. An end of 1 means
    // that no sign follows the X, as in "XEQ".
    const size_t end = compact.find_first_not_of("=!<>", 1);
    if (end == 1 || end == compact.npos || (compact[end] != '0' && compact[end] != 'Y'))
        return std::nullopt;
    const auto rest = compact.substr(end + 1);
    if (!rest.empty() && rest != "?") return std::nullopt;
    return std::string(compact.substr(0, end + 1)) + "?";
}

std::string argument_of(std::string_view name, std::string_view written) {
    std::string text;
    for (const char c : trim(written)) {
        // Drops the blank in ". 5", so that it becomes the register ".5".
        if (c == ' ' && text.ends_with('.')) continue;
        // Puts a blank behind a leading operator: "+5" becomes "+ 5". "STO +5" and "ST+5" thus
        // both end as "STO + 5".
        if (text.size() == 1 && c != ' ' &&
            std::string_view("+-*/").find(text[0]) != std::string::npos)
            text += ' ';
        text += c;
    }
    const bool jump = name == "LBL" || name == "GTO" || name == "GSB";
    // The HP-67 and HP-97 have labels a to e beside A to E.
    if (jump && text.size() == 1 && text[0] >= 'a' && text[0] <= 'e') return text;
    for (size_t i = 0; i < text.size(); ++i) {
        const bool shift = i == 0 && text.starts_with("g ");
        // The small i stays, as in "(i)", and so does a "g" that is a shift key in front of the
        // operand.
        if (text[i] != 'i' && !shift) text[i] = upper_case(text[i]);
    }
    const bool flag =
        name == "CF" || name == "SF" || (name[0] == 'F' && name.find('?') != name.npos);
    // Flags "07" and "7" are the same, but "00" must keep one zero, hence the limit of size minus
    // one. Other operands keep their zeros.
    if (flag && all_digits(text))
        text.erase(0, std::min(text.find_first_not_of('0'), text.size() - 1));
    return text;
}

std::optional<std::string> operand_name(std::string_view spaced) {
    // The first match wins, so "FS?C" has to stand before "FS?" in the table; otherwise "FS?C 5"
    // would be read as "FS?" with the operand "C 5".
    for (const auto& [written, name] : operands) {
        // A name with nothing behind it is passed over; a bare "STO" is then returned as it is by
        // the caller.
        if (!begins(spaced, written) || spaced.size() == written.size()) continue;
        const bool flag = written == "CF" || written == "SF";
        const auto rest = spaced.substr(written.size());
        // An operand may follow without a blank only if it starts with one of these. After CF and
        // SF it must be a digit: "CF0" becomes "CF 0", while "CFJ" stays whole.
        const std::string_view direct = flag ? "0123456789" : "0123456789.ABCDEFIiabcde(+-*/";
        if (rest[0] == ' ' || direct.find(rest[0]) != direct.npos)
            return std::string(name) + " " + argument_of(name, rest);
    }
    return std::nullopt;
}
}  // namespace

std::optional<std::string> qd_listing_ascii_name(std::string_view mnemonic) {
    if (is_shift(mnemonic)) mnemonic.remove_prefix(2);
    // Look-alikes go first, since the second table knows just one form of each sign: "⇒" becomes
    // "→" and then "->".
    std::string text = respelled(respelled(mnemonic, glyphs), spellings);
    text.erase(
        std::remove_if(text.begin(), text.end(), [](char c) { return c == '[' || c == ']'; }),
        text.end());
    // A sign that neither table knows ends here, and so does a name that is too long after
    // respelling. No result means unreadable, not unknown.
    if (!ascii(text) || text.size() > name_limit) return std::nullopt;
    if (begins(text, "*LBL")) text.erase(0, 1);
    const auto parts = words(text, " \t\r\n\v\f");
    const std::string spaced = join({parts.begin(), parts.end()});
    if (spaced.empty()) return std::nullopt;
    // Brackets can hide the shift key until now: "[f][LN]" has become "f LN". The second call
    // strips the "f" and goes on with "LN".
    if (is_shift(spaced)) return qd_listing_ascii_name(spaced);

    // Tests, aliases and comparisons are matched without blanks and in capitals; operands need the
    // blanks and the small letters, so they use spaced.
    const std::string compact = upper_case(without_blanks(spaced));
    if (auto name = test_name(compact)) return name;
    // "X<> 0" exchanges X and R0, but "X<>0" is a question.
    const bool exchange = begins(spaced, "X<> ") && compact != "X<>Y" && compact != "X<>I";
    if (!exchange) {
        // This also restores the exact form of a name: "R↓" became "Rv" and then "RV", which the
        // table turns back into "Rv". The last line would leave it as "RV".
        for (const auto& alias : aliases)
            if (has_word(alias.read, compact)) return std::string(alias.written);
        // "F2?" with the flag in the middle becomes "F? 2".
        if (compact.size() == 3 && compact[0] == 'F' && is_digit(compact[1]) && compact[2] == '?')
            return std::string("F? ") + compact[1];
        if (auto name = comparison_name(compact)) return name;
    }
    if (auto name = operand_name(spaced)) return name;
    // An unknown name is no failure here. It comes back in capitals with single blanks, and the
    // caller has to look it up.
    return upper_case(spaced);
}

std::optional<std::string> qd_listing_name(std::string_view model, std::string_view mnemonic) {
    // Has to come first, on the text as written: on the 38e, "f INT" means simple interest, but
    // the general reader would strip the "f" and return "INT".
    for (const auto& key : keys_of_models)
        if (has_word(key.models, model) && equal_ignoring_case(mnemonic, key.written))
            return std::string(key.read);
    return qd_listing_ascii_name(mnemonic);
}

// Returns candidates, not answers: some may name steps that the model lacks, and the same one may
// appear twice.
std::vector<std::string> qd_listing_further_names(std::string_view name) {
    std::vector<std::string> found;
    const std::string compact = upper_case(without_blanks(name));
    found.push_back(compact);
    // Collects all matches instead of stopping at the first. "REG" gives both "PRT REG" and
    // "CLREG", and the names of the model must decide.
    for (const auto& alias : further_aliases)
        if (has_word(alias.read, compact)) found.emplace_back(alias.written);
    if (name.ends_with("(i)") || name.ends_with("(I)"))
        found.push_back(std::string(name.substr(0, name.size() - 3)) + "i");
    // An X between blanks is a multiplication sign: "STO X 5" becomes "STO * 5".
    if (const size_t times = name.find(" X "); times != name.npos)
        found.push_back(std::string(name).replace(times, 3, " * "));
    if (name.starts_with("XEQ ")) found.push_back("GSB" + std::string(name.substr(3)));
    if (name.starts_with("FS? ")) found.push_back("F?" + std::string(name.substr(3)));
    if (name.ends_with("( i )"))
        found.push_back(std::string(name.substr(0, name.size() - 5)) + "(i)");
    // "LBL f a"
    const bool branch =
        name.starts_with("LBL F") || name.starts_with("GTO F") || name.starts_with("GSB F");
    // The shift f before a label means the small letter. "LBL F A" is "LBLFA" without blanks, and
    // setting bit 0x20 of its last letter gives "LBL a".
    if (branch && compact.size() == 5 && compact[4] >= 'A' && compact[4] <= 'E')
        found.push_back(compact.substr(0, 3) + " " + static_cast<char>(compact[4] | 0x20));
    // "RCL g CFj", "STO f (i)"
    for (const std::string_view shift : {" f ", " g ", " F ", " G "})
        if (const size_t at = name.find(shift); at != name.npos)
            found.push_back(std::string(name).erase(at, 2));
    if (compact.size() > 3 && compact.starts_with("STX"))
        found.push_back("STO * " + compact.substr(3));
    // Finds a test by its comparison alone: "X=Y?" gives "TEST 5 (X=Y?)".
    if (auto test = test_name("TEST" + compact)) found.push_back(*test);
    return found;
}

std::optional<std::string> qd_listing_hp41_name(std::string_view text, bool to_file) {
    // The one conversion that works both ways: "ST+ 05" is filed as "STO + 05" and shown as "ST+
    // 05" again. Texts in quotes are left alone, as they may contain the same characters.
    for (const auto& [shown, written] : hp41_arithmetic) {
        const auto from = to_file ? shown : written;
        if (begins(text, from) && text.find('"') == text.npos)
            return std::string(to_file ? written : shown) + std::string(text.substr(from.size()));
    }
    if (!to_file) return std::string(text);
    if (text.find('"') != text.npos) {
        // In a text, signs turn into escapes and not into names: "Σ" becomes \x7E, not "SIGMA". A
        // sign without an escape gives no result rather than a changed text.
        std::string written = respelled(text, hp41_glyphs);
        return ascii(written) ? std::optional(written) : std::nullopt;
    }
    // Numbers go out just as they were typed. An empty text passes this test, too, and returns
    // below, so that text.size() - 1 cannot wrap around.
    const bool number = text.find_first_not_of("0123456789.Ee- +") == text.npos;
    // X<>F and RCLFLAG are no X<> and RCL with an operand.
    const bool of_module = std::ranges::any_of(
        hp41_module_functions(), [&](const auto& function) { return function.name == text; });
    if (number || of_module || begins(text, "BYTES ") || begins(text, "XROM "))
        return std::string(text);
    auto name = qd_listing_ascii_name(text);
    // Local labels a to e are others than A to E.
    const size_t last = text.size() - 1;
    // "LBL a" and "GTO a" come back with their small letter, but "XEQ a" comes back as "XEQ A".
    // The last letter is put back only if it is the capital of the one given.
    if (name && last > 0 && text[last - 1] == ' ' && text[last] >= 'a' && text[last] <= 'e' &&
        name->back() == text[last] - 'a' + 'A')
        name->back() = text[last];
    return name;
}
