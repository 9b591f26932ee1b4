/*
 * Turns names, numbers and keycodes into steps of the instruction catalog. A place is an index
 * into that catalog, and for each shift key, and for none, there is a table of names with the same
 * places, made once for a model and shared. Names go from named() through keys_of() to look_up(),
 * and numbers, if no name fits, through digits_of(); keycodes go through coded(). Where a function
 * takes several steps, keys_of() and coded() split it, and the step before decides which table
 * names the next. An empty result means that the text was not recognized.
 */
#include "listing/rows/keyed_vocabulary.h"

#include <algorithm>
#include <mutex>

#include "base/keyboards.h"
#include "base/text.h"
#include "base/words.h"
#include "listing/catalog.h"
#include "listing/formats/formats.h"
#include "listing/hp65.h"
#include "listing/limits.h"
#include "listing/names.h"

namespace {
constexpr size_t longest_name = 40;  // and some blanks
constexpr std::string_view number_keys = "0 1 2 3 4 5 6 7 8 9 . EEX CHS";

// Keys that want another one behind them, on the models where each is a step: "f SIN", "STO + 1".
constexpr std::string_view begin_functions = "21 22 23 24 31 32 33 34 35";
// These take a further key only if another key stands before them; keys_of() and coded() both hold
// to that.
constexpr std::string_view go_on = "51 61 71 81 83";

// The shift keys that are steps of their own; the first is none.
std::span<const std::string_view> shifts_of(std::string_view model) {
    // A list of one means elsewhere that a whole function is a single step, so nothing gets split.
    // The index in this list also numbers the tables of names.
    static constexpr std::string_view keys[] = {"", "31", "32", "35"};
    return std::span(keys).first(model == "65" ? 4 : model == "55" ? 3 : 1);
}

// "STO 01" is "STO 1".
std::string without_zeros(std::string name) {
    // Only what follows the last blank is shortened: without a blank, npos + 1 is 0 and the loop
    // does not run, so "05" stays. "STO 00" keeps its last zero and becomes "STO 0".
    const size_t last = name.rfind(' ') + 1;
    while (last > 0 && last + 1 < name.size() && name[last] == '0' && is_digit(name[last + 1]))
        name.erase(last, 1);
    return name;
}

// The keycode of the shift key that begins the mnemonic; 0: none does.
int shift_key(std::string_view model, std::string_view mnemonic) {
    const Keyboard* keyboard = keyboard_of(plain_model(model));
    if (!keyboard || mnemonic.size() < 3 || mnemonic[1] != ' ') return 0;
    for (const auto& key : keys_of(*keyboard))
        if (has_word("f g h", key.name) && equal_ignoring_case(key.name, mnemonic.substr(0, 1)))
            return key.code;
    return 0;
}

// "LBL f a", which is LBL a however it is written; empty: another name.
std::string small_label(std::string_view mnemonic) {
    auto keys = words(mnemonic);
    if (keys.size() == 4 && keys[0].size() == 1) keys.erase(keys.begin());
    const bool label = keys.size() == 3 && has_word("LBL GTO GSB", upper_case(keys[0])) &&
                       has_word("f F", keys[1]) && has_word("a b c d e A B C D E", keys[2]);
    return label ? upper_case(keys[0]) + " " + lower_case(keys[2]) : "";
}

// The keys of "3.14", "-5" or "1E-3"; none for "05", which is a keycode, and for a single digit.
std::vector<std::string_view> keys_of_number(std::string_view text) {
    // The keys of digits are views into the text, which must outlive them. CHS comes behind the
    // digits it changes: "-1E-3" gives 1, CHS, EEX, 3, CHS.
    std::vector<std::string_view> keys;
    const auto add = [&](std::string_view digits) {
        const bool negative = digits.starts_with('-');
        if (negative) digits.remove_prefix(1);
        for (size_t i = 0; i < digits.size(); ++i) keys.push_back(digits.substr(i, 1));
        if (negative) keys.push_back("CHS");
        return digits;
    };
    const size_t end = std::min(text.find_first_of("Ee"), text.size());
    const auto mantissa = add(text.substr(0, end));
    if (mantissa.find_first_not_of("0123456789.") != mantissa.npos ||
        std::ranges::count(mantissa, '.') > 1 || std::ranges::none_of(mantissa, is_digit) ||
        (mantissa.size() > 1 && mantissa[0] == '0' && mantissa[1] != '.'))
        return {};
    if (end < text.size()) {
        keys.push_back("EEX");
        if (!all_digits(add(text.substr(end + 1)))) return {};
    }
    if (keys.size() == 1) keys.clear();
    return keys;
}
}  // namespace

// The names of all instructions after one shift key. written[i] is the name of instruction i, and
// known leads from a spelling to the instructions that have it. LBL A and LBL a share one entry,
// and Name::text tells them apart.
struct KeyedVocabulary::Names {
    struct Name {
        std::string text;
        size_t place;
    };
    std::vector<std::string> written;                             // by instruction
    std::map<std::string, std::vector<Name>, std::less<>> known;  // in capitals

    // Of the instruction that was written last.
    void add(const std::string& name) {
        const std::string text = without_zeros(name);
        // written must have got its entry before, as the place is taken from its size.
        known[upper_case(text)].push_back({text, written.size() - 1});
    }
};

// Made once, as an import tries many models.
const std::vector<KeyedVocabulary::Names>& KeyedVocabulary::names_of(std::string_view model,
                                                                     bool rezirorev) {
    // The lock is held while the tables are filled, so no other thread gets a half-filled entry.
    // The reference stays good afterwards, because a std::map does not move its entries and none
    // is erased.
    static std::mutex guard;
    static std::map<std::pair<std::string, bool>, std::vector<Names>> known;
    const std::lock_guard lock(guard);
    const auto [entry, is_new] = known.try_emplace({std::string(model), rezirorev});
    if (!is_new) return entry->second;
    for (const auto shift : shifts_of(model)) {
        Names& names = entry->second.emplace_back();
        for (const auto& instruction : qd_progmem_mnemonic_catalog(model)) {
            std::string text = instruction.text;
            if (const auto label = qd_progmem_hp55_shift_label(instruction.codes[0], shift);
                model == "55" && !label.empty())
                text = label;
            if (rezirorev) text = qd_format_rezirorev_name(model, text).value_or(text);
            names.written.push_back(qd_listing_name(model, text).value_or(text));
            names.add(names.written.back());
            // The legends are further spellings for the same place; unlike the label on the HP-55
            // they do not change what written holds, and so not the text of the step.
            if (model == "65" && instruction.codes.size() == 1)
                for (const auto legend : qd_hp65_legends(instruction.codes[0], shift))
                    names.add(qd_listing_name(model, legend).value_or(""));
        }
    }
    return entry->second;
}

KeyedVocabulary::KeyedVocabulary(std::string_view model, bool rezirorev)
    : Vocabulary(model),
      instructions_(qd_progmem_mnemonic_catalog(model)),
      names_(names_of(model, rezirorev)) {}

size_t KeyedVocabulary::shift_of(std::span<const qd_program_step> before) const {
    const auto shifts = shifts_of(model);
    if (before.empty() || shifts.size() == 1) return 0;
    const auto shift = std::ranges::find(shifts, join(before.back().codes));
    return shift == shifts.end() ? 0 : static_cast<size_t>(shift - shifts.begin());
}

qd_program_step KeyedVocabulary::step_at(size_t place, size_t shift) const {
    qd_program_step step = instructions_[place];
    step.text = cut_at_character(names_[shift].written[place], step_text_limit);
    return step;
}

// LBL A is not LBL a, and the shift key chooses between functions of one name: g INT and f INT.
KeyedVocabulary::Places KeyedVocabulary::look_up(std::string_view text, size_t shift,
                                                 bool capitals) const {
    if (text.empty() || text.size() > longest_name) return {};
    // Four caches with capitals and four without, as there are at most four shifts: shift 2
    // without capitals is cache 6.
    auto& cache = known_[shift + (capitals ? 0 : 4)];
    if (const auto known = cache.find(text); known != cache.end()) return known->second;
    // The entry is made before the search, so that a text without a match is remembered as well
    // and not searched again.
    Places& found = cache[std::string(text)];
    std::string mnemonic(text);
    if (mnemonic.size() > 3 && mnemonic[0] == '(' && mnemonic[2] == ')')  // "(g) 1/x"
        mnemonic = mnemonic.substr(1, 1) + " " + std::string(trim(mnemonic.substr(3)));
    const std::string small = small_label(mnemonic);
    const auto plain = qd_listing_name(model, small.empty() ? mnemonic : small);
    if (!plain) return found;
    const int key = small.empty() ? shift_key(model, mnemonic) : 0;
    auto spelled = qd_listing_further_names(without_zeros(*plain));
    spelled.insert(spelled.begin(), without_zeros(*plain));
    // The key INT computes interest, and the function of this name has the key INTG.
    if (const auto interest = names_[shift].known.find("SIMPLE INTEREST");
        !key && equal_ignoring_case(mnemonic, "INT") && interest != names_[shift].known.end())
        found.push_back(interest->second[0].place);
    // With a shift key in the text, the first round takes only instructions whose first code is
    // that key. If no spelling has one, the second round ignores the key.
    for (const bool shifted : {true, false}) {
        if (shifted && !key) continue;
        for (std::string name : spelled) {
            const auto all = names_[shift].known.find(upper_case(name));
            if (all == names_[shift].known.end()) continue;
            const size_t last = name.size() - 1;
            // A listing without capitals writes LBL A as "lbl a", so a last letter that stands
            // alone is raised before it is compared; "LBL f a" stays small.
            if (!capitals && small.empty() && last > 1 && name[last - 1] == ' ')
                name[last] = upper_case(name[last]);
            Places exact, any;
            for (const auto& one : all->second) {
                const bool fits =
                    !shifted || parse_integer(instructions_[one.place].codes[0], 10) == key;
                // With capitals an exact spelling counts even if its shift key differs. The first
                // instruction that does fit the key is then added below, so the caller gets both
                // readings.
                if (one.text == name && (fits || capitals)) exact.push_back(one.place);
                if (fits) any.push_back(one.place);
            }
            // "f LBL a" says two things, unless nothing is written in capitals.
            if (any.empty()) continue;
            const Places& best = exact.empty() ? any : exact;
            found.insert(found.end(), best.begin(), best.end());
            if (shifted && std::ranges::find(found, any[0]) == found.end()) found.push_back(any[0]);
            return found;
        }
    }
    return found;
}

step_sequence KeyedVocabulary::digits_of(std::string_view text) const {
    auto keys = words(text, " \t");
    // "3 . 1 4" is taken key by key, if each word is a number key; anything else must pass as a
    // written number.
    const bool spaced = keys.size() > 1 && std::ranges::all_of(keys, [](auto key) {
                            return has_word(number_keys, upper_case(key));
                        });
    if (!spaced) keys = keys_of_number(text);
    step_sequence steps;
    for (const auto key : keys) {
        const Places found = look_up(key, 0);
        // A key without a place, or with several, gives up the whole number, not just the key.
        if (found.size() != 1) return {};
        steps.push_back(step_at(found[0], 0));
    }
    return steps;
}

// "FF" on the HP-16C.
step_sequence KeyedVocabulary::hexadecimal_digits_of(std::string_view text) const {
    step_sequence steps;
    if (!model.starts_with("16c") || text.size() < 2 || all_digits(text)) return steps;
    for (const char& c : text) {
        if (!std::isxdigit(static_cast<unsigned char>(c))) return {};
        steps.push_back(step_at(look_up({&c, 1}, 0).front(), 0));
    }
    return steps;
}

// "f SIN", "LBL A" and "STO + 1" are two or three keys, "SIN" alone is short for the first.
std::vector<step_sequence> KeyedVocabulary::keys_of(std::string_view text,
                                                    std::span<const qd_program_step> before,
                                                    bool capitals) const {
    std::vector<step_sequence> all;
    const size_t shift = shift_of(before);
    // The whole text is tried as one function first; it is split into keys only if that finds
    // nothing and the model has shift keys as steps.
    for (const size_t place : look_up(text, shift, capitals))
        all.push_back({step_at(place, shift)});
    if (!all.empty() || shifts_of(model).size() == 1) return all;
    const auto begin_with = [&](const qd_program_step& key, std::string_view rest) {
        const std::string code = join(key.codes);
        if (!has_word(begin_functions, code) && (before.empty() || !has_word(go_on, code))) return;
        auto tails = keys_of(rest, {&key, 1}, capitals);
        if (auto digits = digits_of(rest); tails.empty() && !digits.empty())  // "DSP .2"
            tails.push_back(std::move(digits));
        for (auto& tail : tails) {
            tail.insert(tail.begin(), key);
            all.push_back(std::move(tail));
        }
    };
    const auto keys = words(text, " \t");
    // The longest beginning is tried first: "STO + 1" is tried as "STO +" and "1", then as "STO"
    // and "+ 1", where the call for the rest can split again. The first beginning that leads to
    // steps ends the search. The views from words() lie in text, so their ends can mark where to
    // cut.
    for (size_t count = keys.size(); all.empty() && count-- > 1;)
        for (const size_t place : look_up({text.begin(), keys[count - 1].end()}, shift, capitals))
            begin_with(step_at(place, shift), {keys[count].begin(), text.end()});
    if (!all.empty() || keys.size() != 1) return all;
    const auto name = qd_listing_name(model, text);  // "STO1"
    // The name has a blank now, so the second call has several words and does not come back here.
    if (name && name->find(' ') != name->npos) return keys_of(*name, before, capitals);
    // A lone name that only another shift has gets the key of that shift in front. This is tried
    // only if no shift key came before, or there would be two.
    for (size_t other = 1; shift == 0 && all.empty() && other < names_.size(); ++other)
        if (!look_up(text, other, capitals).empty())
            begin_with(coded({&shifts_of(model)[other], 1}).front(), text);
    return all;
}

// Of a number, and not of "STO 1" where that is two steps.
bool KeyedVocabulary::ends_with_digit(std::span<const qd_program_step> before) const {
    if (before.empty() || !has_word("0 1 2 3 4 5 6 7 8 9 .", before.back().text)) return false;
    // With one table of names "STO 1" is a single step, so a step that is just a digit belongs to
    // a number.
    if (names_.size() == 1 || before.size() == 1) return true;
    const std::string key = join(before[before.size() - 2].codes);
    return !has_word(begin_functions, key) && !has_word(go_on, key);
}

std::vector<step_sequence> KeyedVocabulary::named(std::string_view text,
                                                  std::span<const qd_program_step> before,
                                                  bool capitals) const {
    text = trim(text);
    // "LBL A:", but "2:" numbers a step.
    if (text.ends_with(':') && !all_digits(text.substr(0, text.size() - 1))) text.remove_suffix(1);
    // "RCL A u", as displays mark steps of USER mode.
    const size_t last = text.size() - std::min<size_t>(text.size(), 1);
    if (last > 0 && is_blank(text[last - 1]) && (text[last] == 'u' || text[last] == 'U'))
        return keys_of(std::string(trim(text.substr(0, text.size() - 1))) + " (USER)", before,
                       capitals);
    auto found = keys_of(text, before, capitals);
    // One number behind another could not be keyed in.
    if (found.empty() && !ends_with_digit(before)) {
        if (auto digits = digits_of(text); !digits.empty()) found.push_back(std::move(digits));
        if (auto digits = hexadecimal_digits_of(text); !digits.empty())
            found.push_back(std::move(digits));  // "1E3" can be either
    }
    return found;
}

step_sequence KeyedVocabulary::coded(std::span<const std::string_view> codes) const {
    qd_program_step step;
    // A "u" alone stays a code, because taking it off would leave none.
    step.user = codes.size() > 1 && (codes.back() == "u" || codes.front() == "u");
    if (step.user) codes = codes.back() == "u" ? codes.first(codes.size() - 1) : codes.subspan(1);
    if (codes.empty() || codes.size() > step_code_limit) return {};
    step.codes.assign(codes.begin(), codes.end());
    if (const auto place = qd_progmem_mnemonic_catalog_find(model, step))
        return {step_at(*place, 0)};
    // The keys A to F are 11 to 16 on some keyboards.
    for (auto& code : step.codes)
        if (const auto value = parse_integer(code, 10); value && *value >= 11 && *value <= 16)
            code = static_cast<char>('A' + *value - 11);
    // The letters come second, so a catalog that has 11 itself as a code wins. 11 becomes A and 16
    // becomes F; codes keeps the digits for the loop below.
    if (const auto place = qd_progmem_mnemonic_catalog_find(model, step))
        return {step_at(*place, 0)};
    if (shifts_of(model).size() == 1 || codes.size() == 1) return {};
    // One function, a step a key.
    step_sequence steps;
    // The same rule as in keys_of(): all keys but the last must want another one behind them, and
    // one that does not discards the whole row of codes.
    for (const auto& code : codes) {
        const bool last = &code == &codes.back();
        const auto key = coded({&code, 1});
        if (key.empty() || (!last && !has_word(begin_functions, join(key[0].codes)) &&
                            (steps.empty() || !has_word(go_on, join(key[0].codes)))))
            return {};
        const size_t shift = steps.empty() ? 0 : shift_of(steps);
        steps.push_back(key[0]);
        // coded() names a single key as if no shift came before, so the name is set again: a key
        // behind 31 gets its text from table 1.
        if (const auto place = qd_progmem_mnemonic_catalog_find(model, key[0]))
            steps.back() = step_at(*place, shift);
    }
    return steps;
}

std::string KeyedVocabulary::unread(int line) const {
    return format_text("Line %d: no keycode or mnemonic recognized for HP-%s.", line,
                       upper_case(model).c_str());
}
