#include "listing/row_matcher.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <mutex>

#include "base/keyboards.h"
#include "base/text.h"
#include "base/words.h"
#include "listing/catalog.h"
#include "listing/formats.h"
#include "listing/hp65.h"
#include "listing/limits.h"
#include "listing/names.h"
#include "listing/step_numbers.h"

namespace {
constexpr size_t field_limit = 64;
constexpr size_t mnemonic_limit = 127;
constexpr size_t longest_name = 40;  // and some blanks
constexpr size_t row_of_steps = 12;  // what has more words is a sentence

// What a reading of a row is worth.
constexpr int both_agree = 48;
constexpr int one_alone = 30;
constexpr int both_differ = 22;
constexpr int unknown_mnemonic = 12;  // and the number of keycodes

// "STO 01" is "STO 1".
std::string without_zeros(std::string name) {
    const size_t last = name.rfind(' ') + 1;
    while (last > 0 && last + 1 < name.size() && name[last] == '0' && is_digit(name[last + 1]))
        name.erase(last, 1);
    return name;
}

bool is_code(std::string_view field) {
    if (field.ends_with(':')) field.remove_suffix(1);
    if (field.empty() || field.size() > 3) return false;
    const bool sign = field[0] == '-' || field[0] == '.';
    const auto rest = field.substr(sign ? 1 : 0);
    if (all_digits(rest)) return true;
    const char letter = rest.empty() ? '\0' : static_cast<char>(rest[0] & ~0x20);
    return letter >= 'A' && letter <= 'F' &&
           (rest.size() == 1 || (rest.size() == 2 && is_digit(rest[1])));
}

// "42.21.11", as calculators show it whose decimal point is a comma.
bool is_shown_with_points(std::string_view text) {
    const auto codes = words(text, ".");
    return codes.size() > 1 && !text.starts_with('.') && codes[0].size() == 2 &&
           (codes.size() > 2 || codes[1].size() == 2) && std::ranges::all_of(codes, all_digits);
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
}  // namespace

struct RowMatcher::Reading {
    int code = -1, name = -1;  // instructions
    int score = -1;
    int number = -1;
    bool several = false;  // instructions have this name
    bool tied = false;
    bool second_step = false;  // stands in the same row
    std::string mnemonic;
    int instruction() const { return code >= 0 ? code : name; }
};

struct RowMatcher::Names {
    std::vector<std::string> written;  // by instruction
    std::map<std::string, std::vector<size_t>> exact, any_case;

    void add(const std::string& name) {
        written.push_back(name);
        also(name);
    }
    // Another name of the instruction that was added last.
    void also(const std::string& name) {
        exact[without_zeros(name)].push_back(written.size() - 1);
        any_case[upper_case(without_zeros(name))].push_back(written.size() - 1);
    }
};

std::vector<std::string_view> shifts_of(std::string_view model) {
    if (model == "55") return {"", "31", "32"};
    if (model == "65") return {"", "31", "32", "35"};
    return {""};
}

// Made once, as an import with errors reads its text many times.
const std::vector<RowMatcher::Names>& RowMatcher::names_of(std::string_view model, bool rezirorev) {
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
            names.add(qd_listing_name(model, text).value_or(text));
            if (model == "65" && instruction.codes.size() == 1)
                for (const auto legend : qd_hp65_legends(instruction.codes[0], shift))
                    names.also(qd_listing_name(model, legend).value_or(""));
        }
    }
    return entry->second;
}

RowMatcher::RowMatcher(std::string_view model, bool rezirorev)
    : model_(model),
      instructions_(qd_progmem_mnemonic_catalog(model)),
      names_(names_of(model, rezirorev)) {}

std::vector<RowMatcher::Field> RowMatcher::fields_of(std::string_view row) const {
    std::vector<Field> fields;
    size_t gap = 0;
    for (const auto text : words(row, " \t,")) {
        const auto start = static_cast<size_t>(text.data() - row.data());
        const bool wide = start - gap >= 2 || (start > gap && row[gap] == '\t');
        const bool apart = wide && row.substr(gap, start - gap).find(',') == row.npos;
        gap = start + text.size();
        // "15-02", and on the HP-97 "16-35", where the second key is -35.
        const size_t dash = text.find('-');
        if (dash != text.npos && all_digits(text.substr(0, dash)) &&
            all_digits(text.substr(dash + 1))) {
            fields.push_back({text.substr(0, dash), wide, apart});
            fields.push_back({text.substr(dash + (model_ != "97"))});
        } else if (is_shown_with_points(text) && !names_alone_) {
            for (const auto code : words(text, "."))
                fields.push_back({code, wide && code.data() == text.data(),
                                  apart && code.data() == text.data()});
        } else {
            fields.push_back({text, wide, apart});
        }
    }
    return fields;
}

// A name is compared exactly first: LBL A is not LBL a. Where the shift key is written, too, it
// chooses between functions of one name: g INT and f INT.
const std::vector<size_t>& RowMatcher::named(std::string_view written) const {
    static const std::vector<size_t> none;
    if (written.size() > longest_name) return none;
    const auto [known, is_new] = found_[shift_].try_emplace(std::string(written));
    if (is_new) known->second = look_up(written);
    return known->second;
}

std::vector<size_t> RowMatcher::look_up(std::string_view written) const {
    std::string mnemonic(trim(written));
    const auto keys = words(mnemonic);
    if (!capitals_ && keys.size() == 2 && keys[0].size() > 1 && has_word("a b c d e i", keys[1]))
        mnemonic.back() = static_cast<char>(mnemonic.back() & ~0x20);
    const auto plain = qd_listing_name(model_, mnemonic);
    if (!plain) return {};
    const auto& names = names_[shift_];
    const int shift = shift_key(model_, mnemonic);
    const auto find = [&](const std::string& name, bool shifted) {
        std::vector<size_t> found;
        if (const auto exact = names.exact.find(name); exact != names.exact.end())
            found = exact->second;
        else if (const auto any = names.any_case.find(upper_case(name));
                 any != names.any_case.end())
            found = any->second;
        if (shifted)
            std::erase_if(found, [&](size_t place) {
                return parse_integer(instructions_[place].codes[0], 10) != shift;
            });
        return found;
    };
    std::vector<std::string> spelled = qd_listing_further_names(without_zeros(*plain));
    spelled.insert(spelled.begin(), without_zeros(*plain));
    for (const bool shifted : {true, false}) {
        if (shifted && !shift) continue;
        for (const std::string& name : spelled)
            if (auto found = find(name, shifted); !found.empty()) return found;
    }
    return {};
}

std::string_view RowMatcher::text_of(const Field* first, const Field* end) {
    const auto& last = end[-1].text;
    return {first->text.data(),
            static_cast<size_t>(last.data() + last.size() - first->text.data())};
}

int RowMatcher::match_code(const Field* first, const Field* end) const {
    qd_program_step step;
    if (end - first > 1 && end[-1].text == "u") {
        step.user = true;
        --end;
    } else if (end - first > 1 && first->text == "u") {
        step.user = true;
        ++first;
    }
    if (first == end || end - first > step_code_limit) return -1;
    for (const Field* field = first; field != end; ++field) {
        if (!is_code(field->text)) return -1;
        step.codes.emplace_back(field->text.substr(0, field->text.find(':')));
    }
    if (const auto place = qd_progmem_mnemonic_catalog_find(model_, step))
        return static_cast<int>(*place);
    // The keys A to F are 11 to 16 on some keyboards.
    for (auto& code : step.codes)
        if (const auto value = parse_integer(code, 10); value && *value >= 11 && *value <= 16)
            code = static_cast<char>('A' + *value - 11);
    const auto place = qd_progmem_mnemonic_catalog_find(model_, step);
    return place ? static_cast<int>(*place) : -1;
}

void RowMatcher::consider(Reading& best, int code, const Field* first, const Field* end, int base,
                          int number, bool allow_unknown) const {
    Reading reading;
    reading.code = code;
    reading.number = number;
    if (first != end) {
        std::string_view text = text_of(first, end);
        if (text.size() > 1 && text.ends_with(':')) text.remove_suffix(1);
        if (text.size() > mnemonic_limit) return;
        reading.mnemonic = text;
        const auto& found = named(text);
        const bool agree =
            std::find(found.begin(), found.end(), static_cast<size_t>(code)) != found.end();
        if (agree)
            reading.name = code;
        else if (!found.empty())
            reading.name = static_cast<int>(found.front());
        // The mark beside the keycodes says it all: "45 11 u  RCL A".
        if (code >= 0 && reading.name >= 0 && instructions_[static_cast<size_t>(code)].user &&
            instructions_[static_cast<size_t>(code)].codes ==
                instructions_[static_cast<size_t>(reading.name)].codes)
            reading.name = code;
        reading.several = found.size() > 1;
    }
    // What begins with a keycode is no mnemonic, but a row of another model.
    // Nor has a digit another name than its own.
    const bool digit = code >= 0 && instructions_[static_cast<size_t>(code)].codes.size() == 1 &&
                       all_digits(instructions_[static_cast<size_t>(code)].text);
    const bool speaks = !digit &&
                        !(first != end && is_code(first->text) && is_digit(first->text.back())) &&
                        std::ranges::any_of(reading.mnemonic, [](char c) {
                            return std::isalpha(static_cast<unsigned char>(c)) || (c & 0x80);
                        });
    if (code >= 0 && reading.name == code)
        reading.score = base + both_agree;
    else if (code < 0 && reading.name >= 0)
        reading.score = base + one_alone;
    else if (code >= 0 && first == end)
        reading.score = base + one_alone;
    else if (code >= 0 && reading.name >= 0)
        reading.score = base + both_differ;
    else if (code >= 0 && allow_unknown && speaks)
        reading.score =
            base + unknown_mnemonic + static_cast<int>(instructions_[code].codes.size());
    else
        return;
    if (reading.score > best.score)
        best = reading;
    else if (reading.score == best.score &&
             (reading.instruction() != best.instruction() || reading.number != best.number))
        best.tied = true;
}

void RowMatcher::read_fields(Reading& best, const Field* first, const Field* end, int base,
                             int number, bool first_is_number) const {
    if (const int code = match_code(first, end); code >= 0)
        consider(best, code, end, end, base, number, false);
    consider(best, -1, first, end, base, number, false);
    for (const Field* split = first + 1; split < end; ++split) {
        const int weight = base + (split->wide ? 2 : 0);
        // A step number is no keycode beside a word that nobody knows, and a letter is none.
        const bool allow_unknown =
            !(split == first + 1 && (first_is_number || !is_digit(first->text.back())));
        if (const int code = match_code(first, split); code >= 0)
            consider(best, code, split, end, weight, number, allow_unknown);
        if (const int code = match_code(split, end); code >= 0)
            consider(best, code, first, split, weight, number, split->wide);
    }
}

bool RowMatcher::is_step(std::string_view row) const {
    const auto numbered = take_step_number(model_, row);
    const auto fields = fields_of(numbered.rest);
    Reading reading;
    if (!fields.empty())
        read_fields(reading, fields.data(), fields.data() + fields.size(), 0, -1, true);
    return reading.score >= one_alone;
}

bool RowMatcher::are_steps(const Field* first, const Field* end) const {
    const auto count = static_cast<size_t>(end - first);
    if (count > row_of_steps) return false;
    std::array<bool, row_of_steps + 1> begins{true};  // where a step can begin
    for (size_t from = 0; from < count; ++from)
        for (size_t to = from + 1; begins[from] && to <= count; ++to)
            if (!begins[to]) begins[to] = is_step(text_of(first + from, first + to));
    return begins[count];
}

// Where the whole row says nothing, what stands apart at its end is a comment.
void RowMatcher::read_pass(Reading& best, const std::vector<Field>& fields, int base, int number,
                           bool first_is_number) const {
    if (fields.empty()) return;
    const Field* first = fields.data();
    const Field* end = first + fields.size();
    // "001 - LBL A": the dash belongs to the number.
    const bool dash = number >= 0 && fields.size() > 1 && first->text == "-";
    const auto read = [&](const Field* last, int worth) {
        read_fields(best, first, last, worth, number, first_is_number);
        if (dash && last > first + 1) read_fields(best, first + 1, last, worth, number);
    };
    read(end, base);
    for (const Field* cut = end - 1; best.score < base + both_differ && cut > first; --cut) {
        const bool apart = cut->apart || cut->text.starts_with("--") ||
                           std::string_view("([{/'<").find(cut->text[0]) != std::string_view::npos;
        const bool speaks =
            std::any_of(cut, end, [](const Field& field) { return !is_code(field.text); });
        if (!apart || !speaks) continue;
        Reading shorter;
        std::swap(best, shorter);
        read(cut, base);
        if (best.name < 0)
            std::swap(best, shorter);
        else
            best.second_step = are_steps(cut, end);
    }
}

std::string RowMatcher::codes_of(int instruction) const {
    const auto& step = instructions_[static_cast<size_t>(instruction)];
    return join(step.codes) + (step.user ? " u" : "");
}

bool RowMatcher::single_step(qd_program& program, std::string_view row, int line,
                             std::string& error) {
    const auto whole = fields_of(row);
    if (whole.empty()) return true;
    if (whole.size() > field_limit) {
        error = format_text("Line %d: too many listing fields.", line);
        return false;
    }
    shift_ = shift_before(program);
    const auto numbered = take_step_number(model_, row);
    const char row_slot = numbered.slot ? numbered.slot : slot;
    const int expected = count_of(row_slot) + 1;
    last_number_ = numbered.number;
    const bool sure = numbered.number >= 0 && (numbered.marked || numbers_reliable);
    Reading best;
    if (sure) read_pass(best, fields_of(numbered.rest), 1, numbered.number);
    if (!numbered.marked && (best.score < 0 || numbered.number != expected))
        read_pass(best, whole, 0, -1, numbered.number == expected);
    if (!sure && numbered.number >= 0 && best.score < 0) {
        read_pass(best, fields_of(numbered.rest), 0, numbered.number);
        if (best.name < 0) best = {};  // all of them are keycodes, of no step here
    }
    return decide(program, best, line, row_slot, error);
}

bool RowMatcher::decide(qd_program& program, const Reading& best, int line, char row_slot,
                        std::string& error) {
    if (best.score < 0) {
        error = format_text("Line %d: no keycode or mnemonic recognized for HP-%s.", line,
                            upper_case(model_).c_str());
        return false;
    }
    known_ = true;
    const bool differ = best.code >= 0 && best.name >= 0 && best.code != best.name;
    if (best.tied || (best.several && (best.code < 0 || differ))) {
        error = format_text(
            "Line %d: ambiguous listing. Use a step number or mark the code and mnemonic columns "
            "with a tab.",
            line);
        return false;
    }
    if (best.second_step) {
        error = format_text(
            "Line %d holds more than one step. Write each in a line of its own, and \"#\" before "
            "comments.",
            line);
        return false;
    }
    const auto place = static_cast<size_t>(best.instruction());
    if (differ) {
        error = format_text(
            "Line %d: listing has keycode %s, which is %s, but the mnemonic %s, which is keycode "
            "%s, "
            "was given instead.",
            line, codes_of(best.code).c_str(), names_[shift_].written[place].c_str(),
            best.mnemonic.c_str(), codes_of(best.name).c_str());
        return false;
    }
    int& count = count_of(row_slot);
    const bool row_counted = rows_counted_ && best.number == rows_ + 1;
    if (best.number != -1 && best.number != count + 1 && !row_counted) {
        error = format_text("Line %d: expected step %d, found %d.", line, count + 1, best.number);
        return false;
    }
    if (best.name < 0 && !best.mnemonic.empty() && ++unrecognized == 1)
        program.warning = format_text("Line %d: unrecognized mnemonic %s. Used keycode %s (%s).",
                                      line, best.mnemonic.c_str(), codes_of(best.code).c_str(),
                                      names_[shift_].written[place].c_str());
    if (program.steps.size() == program_step_limit) {
        error = format_text("Line %d: listing exceeds %d steps.", line, program_step_limit);
        return false;
    }
    qd_program_step step = instructions_[place];
    step.line = line;
    step.number = row_counted ? -1 : best.number;
    step.bank = row_slot;
    step.text = cut_at_character(names_[shift_].written[place], step_text_limit);
    program.steps.push_back(std::move(step));
    slot = row_slot ? row_slot : slot;
    ++count;
    return true;
}
