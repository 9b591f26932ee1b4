#include "translation/translate.h"

#include "listing/catalogue.h"
#include "translation/catalog.h"
#include "translation/hp65/convert.h"
#include "translation/models.h"
#include "translation/names.h"
#include "translation/planner/plan.h"
#include "translation/planner/routes.h"

namespace {

// Where things are after two translations.
translation_marks combined(const translation_marks& first, translation_marks second) {
    // The keys of the first program are those that matter.
    for (moved_entry& entry : second.entries)
        for (const moved_entry& before : first.entries)
            if (before.new_label == entry.source_label) entry.source_label = before.source_label;
    const translation_marks between = second;
    for (size_t i = 0; i < first.register_redirects.size(); i++) {
        const std::string& home = first.register_redirects[i];
        if (home.empty()) continue;
        second.register_redirects[i] = home;
        for (size_t moved = 0; moved < between.register_redirects.size(); moved++)
            if (register_name(static_cast<int>(moved)) == home &&
                !between.register_redirects[moved].empty())
                second.register_redirects[i] = between.register_redirects[moved];
    }
    return second;
}

// The HP-65's ways are those of no other calculator, but the HP-67 was made to run its programs.
std::optional<qd_program> from_hp65(const qd_program& source, std::string_view target_model,
                                    translation_report& report) {
    const bool topcat = is_hp6797(target_model);
    auto hp67 =
        hp65_to_hp6797(source, topcat ? target_model : "67", hp65_options_of(source), report);
    if (!hp67 || topcat) return hp67;
    auto further = translate_listing(*hp67, target_model, report);
    if (!further) {
        report.step = -1;  // it would be one of the HP-67 form
        return {};
    }
    report.through_hp67 = report.converted = true;
    further->program.translation = combined(hp67->translation, further->program.translation);
    return std::move(further->program);
}

}  // namespace

bool qd_program_translate(qd_program& program, std::string_view target_model,
                          translation_report& report) {
    report = {};
    if (program.model == target_model) return true;
    if (target_model.starts_with("41") || catalog_of(program.model).commands().empty() ||
        catalog_of(target_model).commands().empty() || !facts_of(program.model) ||
        !facts_of(target_model)) {
        refuse(report, refusal::other, -1,
               "Keystroke conversion is unavailable for this calculator pair. Switch to the "
               "calculator named in the listing to load it.");
        return false;
    }
    if (!qd_program_check_translation(program, target_model, report)) return false;
    std::optional<qd_program> made;
    if (program.model == "65")
        made = from_hp65(program, target_model, report);
    else if (auto written = translate_listing(program, target_model, report))
        made = std::move(written->program);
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
