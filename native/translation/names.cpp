/*
 * Brings the names of the models' steps to one ASCII spelling and answers questions about commands
 * in that spelling. canonical replaces symbols, comparisons and aliases; make_name calls it and
 * then settles what depends on the model, often by the raw text, because upper case has hidden the
 * difference between i and I. Other functions convert registers and labels to common indices and
 * back, and the predicates at the end sort commands by name. The word lists in lift.cpp and
 * liveness.cpp expect these spellings, so a changed spelling must be changed there as well.
 */
#include "translation/names.h"

#include <cctype>
#include <map>

#include "base/text.h"
#include "base/words.h"
#include "listing/profiles.h"
#include "translation/hp41/catalog.h"
#include "translation/models.h"

namespace {

// A piece of a mnemonic in UTF-8 and what replaces it; an empty `ascii` drops it.
struct symbol {
    std::string_view text, ascii;
};

// The first match wins.
constexpr symbol SYMBOLS[] = {
    {"÷", "/"},          {"×", "*"},          {"−", "-"},          {"√", "SQRT"},
    {"⇄", "<>"},         {"↔", "<>"},         {"≷", "<>"},         {"→", "->"},
    {"←", "<-"},         {"↑", "UP"},         {"↓", "DOWN"},       {"≠", "!="},
    {"≤", "<="},         {"≥", ">="},         {"Σ", "SIGMA"},      {"π", "PI"},
    {"∆", "DELTA"},      {"Δ", "DELTA"},      {"²", "^2"},         {"ˣ", "^X"},
    {"⁻¹", "^-1"},       {"¹", "1"},          {"•", "."},          {"\u2009", ""},
    {"°", ""},           {"x\u0304", "MEAN"}, {"x\u0302", "XHAT"}, {"\u0177", "YHAT"},
    {"y\u0302", "YHAT"}, {"₀", "0"},          {"ⱼ", "J"},
};

// What the models' catalogs of steps call the same function. For what people write in listings, see
// listing/names.cpp.
const std::map<std::string_view, std::string_view> ALIASES = {
    {"ENTERUP", "ENTER"},
    {"ENTUP", "ENTER"},
    {"SQRTX", "SQRT"},
    {"N!", "FACT"},
    {"X!", "FACT"},
    {"1/X", "INV"},
    {"DSE", "DSEI"},
    {"ISG", "ISGI"},
    {"SIN-1", "SIN^-1"},
    {"COS-1", "COS^-1"},
    {"TAN-1", "TAN^-1"},
    {"INTG", "INT"},
    {"INTGR", "INT"},
    {"DELTADYS", "DELTADAYS"},
    {"LSTX", "LASTX"},
    {"->RAD", "D->R"},
    {"->DEG", "D<-R"},
    {"R->D", "D<-R"},
    {"->H.MS", "H->H.MS"},
    {"->HMS", "H->H.MS"},
    {"->H", "H<-H.MS"},
    {"H.MS->H", "H<-H.MS"},
    {"HMS->", "H<-H.MS"},
    {"->P", "R->P"},
    {"->R", "R<-P"},
    {"S", "STDDEV"},
    {"PAUSE", "PSE"},
    {"PRINTX", "PRTX"},
    {"PRINTREG", "PRTREG"},
    {"PRINTSTACK", "PRTSTK"},
    {"PRINTSIGMA", "PRTSIGMA"},
    {"CLEARREG", "CLREG"},
    {"CLRG", "CLREG"},
    {"CLRREG", "CLREG"},
    {"CLEARSIGMA", "CLSIGMA"},
    {"HMS+", "H.MS+"},
    {"FRC", "FRAC"},
    {"GRAD", "GRD"},
    {"%CH", "DELTA%"},
    {"CLEARSTACK", "CLSTK"},
    {"RCLSIGMA", "RCLSIGMA+"},
    {"LINEST,R", "YHAT,R"},
    {"MEANW", "WEIGHTEDMEAN"},
};

// The order matters: opposites are neighbours, so opposite_test flips the lowest bit of the index,
// and SWAPPED in swapped_test is written for these positions.
constexpr std::string_view RELATIONS[] = {"=", "!=", "<", ">=", ">", "<="};  // with their opposites

bool in(char c, std::string_view set) { return set.find(c) != set.npos; }

// Takes off one shift key, so "f INT" becomes "INT". A name of two characters or fewer is left as
// it is.
std::string_view without_shift(std::string_view text) {
    if (text.size() > 2 && in(text[0], "fgh") && text[1] == ' ') text.remove_prefix(2);
    return text;
}

struct comparison {
    int relation = -1;  // in RELATIONS
    char operand = 0;   // '0' or 'Y'
};

// "X", a relation, "0" or "Y", and perhaps a question mark.
comparison comparison_of(std::string_view name) {
    // canonical takes a comparison with or without the question mark, while opposite_test and
    // swapped_test insist on it before they call this.
    if (name.ends_with('?')) name.remove_suffix(1);
    if (name.size() < 3 || name[0] != 'X' || !in(name.back(), "0Y")) return {};
    const std::string_view relation = name.substr(1, name.size() - 2);
    for (int i = 0; i < 6; i++)
        if (RELATIONS[i] == relation) return {i, name.back()};
    return {};
}

// The question mark is always added, and skips_instruction knows tests by it.
std::string test_name(int relation, char operand) {
    return "X" + std::string(RELATIONS[relation]) + operand + "?";
}

bool is_branch(std::string_view text) {
    return text.starts_with("LBL") || text.starts_with("GTO") || text.starts_with("GSB");
}

// The HP-16C counts its registers on: 0 to 9, A to F, .0 to .F.
std::string hp16_register(std::string_view operand) {
    const bool second = operand.starts_with('.');
    if (second) operand.remove_prefix(1);
    if (operand.size() != 1 || !in(operand[0], "0123456789ABCDEF")) return {};
    // A to F count as 10 to 15 and a point adds 16, so A becomes 10, which is named .0 in the
    // common numbering, and .3 becomes 19, named .9. From .4 on (20) the common names would be
    // those of RA to RE, so the number is written behind a colon, as :20.
    const int digit = is_digit(operand[0]) ? operand[0] - '0' : operand[0] - 'A' + 10;
    const int index = second ? digit + 16 : digit;
    return index < register_index::letters ? register_name(index) : ":" + std::to_string(index);
}

// Where a register's operand begins in a name; 0: it has none.
size_t operand_position(std::string_view name) {
    // X<>Y gets a position as well; numbered_operand then refuses it, because Y is no register.
    if (name.starts_with("X<>")) return 3;
    if (!name.starts_with("STO") && !name.starts_with("RCL")) return 0;
    // A sign belongs to the command only if something follows it: the operand of STO+5 begins at
    // 4, that of STO5 at 3.
    return name.size() > 4 && in(name[3], "+-*/") ? 4 : 3;
}

}  // namespace

// Gives nothing for text that is empty, or becomes so, and for a character outside ASCII that
// SYMBOLS lacks. "f x≥0" loses its shift, becomes X>=0 and ends as X>=0?.
std::optional<std::string> canonical(std::string_view mnemonic) {
    std::string_view text = without_shift(mnemonic);
    // Only what stands in the parentheses is kept, and they must close at the very end. Without
    // parentheses the text is treated like any other.
    if (text.starts_with("TEST ")) {  // "TEST 3 (x≥0?)"
        if (const size_t open = text.find('('); open != text.npos) {
            const size_t close = text.find(')', open);
            if (close == text.npos || close + 1 != text.size()) return {};
            text = text.substr(open + 1, close - open - 1);
        }
    }
    std::string name;
    while (!text.empty()) {
        // Symbols are tried before plain characters, since some begin with an ordinary x or y
        // followed by a combining mark. Taken alone, that mark would have the whole name refused.
        const symbol* found = nullptr;
        for (const symbol& s : SYMBOLS)
            if (!found && text.starts_with(s.text)) found = &s;
        // Unsigned, because std::isspace must not get a negative value and the test for bytes
        // outside ASCII needs 0x80 and above.
        const unsigned char c = text[0];
        if (found)
            name += found->ascii;
        else if (c >= 0x80)
            return {};
        else if (!std::isspace(c))
            name += upper_case(text[0]);
        text.remove_prefix(found ? found->text.size() : 1);
    }
    if (name.empty()) return {};
    if (const comparison test = comparison_of(name); test.relation >= 0)
        return test_name(test.relation, test.operand);
    // F?2 becomes F2?, with the question mark at the end as in the comparisons.
    if (name.size() == 3 && name.starts_with("F?") && is_digit(name[2]))
        return std::string{'F', name[2], '?'};
    // Only whole names are looked up, and only once, so the right-hand side of an alias must be a
    // final spelling.
    if (const auto alias = ALIASES.find(name); alias != ALIASES.end())
        return std::string(alias->second);
    return name;
}

std::optional<std::string> make_name(std::string_view model, std::string_view mnemonic) {
    const std::string_view text = without_shift(mnemonic);
    const bool business = model.starts_with("12c") || model.starts_with("38");
    // The shift decides here: "f INT" is simple interest, while INT under another key takes the
    // integer part. So this must come before canonical, which drops the shift.
    if (business && text == "INT" && mnemonic.starts_with("f ")) return "SIMPLEINTEREST";
    std::optional<std::string> name = canonical(mnemonic);
    if (!name) return {};
    // Where jumps go to step numbers, GTO 05 becomes GTO@5: the sign marks a step and not a label,
    // and leading zeros go.
    if (qd_program_step_targets(model) && !name->starts_with("LBL") && is_branch(*name) &&
        all_digits(std::string_view(*name).substr(3)))
        return name->substr(0, 3) + "@" + std::to_string(std::stoi(name->substr(3)));

    // These compare the raw text, as "i" and "I" are the same once in upper case.
    if (business) {
        if (text == "SCI") return "SCI6";
        if (text == "i") return "INTEREST";
        if (*name == "CF0") return "CASHFLOW0";  // no flag is cleared
        if (text == "STO i" || text == "RCL i") return name->substr(0, 3) + "INTEREST";
    } else if (text.ends_with('i') && !is_branch(text) && !text.starts_with("DSP")) {
        // The register that I selects, which is written "(i)" where there is a key for I as well.
        if (text.ends_with(" i") || text == "DSZi" || text == "ISZi") {
            name->pop_back();
            return *name + "(I)";
        }
    }
    if (is_hp6797(model)) {
        // Puts back the small letter that canonical raised, because LBLa and LBLA are different
        // labels: label_index gives 25 and 0.
        if (text.size() == 5 && is_branch(text) && in(text[4], "abcde")) name->back() = text[4];
        if (model == "67" && *name == "SPACE") return "SPACE:NO-PRINT";
        if (model == "67" && *name == "REG") return "PRTREG";
    }
    if (model == "95c") {
        if (*name == "ISZ" || *name == "DSZ") return *name + "I";
        // GTO A becomes GTO:A.
        if (is_branch(*name) && name->size() == 4 && in(name->back(), "ABCD"))
            return name->insert(3, ":");
    }
    // Taken only now, since the name may have changed above and the position must fit its present
    // form.
    const size_t operand = operand_position(*name);
    if (model.starts_with("16c")) {
        if (*name == "ISZ" || *name == "DSZ") return *name + "I";
        // Must come before the next line, which would make FIX. of it.
        if (*name == "FLOAT.") return "SCI6";
        if (name->starts_with("FLOAT")) return "FIX" + name->substr(5);
        if (operand)
            if (const std::string index = hp16_register(name->substr(operand)); !index.empty())
                return name->substr(0, operand) + index;
    }
    // The letters A to E are bracketed, as in STO[A] or STO[A](USER), so that numbered_operand
    // doesn't take them for the registers RA to RE.
    if (model.starts_with("15c") && operand && name->size() >= operand + 1 &&
        in((*name)[operand], "ABCDE") &&
        (name->size() == operand + 1 || name->compare(operand + 1, 1, "(") == 0))
        return name->substr(0, operand) + "[" + (*name)[operand] + "]" + name->substr(operand + 1);
    return name;
}

// A to E are 0 to 4, 0 to 9 are 5 to 14, .0 to .9 are 15 to 24, and a to e are 25 to 29. A colon
// gives the index itself, and anything else is -1.
int label_index(std::string_view label) {
    if (label.starts_with(':') && all_digits(label.substr(1)))
        return std::stoi(std::string(label.substr(1)));
    if (label.size() == 2 && label[0] == '.' && is_digit(label[1])) return 15 + label[1] - '0';
    if (label.size() != 1) return -1;
    const char c = label[0];
    if (c >= 'A' && c <= 'E') return c - 'A';
    if (is_digit(c)) return 5 + c - '0';
    if (c >= 'a' && c <= 'e') return 25 + c - 'a';
    return -1;
}

// The reverse of label_index for an index from 0 on: 7 gives "2", and 18 gives ".3".
std::string label_name(int index) {
    if (index >= label_count) return ":" + std::to_string(index);
    if (index < 5) return {static_cast<char>('A' + index)};
    if (index < 15) return {static_cast<char>('0' + index - 5)};
    if (index < 25) return {'.', static_cast<char>('0' + index - 15)};
    return {static_cast<char>('a' + index - 25)};
}

// Splits a name into its command and the common index of its register: STO+.3 gives STO+ and 13,
// RCLB gives RCL and 21. The result is empty where no register is named directly, as in STO(I),
// and also for names such as S4.
register_command numbered_operand(std::string_view name) {
    const size_t position = operand_position(name);
    if (!position) return {};
    const std::string_view operand = name.substr(position);
    int index = -1;
    if (operand.size() == 1 && is_digit(operand[0])) index = operand[0] - '0';
    if (operand.size() == 2 && operand[0] == '.' && is_digit(operand[1]))
        index = register_index::dotted + operand[1] - '0';
    if (operand.size() == 1 && in(operand[0], "ABCDE"))
        index = register_index::letters + operand[0] - 'A';
    if (operand == "I") index = register_index::i;
    const int number =
        operand.starts_with(':') ? std::atoi(std::string(operand.substr(1)).c_str()) : 0;
    // Only numbers from 36 on are taken from the colon form; the lower ones that hp16_register
    // writes, such as :20, give no index. Text that is no number reads as 0 and drops out too.
    if (number >= register_index::further) index = number;
    if (index < 0) return {};
    return {std::string(name.substr(0, position)), index};
}

int counted_register(std::string_view name) {
    if (!name.starts_with("ISG") && !name.starts_with("DSE")) return -1;
    const int index = numbered_operand("STO" + std::string(name.substr(3))).index;
    return index < register_index::letters ? index : -1;
}

// Goes from the highest range down, so each test needs just a lower bound, and I (25) must be
// asked for before the letters, which begin at 20. So 36 gives ":36", 30 "S4", 21 "B" and 13 ".3".
std::string register_name(int index) {
    if (index >= register_index::further) return ":" + std::to_string(index);
    if (index >= register_index::secondary)
        return "S" + std::to_string(index - register_index::secondary);
    if (index == register_index::i) return "I";
    if (index >= register_index::letters)
        return {static_cast<char>('A' + index - register_index::letters)};
    if (index >= register_index::dotted)
        return "." + std::to_string(index - register_index::dotted);
    return std::to_string(index);
}

// What the calculator itself calls the register. On the 16c this undoes hp16_register below 20:
// index 10 is "A" and 19 is ".3", where register_name says ".0" and ".9".
std::string register_label(std::string_view model, int index) {
    if (model.starts_with("41")) return format_text("%02d", hp41_register(index));
    if (!model.starts_with("16c") || index >= register_index::letters) return register_name(index);
    return (index < 16 ? "" : ".") + std::string(1, "0123456789ABCDEF"[index % 16]);
}

// The reverse of numbered_operand: STO+ and 13 give STO+.3.
std::string direct_command(std::string_view operation, int index) {
    return std::string(operation) + register_name(index);
}

// X<0? has relation 2 and turns into 3, which is X>=0?. A name that is no comparison gives an
// empty string.
std::string opposite_test(std::string_view name) {
    const comparison test = name.ends_with('?') ? comparison_of(name) : comparison{};
    return test.relation < 0 ? "" : test_name(test.relation ^ 1, test.operand);
}

// Gives the test that has the same outcome once X and Y have changed places: X<Y? becomes X>Y?,
// while = and != stay. Comparisons with 0 give an empty string, as there is no Y to exchange.
std::string swapped_test(std::string_view name) {
    const comparison test = name.ends_with('?') ? comparison_of(name) : comparison{};
    if (test.relation < 0 || test.operand != 'Y') return {};
    constexpr int SWAPPED[] = {0, 1, 4, 5, 2, 3};
    return test_name(SWAPPED[test.relation], 'Y');
}

// The question mark covers comparisons and flag tests such as F2? alike.
bool skips_instruction(std::string_view name) {
    return name.find('?') != name.npos || name.find(":SKIP2") != name.npos ||
           name.starts_with("ISZ") || name.starts_with("DSZ") || name.starts_with("ISG") ||
           name.starts_with("DSE") || name.starts_with("SOLVE") ||
           name.ends_with("(USER)");  // it goes through a matrix, and skips behind the last element
}

bool repeats_routine(std::string_view name) {
    return name.starts_with("SOLVE") || name.starts_with("INTEGRATE");
}

// CHS counts, as it can be part of a number being keyed. Callers that mean digits alone must leave
// it out, as live_with_lift does.
bool number_entry_step(std::string_view name) {
    return (name.size() == 1 && (is_digit(name[0]) || name[0] == '.')) || name == "EEX" ||
           name == "CHS";
}

bool printer_spacing(std::string_view name) { return name == "SPACE" || name == "SPACE:NO-PRINT"; }

bool statistics_command(std::string_view name) {
    for (const std::string_view start : {"SIGMA", "XHAT", "YHAT"})
        if (name.starts_with(start)) return true;
    // These are compared whole, because "R" as a beginning would take in RTN and RCL too.
    for (const std::string_view whole :
         {"CLSIGMA", "STDDEV", "MEAN", "WEIGHTEDMEAN", "L.R.", "RCLSIGMA+", "PRTSIGMA", "R"})
        if (name == whole) return true;
    return false;
}
