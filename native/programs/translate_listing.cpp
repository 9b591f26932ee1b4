#include "programs/translate_listing.h"

#include <algorithm>

#include "base/text.h"
#include "listing/catalog.h"
#include "listing/profiles.h"
#include "programs/loader.h"
#include "translation/names.h"
#include "translation/translate.h"

namespace {
constexpr size_t message_limit = 255;

// Steps without a place on the target are named once each in the report.
bool translate_by_keys(qd_program& program, std::string_view target, translation_report& report) {
    qd_program moved = program;
    std::vector<std::string> named;
    report = {};
    report.message = format_text("Cannot translate HP-%s to HP-%s.",
                                 upper_case(program.model).c_str(), upper_case(target).c_str());
    size_t more = 0;
    for (size_t i = 0; i < moved.steps.size(); ++i) {
        auto& step = moved.steps[i];
        auto there = on_sibling(program.model, target, step);
        const bool fits = !there.codes.empty() && !step.user && !step.bank;
        if (fits) {
            step.codes = std::move(there.codes);
            step = known_step(target, step);
            continue;
        }
        if (report.step < 0) report.step = static_cast<int>(i);
        const std::string name = there.obstacle.empty() ? step.text : there.obstacle;
        if (std::find(named.begin(), named.end(), name) != named.end()) continue;
        named.push_back(name);
        const std::string item = format_text(
            "%s%s (step %zu)", named.size() == 1 ? " Incompatible instructions include " : ", ",
            name.c_str(), i + 1);
        if (report.message.size() + item.size() + 48 <= message_limit)
            report.message += item;
        else
            ++more;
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
    if (more) report.message += format_text(" %zu more incompatible instructions.", more);
    return false;
}
}  // namespace

void tell_translation(const qd_program& program, std::string_view source,
                      translation_report& report) {
    const auto& marks = program.translation;
    qd_program_entry_notice(program, report);
    if (marks.index_was_r0)
        report.message += " Use register I for the original program's R0 index.";
    for (size_t i = 0; i < marks.register_redirects.size(); ++i)
        if (const auto& now = marks.register_redirects[i]; !now.empty())
            report.message += format_text(" Use R%s for the original R%s.", now.c_str(),
                                          register_label(source, static_cast<int>(i)).c_str());
    if (program.title.find("Random Number") != std::string::npos)
        report.message += " The random number sequence can differ for the same seed.";
}

bool translate_listing(qd_program& program, std::string_view target, translation_report& report) {
    // What an HP-25 needs at its end on an HP-29C, the translator knows.
    const std::string source = program.model;
    const auto done = [&] {
        report = {};
        report.message =
            "Translated HP-" + upper_case(source) + " to HP-" + upper_case(target) + ".";
        tell_translation(program, source, report);
        return true;
    };
    // The same calculator with more memory, or less.
    if (const auto* profile = profile_for(source); profile && profile == profile_for(target)) {
        program.model = target;
        return done();
    }
    const bool alike = are_siblings(program.model, target) && !program.model.starts_with("25");
    translation_report by_keys;
    if (alike && translate_by_keys(program, target, by_keys)) return done();
    if (qd_program_translate(program, target, report)) return done();
    if (alike) {
        report = by_keys;
    } else if (!report.message.starts_with("Cannot translate")) {
        const std::string reason = report.message;
        report.message =
            format_text("Cannot translate HP-%s to HP-%s. ", upper_case(program.model).c_str(),
                        upper_case(target).c_str()) +
            std::string(cut_at_character(reason, 160));
    }
    if (!report.code) report.code = 2;
    return false;
}
