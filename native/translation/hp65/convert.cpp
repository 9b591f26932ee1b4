/*
 * Translates an HP-65 listing by first describing its flow, in which the calculator's own
 * branching rules are already resolved, and then handing that flow to the general translation. On
 * request it also tells what the flow shows about each step of the source.
 */
#include "translation/hp65/convert.h"

#include "translation/hp65/flow.h"
#include "translation/lift.h"
#include "translation/liveness.h"
#include "translation/planner/routes.h"

hp65_options hp65_options_of(const qd_program& program) {
    return {.letter_keys = program.card_settings & card_setting::letter_keys,
            .radians = (program.card_settings & card_setting::radians) != 0,
            .resume_start = (program.card_settings & card_setting::resume_start) != 0};
}

std::optional<qd_program> hp65_to_hp6797(const qd_program& source, std::string_view target_model,
                                         const hp65_options& options, translation_report& report,
                                         std::vector<hp65_step_note>* notes) {
    const auto flow = hp65_flow(source, options, report);
    if (!flow) return {};
    auto made = translate_described(source, *flow, target_model, report);
    if (!made) return {};
    // Reached only after a successful translation; after a refusal the caller's notes are
    // untouched.
    if (notes) {
        notes->assign(source.steps.size(), {});
        const std::vector<int> live = math_liveness(*flow);
        const std::vector<unsigned> states = entry_states(*flow);
        for (int i = 0; i < flow->size(); i++) {
            const size_t step = (*flow)[i].step;
            // The implied jump has the step behind the last one, which has no note.
            if (step >= notes->size()) continue;
            hp65_step_note& note = (*notes)[step];
            note.live_after = live[i];
            // A step can stand in the flow twice, with and without a caller; a prompt in either
            // copy counts.
            note.number_prompt |=
                (*flow)[i].kind == command_kind::stop && states[i] & entry_state::goes_on;
        }
    }
    return std::move(made->program);
}
