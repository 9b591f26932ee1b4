// Functions of the room whose own files are still to come. They refuse; the linker prefers the real
// ones as soon as they are there.
#include "translation/hp41/translate.h"
#include "translation/hp65/convert.h"
#include "translation/inlining.h"
#include "translation/recipes/arithmetic.h"
#include "translation/recipes/counters.h"
#include "translation/recipes/printing.h"
#include "translation/recipes/statistics.h"

[[gnu::weak]] substitute plan_arithmetic(const substitute_site&, std::string_view) { return {}; }
[[gnu::weak]] substitute plan_rounding(const substitute_site&, int) { return {}; }
[[gnu::weak]] substitute plan_counter(const substitute_site&, const counter_rule&) { return {}; }
[[gnu::weak]] shown_values show_command(const substitute_site&, std::string_view) { return {}; }
[[gnu::weak]] stack_effect statistic_effect(std::string_view, std::string_view) { return {}; }
[[gnu::weak]] substitute plan_statistic_stack(const substitute_site&, std::string_view,
                                              std::string_view) {
    return {};
}

[[gnu::weak]] std::optional<program_flow> inline_calls(const program_flow&,
                                                       translation_report& report) {
    report.code = 2;
    report.message = "This calculator has no subroutines, and the program calls some.";
    return {};
}

[[gnu::weak]] std::optional<program_flow> fit_call_stack(const program_flow& flow, int,
                                                         translation_report&) {
    return flow;
}

[[gnu::weak]] std::optional<hp41_program> translate(const qd_program&, std::string_view,
                                                    const hp41_functions&,
                                                    translation_report& report) {
    report.code = 2;
    report.message = "Programs cannot be translated for the HP-41 yet.";
    return {};
}

[[gnu::weak]] hp65_options hp65_options_of(const qd_program&) { return {}; }

[[gnu::weak]] std::optional<qd_program> hp65_to_hp6797(const qd_program&, std::string_view,
                                                       const hp65_options&,
                                                       translation_report& report,
                                                       std::vector<hp65_step_note>*) {
    report.code = 2;
    report.message = "HP-65 programs cannot be translated yet.";
    return {};
}
