/*
 * Converts between listings as text and drafts of the editor. take_listing decodes the text, has
 * the store fill in the steps, and then ties the comments to them by the line that each step came
 * from. On the way out, used_program drops unused memory from the end and the steps of other slots
 * go behind those of the edited one. draft_text then writes steps and notes together, while other
 * formats go through qd_format_listing.
 */
#include "programs/draft_text.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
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
    // With 100 steps of which 90 are unused, steps 100 down to 12 go and step 11 stays as the end.
    // A step with a note stays, and so does everything before it, because the loop stops there.
    // Model 65 loses its trailing NOPs instead.
    const int used = static_cast<int>(steps.size()) - qd_progmem_unused(program.model, steps);
    const auto fills = [&](int step) {
        return (program.model == "65" ? steps.back().text == "NOP" : step > used + 1) &&
               !qd_listing_note_at(draft.notes, draft.slot, step);
    };
    while (!steps.empty() && fills(static_cast<int>(steps.size()))) steps.pop_back();
    return program;
}
}  // namespace

bool take_listing(const qdq_app& app, std::string_view text, qd_editor_draft& next,
                  std::string& message, std::string& errors) {
    const auto decoded = qd_listing_decode(text, message);
    if (!decoded) return false;
    auto notes = qd_listing_notes_read(*decoded, message);
    if (!notes) return false;
    std::vector<std::string> all;
    // Whatever reading the text left here must not be taken for an error in the steps.
    message.clear();
    const auto& store = store_of(qd_progmem_catalog_for(app));
    if (!store.take_listing(app, *decoded, next, message, &all)) {
        // For a single error the message has to do, and errors stays as the caller passed it.
        if (all.size() > 1) errors = join(all, "\n");
        return false;
    }
    std::set<int> lines;
    // Lines from all slots are gathered before the notes are settled, since a note can belong to a
    // step in any of them.
    for (const auto* steps : {&next.rows, &next.other_slots})
        for (const auto& step : *steps) lines.insert(step.line);
    qd_listing_notes_settle(*notes, lines);
    // Rows of the edited slot are numbered by their place, from 1; steps of other slots bring
    // their own bank and number.
    for (size_t i = 0; i < next.rows.size(); ++i)
        qd_listing_notes_map(next.notes, *notes, next.rows, i, next.slot, static_cast<int>(i) + 1);
    for (size_t i = 0; i < next.other_slots.size(); ++i)
        qd_listing_notes_map(next.notes, *notes, next.other_slots, i, next.other_slots[i].bank,
                             next.other_slots[i].number);
    qd_listing_notes_finish(next.notes, *notes);
    return true;
}

qd_program program_of(const qdq_app& app, const qd_editor_draft& draft) {
    qd_program program;
    program.model = qd_firmware_listing_model(app);
    program.steps = draft.rows;
    for (ListingLines lines(draft.notes.header); lines.next();) {
        const auto text = comment_text(lines.line());
        // The first title that is not blank wins: "title: Moon" gives "Moon", and an empty one
        // leaves the place to a later line.
        if (program.title.empty() && begins(text, "title:")) program.title = trim(text.substr(6));
    }
    return program;
}

std::string draft_text(const qdq_app& app, const qd_editor_draft& draft) {
    qd_program program = used_program(app, draft);
    // Marks where the edited slot ends. Steps from there on keep their own number and bank.
    const size_t own = program.steps.size();
    program.steps.insert(program.steps.end(), draft.other_slots.begin(), draft.other_slots.end());
    std::string text = qd_listing_field("model", program.model) + draft.notes.header;
    for (size_t i = 0; i < program.steps.size(); ++i) {
        qd_program_step step = program.steps[i];
        const int number = i < own ? static_cast<int>(i) + 1 : step.number;
        if (i < own) step.bank = draft.slot;
        // The name is looked up in the whole program, which stays as it was because step is a
        // copy.
        step.text = step_name(program, i);
        if (program.model.starts_with("41")) step.codes.clear();
        const auto row = qd_listing_step(program.model, step, number, own);
        // One step that cannot be written empties the whole listing, so no listing comes out with
        // a gap.
        if (!row) return "";
        text += qd_listing_note_write(draft.notes, step.bank, number, *row);
    }
    return text + draft.notes.tail;
}

std::string draft_text_as(std::string_view format, const qdq_app& app, const qd_editor_draft& draft,
                          std::string& message) {
    message.clear();
    qd_program program = used_program(app, draft);
    std::ranges::copy(draft.other_slots, std::back_inserter(program.steps));
    std::string text = format == "quenderil"
                           ? draft_text(app, draft)
                           : qd_format_listing(format, program, message).value_or("");
    // draft_text gives no reason when it fails, so an empty result still needs a message.
    if (text.empty() && message.empty()) message = "Could not export this program.";
    return text;
}
