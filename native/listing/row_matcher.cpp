#include "listing/row_matcher.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <mutex>

#include "base/text.h"
#include "base/words.h"
#include "listing/catalogue.h"
#include "listing/formats.h"
#include "listing/limits.h"
#include "listing/names.h"

namespace {
constexpr size_t field_limit = 64;
constexpr size_t mnemonic_limit = 127;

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

// The slot's letter and "-", if any, which the number loses.
char take_slot(std::string_view& number) {
    if (number.size() < 3 || number[1] != '-') return 0;
    const char letter = static_cast<char>(number[0] & ~0x20);
    if (letter < 'A' || letter > 'D') return 0;
    number.remove_prefix(2);
    return letter;
}
}  // namespace

struct RowMatcher::Field {
    std::string_view text;
    bool wide = false;  // the gap before it is two or more characters, or a tab
};

struct RowMatcher::Reading {
    int code = -1, name = -1;  // instructions
    int score = -1;
    int number = -1;
    bool several = false;  // instructions have this name
    bool tied = false;
    std::string mnemonic;
    int instruction() const { return code >= 0 ? code : name; }
};

struct RowMatcher::Names {
    std::vector<std::string> written;  // by instruction
    std::map<std::string, std::vector<size_t>> exact, any_case;

    void add(const std::string& name) {
        const size_t place = written.size();
        written.push_back(name);
        exact[without_zeros(name)].push_back(place);
        any_case[upper_case(without_zeros(name))].push_back(place);
    }
};

// Made once, as an import with errors reads its text many times.
const std::array<RowMatcher::Names, 3>& RowMatcher::names_of(std::string_view model,
                                                             bool rezirorev) {
    static std::mutex guard;
    static std::map<std::pair<std::string, bool>, std::array<Names, 3>> known;
    const std::lock_guard lock(guard);
    const auto [entry, is_new] = known.try_emplace({std::string(model), rezirorev});
    if (!is_new) return entry->second;
    constexpr std::string_view shifts[] = {"", "31", "32"};
    for (size_t shift = 0; shift < (model == "55" ? 3 : 1); ++shift)
        for (const auto& instruction : qd_progmem_mnemonic_catalog(model)) {
            std::string text = instruction.text;
            if (shift)
                if (const auto label =
                        qd_progmem_hp55_shift_label(instruction.codes[0], shifts[shift]);
                    !label.empty())
                    text = label;
            if (rezirorev) text = qd_format_rezirorev_name(model, text).value_or(text);
            entry->second[shift].add(qd_listing_name(model, text).value_or(text));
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
        gap = start + text.size();
        if (model_ == "97" && text.size() == 5 && text[2] == '-' && all_digits(text.substr(0, 2)) &&
            all_digits(text.substr(3))) {
            fields.push_back({text.substr(0, 2), wide});
            fields.push_back({text.substr(2), false});
        } else if (text.size() == 4 && text[3] == 'u' && all_digits(text.substr(0, 3))) {
            // As an HP-15C shows a step of its USER mode: "002u 44 11".
            fields.push_back({text.substr(0, 3), wide});
            fields.push_back({text.substr(3), true});
        } else {
            fields.push_back({text, wide});
        }
    }
    return fields;
}

// A name is compared exactly first: LBL A is not LBL a.
const std::vector<size_t>& RowMatcher::named(std::string_view mnemonic) const {
    static const std::vector<size_t> none;
    const auto plain = qd_listing_name(model_, mnemonic);
    if (!plain) return none;
    const auto& names = names_[shift_];
    const auto find = [&](const std::string& name) -> const std::vector<size_t>& {
        if (const auto exact = names.exact.find(name); exact != names.exact.end())
            return exact->second;
        const auto found = names.any_case.find(upper_case(name));
        return found == names.any_case.end() ? none : found->second;
    };
    const std::string name = without_zeros(*plain);
    if (const auto& found = find(name); !found.empty()) return found;
    for (const std::string& further : qd_listing_further_names(name))
        if (const auto& found = find(further); !found.empty()) return found;
    return none;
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
        const auto& last = end[-1].text;
        std::string_view text(first->text.data(),
                              static_cast<size_t>(last.data() + last.size() - first->text.data()));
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
    const bool speaks = std::any_of(reading.mnemonic.begin(), reading.mnemonic.end(), [](char c) {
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

void RowMatcher::read_pass(Reading& best, const std::vector<Field>& fields, size_t start, int base,
                           int number, bool first_is_number) const {
    const Field* first = fields.data() + start;
    const Field* end = fields.data() + fields.size();
    if (const int code = match_code(first, end); code >= 0)
        consider(best, code, end, end, base, number, false);
    consider(best, -1, first, end, base, number, false);
    for (const Field* split = first + 1; split < end; ++split) {
        const int weight = base + (split->wide ? 2 : 0);
        // A step number is no keycode beside a word that nobody knows.
        const bool allow_unknown = !(first_is_number && split == first + 1);
        if (const int code = match_code(first, split); code >= 0)
            consider(best, code, split, end, weight, number, allow_unknown);
        if (const int code = match_code(split, end); code >= 0)
            consider(best, code, first, split, weight, number, split->wide);
    }
}

std::string RowMatcher::codes_of(int instruction) const {
    const auto& step = instructions_[static_cast<size_t>(instruction)];
    return join(step.codes) + (step.user ? " u" : "");
}

bool RowMatcher::step_row(qd_program& program, std::string_view written, int line,
                          std::string& error) {
    std::string row(written);
    for (const std::string_view blank : {"\u00A0", "\u2009", "\u202F"})
        for (size_t at; (at = row.find(blank)) != row.npos;) row.replace(at, blank.size(), " ");
    const auto fields = fields_of(row);
    if (fields.empty()) return true;
    if (fields.size() > field_limit) {
        error = format_text("Line %d: too many listing fields.", line);
        return false;
    }
    shift_ = 0;
    if (model_ == "55" && !program.steps.empty()) {
        const auto& previous = program.steps.back().codes;
        shift_ = previous == std::vector<std::string>{"31"}   ? 1
                 : previous == std::vector<std::string>{"32"} ? 2
                                                              : 0;
    }

    std::string_view number = fields[0].text;
    const bool marked = number.ends_with('-') || number.ends_with('.') || number.ends_with(':');
    if (marked) number.remove_suffix(1);
    const char letter = take_slot(number);
    const bool numbered = fields.size() >= 2 && number.size() <= 4 && all_digits(number) &&
                          (!letter || model_ == "95c");
    const char row_slot = numbered && letter ? letter : slot;
    const int expected = count_of(row_slot) + 1;
    const int found = numbered ? static_cast<int>(*parse_integer(number, 10)) : -1;

    Reading best;
    if (numbered && (marked || letter || (found == expected && fields[1].wide))) {
        read_pass(best, fields, 1, 16, found);
    } else {
        read_pass(best, fields, 0, 0, -1, found == expected);
        if (numbered && numbers_reliable)
            read_pass(best, fields, 1, found == expected ? 12 : 0, found);
        else if (numbered && (found == expected || fields.size() > 2))
            read_pass(best, fields, 1, found == expected ? 4 : -1, found);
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
    const bool differ = best.code >= 0 && best.name >= 0 && best.code != best.name;
    if (best.tied || (best.several && (best.code < 0 || differ))) {
        error = format_text(
            "Line %d: ambiguous listing. Use a step number or mark the code and mnemonic columns "
            "with a tab.",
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
    if (best.number != -1 && best.number != count + 1) {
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
    step.number = best.number;
    step.bank = row_slot;
    step.text = cut_at_character(names_[shift_].written[place], step_text_limit);
    program.steps.push_back(std::move(step));
    slot = row_slot ? row_slot : slot;
    ++count;
    return true;
}
