/*
 * Moves a listing to another model in the least intrusive way that works. Models that share a
 * profile only have the model name changed. Siblings are tried key by key, and the translator
 * takes the rest, including siblings whose keys did not all fit. Every success passes through the
 * same closing lambda, which replaces the report with a message and its notes. A refusal returns
 * false with a code other than zero.
 */
#include "programs/translate_listing.h"

#include <algorithm>

#include "base/text.h"
#include "listing/catalog.h"
#include "listing/profiles.h"
#include "translation/notes.h"
#include "translation/translate.h"

namespace {
// Steps without a place on the target are named once each in the report.
bool translate_by_keys(qd_program& program, std::string_view target, translation_report& report) {
    // Changes go into a copy, so that a single misfit leaves the program untouched. The model is
    // renamed last, once all steps fit.
    qd_program moved = program;
    std::vector<std::string> named;
    report = {};
    report.message = format_text("Cannot translate HP-%s to HP-%s.",
                                 upper_case(program.model).c_str(), upper_case(target).c_str());
    for (size_t i = 0; i < moved.steps.size(); ++i) {
        auto& step = moved.steps[i];
        auto there = on_sibling(program.model, target, step);
        // A step with its user or bank flag set counts as a misfit even where the target has the
        // key.
        const bool fits = !there.codes.empty() && !step.user && !step.bank;
        if (fits) {
            step.codes = std::move(there.codes);
            step = known_step(target, step);
            continue;
        }
        // Points at the first misfit, counted from 0, while the message counts from 1: index 4
        // reads as "step 5".
        if (report.step < 0) report.step = static_cast<int>(i);
        const std::string name = there.obstacle.empty() ? step.text : there.obstacle;
        if (std::find(named.begin(), named.end(), name) != named.end()) continue;
        named.push_back(name);
        report.message += format_text(
            "%s%s (step %zu)", named.size() == 1 ? " Incompatible instructions include " : ", ",
            name.c_str(), i + 1);
    }
    if (named.empty()) {
        moved.model = target;
        program = std::move(moved);
        report = {};
        return true;
    }
    report.code = 2;
    report.reason = refusal::missing_command;
    report.message += ".";
    return false;
}
}  // namespace

bool translate_listing(qd_program& program, std::string_view target, translation_report& report) {
    // What an HP-25 needs at its end on an HP-29C, the translator knows.
    const std::string source = program.model;
    const auto done = [&] {
        report = {};
        report.message = "Translated HP-" + upper_case(source) + " to HP-" + upper_case(target) +
                         "." + translation_notes(program, source);
        return true;
    };
    // The same calculator with more memory, or less.
    if (const auto* profile = profile_for(source); profile && profile == profile_for(target)) {
        program.model = target;
        return done();
    }
    // An HP-25 is kept from the key by key way because that way adds nothing at the program's end.
    const bool alike = are_siblings(program.model, target) && !program.model.starts_with("25");
    // Kept apart from the translator's report. When both ways fail, this one is handed out, since
    // it names the instructions that do not fit.
    translation_report by_keys;
    if (alike && translate_by_keys(program, target, by_keys)) return done();
    if (qd_program_translate(program, target, report)) return done();
    if (alike) {
        report = by_keys;
    } else if (!report.message.starts_with("Cannot translate")) {
        report.message = "Cannot translate HP-" + upper_case(program.model) + " to HP-" +
                         upper_case(target) + ". " + report.message;
    }
    // Callers get a nonzero code with each refusal, even if the translator set none.
    if (!report.code) report.code = 2;
    return false;
}
