/*
 * Works out, before any key is pressed, which keys enter each step and which number and slot the
 * display should then show. The steps are turned into keys first, then numbered anew by slot where
 * the profile has slots, then compared with the numbers in the listing, and padded last. The first
 * step that cannot be entered ends the work, with code 5 and its index in the report.
 */
#include "programs/load_plan.h"

#include <algorithm>

#include "base/text.h"
#include "listing/profiles.h"

namespace {
bool refuse(translation_report& report, size_t step, std::string message) {
    report.code = 5;
    report.step = static_cast<int>(step);
    report.message = std::move(message);
    return false;
}

// Steps of the HP-95C that name no slot go on in the one before.
bool number_steps(const qd_program& program, std::vector<planned_step>& plan,
                  translation_report& report) {
    const auto named =
        std::ranges::find_if(program.steps, [](const auto& step) { return step.bank; });
    // Steps ahead of the first name belong to that named slot: a listing that first names C begins
    // in C, and one without names is all in A.
    char slot = named == program.steps.end() ? 'A' : named->bank;
    std::string ended;
    int number = 0;
    for (size_t i = 0; i < plan.size(); ++i) {
        const auto& step = program.steps[i];
        if (step.bank && step.bank != slot) {
            // Slots that were left are collected here, so the order A, B, A is refused at the
            // first step of the second A block.
            ended += slot;
            slot = step.bank;
            number = 0;
        }
        if (slot < 'A' || slot > 'D' || ended.find(slot) != ended.npos)
            return refuse(
                report, i,
                format_text("Listing line %d: each HP-95C program A through D must occupy "
                            "a single block.",
                            step.line));
        plan[i].slot = slot;
        plan[i].number = ++number;
    }
    return true;
}
}  // namespace

std::optional<std::vector<planned_step>> plan_load(const qd_program& program,
                                                   const std::string& model,
                                                   const qd_key_profile& profile, bool replace,
                                                   translation_report& report) {
    std::vector<planned_step> plan;
    const bool has_user_mode = model.starts_with("15c");
    for (const auto& step : program.steps) {
        const size_t place = plan.size();
        const auto keys = step_keys(model, step);
        if (!keys) {
            const auto& codes = step.codes;
            // At most two codes are shown, and the message adds dots for more: 42, 21 and 11
            // appear as "42 21 ...".
            const std::string shown =
                codes.empty() ? "" : codes[0] + (codes.size() > 1 ? " " + codes[1] : "");
            refuse(report, place,
                   format_text("Listing line %d: keycodes %s%s are not keys on the %s.", step.line,
                               shown.c_str(), codes.size() > 2 ? " ..." : "", model.c_str()));
            return std::nullopt;
        }
        if (step.user && !has_user_mode) {
            refuse(report, place,
                   format_text("Listing line %d: a USER-mode step (\"u\") is only possible on the "
                               "HP-15C.",
                               step.line));
            return std::nullopt;
        }
        // Slot 0 and a number counted from 1 are final for models without slots; number_steps
        // overwrites both for the others.
        plan.push_back({step, 0, static_cast<int>(place) + 1, *keys});
    }
    if (profile.slots && !number_steps(program, plan, report)) return std::nullopt;
    // A negative number in the listing is not compared. The check has to follow number_steps,
    // since the first step of a second slot is expected to be 1 and not its place in the whole
    // listing.
    for (size_t i = 0; i < plan.size(); ++i)
        if (const auto& step = plan[i].step; step.number >= 0 && step.number != plan[i].number) {
            refuse(report, i,
                   format_text("Listing line %d: step number %d, expected %d.", step.line,
                               step.number, plan[i].number));
            return std::nullopt;
        }
    // Padding comes after the number check, as filler has no listing line to report. With 30 steps
    // and a maximum of 49, 19 fillers get the numbers 31 to 49. A filler without keys on this
    // model adds nothing.
    if (replace && profile.fixed_memory) {
        qd_program_step filler;
        filler.codes = {std::string(profile.filler)};
        const auto keys = step_keys(model, filler);
        while (keys && plan.size() < static_cast<size_t>(profile.max_steps))
            plan.push_back({filler, 0, static_cast<int>(plan.size()) + 1, *keys});
    }
    return plan;
}
