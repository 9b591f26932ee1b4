#include "programs/draft_text.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "core/calculator.h"
#include "core/firmware.h"
#include "listing/catalog.h"
#include "listing/formats/formats.h"
#include "listing/text.h"
#include "listing/writer.h"

namespace {
// Of memory without use only the step that ends the program.
qd_program used_program(const qdq_app& app, const qd_editor_draft& draft) {
    qd_program program = program_of(app, draft);
    auto& steps = program.steps;
    const int used = static_cast<int>(steps.size()) - qd_progmem_unused(program.model, steps);
    const auto fills = [&](int step) {
        return (program.model == "65" ? steps.back().text == "NOP" : step > used + 1) &&
               !qd_listing_note_at(draft.notes, draft.slot, step);
    };
    while (!steps.empty() && fills(static_cast<int>(steps.size()))) steps.pop_back();
    return program;
}

std::vector<std::string_view> steps_of(std::string_view text) {
    std::vector<std::string_view> all;
    for (ListingLines lines(text); lines.next();)
        if (!qd_listing_hash_comment(lines.line())) all.push_back(lines.line());
    return all;
}

// On an HP-41 step numbers need not be in order, so that "100 *", typed between the others, would
// be step 100. Gives its line; 0: there is none.
int line_with_two_steps(std::string_view text, std::string_view shown) {
    const auto all = steps_of(text), rows = steps_of(shown);
    const auto most = static_cast<int64_t>(std::max(all.size(), rows.size()));
    const auto is_ours = [&](auto row) { return std::ranges::find(rows, row) != rows.end(); };
    for (ListingLines lines(text); lines.next();) {
        const auto row = trim(lines.line().substr(0, inline_comment(lines.line())));
        const size_t digits = std::min(row.find_first_not_of("0123456789"), row.size());
        if (digits == 0 || digits == row.size() || row[digits] != ' ' || is_ours(lines.line()))
            continue;
        const bool counts = digits > 1 && parse_integer(row.substr(0, digits), 10) <= most;
        const bool exponent = row.find_first_not_of("0123456789 E-") == row.npos;
        if (!counts && !exponent && std::ranges::any_of(all, is_ours)) return lines.number();
    }
    return 0;
}

// With the steps numbered from 1 on, whatever was typed between them or taken out. Nothing for a
// row such as "13 4", which can be step 13 or keycodes.
std::optional<std::string> numbered_anew(std::string_view text, std::string_view shown) {
    const auto rows = steps_of(shown);
    std::string result;
    int count = 0;
    for (ListingLines lines(text); lines.next(true);) {
        std::string_view row = lines.line();
        const size_t digits = std::min(row.find_first_not_of("0123456789"), row.size());
        const bool ours = std::ranges::find(rows, row) != rows.end();
        const auto number = parse_integer(row.substr(0, digits), 10);
        if (!ours && digits == 2 && digits < row.size() && *number <= count + 2 &&
            row.find_first_not_of("0123456789 ") == row.npos)
            return std::nullopt;
        // "006 SIN" was numbered by the user; keycodes have two digits.
        if (digits < row.size() && (ours || (digits == 3 && row[0] == '0')))
            row.remove_prefix(digits);
        if (!row.empty() && row[0] != '#' && row[0] != ';') result += format_text("%03d ", ++count);
        result += std::string(row) + "\n";
    }
    return result;
}

bool branches_to_numbers(const qdq_app& app, const std::vector<qd_program_step>& steps) {
    auto moved = steps;
    std::string ignored;
    return !qd_progmem_shift_branches(qd_active_model(app), moved, 1, 1, ignored) ||
           qd_progmem_rows(moved) != qd_progmem_rows(steps);
}
}  // namespace

bool take_listing(const qdq_app& app, std::string_view text, qd_editor_draft& next,
                  std::string& message, std::string& errors) {
    const auto decoded = qd_listing_decode(text, message);
    if (!decoded) return false;
    auto notes = qd_listing_notes_read(*decoded, message);
    if (!notes) return false;
    std::vector<std::string> all;
    message.clear();
    const auto& store = store_of(qd_progmem_catalog_for(app));
    if (!store.take_listing(app, *decoded, next, message, &all)) {
        if (all.size() > 1) errors = join(all, "\n");
        return false;
    }
    int number = 0;
    for (const auto& row : next.rows)
        qd_listing_notes_map(next.notes, *notes, row.line, next.slot, ++number);
    for (const auto& step : next.other_slots)
        qd_listing_notes_map(next.notes, *notes, step.line, step.bank, step.number);
    qd_listing_notes_finish(next.notes, *notes);
    return true;
}

bool take_edited(const qdq_app& app, std::string_view text, std::string_view shown,
                 qd_editor_draft& next, std::string& message, std::string& errors) {
    const bool hp41 = qd_progmem_catalog_for(app) == program_kind::hp41;
    if (const int line = hp41 ? line_with_two_steps(text, shown) : 0) {
        message =
            format_text("Line %d holds more than one step. Write each in a line of its own.", line);
        return false;
    }
    qd_editor_draft again = next;
    if (take_listing(app, text, next, message, errors)) return true;
    std::string reason, ignored;
    const auto anew = numbered_anew(text, shown);
    if (again.slot || !anew || !take_listing(app, *anew, again, reason, ignored) ||
        branches_to_numbers(app, again.rows))
        return false;
    next = std::move(again);
    message = reason;
    errors.clear();
    return true;
}

qd_program program_of(const qdq_app& app, const qd_editor_draft& draft) {
    qd_program program;
    program.model = qd_firmware_listing_model(app);
    program.steps = draft.rows;
    for (ListingLines lines(draft.notes.header); lines.next();) {
        const auto text = comment_text(lines.line());
        if (program.title.empty() && begins(text, "title:")) program.title = trim(text.substr(6));
    }
    return program;
}

std::string draft_text(const qdq_app& app, const qd_editor_draft& draft) {
    qd_program program = used_program(app, draft);
    const size_t own = program.steps.size();
    program.steps.insert(program.steps.end(), draft.other_slots.begin(), draft.other_slots.end());
    std::string text = qd_listing_field("model", program.model) + draft.notes.header;
    for (size_t i = 0; i < program.steps.size(); ++i) {
        qd_program_step step = program.steps[i];
        const int number = i < own ? static_cast<int>(i) + 1 : step.number;
        if (i < own) step.bank = draft.slot;
        step.text = step_name(program, i);
        if (program.model.starts_with("41")) step.codes.clear();
        const auto row = qd_listing_step(program.model, step, number, own);
        if (!row) return "";
        text += qd_listing_note_write(draft.notes, step.bank, number, *row);
    }
    return text + draft.notes.tail;
}

std::string draft_text_as(std::string_view format, const qdq_app& app, const qd_editor_draft& draft,
                          std::string& message) {
    message.clear();
    std::string text =
        format == "quenderil"
            ? draft_text(app, draft)
            : qd_format_listing(format, used_program(app, draft), message).value_or("");
    if (text.empty() && message.empty()) message = "Could not export this program.";
    return text;
}
