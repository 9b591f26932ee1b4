/*
 * Puts together what the owner of a translated program must do differently. translation_notes asks
 * first for the starts that have changed, then for the moved registers, and adds last what depends
 * on these or on the title. A blank opens each sentence, so the parts join as they come, and the
 * result is empty if there is nothing to tell.
 */
#include "translation/notes.h"

#include <algorithm>

#include "base/words.h"
#include "listing/profiles.h"
#include "translation/names.h"

namespace {

std::string entry_notes(const qd_program& made, std::string_view source_model) {
    const bool numbers = qd_program_step_targets(made.model);
    const char* kind = source_model == "95c"                   ? "Slot "
                       : qd_program_step_targets(source_model) ? "Step "
                                                               : "";
    std::string notes;
    for (const moved_entry& entry : made.translation.entries) {
        const std::string& label = entry.new_label;
        // Where branches lead to steps, an entry is told even if its text is the same, since the
        // user must then go to a step.
        if (label == entry.source_label && !numbers) continue;
        std::string start = entry.source_label;
        // "B3" becomes "B label 3".
        if (source_model == "95c" && start.size() > 1) start.insert(1, " label ");
        notes += notes.empty() ? " " : "; ";
        notes +=
            kind + start + ": GTO " + (numbers && label.size() == 1 ? "0" : "") + label + ", R/S";
    }
    return notes.empty() ? notes : notes + ".";
}

// "5" and "6", ".5" and ".6", "A" and "B", "19" and "20".
bool follows(const std::string& next, const std::string& name) {
    if (name.empty() || next.size() != name.size()) return false;
    // From "19" to "20" the last digit falls, so two digits are compared as numbers. "9" and "10"
    // differ in length and end a run.
    if (name.size() == 2 && all_digits(name) && all_digits(next))
        return std::stoi(next) == std::stoi(name) + 1;
    return next.back() == name.back() + 1 && next[0] == (name.size() > 1 ? name[0] : next[0]);
}

}  // namespace

std::string register_notes(std::string_view source_model,
                           const std::array<std::string, 36>& redirects) {
    const auto before = [&](int i) { return register_label(source_model, i); };
    std::string notes;
    const int count = static_cast<int>(redirects.size());
    for (int i = 0, end; i < count; i = end) {
        end = i + 1;
        if (redirects[i].empty()) continue;
        // Both sides must count up together: R5 and R6 moved to R1 and R2 make one sentence, moved
        // to R1 and R3 two. An empty redirect ends the run.
        while (end < count && follows(before(end), before(end - 1)) &&
               follows(redirects[end], redirects[end - 1]))
            end++;
        const bool several = end - i > 1;
        notes += " Use R" + redirects[i] + (several ? "–R" + redirects[end - 1] : "") +
                 " for the original R" + before(i) + (several ? "–R" + before(end - 1) : "") + ".";
    }
    return notes;
}

std::string translation_notes(const qd_program& made, std::string_view source_model) {
    const translation_marks& marks = made.translation;
    std::string notes = entry_notes(made, source_model);
    // A copy, since the index has a sentence of its own and R0 must not be told twice.
    auto redirects = marks.register_redirects;
    if (marks.index_was_r0) {
        notes += " Use register I for the original program's R0 index.";
        redirects[0].clear();
    }
    notes += register_notes(source_model, redirects);
    if (std::ranges::any_of(redirects, [](const auto& now) { return now.starts_with('S'); }))
        notes += " When the instructions call for clearing registers, clear both banks.";
    if (made.title.find("Random Number") != std::string::npos)
        notes += " The random number sequence can differ for the same seed.";
    return notes;
}
