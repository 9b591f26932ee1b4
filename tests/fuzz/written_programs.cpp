/*
 * Makes random programs for a calculator model, in the names that one hand would write.
 * words_of_model() turns the model's instruction tables into words, vocabulary() respells them for
 * the hand and drops those whose names stay ambiguous, and random_program() draws from the rest
 * and mixes in numbers. Both word lists are built on first use and kept in static maps, and
 * callers get references into them.
 */
#include "written_programs.h"

#include <algorithm>
#include <map>
#include <set>

#include "base/text.h"
#include "base/words.h"
#include "listing/catalog.h"
#include "listing/hp41/code.h"
#include "listing/hp65.h"

namespace {
// Each row has what the tables of instructions call something, and what people write for it. The
// first way is the handbooks', the second is for keyboards without the signs.
constexpr struct {
    // Both fields are lists separated by semicolons. Repeating a way gives it to more hands: of
    // "−;-;–;-", hands 1, 3 and 5 take the ASCII minus.
    std::string_view printed, written;
} spellings[] = {
    {"ENTER ↑;ENTER↑;ENTER^;ENT↑;ENTER", "ENTER↑;ENTER;ENTER;ENTER ↑;ENT;↑"},
    {"X⇄Y;x⇄y;X<>Y", "x⇄y;X<>Y;x<>y;x↔y;x≷y"},
    {"R↓;RDN", "R↓;RDN;Rv"},
    {"R↑;R^", "R↑;R^;RUP"},
    {"√x;√X;√;SQRT", "√x;SQRT;√"},
    {"X²;x²;x^2;X^2", "x²;X^2;x^2"},
    {"yˣ;Yˣ;y^x;Y^X", "yˣ;Y^X;y^x"},
    {"eˣ;e^x;E^X", "eˣ;E^X;e^x"},
    {"10ˣ;10^x;10^X", "10ˣ;10^X;10^x"},
    {"¹/x;1/X;1/x", "1/x;1/X"},
    {"sin⁻¹;SIN⁻¹;SIN-1;ASIN", "SIN⁻¹;ASIN;SIN-1;sin⁻¹"},
    {"cos⁻¹;COS⁻¹;COS-1;ACOS", "COS⁻¹;ACOS;COS-1;cos⁻¹"},
    {"tan⁻¹;TAN⁻¹;TAN-1;ATAN", "TAN⁻¹;ATAN;TAN-1;tan⁻¹"},
    {"LAST x;LAST X;LASTx;LASTX;LST x;LSTX;LSTx", "LAST x;LASTX;LSTx;LAST X"},
    {"PAUSE;PSE", "PAUSE;PSE"},
    {"Σ+;Sigma+;SIGMA+", "Σ+;SIGMA+;S+;Sum+"},
    {"Σ−;Sigma-;SIGMA-", "Σ−;SIGMA-;S-;Σ-"},
    {"SIGMA;Sigma", "Σ;SIGMA"},
    {"π;Pi;PI", "π;PI;Pi"},
    {"f-1", "f⁻¹;f-1"},
    {"→", "→;->"},
    {"⇄;<>", "⇄;<>;↔"},
    {"≤;<=", "≤;<="},
    {"≥;>=", "≥;>="},
    {"#B", "#B"},
    {"≠;#", "≠;!=;#"},
    {"×", "×;*;x;X"},
    {"÷", "÷;/"},
    {"−", "−;-;–;-"},
};

// The shift keys of models whose tables name functions without them, by the keycodes that they
// begin.
constexpr struct {
    // The first match wins, so 32 25 and 32 22 must stand before the bare 32: codes 32 25 11 get
    // f, but 32 11 gets g. The space at the end keeps a prefix to whole keycodes.
    std::string_view model, codes, key;
} shifts[] = {{"67", "32 25 ", "f"}, {"67", "32 22 ", "f"}, {"67", "31 ", "f"},
              {"67", "32 ", "g"},    {"67", "35 ", "h"},    {"97", "16 ", "f"}};

// Of the HP-41, beside the functions without an operand.
constexpr struct {
    // Operands are hexadecimal too: 90 19 is RCL 25, and the 85 of RCL IND 05 is 05 with the top
    // bit set.
    std::string_view bytes, name;
} hp41_steps[] = {
    {"02", "LBL 01"},
    {"06", "LBL 05"},
    {"CF 10", "LBL 16"},
    {"CF 66", "LBL A"},
    {"CF 67", "LBL B"},
    {"CF 7B", "LBL a"},
    {"B2 00", "GTO 01"},
    {"D0 00 10", "GTO 16"},
    {"E0 00 01", "XEQ 01"},
    {"E0 00 66", "XEQ A"},
    {"20", "RCL 00"},
    {"21", "RCL 01"},
    {"2C", "RCL 12"},
    {"90 19", "RCL 25"},
    {"90 73", "RCL X"},
    {"90 85", "RCL IND 05"},
    {"30", "STO 00"},
    {"31", "STO 01"},
    {"3C", "STO 12"},
    {"91 19", "STO 25"},
    {"92 05", "ST+ 05"},
    {"93 05", "ST− 05"},
    {"94 05", "ST× 05"},
    {"95 05", "ST÷ 05"},
    {"96 05", "ISG 05"},
    {"9C 04", "FIX 4"},
    {"A8 01", "SF 01"},
    {"AC 01", "FS? 01"},
    {"C0 00 F3 00 41 42", "LBL \"AB\""},
    {"1E F2 41 42", "XEQ \"AB\""},
    {"F3 41 3D 3F", "\"A=?\""},
    {"F2 7F 58", "|-\"X\""},
    {"9A 01", "ASTO 01"},
    {"9B 01", "ARCL 01"},
};

constexpr std::string_view numbers[] = {
    "1",  "2",    "3",  "5",  "0",   "10",   "12",  "25",     "60", "100", "360",  "3.14", "0.5",
    ".5", "2.54", "-1", "-5", "-12", "1E-3", "1E3", "1.5E-3", "31", "24",  "1000", "9.81"};

// What programs are full of; each row is as frequent as all functions together.
constexpr std::string_view frequent[] = {"−",   "+",   "×",   "÷",     "CHS", "STO", "RCL", "STO",
                                         "RCL", "LBL", "GTO", "ENTER", "",    "",    "",    ""};

Word word_of(std::vector<WrittenStep> steps) {
    Word word;
    for (const auto& step : steps) word.text += (word.text.empty() ? "" : " ") + step.name;
    word.steps = std::move(steps);
    return word;
}

// Changes a name only if it is the sign alone: X becomes ×, but X<>Y stays. words_of_classic()
// looks signs up in this form.
std::string signed_name(std::string_view name) {
    for (const auto& [ascii, sign] : {std::pair{"-", "−"}, {"*", "×"}, {"/", "÷"}, {"X", "×"}})
        if (name == ascii) return sign;
    return std::string(name);
}

std::string shifted_name(std::string_view model, const qd_program_step& step) {
    std::string name = signed_name(step.text);
    const auto last = name.back();
    // The small letters are shifted keys here, so "GTO a" becomes "GTO f a".
    if ((model == "67" || model == "97") && name.size() == 5 && last >= 'a' && last <= 'e')
        name.insert(4, "f ");
    for (const auto& shift : shifts)
        if (shift.model == model && join(step.codes).starts_with(shift.codes))
            return std::string(shift.key) + " " + name;
    return name;
}

// On the HP-55 and the HP-65 a shift key, STO or LBL are steps of their own.
std::vector<Word> words_of_classic(const std::string& model) {
    std::vector<Word> all;
    const bool hp55 = model == "55";
    std::vector<WrittenStep> keys;
    for (const auto& step : qd_progmem_mnemonic_catalog(model))
        keys.push_back({join(step.codes), signed_name(step.text)});
    const auto key = [&](std::string_view name) {
        // The name must be in the catalog, with its sign as signed_name() writes it, because the
        // result of the search is dereferenced directly.
        return *std::ranges::find(keys, name, &WrittenStep::name);
    };
    // These keys wait for another one, so none of them becomes a word by itself.
    const std::vector<std::string_view> opening =
        words(hp55 ? "f;g;STO;RCL;FIX" : "f;g;f-1;STO;RCL;LBL;GTO;DSP", ";");
    for (const auto& step : keys) {
        const bool opens = std::ranges::find(opening, step.name) != opening.end();
        const bool letter = step.name.size() == 1 && step.name[0] >= 'A' && step.name[0] <= 'E';
        const bool digit = step.name.size() == 1 && is_digit(step.name[0]);
        // Lone digits are left to number(), and lone letters get a word only behind LBL or GTO.
        if (!opens && !letter && !digit) all.push_back(word_of({step}));
        for (const std::string_view shift : hp55 ? words("f g") : words("f f-1 g")) {
            const auto first = key(shift);
            // The shift key is a step of its own in this word, so the label loses its first two
            // characters. An empty label means that there is no word to add.
            auto name = hp55 ? qd_progmem_hp55_shift_label(step.codes, first.codes) : "";
            if (!name.empty()) name.erase(0, 2);
            if (!hp55)
                if (const auto legends = qd_hp65_legends(step.codes, first.codes); !legends.empty())
                    name = legends[0];
            if (!name.empty() && step.codes[0] != '-')
                all.push_back(word_of({first, {step.codes, name}}));
        }
        if (letter)
            for (const auto* jump : {"LBL", "GTO"}) all.push_back(word_of({key(jump), step}));
        if (digit) {
            for (const std::string_view first : hp55 ? words("STO RCL FIX") : words("LBL GTO"))
                all.push_back(word_of({key(first), step}));
            // Register arithmetic takes three keys, as in STO + 5.
            for (const auto* sign : {"+", "−", "×", "÷"})
                all.push_back(word_of({key("STO"), key(sign), step}));
        }
    }
    return all;
}

const std::vector<Word>& words_of_model(const std::string& model) {
    static std::map<std::string, std::vector<Word>> known;
    // Map entries keep their place when other models are added, so references handed out earlier
    // stay valid.
    auto& all = known[model];
    if (!all.empty()) return all;
    if (model == "41c") {
        for (const auto& step : hp41_steps)
            all.push_back(word_of({{std::string(step.bytes), std::string(step.name)}}));
        for (int byte = 0x40; byte < 0x90; ++byte)
            all.push_back(word_of({{format_text("%02X", static_cast<unsigned>(byte)),
                                    signed_name(hp41_canonical(byte))}}));
        // Two bytes hold the module in five bits and the function in six: module 25, function 10
        // gives A0 + 6 and 1 * 64 + 10, which is "A6 4A".
        for (const auto& function : hp41_module_functions())
            if (function.assembled && function.name[0] >= 'A')
                all.push_back(word_of({{format_text("%02X %02X", 0xA0u + function.module / 4u,
                                                    function.module % 4u * 64u + function.function),
                                        std::string(function.name)}}));
    } else if (model == "55" || model == "65") {
        all = words_of_classic(model);
    } else {
        // The parenthesis of "RCL A (USER)" is at index 6, where the search begins, so "RCL A " is
        // kept and u is added. The codes get the u as well, which tells them from those of the
        // plain step.
        for (const auto& step : qd_progmem_mnemonic_catalog(model))
            if (step.user)  // "RCL A u", and not "RCL A (USER)"
                all.push_back(word_of({{join(step.codes) + " u",
                                        step.text.substr(0, step.text.find('(', 6)) + "u"}}));
            else
                all.push_back(word_of({{join(step.codes), shifted_name(model, step)}}));
    }
    return all;
}

std::string in_letters(std::string_view text, Hand::Letters letters) {
    // What stands in quotes is the user's own text, so a step such as LBL "AB" keeps its letters.
    if (letters == Hand::mixed || text.find('"') != text.npos) return std::string(text);
    return letters == Hand::capitals ? upper_case(text) : lower_case(text);
}

bool has_shift(std::string_view text) {
    // Finds "f LN" but not "f-1 SIN", whose second character is no space, so written() does not
    // take that key off.
    return text.size() > 2 && text[1] == ' ' &&
           (text[0] == 'f' || text[0] == 'g' || text[0] == 'h');
}

std::string written(std::string_view printed, const Hand& hand, Hand::Shift shift) {
    static const auto tables = [] {
        std::vector<std::vector<Spelling>> made(spelling_hands);
        for (const auto& row : spellings)
            for (size_t n = 0; n < spelling_hands; ++n) {
                // The remainder lets rows have fewer ways than there are hands: with two ways for
                // ¹/x, hand 3 takes the second, 1/X.
                const auto ways = words(row.written, ";");
                for (const auto name : words(row.printed, ";"))
                    made[n].push_back({name, ways[n % ways.size()]});
            }
        return made;
    }();
    // The shift key is taken off before respelling and put back afterwards, so neither the table
    // nor the choice of letters touches it: "f LN" in small letters and parentheses is "(f) ln".
    std::string before;
    if (has_shift(printed)) {
        const std::string key(printed.substr(0, 1));
        printed.remove_prefix(2);
        before = shift == Hand::left_out         ? ""
                 : shift == Hand::in_parentheses ? "(" + key + ") "
                                                 : key + " ";
    }
    return before + in_letters(respelled(printed, tables[hand.spelling]), hand.letters);
}

// LBL a in small letters would be LBL A.
bool loses_capitals(const Word& word, const Hand& hand) {
    const auto size = word.text.size();
    return hand.letters != Hand::mixed && size > 3 && word.text[size - 2] == ' ' &&
           word.text.back() >= 'a' && word.text.back() <= 'e';
}

const std::vector<Word>& vocabulary(const std::string& model, const Hand& hand) {
    static std::map<std::pair<std::string, Hand>, std::vector<Word>> known;
    auto& mine = known[{model, hand}];
    if (!mine.empty()) return mine;
    // A name tells what it means if no other function has it, with its shift key or without.
    std::vector<std::pair<Word, std::string>> all;  // with the shift key
    // Counts the words that could be meant by a name. With both "f LN" and "LN" in a model, LN
    // counts 2 and "f LN" counts 1: the shifted word falls back on "f LN" and stays, while the
    // plain one is dropped. The set below keeps a word whose forms are equal from counting twice.
    std::map<std::string, int> uses;
    for (Word word : words_of_model(model)) {
        if (loses_capitals(word, hand)) continue;
        const std::string shifted = written(word.text, hand, Hand::in_front);
        const std::string plain = written(word.text, hand, Hand::left_out);
        for (auto& step : word.steps) step.name = written(step.name, hand, hand.shift);
        word.text = written(word.text, hand, hand.shift);
        for (const auto& name : std::set{word.text, shifted, plain}) ++uses[name];
        all.emplace_back(std::move(word), shifted);
    }
    for (auto& [word, shifted] : all) {
        if (uses[word.text] > 1) {
            word.text = shifted;
            // In a word of several steps the shift key already has its own step, so the name of
            // the function must not repeat it.
            if (word.steps.size() == 1) word.steps[0].name = shifted;
        }
        if (uses[word.text] == 1) mine.push_back(std::move(word));
    }
    return mine;
}

// "-5" is 5 CHS, and "1E-3" is 1 EEX 3 CHS. On the HP-41 it is one step.
Word number(const std::string& model, std::string_view text, const Hand& hand) {
    Word word{in_letters(text, hand.letters), {}, true};
    if (model == "41c") {
        std::string bytes;
        // A character's place in the list is its offset from 10, so "-5" becomes "1C 15".
        for (const char c : text)
            bytes +=
                format_text(bytes.empty() ? "%02X" : " %02X",
                            static_cast<unsigned>(0x10 + std::string("0123456789.E-").find(c)));
        word.steps = {{bytes, word.text}};
        return word;
    }
    const auto key = [&](std::initializer_list<std::string_view> names) {
        for (const auto& step : qd_progmem_mnemonic_catalog(model))
            for (const auto name : names)
                if (step.text == name) {
                    word.steps.push_back(
                        {join(step.codes), written(step.text, hand, Hand::in_front)});
                    return true;
                }
        return false;
    };
    // CHS is pressed after the digits it belongs to, so a minus is only remembered until E or the
    // end: "-1.5E-3" is 1 . 5 CHS EEX 3 CHS.
    bool negative = false, good = true;
    for (const char c : text) {
        if (c == '-') {
            negative = true;
            continue;
        }
        if (c == 'E' && negative) good = good && key({"CHS"});
        if (c == 'E') negative = false;
        good = good && (c == 'E' ? key({"EEX", "E EX", "g EEX"}) : key({{&c, 1}}));
    }
    if (negative) good = good && key({"CHS"});
    // A model that lacks one of the keys gets a plain 2 instead. Its catalog must have that key,
    // or the call would repeat itself without end.
    return good ? word : number(model, "2", hand);
}
}  // namespace

std::vector<Word> random_program(const std::string& model, const Hand& hand, generator& random) {
    // Must not be empty, since any() takes a remainder by the size.
    const auto& known = vocabulary(model, hand);
    const size_t size = 4 + random() % 9;
    std::vector<Word> program;
    while (program.size() < size) {
        // Two numbers are one, unless something stands between them.
        if (random() % 4 == 0 && (program.empty() || !program.back().number)) {
            program.push_back(number(model, any(numbers, random), hand));
            continue;
        }
        // Spelled by the same hand as the vocabulary, or the comparison below would miss. Four of
        // the 16 rows are empty and stand for a word of any kind.
        const auto kind = written(any(frequent, random), hand, Hand::as_printed);
        std::vector<const Word*> fitting;
        // The space keeps STO from matching a longer name that begins with it. A kind can also
        // stand in the middle, so both STO and + find "STO + 5".
        for (const auto& word : known)
            if (word.text == kind || word.text.find(kind + " ") != std::string::npos)
                fitting.push_back(&word);
        program.push_back(kind.empty() || fitting.empty() ? any(known, random)
                                                          : *any(fitting, random));
    }
    return program;
}
