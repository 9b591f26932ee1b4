/*
 * Turns two kinds of foreign program text into a qd_program: a JSON object with its steps under
 * PRG, and an HP-65 listing headed PROG. The JSON functions share one string_view and cut from its
 * front what they have read, so each call begins where the last one stopped. RlmFile gathers the
 * model and the steps, which read_rlm_program writes out as a listing for qd_program_read_listing.
 * read_prog_listing gathers its rows as text for the HP-65 code readers and then gives the steps
 * their line numbers.
 */
#include "listing/foreign_readers.h"

#include <array>

#include "base/text.h"
#include "base/words.h"
#include "listing/hp65.h"
#include "listing/notes.h"
#include "listing/reader.h"
#include "listing/text.h"
#include "listing/writer.h"

namespace {
// The deepest nesting that json_skip follows in a value, which bounds its recursion.
constexpr int json_depth = 20;
constexpr size_t rlm_code_limit = 31;

void skip_blanks(std::string_view& text) {
    // Text of nothing but blanks gives npos here, and the min turns that into removing all of it.
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
}
// Even when this returns false the leading blanks are gone, so a caller may go on to try another
// character.
bool take(std::string_view& text, char c) {
    skip_blanks(text);
    if (!text.starts_with(c)) return false;
    text.remove_prefix(1);
    skip_blanks(text);
    return true;
}

bool json_skip(std::string_view& text, int depth = 0);

// The members of an object, or the values of an array; `member` reads one value.
template <typename Member>
bool json_members(std::string_view& text, Member member) {
    // `member` gets only the name and must itself move the same `text` past the value, as the
    // lambdas below do by holding it by reference. A false from it ends the reading at once.
    if (!take(text, '{')) return false;
    if (take(text, '}')) return true;
    do {
        const auto name = qd_listing_json_string(text);
        if (!name || !take(text, ':') || !member(*name)) return false;
    } while (take(text, ','));
    return take(text, '}');
}

bool json_skip(std::string_view& text, int depth) {
    skip_blanks(text);
    if (depth > json_depth || text.empty()) return false;
    if (text[0] == '{')
        return json_members(text, [&](const std::string&) { return json_skip(text, depth + 1); });
    if (text[0] == '"') return qd_listing_json_string(text).has_value();
    if (take(text, '[')) {
        if (take(text, ']')) return true;
        do {
            if (!json_skip(text, depth + 1)) return false;
        } while (take(text, ','));
        return take(text, ']');
    }
    // A bare word ends before a blank, comma or closing bracket, which stays in `text` for the
    // caller: of "12,3" it takes "12".
    const size_t end = std::min(text.find_first_of(" \t\r\n,]}"), text.size());
    const auto word = text.substr(0, end);
    text.remove_prefix(end);
    return word == "true" || word == "false" || word == "null" || parse_number(word);
}

struct RlmFile {
    std::string model;
    std::array<std::string, program_step_limit + 1> steps;
    bool program = false, known = false, more = false;

    bool read(std::string_view text) {
        skip_blanks(text);
        const bool whole = json_members(text, [&](const std::string& name) {
            if (name == "PRG") return take_program(text);
            if (name == "ID" || name == "TYPE" || name == "LOGIC") return take_model(text);
            more = true;
            return json_skip(text);
        });
        skip_blanks(text);
        // `known` tells that a model member was there, not that it named a model; read_rlm_program
        // may still fill that in. Anything but blanks after the object fails the file.
        return whole && text.empty() && program && known;
    }

private:
    bool take_program(std::string_view& text) {
        // A second PRG is refused, so the strings in `steps` are still empty when they are filled
        // below.
        if (program) return false;
        program = true;
        std::array<bool, program_step_limit + 1> seen{};
        return json_members(text, [&](const std::string& name) {
            const auto codes = qd_listing_json_string(text);
            if (!all_digits(name) || name.size() > 3 || !codes || codes->size() > rlm_code_limit)
                return false;
            const auto step = static_cast<size_t>(*parse_integer(name, 10));
            // Step 0 must have empty codes and the other steps must not. `seen` goes by number, so
            // "1" after "001" is refused as a duplicate.
            if (step > program_step_limit || seen[step] || codes->empty() != (step == 0))
                return false;
            seen[step] = true;
            // Bars part the keycodes in the file and blanks do in a listing: "42|21|11" becomes
            // "42 21 11".
            for (const char c : *codes) steps[step] += c == '|' ? ' ' : c;
            return true;
        });
    }

    bool take_model(std::string_view& text) {
        // A value that is no string is skipped but still counts as a model member.
        known = true;
        skip_blanks(text);
        if (!text.starts_with('"')) return json_skip(text);
        auto value = qd_listing_json_string(text);
        if (!value) return false;
        for (char& c : *value) c = static_cast<char>(c >= 'A' && c <= 'Z' ? c | 0x20 : c);
        for (const char* named : {"11c", "12c", "15c"}) {
            if (value->find(named) == value->npos) continue;
            // ID, TYPE and LOGIC share `model`: they may name the same one again, but "11C" in one
            // and "15C" in another fail the file.
            if (!model.empty() && model != named) return false;
            model = named;
        }
        return true;
    }
};
}  // namespace

std::optional<qd_program> read_rlm_program(std::string_view text, std::string_view model,
                                           bool draft, std::string& error) {
    RlmFile file;
    bool good = file.read(text);
    // The file's own model goes first. The caller's fills in only when the file names none, cut to
    // three characters so that a longer name beginning with "15c" becomes "15c".
    if (file.model.empty() && (model == "11c" || model == "12c" || model.starts_with("15c")))
        file.model = model.substr(0, 3);
    good = good && !file.model.empty();
    if (!good) {
        error =
            "Invalid RLM program. Expected a supported Voyager model and a PRG object with "
            "numbered "
            "key codes.";
        return std::nullopt;
    }
    std::string listing = qd_listing_field("model", file.model);
    // Steps that the file leaves out get no row, and the others keep their numbers, as in "001  42
    // 21 11".
    for (size_t step = 1; step < file.steps.size(); ++step)
        if (!file.steps[step].empty())
            listing += format_text("%03zu  %s\n", step, file.steps[step].c_str());
    auto program = qd_program_read_listing(listing, model, draft, error);
    if (program && file.more && program->warning.empty())
        program->warning = "Read the RLM program. Register and mode data were left in the file.";
    return program;
}

std::optional<qd_program> read_prog_listing(std::string_view text, std::string_view model,
                                            bool draft, std::string& error) {
    if (!model.empty() && model != "65") {
        error = "The PROG listing is for the HP-65.";
        return std::nullopt;
    }
    std::string header, warning;
    // On failure `warning` holds the reason, which becomes the error; otherwise it is kept for the
    // finished program.
    if (!qd_listing_hp65_legacy_notes(text, header, warning)) {
        error = warning;
        return std::nullopt;
    }
    std::string codes;
    std::vector<int> line_numbers;
    bool counted = false;
    for (ListingLines lines(text); lines.next();) {
        const auto line = lines.line();
        if (words(line, " \t").front() == "END") break;
        if (line.starts_with('#') || line.starts_with(';')) continue;
        const auto row = trim(line.substr(0, inline_comment(line)));
        codes += row;
        // Joins the two rows into one: "PROG" and then "12" give "PROG 12\n".
        if (row == "PROG") {  // its count stands on the next line
            codes += ' ';
            continue;
        }
        codes += '\n';
        // The first full row is the one with the count, not a step, so numbers are kept only from
        // the row after it.
        if (counted) line_numbers.push_back(lines.number());
        counted = true;
    }
    const auto steps = draft ? qd_hp65_editor_codes(codes) : qd_hp65_listing_codes(codes);
    if (!steps) {
        error = "Invalid HP-65 PROG listing or program count.";
        return std::nullopt;
    }
    qd_program program = qd_hp65_program(*steps);
    // The two counts may differ, so only places found in both get a line number.
    for (size_t i = 0; i < std::min(program.steps.size(), line_numbers.size()); ++i)
        program.steps[i].line = line_numbers[i];
    program.warning = warning;
    return program;
}
