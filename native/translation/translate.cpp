/*
 * Checks a requested translation, hands it to the translator for that pair of models and replaces
 * the caller's program only once a result exists. HP-41 targets have a separate entry because
 * their result is of another type.
 */
#include "translation/translate.h"

#include "translation/hp65/convert.h"
#include "translation/models.h"
#include "translation/planner/plan.h"
#include "translation/planner/routes.h"

bool qd_program_translate(qd_program& program, std::string_view target_model,
                          translation_report& report) {
    report = {};
    // The same model counts as success, with an empty report.
    if (program.model == target_model) return true;
    if (target_model.starts_with("41")) {
        refuse_pair(report);
        return false;
    }
    if (!qd_program_check_translation(program, target_model, report)) return false;
    auto made = translate_program(program, target_model, report);
    if (!made) {
        // A failure that set no code of its own gets one here, so that it does not look like
        // success.
        if (report.code == 0) report.code = 2;
        return false;
    }
    program = std::move(made->program);
    return true;
}

bool qd_program_translate_hp65(qd_program& program, std::string_view target_model,
                               translation_report& report) {
    // Returns before the report is touched, so the caller finds its old contents there.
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
    return translate(program, label, functions, report);
}
