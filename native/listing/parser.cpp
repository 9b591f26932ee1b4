/*
 * Turns the text of a listing into a program, line by line. A line loses its comment and is then
 * taken either as a header or as a step, whose fields are split into number, mnemonic and
 * keycodes. The model must come before the steps, also because it decides how "#" and some
 * keycodes are read. The first failure ends the parse with a reason, and no partial program is
 * returned.
 */
#include "listing/parser.h"

#include <algorithm>
#include <cctype>

#include "base/text.h"
#include "base/words.h"
#include "listing/limits.h"
#include "listing/text.h"

namespace {
constexpr size_t line_limit = 511;
constexpr size_t field_limit = 64;

bool hex_letter(char c) { return (c >= 'A' && c <= 'F') || (c >= 'a' && c <= 'f'); }

// Takes "5", "A", "42", "A1", ".5", "-12" and ".12", and ".A" on an HP-16C only. "AB" is none, as
// the second place needs a digit there.
bool is_keycode(std::string_view field, bool hp16c) {
    switch (field.size()) {
        case 1:
            return is_digit(field[0]) || hex_letter(field[0]);
        case 2:
            if (field[0] == '.') return is_digit(field[1]) || (hp16c && hex_letter(field[1]));
            return (is_digit(field[0]) || hex_letter(field[0])) && is_digit(field[1]);
        case 3:
            return (field[0] == '-' || field[0] == '.') && all_digits(field.substr(1));
        default:
            return false;
    }
}

// The HP-16C has a key "#B", after the shift key g.
bool is_count_bits(std::string_view line, size_t hash) {
    // Without a blank and something after it, "#B" starts a comment, since a step still needs its
    // keycodes.
    if (line.substr(hash, 2) != "#B" || hash + 2 >= line.size() || !is_blank(line[hash + 2]))
        return false;
    const auto before = words(line.substr(0, hash), " \t");
    // "012 g #B 42" and "g #B 42" have the key, but in "see g #B 42" the sign starts a comment.
    return !before.empty() && before.back() == "g" && (is_digit(line[0]) || before.size() == 1);
}

std::string_view without_comment(std::string_view line, bool hp16c) {
    size_t hash = line.find('#');
    if (hp16c && hash != line.npos && hash > 0 && is_count_bits(line, hash))
        hash = line.find('#', hash + 1);
    return trim(line.substr(0, hash));
}

struct Field {
    std::string_view text;
    int gap = 0;  // before it: a blank counts 1, a tab 2, a comma nothing
};

std::vector<Field> fields_of(std::string_view line) {
    std::vector<Field> fields;
    int gap = 0;
    for (size_t i = 0; i < line.size();) {
        if (line[i] == ' ' || line[i] == '\t' || line[i] == ',') {
            // The gap adds up over mixed separators, so a comma and a blank count 1, too little to
            // divide mnemonic from keycodes.
            gap += line[i] == ' ' ? 1 : line[i] == '\t' ? 2 : 0;
            ++i;
            continue;
        }
        const size_t end = std::min(line.find_first_of(" \t,", i), line.size());
        fields.push_back({line.substr(i, end - i), gap});
        i = end;
        gap = 0;
    }
    return fields;
}

// "012", "12.", "B-012-".
bool take_number(std::string_view field, qd_program_step& step) {
    while (!field.empty() && (field.back() == '-' || field.back() == '.')) field.remove_suffix(1);
    char bank = 0;
    // "B-012-" has lost its last dash by now, so B is the bank and 12 the number.
    if (field.size() >= 3 && field[1] == '-') {
        bank = upper_case(field[0]);
        if (bank < 'A' || bank > 'D') return false;
        field.remove_prefix(2);
    }
    if (!all_digits(field) || field.size() > 6) return false;
    // The step is changed only after all checks, so a field that is no number leaves it as it was.
    step.bank = bank;
    step.number = static_cast<int>(*parse_integer(field, 10));
    return true;
}

// Where the keycodes at the end of the fields begin.
size_t first_keycode(const std::vector<Field>& fields, size_t start, bool hp16c) {
    // Goes back from the end while fields look like keycodes, then seeks the last wide gap among
    // them. In "RCL 5  45 5" the digits reach back to the first 5, but the two blanks before 45
    // make the keycodes "45 5". The gap before the first field after the step number is not looked
    // at.
    size_t first = fields.size();
    while (first > start && is_keycode(fields[first - 1].text, hp16c)) --first;
    // A wide gap tells them from the digits of the mnemonic before.
    for (size_t i = fields.size(); i-- > std::max(first, start + 1);)
        if (fields[i].gap >= 2) return i;
    return first;
}

class Parser {
public:
    Parser(std::string_view text, std::string& error) : text_(text), error_(error) {}

    bool parse() {
        while (!text_.empty()) {
            const size_t end = std::min(text_.find('\n'), text_.size());
            ++line_;
            // The length is in bytes and includes blanks at the ends, as trimming comes later.
            if (end > line_limit) return fail("line %d is too long");
            if (!take(trim(text_.substr(0, end)))) return false;
            // The last line may have no line break, and the view must not be cut beyond its end.
            text_.remove_prefix(std::min(end + 1, text_.size()));
        }
        if (program.model.empty()) {
            error_ = "the listing has no \"model:\" line";
            return false;
        }
        if (program.steps.empty()) {
            error_ = "the listing has no steps";
            return false;
        }
        return true;
    }
    qd_program program;

private:
    bool fail(const char* message) {
        error_ = message;
        // The message must contain "%d", or the replacement below throws.
        const size_t place = error_.find("%d");
        error_.replace(place, 2, std::to_string(line_));
        return false;
    }

    bool take(std::string_view line) {
        // This needs the line before its comment is cut off. After the first step, comments are
        // not looked at.
        if (program.steps.empty() && line.starts_with('#'))
            qd_program_translation_comment(program, comment_text(line));
        line = without_comment(line, hp16c());
        if (line.empty()) return true;
        const size_t colon = line.find(':');
        // A header begins with a letter, so a step that begins with its number may have a colon.
        const bool header =
            std::isalpha(static_cast<unsigned char>(line[0])) && colon != line.npos && colon > 0;
        return header ? take_header(line.substr(0, colon), trim(line.substr(colon + 1)))
                      : take_step(line);
    }

    bool take_header(std::string_view name, std::string_view value) {
        if (name == "model")
            set_model(program, value);
        else if (name == "title")
            set_title(program, value);
        else if (name == "source")
            add_source(program, value);
        else {
            error_ =
                format_text("line %d: unknown header \"%s\"", line_, std::string(name).c_str());
            return false;
        }
        return true;
    }

    bool take_step(std::string_view line) {
        if (program.model.empty()) return fail("line %d: the listing must start with \"model:\"");
        if (program.steps.size() == program_step_limit) {
            error_ = format_text("line %d: more than %d steps", line_, program_step_limit);
            return false;
        }
        auto fields = fields_of(line);
        if (fields.size() > field_limit) return fail("line %d: too many fields");
        qd_program_step step;
        step.line = line_;
        // A "u" that is the only field is no mark and is left to fail for want of a keycode.
        if (fields.size() >= 2 && fields.back().text == "u") {
            step.user = true;
            fields.pop_back();
        }
        // A lone "12" is a keycode, not a number. With two fields or more a leading number is the
        // step's: "45 11" is step 45 with keycode 11.
        const size_t start = fields.size() >= 2 && take_number(fields[0].text, step) ? 1 : 0;
        const size_t first = first_keycode(fields, start, hp16c());
        if (first == fields.size()) return fail("line %d: no keycodes");
        if (fields.size() - first > step_code_limit) {
            error_ = format_text("line %d: more than %d keycodes", line_, step_code_limit);
            return false;
        }
        for (size_t i = start; i < fields.size(); ++i) {
            // Fields of the mnemonic are joined by one blank each, whatever stood between them. It
            // may be empty, while keycodes may not.
            if (i >= first)
                step.codes.emplace_back(fields[i].text);
            else
                step.text += (i > start ? " " : "") + std::string(fields[i].text);
        }
        // A long mnemonic is shortened, where too many keycodes are an error.
        step.text = cut_at_character(step.text, step_text_limit);
        program.steps.push_back(std::move(step));
        return true;
    }

    // Asked anew for each line, so it holds only from the line after the model on.
    bool hp16c() const { return program.model == "16c" || program.model == "16c-extended"; }

    std::string_view text_;
    std::string& error_;
    int line_ = 0;
};
}  // namespace

std::optional<qd_program> parse_listing(std::string_view text, std::string& error) {
    Parser parser(text, error);
    if (!parser.parse()) return std::nullopt;
    return std::move(parser.program);
}
