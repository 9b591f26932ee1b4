// Listings with the keycodes in braces, as a family of Voyager simulators reads them.
#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "listing/formats/file_format.h"

namespace {
constexpr const char* rule =
    "# ------------------------------------------------------------------------------\r\n";
constexpr std::string_view models =
    "10c 11c 12c 15c 16c 19c 25 25c 29c 33c 33e 34c 38c 38e 55 65 67 95c 97";

// The HP-15C Simulator names keys its own way, with thin blanks. By keycode, by blanks.
constexpr const char* unshifted =
    "0=0 1=1 2=2 3=3 4=4 5=5 6=6 7=7 8=8 9=9 10=÷ 11=√x\u0305 12=eˣ 13=10ˣ 14=yˣ 15=1/x 16=CHS "
    "20=× 22=GTO 23=SIN 24=COS 25=TAN 26=EEX 30=− 31=R/S 32=GSB 33=R⬇ 34=x↔y 36=ENTER 40=+ 44=STO "
    "45=RCL 48=. 49=∑+";
constexpr const char* after_f =
    "0=x! 1=→\u2009R 2=→\u2009H.MS 3=→\u2009RAD 4=Χ↔ 5=DSE 6=ISG 7=FIX 8=SCI 9=ENG 10=SOLVE 11=A "
    "12=B 13=C 14=D 15=E 16=MATRIX 20=∫xy 21=LBL 22=HYP 23=DIM 24=(i) 25=I 26=RESULT 30=Re↔Im "
    "31=PSE 32=∑ 34=REG 36=RAN\u2009# 40=P\u2009y,x 44=FRAC 48=ŷ,r 49=L.R.";
constexpr const char* after_g =
    "0=x\u0305 1=→P 2=→H 3=→DEG 4=SF 5=CF 6=F? 7=DEG 8=RAD 9=GRD 10=x≤y 11=x² 12=LN 13=LOG 14=% "
    "15=Δ% 16=ABS 20=x=0 22=HYP⁻¹ 23=SIN⁻¹ 24=COS⁻¹ 25=TAN⁻¹ 26=π 30=TEST 32=RTN 33=R⬆ 34=RND "
    "35=CLx 36=LSTΧ 40=Cy,x 44=INT 48=s 49=∑−";
constexpr const char* operands =
    "10=÷ 11=A 12=B 13=C 14=D 15=E 16=MATRIX 20=× 23=DIM 24=(i) 25=I 26=RESULT 30=− 36=RAN\u2009# "
    "40=+ 43=g 49=∑+";
// By the digit that follows keycodes 43 30.
constexpr std::string_view tests[] = {"x≠0", "x>0", "x<0", "x≥0", "x≤0",
                                      "x=y", "x≠y", "x>y", "x<y", "x≥y"};
constexpr std::string_view trigonometric[] = {"SIN", "COS", "TAN"};

// Only the first equals sign parts code from name, so "20=x=0" gives "x=0" for 20. An unknown code
// gives an empty name.
std::string name_of(const char* table, int64_t code) {
    for (const auto row : words(table)) {
        const size_t equals = row.find('=');
        if (parse_integer(row.substr(0, equals)) == code)
            return std::string(row.substr(equals + 1));
    }
    return "";
}

// Empty when the simulator has no name for the keys.
std::string simulator_name(const qd_program_step& step) {
    const auto& codes = step.codes;
    // 42 and 43 are prefixes only when another code follows. Reading codes[0] relies on
    // qd_format_listing, which refuses a keyed step without codes.
    const bool f = codes[0] == "42" && codes.size() > 1, g = codes[0] == "43" && codes.size() > 1;
    size_t next = f || g ? 1 : 0;
    const auto head = parse_integer(codes[next], 10);
    if (!head) return "";
    std::string name = name_of(f ? after_f : g ? after_g : unshifted, *head);
    if (name.empty()) return "";
    if (f || g) name.insert(0, f ? "f " : "g ");
    // Each further code adds one operand. After 43 30 a digit is a test, so 43 30 5 is "g TEST
    // x=y"; after a shifted 22 the codes 23 to 25 are SIN, COS and TAN; from 10 up the operand
    // table serves. Other digits and codes with a point stay as written, so 44 5 is "STO 5".
    while (++next < codes.size()) {
        const auto code = parse_integer(codes[next], 10);
        std::string operand = codes[next];
        if (!operand.starts_with('.')) {
            if (!code) return "";
            if (g && *head == 30 && *code >= 0 && *code <= 9)
                operand = tests[*code];
            else if (*head == 22 && (f || g) && *code >= 23 && *code <= 25)
                operand = trigonometric[*code - 23];
            else if (*code >= 10)
                operand = name_of(operands, *code);
        }
        // An operand without a name spoils the whole step rather than being left out.
        if (operand.empty()) return "";
        name += " " + operand;
    }
    return name;
}

std::string hp16c_name(std::string_view text) {
    constexpr Spelling changes[] = {
        {"R↓", "R⬇"}, {"R↑", "R⬆"},         {"X⇄Y", "x↔y"},      {"x⇄", "x↔"},
        {"−", "-"},   {"dbl mult", "DBL×"}, {"DBL div", "DBL÷"},
    };
    if (text == "g √") return "g √x";
    // "x=0?" is written "x=0". The size test keeps a lone question mark.
    if (text.size() > 1 && text.ends_with('?')) text.remove_suffix(1);
    return respelled(text, changes);
}

bool hp15c(const qd_program& program) { return program.model.starts_with("15c"); }

std::string begin(const qd_program& program) {
    // The HP-15C Simulator has its own header and a wider column. In both kinds the row for step
    // 000 has empty braces as wide as those `row` writes. The title fits on one comment line
    // because qd_format_listing has cleaned it.
    if (hp15c(program)) {
        std::string text =
            std::string(rule) + "# HP-15C Simulator program\r\n# Written by Quenderil\r\n" + rule;
        if (!program.title.empty()) text += "#T:" + program.title + "\r\n" + rule;
        return text + "\r\n   000 {             } \r\n";
    }
    std::string text = "#  Program produced by Quenderil+ for the HP-" +
                       upper_case(orvane_model(program.model)) + ".\r\n";
    if (!program.title.empty()) text += "#  " + program.title + "\r\n";
    return text + "\r\n   000 {          } \r\n";
}

bool row(const qd_program& program, size_t place, std::string& text, const char*& reason) {
    const auto& step = program.steps[place];
    // The first step sets the bank, and a step from another one fails the file.
    if (step.bank != program.steps[0].bank) {
        reason = "its file has no way to keep slots apart";
        return false;
    }
    std::string codes = aligned_codes(step, 2);
    std::string name = step.text;
    if (hp15c(program)) {
        // A USER step is marked inside the braces, so the mark shares the column with the codes.
        if (step.user) codes += "  u";
        name = simulator_name(step);
        // Set before the test, as the caller reads it only when this returns false.
        reason = "the simulator has no name for it";
        if (name.empty()) return false;
    } else if (step.user) {
        reason = "its file has no way to mark a USER mode step";
        return false;
    } else if (program.model.starts_with("16c")) {
        // Letters in the 16C's keycodes are written as capitals.
        codes = upper_case(codes);
        name = hp16c_name(name);
    }
    // The codes are set to the right of their column: for 42 21 11 on the 15C that is four blanks
    // and eight characters.
    text += format_text("   %03zu {%*s } %s\r\n", place + 1, hp15c(program) ? 12 : 9, codes.c_str(),
                        name.c_str());
    return true;
}

std::string end(const qd_program& program) {
    return hp15c(program) ? std::string("\r\n") + rule : "\r\n# End.\r\n";
}
}  // namespace

std::string_view orvane_model(std::string_view model) {
    // A suffix must begin with a hyphen. With a plain prefix test "25c" would stop at "25", which
    // stands before it in the list.
    for (const auto known : words(models))
        if (model == known || model.starts_with(std::string(known) + "-")) return known;
    return {};
}

const file_format orvane_format{begin, row, end};
