#include "translation/translate.h"

#include "base/text.h"
#include "listing/catalogue.h"
#include "translation/banks.h"
#include "translation/catalog.h"
#include "translation/hp65/convert.h"
#include "translation/inlining.h"
#include "translation/models.h"
#include "translation/planner/numbers.h"
#include "translation/planner/plan.h"

namespace {

bool has_calls(const program_flow& flow) {
    for (const source_command& command : flow.commands)
        if (command.kind == command_kind::call) return true;
    return false;
}

// The commands of the program, with no more calls within each other than the target returns from.
std::optional<program_flow> fitted_flow(const qd_program& source, std::string_view target_model,
                                        translation_report& report) {
    program_flow flow = describe_flow(source);
    if (const auto unnamed = first_unnamed(flow)) {
        const source_command& command = flow[*unnamed];
        return refuse(
            report, refusal::unnamed_step, command.step,
            format_text("Step %d (%s) is no instruction of the calculator that the listing "
                        "names.",
                        command.step + 1, command.text.c_str()));
    }
    const int calls = facts_of(target_model)->calls;
    if (!catalog_of(target_model).has("P<>S")) {
        if (const auto separate = separate_banks(flow))
            flow = *separate;
        else if (calls > facts_of(source.model)->calls)
            flow = share_exchange(flow);
    }
    if (!has_calls(flow)) return flow;
    flow = copy_shared_numbers(flow, true);
    if (calls == 0) return inline_calls(flow, report);
    if (calls < facts_of(source.model)->calls) return fit_call_stack(flow, calls, report);
    return flow;
}

// First as exactly as it goes. Where that takes too many steps or labels, what few will miss goes.
std::optional<qd_program> translated(const qd_program& source, std::string_view target_model,
                                     translation_report& report) {
    auto flow = fitted_flow(source, target_model, report);
    if (!flow) return {};
    const auto attempt = [&](translation_report& told) -> std::optional<qd_program> {
        for (const plan_options& options :
             {plan_options{}, plan_options{.fewer_labels = true}, plan_options{.plain_ends = true},
              plan_options{.plain_ends = true, .fewer_labels = true}}) {
            translation_report tried;
            if (auto made = plan_listing(source, *flow, target_model, options, tried)) {
                told = tried;
                return made;
            }
            if (told.reason == refusal::none) told = tried;
            if (tried.reason != refusal::no_free_label && tried.reason != refusal::too_long) break;
        }
        return {};
    };
    if (auto made = attempt(report)) return made;
    if (report.reason == refusal::number_entry) {
        flow = copy_shared_numbers(*flow);
        translation_report again;
        if (auto made = attempt(again)) {
            report = again;
            return made;
        }
    }
    // What I selects can depend on where the program is started.
    if (report.reason == refusal::no_free_register && flow->starts_at_loops) {
        flow->starts_at_loops = false;
        translation_report again;
        if (auto made = attempt(again)) {
            const char* note =
                "Start the program at its top or at a label to which it does not branch itself.";
            made->warning += (made->warning.empty() ? "" : " ") + std::string(note);
            report = again;
            report.warning = made->warning;
            return made;
        }
    }
    return {};
}

// The HP-65's ways are those of no other calculator, but the HP-67 was made to run its programs.
std::optional<qd_program> from_hp65(const qd_program& source, std::string_view target_model,
                                    translation_report& report) {
    auto made = hp65_to_hp6797(source, is_hp6797(target_model) ? target_model : "67",
                               hp65_options_of(source), report);
    if (!made || is_hp6797(target_model)) return made;
    auto further = translated(*made, target_model, report);
    if (!further) {
        report.step = -1;  // it would be one of the HP-67 form
        return {};
    }
    report.through_hp67 = report.converted = true;
    // The keys of the HP-65 are those that matter.
    for (moved_entry& entry : further->translation.entries)
        for (const moved_entry& before : made->translation.entries)
            if (before.new_label == entry.source_label) entry.source_label = before.source_label;
    return further;
}

}  // namespace

bool qd_program_translate(qd_program& program, std::string_view target_model,
                          translation_report& report) {
    report = {};
    if (program.model == target_model) return true;
    if (catalog_of(program.model).commands().empty() ||
        catalog_of(target_model).commands().empty() || !facts_of(program.model) ||
        !facts_of(target_model)) {
        refuse(report, refusal::other, -1,
               "Keystroke conversion is unavailable for this calculator pair. Switch to the "
               "calculator named in the listing to load it.");
        return false;
    }
    if (!qd_program_check_translation(program, target_model, report)) return false;
    auto made = program.model == "65" ? from_hp65(program, target_model, report)
                                      : translated(program, target_model, report);
    if (!made) {
        if (report.code == 0) report.code = 2;
        return false;
    }
    program = std::move(*made);
    return true;
}

bool qd_program_translate_hp65(qd_program& program, std::string_view target_model,
                               translation_report& report) {
    if (program.model != "65" || !is_hp6797(target_model)) return false;
    auto made = hp65_to_hp6797(program, target_model, hp65_options_of(program), report);
    if (made) program = std::move(*made);
    return made.has_value();
}

std::optional<hp41_program> qd_program_translate_hp41(const qd_program& program,
                                                      std::string_view label,
                                                      const hp41_functions& functions,
                                                      translation_report& report) {
    report = {};
    if (!qd_program_check_translation(program, "41cx", report)) return {};
    if (auto made = translate(program, label, functions, report)) return made;
    if (program.model != "65") return {};
    translation_report intermediate;
    const auto hp67 = hp65_to_hp6797(program, "67", hp65_options_of(program), intermediate);
    if (!hp67) return {};
    auto made = translate(*hp67, label, functions, intermediate);
    if (!made) return {};
    report = {};
    report.through_hp67 = true;
    return made;
}
