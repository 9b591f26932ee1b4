/*
 * Reads RLM's JSON and the HP-65's PROG texts into a qd_program. For RLM, read_json parses the
 * whole text first, and RlmFile then walks the top members, checks them and keeps the model and
 * the steps by number. read_rlm_program settles the model and passes the steps on as listing rows
 * to qd_program_read_listing, so the keycodes are interpreted there. For PROG, the rows are
 * cleaned and joined, decoded by the HP-65 code readers, and matched again with the lines they
 * came from.
 */
#include "listing/formats/foreign_readers.h"

#include <algorithm>
#include <array>

#include "base/json.h"
#include "base/text.h"
#include "base/words.h"
#include "listing/hp65.h"
#include "listing/notes.h"
#include "listing/reader.h"
#include "listing/text.h"
#include "listing/writer.h"

namespace {
constexpr size_t rlm_code_limit = 31;

// What is taken from one RLM file. `read` must run first and return true before the steps are
// used; on false they may be partly filled.
struct RlmFile {
    std::string model;
    std::array<std::string, program_step_limit + 1> steps;
    bool more = false;  // members that are no steps

    bool read(std::string_view text) {
        const auto json = read_json(text);
        // The members can be walked by name only when the top value is an object.
        if (!json || !json->is_object()) return false;
        bool program = false, known = false;
        for (const auto& [name, value] : json->items()) {
            if (name == "PRG") {
                if (!take_program(value)) return false;
                program = true;
            } else if (name == "ID" || name == "TYPE" || name == "LOGIC") {
                if (!take_model(value)) return false;
                // Set even when the value names no model, since the caller's model can then stand
                // in.
                known = true;
            } else {
                more = true;
            }
        }
        // Both kinds of member are required, though a PRG without steps passes here.
        return program && known;
    }

private:
    bool take_program(const nlohmann::json& program) {
        if (!program.is_object()) return false;
        for (const auto& [name, value] : program.items()) {
            // The value must be a string before it is converted below, as the JSON library throws
            // for other types. Three digits at most keep the number under 1000 before it is held
            // against the step limit.
            if (!all_digits(name) || name.size() > 3 || !value.is_string()) return false;
            const auto number = static_cast<size_t>(*parse_integer(name, 10));
            const std::string codes = value;
            // Step 0 holds nothing, and "1" would be "001" once more.
            if (number > program_step_limit || codes.size() > rlm_code_limit ||
                codes.empty() != (number == 0) || !steps[number].empty())
                return false;
            steps[number] = codes;
            std::ranges::replace(steps[number], '|', ' ');
        }
        return true;
    }

    bool take_model(const nlohmann::json& value) {
        // A number or null names no model but is no error either.
        if (!value.is_string()) return true;
        const std::string text = lower_case(std::string(value));
        for (const char* named : {"11c", "12c", "15c"}) {
            if (text.find(named) == text.npos) continue;
            // Two members, or one string, that name different models contradict each other: "11C"
            // with "12C" fails, "15C" twice does not.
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
    // Used only when the file names no model. A longer name that begins with "15c" is cut to
    // "15c", the form take_model gives.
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
    // Begins at 1 because step 0 is a placeholder. "42|21|11" under "1" has become "42 21 11" and
    // gives the row "001-42 21 11".
    for (size_t step = 1; step < file.steps.size(); ++step)
        if (!file.steps[step].empty())
            listing += format_text("%03zu-%s\n", step, file.steps[step].c_str());
    auto program = qd_program_read_listing(listing, model, draft, error);
    // A warning from the listing reader is kept in preference to this one.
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
    if (!qd_listing_hp65_legacy_notes(text, header, warning)) {
        error = warning;
        return std::nullopt;
    }
    std::string codes;
    std::vector<int> line_numbers;
    bool counted = false;
    for (ListingLines lines(text); lines.next();) {
        const auto line = lines.line();
        // Only the first word counts, so whatever follows END, on its line or below, is left
        // unread.
        if (words(line, " \t").front() == "END") break;
        if (line.starts_with('#') || line.starts_with(';')) continue;
        const auto row = trim(line.substr(0, inline_comment(line)));
        codes += row;
        // No newline is added and `counted` stays false, so the next row completes this one:
        // "PROG" and "12" become "PROG 12\n".
        if (row == "PROG") {  // its count stands on the next line
            codes += ' ';
            continue;
        }
        codes += '\n';
        // The row with the count has no step. The row after it is the first to be numbered, so
        // place 0 here belongs to step 0 of the program.
        if (counted) line_numbers.push_back(lines.number());
        counted = true;
    }
    // A draft goes through the editor's reader, other text through the listing's; either gives
    // nothing when it cannot read the codes.
    const auto steps = draft ? qd_hp65_editor_codes(codes) : qd_hp65_listing_codes(codes);
    if (!steps) {
        error = "Invalid HP-65 PROG listing or program count.";
        return std::nullopt;
    }
    qd_program program = qd_hp65_program(*steps);
    for (size_t i = 0; i < std::min(program.steps.size(), line_numbers.size()); ++i)
        program.steps[i].line = line_numbers[i];
    program.warning = warning;
    return program;
}
