/*
 * Connects a view of the calculator's programs with the debugger: the catalog names the programs,
 * the rows give the steps of one, and the state and marks tell where it stands. Positions are a
 * program and a step, converted by place_of on the way in.
 */
#include "bridge/program_debugger.h"

#include "inspection/program_debugger.h"

namespace {
program_position place_of(qdq_program_position at) { return {at.program, at.step}; }
}  // namespace

bool qdq_program_debug_supported(const qdq_app* app) {
    return app && qd_program_debug_supported(*app);
}

bool qdq_program_debug_action(qdq_app* app, qdq_debug_command command, qdq_program_position at,
                              bool on) {
    // The first test also rules out a null app, so it must stay in front. The cast needs both
    // lists of commands in the same order.
    return qdq_program_debug_supported(app) &&
           qd_program_debug_action(*app, static_cast<qd_debug_command>(command), place_of(at), on);
}

std::optional<qdq_program_status> qdq_program_debug_state(qdq_app* app, bool has_position,
                                                          bool has_steps) {
    if (!qdq_program_debug_supported(app)) return std::nullopt;
    auto now = qd_program_status_now(*app, has_position, has_steps);
    // The texts are moved, as now is a local copy that ends here.
    return qdq_program_status{{now.at.program, now.at.step},
                              now.version,
                              now.actions,
                              now.breakpoints_on,
                              now.running,
                              std::move(now.reason),
                              std::move(now.elapsed)};
}

std::vector<qdq_program_choice> qdq_program_debug_catalog(qdq_app* app) {
    std::vector<qdq_program_choice> choices;
    if (app)
        for (auto& one : qd_program_debug_catalog(*app))
            choices.push_back({one.program, std::move(one.name)});
    return choices;
}

std::optional<std::vector<qdq_program_row>> qdq_program_debug_rows(qdq_app* app, unsigned program) {
    auto found = app ? qd_program_debug_rows(*app, program) : std::nullopt;
    // Nothing is a different answer from an empty list, which stands for a program that was found
    // but has no rows.
    if (!found) return std::nullopt;
    std::vector<qdq_program_row> rows;
    for (auto& row : *found) rows.push_back({row.step, std::move(row.text), std::move(row.codes)});
    return rows;
}

char qdq_program_debug_mark(qdq_app* app, qdq_program_position at) {
    // Without a calculator the mark is a blank, which can be shown like the others.
    return app ? qd_program_debug_mark(*app, place_of(at)) : ' ';
}
