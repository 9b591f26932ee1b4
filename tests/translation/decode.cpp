// What the steps of each model do, by the labels of their keys.
#include <cctype>
#include <cstring>
#include <map>

#include "listing/catalog.h"
#include "machine.h"

namespace {

// The first field of a row lists model names parted by blanks; machine_model_of compares whole
// names and takes the first row that holds one.
constexpr machine_model MODELS[] = {
    {"25 25c", 0, true, 's', {3, 7, 6, 4, -1, 5}, false, false, 10, 2},
    {"33e 33c", 3, true, 's', {2, 3, 4, 5, 6, 7}, false, false, 10, 4},
    {"38e 38c", 0, true, 's', {1, 2, 3, 4, 5, 6}, false, false, 10, 2},
    {"12c", 0, true, 's', {1, 2, 3, 4, 5, 6}, false, true, 10, 2},
    {"10c", 0, true, 's', {0, 1, 2, 3, 4, 5}, false, false, 10, 4},
    {"55", 0, true, 's', {10, 11, 12, 13, 14, 15}, true, false, 10, 2},
    {"65", 1, true, 'w', {-1, -1, -1, -1, -1, -1}, true, false, 10, 2},
    {"67 97", 3, true, 'S', {35, 30, 31, 32, 33, 34}, true, false, 10, 2},
    {"19c 29c", 3, true, 'S', {10, 11, 12, 13, 14, 15}, true, false, 10, 2},
    {"95c", 3, true, 'r', {10, 11, 12, 13, 14, 15}, true, false, 10, 2},
    {"34c", 6, false, 'r', {0, 1, 2, 3, 4, 5}, false, false, 10, 4},
    {"11c", 4, false, 'r', {0, 1, 2, 3, 4, 5}, false, true, 10, 4},
    {"15c 15c-192", 7, false, 'r', {2, 3, 4, 5, 6, 7}, false, true, 20, 4},
    {"16c", 4, false, 'r', {-1, -1, -1, -1, -1, -1}, false, false, 10, 4},
    {"41cx", 6, true, 'r', {16, 11, 12, 13, 14, 15}, true, false, 10, 4},
};

// Functions without an operand: the words of the keys, in lower case and without blanks.
const std::map<std::string_view, std::string_view> WORDS = {
    {"+", "+"},
    {"−", "-"},
    {"-", "-"},
    {"×", "*"},
    {"x", "*"},
    {"÷", "/"},
    {".", "."},
    {"chs", "chs"},
    {"eex", "eex"},
    {"enter", "enter"},
    {"enter↑", "enter"},
    {"ent↑", "enter"},
    {"clx", "clx"},
    {"1/x", "1/x"},
    {"¹/x", "1/x"},
    {"10^x", "10^x"},
    {"10ˣ", "10^x"},
    {"e^x", "e^x"},
    {"eˣ", "e^x"},
    {"ln", "ln"},
    {"log", "log"},
    {"√", "sqrt"},
    {"√x", "sqrt"},
    {"x^2", "x^2"},
    {"x²", "x^2"},
    {"y^x", "y^x"},
    {"yˣ", "y^x"},
    {"sin", "sin"},
    {"cos", "cos"},
    {"tan", "tan"},
    {"sin-1", "asin"},
    {"cos-1", "acos"},
    {"tan-1", "atan"},
    {"sin⁻¹", "asin"},
    {"cos⁻¹", "acos"},
    {"tan⁻¹", "atan"},
    {"abs", "abs"},
    {"int", "int"},
    {"intg", "int"},
    {"intgr", "int"},
    {"frac", "frac"},
    {"frc", "frac"},
    {"rnd", "rnd"},
    {"n!", "n!"},
    {"x!", "n!"},
    {"pi", "pi"},
    {"π", "pi"},
    {"%", "%"},
    {"%ch", "%ch"},
    {"∆%", "%ch"},
    {"Δ%", "%ch"},
    {"%t", "%t"},
    {"r↓", "rdn"},
    {"r↑", "rup"},
    {"x⇄y", "x<>y"},
    {"lastx", "lastx"},
    {"lstx", "lastx"},
    {"→deg", "->deg"},
    {"r→d", "->deg"},
    {"→rad", "->rad"},
    {"d→r", "->rad"},
    {"→h", "->h"},
    {"h.ms→h", "->h"},
    {"hms→", "->h"},
    {"→h.ms", "->hms"},
    {"→hms", "->hms"},
    {"h→h.ms", "->hms"},
    {"→p", "->p"},
    {"→r", "->r"},
    {"h.ms+", "hms+"},
    {"hms+", "hms+"},
    {"h.ms−", "hms-"},
    {"deg", "deg"},
    {"rad", "rad"},
    {"grd", "grad"},
    {"grad", "grad"},
    {"clstk", "clst"},
    {"clearstack", "clst"},
    {"clreg", "clrg"},
    {"clrg", "clrg"},
    {"clrreg", "clrg"},
    {"clearreg", "clrg"},
    {"cl.r", "clr."},
    {"clsigma", "clsum"},
    {"clearΣ", "clsum"},
    {"Σ+", "sum+"},
    {"sigma+", "sum+"},
    {"Σ−", "sum-"},
    {"sigma-", "sum-"},
    {"x̄", "mean"},
    {"mean", "mean"},
    {"s", "sdev"},
    {"stddev", "sdev"},
    {"l.r.", "lr"},
    {"ŷ", "yhat"},
    {"x̂", "xhat"},
    {"r", "corr"},
    {"ŷ,r", "yhat,r"},
    {"yhat,r", "yhat,r"},
    {"linest,r", "yhat,r"},
    {"x̂,r", "xhat,r"},
    {"xhat,r", "xhat,r"},
    {"rclΣ", "rclsum"},
    {"rclΣ+", "rclsum"},
    {"rtn", "rtn"},
    {"r/s", "r/s"},
    {"nop", "nop"},
    {"pse", "pse"},
    {"pause", "pse"},
    {"space", "nop"},
    {"prtx", "prx"},
    {"printx", "prx"},
    {"−x−", "prx"},
    {"prtstk", "prstk"},
    {"printstack", "prstk"},
    {"stk", "prstk"},
    {"p⇄s", "p<>s"},
    {"n", "fin0"},
    {"pv", "fin2"},
    {"pmt", "fin3"},
    {"fv", "fin4"},
    {"12×", "12*"},
    {"12÷", "12/"},
    {"beg", "beg"},
    {"end", "end"},
    {"x⇄i", "x<>reg"},
    {"clfin", "clfin"},
};

// A business calculator's cash flows, beside which the others clear flag 0.
const std::map<std::string_view, std::string_view> CASH_FLOWS = {
    {"cf0", "cf0"}, {"cf₀", "cf0"}, {"cfj", "cfj"}, {"cfⱼ", "cfj"},
    {"nj", "nj"},   {"nⱼ", "nj"},   {"npv", "npv"}, {"irr", "irr"},
};

// Left is the label in lower case, right the name that goes into the step. The reader also takes
// the left side with a question mark behind it.
constexpr std::string_view RELATIONS[][2] = {
    {"x=y", "x=y"}, {"x≠y", "x!=y"}, {"x<y", "x<y"}, {"x≥y", "x>=y"},
    {"x>y", "x>y"}, {"x≤y", "x<=y"}, {"x=0", "x=0"}, {"x≠0", "x!=0"},
    {"x<0", "x<0"}, {"x≥0", "x>=0"}, {"x>0", "x>0"}, {"x≤0", "x<=0"},
};

// Compares directly because labels hold UTF-8 bytes, which may be negative as char and must not be
// given to std::isdigit.
bool digit(char c) { return c >= '0' && c <= '9'; }

// Cuts start off the front of text and returns true, or leaves text as it is, so that a chain of
// calls can try one mnemonic after another.
bool take(std::string& text, std::string_view start) {
    if (!text.starts_with(start)) return false;
    text.erase(0, start.size());
    return true;
}

// Labels: 0 to 9, A to E 10 to 14, a to e 15 to 19, .0 to .9 20 to 29; HP-16C F 30.
int label_of(const std::string& text) {
    // So .3 gives 23. A text that fits none of the forms, an empty one included, gives -1.
    if (text.size() == 2 && text[0] == '.' && digit(text[1])) return 20 + text[1] - '0';
    if (text.size() != 1) return -1;
    const char c = text[0];
    if (digit(c)) return c - '0';
    if (c >= 'A' && c <= 'E') return 10 + c - 'A';
    if (c >= 'a' && c <= 'e') return 15 + c - 'a';
    return c == 'F' ? 30 : -1;
}

// Turns one key label into one step. The constructor strips the shift key and the blanks, step()
// looks the rest up in the tables, and with_operand() takes apart what is left into mnemonic and
// operand. It keeps only a view of the model name, so that string must outlive the reader.
class reader {
public:
    reader(std::string_view model, std::string_view label) : model(model) {
        // This has to come before the shift is cut off, or the label would be found as "int". The
        // replacement is in no table and ends as an unknown step.
        if (business() && label == "f INT") label = "simple interest";  // not the whole number
        if (label.size() > 2 && label[1] == ' ' && std::strchr("fgh", label[0]))
            label.remove_prefix(2);
        // The relation stands in the parentheses: "TEST 1 (x>0)" becomes "x>0", which RELATIONS
        // knows. The last character is dropped unseen, as it is taken to be the closing one.
        if (label.starts_with("TEST")) {
            label.remove_prefix(label.find('(') + 1);
            label.remove_suffix(1);
        }
        for (const char c : label)
            if (c != ' ') text += c;
        // Only ASCII is lowered; the bytes of signs such as Σ pass unchanged and still match the
        // tables. The unlowered text is kept as well because case counts in operands: label A is
        // 10, a is 15.
        for (const unsigned char c : text)
            lower += static_cast<char>(c < 0x80 ? std::tolower(c) : c);
    }

    machine_step step() {
        // The order of the lookups matters from here on. A lone digit is number entry, and the
        // business models claim i and their cash flow keys before the common tables see them.
        if (text.size() == 1 && digit(text[0])) return {"digit", text[0] - '0'};
        if (business() && text == "i") return {"fin1"};
        if (const auto word = CASH_FLOWS.find(lower); business() && word != CASH_FLOWS.end())
            return {std::string(word->second)};
        for (const auto& [written, relation] : RELATIONS)
            if (lower == written || lower == std::string(written) + "?")
                return {std::string(relation)};
        // Whole words go before prefixes: "RCLΣ+" would otherwise be read as RCL with a register
        // named Σ+, which does not exist.
        if (const auto word = WORDS.find(lower); word != WORDS.end()) {
            machine_step found{std::string(word->second)};
            if (found.what == "x<>reg") found.operand = machine_register::i;
            return found;
        }
        return with_operand();
    }

private:
    bool business() const { return model.starts_with("12c") || model.starts_with("38"); }
    bool topcat() const { return model == "67" || model == "97"; }
    // On these models GTO and GSB name a step by its number, so branch() reads the whole operand
    // as a number and not as a label.
    bool numbered_branches() const {
        return model.starts_with("25") || model.starts_with("33") || model == "10c" ||
               model == "55" || business();
    }

    machine_step with_operand() {
        // Works on a copy, since the unknown steps further down report the full text. The prefixes
        // are matched in upper case, as the labels have them.
        std::string rest = text;
        if (take(rest, "STO")) return storage("sto", rest);
        if (take(rest, "RCL")) return storage("rcl", rest);
        if (take(rest, "x⇄")) return storage("x<>reg", rest);
        if (take(rest, "LBL")) return {"lbl", label_of(rest)};
        if (take(rest, "GTO")) return branch("gto", rest);
        if (take(rest, "GSB")) return branch("gsb", rest);
        if (take(rest, "SOLVE")) return {"solve", label_of(rest)};
        if (take(rest, "INTEGRATE")) return {"integral", label_of(rest)};
        // The letter counts tens and the digit ones, so JUMP B3 gives 13.
        if (take(rest, "JUMP")) return {"jump", (rest[0] - 'A') * 10 + rest[1] - '0'};
        for (const char* format : {"FIX", "SCI", "ENG", "DSP"})
            if (take(rest, format)) return display(format, rest);
        if (take(rest, "SF")) return flag("sf", rest);
        if (take(rest, "CF")) return flag("cf", rest);
        if (take(rest, "F?")) return flag("fs?", rest);
        // The flag's number may also stand inside, as in F1?, beside the F?1 taken above.
        if (rest.size() == 3 && rest[0] == 'F' && digit(rest[1]) && rest[2] == '?')
            return {"fs?", rest[1] - '0'};
        // For display steps the op field holds the notation and not an operation: 'F', 'S' or 'E',
        // and 'D' for DSP. FLOAT with a point means 'S' with six digits.
        if (take(rest, "FLOAT"))
            return rest == "." ? machine_step{"fix", 6, 'S'}
                               : machine_step{"fix", rest[0] - '0', 'F'};
        for (const char* counter : {"DSZ", "ISZ", "DSE", "ISG"})
            if (take(rest, counter)) return count(counter, rest);
        // An unknown label is no failure here: it becomes a step whose name is a question mark and
        // the label, and decoding goes on.
        return {"?" + text};
    }

    machine_step storage(std::string what, std::string rest) {
        machine_step found{std::move(what)};
        static const std::pair<std::string_view, char> operators[] = {
            {"+", '+'}, {"−", '-'}, {"-", '-'}, {"×", '*'}, {"÷", '/'}};
        // An operator may stand before the register, and only the first one is taken: STO×.3 gives
        // "sto" with op '*' and the third dotted register. Minus is listed in both of its
        // spellings.
        for (const auto& [written, op] : operators)
            if (!found.op && take(rest, written)) found.op = op;
        // The financial registers get names of their own, with the numbers that the keys have in
        // step(): STO PV becomes "stofin" 2, as PV alone is "fin2".
        if (business())
            for (const auto& [written, index] :
                 {std::pair{"n", 0}, {"i", 1}, {"PV", 2}, {"PMT", 3}, {"FV", 4}})
                if (rest == written) return {found.what + "fin", index};
        // (i) is indirect on whichever model has it, while a bare i is so just on these five. An
        // indirect step returns early, without an operand.
        found.indirect =
            rest == "(i)" ||
            (rest == "i" && (topcat() || model == "19c" || model == "29c" || model == "95c"));
        if (found.indirect) return found;
        found.operand = register_of(rest);
        return found.operand < 0 ? machine_step{"?" + text} : found;
    }

    // Gives the index in the machine's registers, or -1 for a name the model does not have. A name
    // is one character, or a point and one character.
    int register_of(const std::string& rest) const {
        if (rest == "I") return machine_register::i;
        const bool dotted = rest.size() == 2 && rest[0] == '.';
        const char c = rest.empty() ? 0 : rest.back();
        if (rest.size() != (dotted ? 2u : 1u)) return -1;
        if (model.starts_with("16c")) {
            // Here the name is a hexadecimal digit, and a point adds 16: A is 10, .3 is 19. From
            // 20 on the numbers continue at further, so .4 is its first register and .A, which is
            // 26, lies six behind that.
            const int value = digit(c) ? c - '0' : std::toupper(c) - 'A' + 10;
            const int index = dotted ? value + 16 : value;
            return index < 20 ? index : machine_register::further + index - 20;
        }
        if (digit(c)) return dotted ? machine_register::dotted + c - '0' : c - '0';
        if (topcat() && c >= 'A' && c <= 'E') return machine_register::letters + c - 'A';
        return -1;
    }

    machine_step branch(std::string what, const std::string& rest) {
        if (rest == "I" || rest == "i") return {what, 0, 0, true};
        if (numbered_branches()) return {what + "#", std::atoi(rest.c_str())};
        // A letter names a slot here, counted from A as 0; a digit is an ordinary label.
        if (model == "95c" && !digit(rest[0])) return {what + "slot", std::toupper(rest[0]) - 'A'};
        return {what, label_of(rest)};
    }

    machine_step display(const std::string& format, const std::string& rest) const {
        // -1 stands for digits not given. The HP-67 sets notation and digits in two steps, FIX and
        // then DSP 4, so the first comes without a number.
        machine_step found{format == "DSP" ? "dsp" : "fix", -1, format[0]};
        if (rest == "I" || rest == "i") return {"?" + text};
        if (!rest.empty()) found.operand = rest[0] - '0';
        if (format == "SCI" && rest.empty() && business()) found.operand = 6;
        return found;
    }

    machine_step flag(std::string what, const std::string& rest) const {
        if (rest.size() != 1 || !digit(rest[0])) return {"?" + text};
        return {what, rest[0] - '0'};
    }

    machine_step count(const std::string& counter, const std::string& rest) const {
        // Builds "dsz", "isz", "dse" or "isg" from the first letter and the ending.
        machine_step found{std::string{static_cast<char>(std::tolower(counter[0]))} +
                           (counter[2] == 'Z'  ? "sz"
                            : counter == "DSE" ? "se"
                                               : "sg")};
        if (rest == "i" || rest == "(i)")
            found.indirect = true;
        else if (rest.empty() || rest == "I")
            found.operand = model == "19c" || model == "29c" ? 0 : machine_register::i;
        else if ((found.operand = register_of(rest)) < 0)
            return {"?" + text};
        return found;
    }

    std::string_view model;
    std::string text, lower;
};

// The HP-65's keys behind f, f-1 and g, as they lie on it.
const std::map<std::string_view, std::string_view> HP65 = {
    {"31 00", "->oct"}, {"32 00", "oct->"}, {"31 01", "->p"},   {"32 01", "->r"},
    {"31 02", "hms+"},  {"32 02", "hms-"},  {"31 03", "->hms"}, {"32 03", "->h"},
    {"31 04", "sin"},   {"32 04", "asin"},  {"31 05", "cos"},   {"32 05", "acos"},
    {"31 06", "tan"},   {"32 06", "atan"},  {"31 07", "ln"},    {"32 07", "e^x"},
    {"31 08", "log"},   {"32 08", "10^x"},  {"31 09", "sqrt"},  {"32 09", "x^2"},
    {"31 83", "int"},   {"32 83", "frac"},  {"31 42", "clst"},  {"31 43", "clrg"},
    {"35 02", "pi"},    {"35 03", "n!"},    {"35 04", "1/x"},   {"35 05", "y^x"},
    {"35 06", "abs"},   {"35 07", "x<>y"},  {"35 41", "deg"},   {"35 42", "rad"},
    {"35 43", "grad"},  {"35 83", "dsz65"},
};

// Gives -1 behind the end of the program and for a step of several codes, so the callers can look
// one or two steps ahead without checking the size.
int key(const qd_program& program, size_t step) {
    if (step >= program.steps.size() || program.steps[step].codes.size() != 1) return -1;
    return std::atoi(program.steps[step].codes[0].c_str());
}

// Codes 11 to 15 become 10 to 14, the numbers label_of gives to A to E.
int hp65_label(int code) {
    return code >= 0 && code <= 9 ? code : code >= 11 && code <= 15 ? code - 1 : -1;
}

char arithmetic_key(int code) {
    return code == 61 ? '+' : code == 51 ? '-' : code == 71 ? '*' : code == 81 ? '/' : 0;
}

machine_step hp65_step(const qd_program& program, size_t at) {
    // One command may be spread over up to three steps of one key each, so the two keys behind are
    // read as well. The width of the result says how many steps it covers; 2 is preset because
    // most pairs below change only the name.
    const int first = key(program, at), second = key(program, at + 1), third = key(program, at + 2);
    machine_step step{"?"};
    step.width = 2;
    // A letter key alone calls its label, so 11 gives a call of label 10.
    if (first >= 11 && first <= 15) return {"gsb", first - 1};
    if (first == 23) return {"lbl", hp65_label(second), 0, false, 2};
    if (first == 22) return {"gto", hp65_label(second), 0, false, 2};
    // With 83 in between the digits come from the third key, otherwise from the second.
    if (first == 21)
        return second == 83 ? machine_step{"fix", third, 'F', false, 3}
                            : machine_step{"fix", second, 'S', false, 2};
    if (first == 33 || first == 34) {
        step.what = first == 33 ? "sto" : "rcl";
        // Only storing can carry an operation. With one, the register moves to the third key: 33
        // 61 05 adds to register 5, while 33 05 just stores there.
        step.op = first == 33 ? arithmetic_key(second) : 0;
        step.operand = step.op ? third : second;
        step.width = step.op ? 3 : 2;
        return step;
    }
    if (first == 31 || first == 32 || first == 35) {
        // Flags 1 and 2 have keys of their own, and the prefix chooses between setting and
        // clearing, or below between the test and its inverse. They are not in HP65, so they must
        // be caught before the lookup.
        if (first != 35 && (second == 51 || second == 71))
            return {first == 31 ? "sf" : "cf", second == 51 ? 1 : 2, 0, false, 2};
        if (first != 35 && (second == 61 || second == 81))
            return {first == 31 ? "fs?" : "fc?", second == 61 ? 1 : 2, 0, false, 2};
        char keys[16];
        // The two digits with a leading zero match how HP65 is written: 31 and 4 give "31 04". A
        // missing second key prints as -1, finds nothing and leaves the name "?".
        std::snprintf(keys, sizeof keys, "%02d %02d", first, second);
        if (const auto found = HP65.find(keys); found != HP65.end()) step.what = found->second;
        return step;
    }
    return reader("65", qd_progmem_mnemonic_label("65", program.steps[at])).step();
}

machine_step hp55_step(const qd_program& program, size_t at) {
    // Needs at least one code in the step, as it is read before key() could check it.
    const std::string& code = program.steps[at].codes[0];
    // A code with a minus sign is a branch to a step: "-23" goes to 23.
    if (code[0] == '-') return {"gto#", -std::atoi(code.c_str())};
    const int first = key(program, at), second = key(program, at + 1), third = key(program, at + 2);
    if (first == 31 || first == 32) {
        // A branch code behind the prefix makes a conditional branch, and its number is negative
        // as key() reads it. "-00" has to be compared as text, because it reads as 0 like the
        // digit key.
        if (second < 0 ||
            (at + 1 < program.steps.size() && program.steps[at + 1].codes[0] == "-00"))
            return {first == 31 ? "gto# x<=y" : "gto# x=y", -second, 0, false, 2};
        if (first == 31 && second == 24) return {"fix", third, 'S', false, 3};
        // From here on second is not negative, which proves that the next step exists and its
        // codes can be read.
        const std::string label = qd_progmem_hp55_shift_label(program.steps[at + 1].codes[0], code);
        machine_step step = reader("55", label).step();
        step.width = 2;
        // On the digit keys these lines override what the reader found. The prefix gives the
        // direction: with 31 a key from 3 to 9 divides by its unit, with 32 it multiplies.
        if (second == 0) step.what = first == 31 ? "->r" : "->p";
        if (second == 1) step.what = first == 31 ? "->h" : "->hms";
        if (second == 2) step.what = first == 31 ? "->deg" : "->rad";
        if (second >= 3 && second <= 9) return {"unit", second, first == 31 ? '/' : '*', false, 2};
        return step;
    }
    if (first == 24) return {"fix", second, 'F', false, 2};
    if (first == 33 || first == 34) {
        const char op = first == 33 ? arithmetic_key(second) : 0;
        const char* what = first == 33 ? "sto" : "rcl";
        if (op) return {what, third, op, false, 3};
        // 83 before the digit selects the dotted registers and makes the command three steps wide.
        if (second == 83) return {what, machine_register::dotted + third, 0, false, 3};
        return {what, second, 0, false, 2};
    }
    return reader("55", qd_progmem_mnemonic_label("55", program.steps[at])).step();
}

}  // namespace

const machine_model* machine_model_of(std::string_view model) {
    for (const machine_model& row : MODELS) {
        // The blanks around both strings make the search one for whole names, so that "25" is not
        // found inside "25c", nor "15c" inside "15c-192" alone.
        const size_t at =
            (" " + std::string(row.models) + " ").find(" " + std::string(model) + " ");
        if (at != std::string::npos) return &row;
    }
    // Callers must expect null for an unknown model. Other results point into the table and stay
    // valid for the whole run.
    return nullptr;
}

std::vector<machine_step> decode_steps(const qd_program& program) {
    std::vector<machine_step> steps;
    // The loop does not advance by width: the second half of a pair is decoded too, as if a
    // command began there. So the result has one entry per program step, at the same index.
    for (size_t i = 0; i < program.steps.size(); i++) {
        // A step of several codes is already a complete command, and its label goes to the reader
        // instead.
        if (program.model == "65" && program.steps[i].codes.size() == 1)
            steps.push_back(hp65_step(program, i));
        else if (program.model == "55")
            steps.push_back(hp55_step(program, i));
        else
            steps.push_back(
                reader(program.model, qd_progmem_mnemonic_label(program.model, program.steps[i]))
                    .step());
    }
    return steps;
}
