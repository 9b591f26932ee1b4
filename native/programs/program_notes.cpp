/*
 * Ties a listing's comments to the steps that were loaded from it, by the text line that each step
 * remembers. The notes are read first, mapped step by step, finished, and then saved together with
 * a listing of the program. Text whose notes cannot be read saves nothing.
 */
#include "programs/program_notes.h"

#include "core/calculator.h"
#include "listing/catalog.h"
#include "programs/program_memory.h"
#include "programs/program_store.h"
#include "programs/stored_notes.h"

void remember_listing_notes(qdq_app& app, std::string_view text, const qd_program& loaded) {
    std::string error;
    auto read = qd_listing_notes_read(text, error);
    if (!read) return;
    // A program a slot of the HP-95C, else one.
    std::vector<qd_program> programs;
    for (const auto& step : loaded.steps) {
        // On the HP-95C a step without a slot counts as one of slot A; elsewhere the bank stays as
        // it is.
        const char slot = loaded.model == "95c" && !step.bank ? 'A' : step.bank;
        // Each change of slot starts a new program. A program gets its first step in the same
        // pass, so the last one always has a step to compare with.
        if (programs.empty() || programs.back().steps.back().bank != slot) {
            programs.emplace_back();
            programs.back().model = qd_active_model(app);
        }
        programs.back().steps.push_back(known_step(programs.back().model, step));
        // Set after known_step, because the next pass compares its slot with this one.
        programs.back().steps.back().bank = slot;
    }
    qd_listing_notes notes;
    for (const auto& program : programs)
        for (size_t i = 0; i < program.steps.size(); ++i)
            qd_listing_notes_map(notes, *read, program.steps[i].line, program.steps[i].bank,
                                 static_cast<int>(i) + 1);
    qd_listing_notes_finish(notes, *read);
    for (const auto& program : programs) {
        const char slot = program.steps.front().bank;
        // Slot C gives index 2, a program without a slot 0. The last two arguments mark the first
        // and last program of the run.
        qd_listing_notes_save(app, program.model, slot ? slot - 'A' : 0,
                              qd_progmem_used_listing(program), notes, slot, 1, program_step_limit,
                              &program == &programs.front(), &program == &programs.back());
    }
}

void remember_hp41_notes(qdq_app& app, std::string_view text, int program) {
    std::string ignored;
    qd_editor_draft taken;
    auto read = qd_listing_notes_read(text, ignored);
    // The store parses the text again only to get rows with their line numbers; its draft is not
    // written anywhere.
    if (!read || !hp41_store.take_listing(app, text, taken, ignored, nullptr)) return;
    qd_program loaded;
    loaded.model = qd_active_model(app);
    loaded.steps = std::move(taken.rows);
    const int count = static_cast<int>(loaded.steps.size());
    qd_listing_notes notes;
    for (int step = 1; step <= count; ++step)
        qd_listing_notes_map(notes, *read, loaded.steps[static_cast<size_t>(step - 1)].line, 0,
                             step);
    qd_listing_notes_finish(notes, *read);
    qd_listing_notes_save(app, loaded.model, program, qd_progmem_listing(loaded), notes, 0, 1,
                          count, true, true);
}
