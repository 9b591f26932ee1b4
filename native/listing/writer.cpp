/*
 * Writes a program as a listing, and brings the comments about a card into their normal form.
 * qd_listing_text puts the header fields first and then one row from qd_listing_step for each
 * step; if one row cannot be written, there is no listing at all. The widths of the rows come from
 * a table by model. qd_listing_card_field works apart from this on single lines, with the caller
 * keeping `seen` from one line to the next.
 */
#include "listing/writer.h"

#include <algorithm>
#include <cctype>

#include "base/json.h"
#include "base/text.h"
#include "base/words.h"
#include "listing/catalog.h"
#include "listing/names.h"
#include "listing/text.h"

namespace {
// Where the columns of a model's rows end.
struct Columns {
    std::string_view models;  // whole names
    std::string_view begin;   // or all that begin so
    size_t number = 2;
    // With 0, a step that has keycodes is refused, since they cannot fit.
    size_t codes = 8;
};
// The first row that matches counts; a model without one gets the widths 2 and 8 from above.
constexpr Columns columns[] = {
    {"", "41", 2, 0},  {"65", "", 2, 5},          {"11c 34c 67 95c", "", 3, 8},
    {"", "15c", 3, 8}, {"", "16c", 3, 8},         {"97", "", 3, 9},
    {"55", "", 2, 3},  {"10c 33e 33c", "", 2, 7}, {"", "75", 2, 0},
};
Columns columns_of(std::string_view model) {
    // Every name starts with an empty text, so without the check for it the row of the HP-65 would
    // match nearly every model.
    for (const auto& row : columns)
        if (has_word(row.models, model) || (!row.begin.empty() && model.starts_with(row.begin)))
            return row;
    return {};
}

// A name's place here is its bit in `seen`, so "card" has to stay first.
constexpr std::string_view card_fields[] = {
    "card",
    "card.id",
    "card.title",
    "card.edge-code",
    "card.help",
    "card.key.A.normal",
    "card.key.B.normal",
    "card.key.C.normal",
    "card.key.D.normal",
    "card.key.E.normal",
    "card.key.A.shifted",
    "card.key.B.shifted",
    "card.key.C.shifted",
    "card.key.D.shifted",
    "card.key.E.shifted",
};
}  // namespace

std::string qd_listing_field(std::string_view name, std::string_view value) {
    // A line break would put the remainder of the value on a line of its own, outside of the
    // comment.
    if (value.find_first_of("\r\n") != value.npos) return "";
    return "# " + std::string(name) + ": " + std::string(value) + "\n";
}

std::string qd_listing_json_field(std::string_view name, std::string_view value) {
    std::string text = "\"";
    // Line breaks are escaped here, so qd_listing_field does not turn the value away. Bytes of
    // UTF-8 above 0x7F pass unchanged; the cast to unsigned keeps them from counting as control
    // characters.
    for (const char c : value) {
        if (c == '"' || c == '\\')
            text += std::string("\\") + c;
        else if (c == '\n' || c == '\r' || c == '\t')
            text += c == '\n' ? "\\n" : c == '\r' ? "\\r" : "\\t";
        else if (static_cast<unsigned char>(c) < 0x20)
            text += format_text("\\u%04x", static_cast<unsigned>(c));
        else
            text += c;
    }
    return qd_listing_field(name, text + '"');
}

std::optional<std::string> qd_listing_card_field(std::string_view line, unsigned& seen) {
    for (size_t i = 0; i < std::size(card_fields); ++i) {
        const auto name = card_fields[i];
        auto value = qd_listing_field_value(line, name);
        if (!value) continue;
        // The line "card" comes first and says which calculator the others are for.
        if (seen & 1u << i || (i > 0 && !(seen & 1))) return std::nullopt;
        // Set before the value is checked, so a field with a bad value cannot be given a second
        // time.
        seen |= 1u << i;
        if (name == "card")
            return *value == "hp65" ? std::optional(qd_listing_field(name, *value)) : std::nullopt;
        // Written back as a number, which drops leading zeros: "007" becomes "7".
        if (name == "card.edge-code") {
            const auto code = all_digits(*value) ? parse_integer(*value, 10) : std::nullopt;
            if (!code || *code < 1 || *code > 799) return std::nullopt;
            return qd_listing_field(name, std::to_string(*code));
        }
        // Reading the value and escaping it anew gives one spelling to texts that were escaped in
        // different ways.
        const auto text = read_json(*value);
        if (!text || !text->is_string()) return std::nullopt;
        const std::string plain = *text;
        return plain.find('\0') == plain.npos ? std::optional(qd_listing_json_field(name, plain))
                                              : std::nullopt;
    }
    return std::nullopt;
}

std::optional<std::string> qd_listing_step(std::string_view model, const qd_program_step& step,
                                           int number, size_t count) {
    const Columns widths = columns_of(model);
    // The size of the program decides, not the step's own number, so the rows line up: step 5 of
    // 120 is "005".
    const bool wide = count > 99 && (widths.codes == 0 || model == "65");
    // The braces make a text of two characters, "B-". Parentheses would take the letter as a count
    // of dashes.
    std::string row = step.bank ? std::string{step.bank, '-'} : "";
    row += format_text("%0*d ", static_cast<int>(wide ? 3 : widths.number), number);
    // A step without keycodes is written by its name alone, which has to be printable ASCII.
    if (step.codes.empty()) {
        const auto text = qd_listing_hp41_name(step.text, true);
        if (!text || text->empty() ||
            std::any_of(text->begin(), text->end(), [](char c) { return c < ' ' || c > '~'; }))
            return std::nullopt;
        return row + *text + "\n";
    }
    const auto name = qd_listing_name(model, step.text);
    if (!name) return std::nullopt;
    std::string codes = join(step.codes);
    const bool hp16c = model.starts_with("16c");
    if (hp16c) codes = upper_case(codes);
    // Three codes with blanks between them become "42,21,11", which just fills a width of 8. On
    // the HP-12C only the first blank changes: "43,33 00".
    if (step.codes.size() == 3) {
        const bool commas = model == "11c" || model.starts_with("15c") || hp16c;
        if (commas) std::replace(codes.begin(), codes.end(), ' ', ',');
        if (model == "12c") codes[codes.find(' ')] = ',';
    }
    if (step.user) codes += " u";
    // The " u" counts, too: "44 11 u" has 7 characters and fits into 8. This test must precede the
    // resize, which would cut longer codes short without a word.
    if (codes.size() > widths.codes) return std::nullopt;
    codes.resize(widths.codes, ' ');
    return row + codes + "  " + *name + "\n";
}

std::optional<std::string> qd_listing_text(const qd_program& program) {
    std::string text = qd_listing_field("model", program.model);
    if (!program.title.empty()) text += qd_listing_field("title", program.title);
    for (const auto& source : program.sources) text += qd_listing_field("source", source);
    if (program.keyboard_statistics) text += qd_listing_field("keyboard-statistics", "yes");
    // 0 stands for a limit that was not given.
    if (program.indirect_index_max)
        text += qd_listing_field("indirect-index-max", std::to_string(program.indirect_index_max));
    int number = 0;
    char bank = 0;
    for (size_t place = 0; place < program.steps.size(); ++place) {
        // A copy, as its text is replaced by the name for this place and the program stays as it
        // is.
        qd_program_step step = program.steps[place];
        step.text = step_name(program, place);
        // Numbers begin at 1 again in each new bank: two steps in A and one in B are A-001, A-002
        // and B-001. A step without a bank counts on.
        if (step.bank && step.bank != bank) number = 0;
        if (step.bank) bank = step.bank;
        const auto row = qd_listing_step(program.model, step, ++number, program.steps.size());
        if (!row) return std::nullopt;
        text += *row;
    }
    return text;
}
