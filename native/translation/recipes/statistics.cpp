/*
 * Makes the target's statistics commands leave the stack and LAST X as the source model's would.
 * statistic_effect describes each command on each model, and plan_statistic_stack compares the two
 * descriptions: equal ones need only the command, some pairs have a short sequence, and the rest
 * go through rebuild_stack, which needs free registers. Recalling and clearing the sums depend in
 * the same way on what the source model does to the stack.
 */
#include "translation/recipes/statistics.h"

#include <array>

#include "base/words.h"
#include "translation/models.h"

namespace {

constexpr std::string_view REPLACE =
    "19c 29c 95c 67 97 55 41cx 41cx-printer";  // results take the place of X and Y

bool clears_stack(std::string_view model) {
    return model == "11c" || model.starts_with("12c") || model.starts_with("15c");
}

// The stack is saved before the target's command, and built anew behind it.
substitute rebuild_stack(const substitute_site& site, const stack_effect& from,
                         const stack_effect& to, std::string_view name) {
    // Registers are counted from X as 0 to T as 3. Those that survive on the source model are
    // saved: with two results and kept_from 2 these are Z and T, with kept_from 0 they are X and
    // Y. Four roll-downs restore the order for the target's command.
    free_registers free = site.free;
    command_sequence made(site.target);
    std::array<int, 4> kept = {-1, -1, -1, -1}, results = {-1, -1, -1, -1};
    for (int i = 0; i < 4; i++) {
        if (i >= from.kept_from && i < from.kept_from + 4 - from.results) {
            kept[i] = free.take();
            made.add("STO", kept[i]);
        }
        made.add("RDOWN");
    }
    // Subtracting X from its own copy puts X into LAST X. In the opposite case, the old LAST X is
    // brought into X for the target's command to save again. Both disturb the stack, so they have
    // to follow the saving.
    if (from.sets_last_x && !to.sets_last_x) made.add("ENTER -");
    if (to.sets_last_x && !from.sets_last_x) made.add("LASTX");
    made.add(name);
    for (int i = 0; i < from.results; i++) {
        results[i] = free.take();
        if (i > 0) made.add("X<>Y");
        made.add("STO", results[i]);
    }
    // Kept values and results make four together, so these recalls replace the whole stack. The
    // deepest value goes first and the first result ends in X.
    for (int i = 3; i >= 0; i--)
        if (kept[i] >= 0) made.add("RCL", kept[i]);
    for (int i = from.results - 1; i >= 0; i--) made.add("RCL", results[i]);
    return finished(made);
}

}  // namespace

stack_effect statistic_effect(std::string_view model, std::string_view name) {
    const bool replace = has_word(REPLACE, model), hp25 = model.starts_with("25");
    if (has_word("MEAN STDDEV", name)) {
        // Where results replace X and Y, Z and T survive and X goes to LAST X; elsewhere the
        // results are pushed above X.
        if (replace) return {2, 2, true};
        return {hp25 ? 1 : 2, 0, false};
    }
    if (has_word("L.R. RCLSIGMA+", name))
        return replace ? stack_effect{2, 2, true} : stack_effect{2};
    if (has_word("XHAT YHAT", name)) return {1, 1, true};
    if (has_word("XHAT,R YHAT,R", name)) return {2, 1, true};
    return {};
}

substitute plan_statistic_stack(const substitute_site& site, std::string_view source_name,
                                std::string_view target_name) {
    const stack_effect from = statistic_effect(site.source_model, source_name),
                       to = statistic_effect(site.target_model, target_name);
    command_sequence made(site.target);
    if (from == to || from.results == 0 || to.results == 0) return finished(made.add(target_name));
    // A missing result can't be made up from the stack; a surplus one can be dropped.
    if (to.results < from.results) return {};
    // With kept_from 1 the function takes X as its argument, and the LAST X steps of rebuild_stack
    // would change X before the target's command reads it.
    if (from.kept_from == 1 && from.sets_last_x != to.sets_last_x) return {};
    const bool pairs = from.results == 2 && to.results == 2;
    // FRAC leaves X in LAST X, and the target's two pushes move the rest back.
    if (pairs && from.kept_from == 2 && to.kept_from == 0 && site.target.has("FRAC"))
        return finished(made.add("FRAC RDOWN RDOWN").add(target_name));
    // Two values are pushed for the target to overwrite; LAST X gets its own value back.
    if (pairs && from.kept_from == 0 && to.kept_from == 2)
        return finished(made.add("X<>Y X<>Y LASTX ENTER").add(target_name));
    // One value too many.
    if (from == stack_effect{1, 0, false} && to == stack_effect{2, 0, false}) {
        free_registers free = site.free;
        const int x = free.take();
        // From X, Y, Z, T the target makes r1, r2, Y, Z after the roll-down. The exchange and the
        // next roll-down move r2 to T, where recalling X pushes it off; the last exchange gives
        // r1, X, Y, Z.
        made.add("STO", x).add("RDOWN").add(target_name).add("X<>Y RDOWN").add("RCL", x);
        return finished(made.add("X<>Y"));
    }
    return rebuild_stack(site, from, to, target_name);
}

substitute plan_recalled_sums(const substitute_site& site, int x, int y) {
    const bool replaces = statistic_effect(site.source_model, "RCLSIGMA+").kept_from == 2;
    command_sequence made(site.target);
    // The two exchanges cancel out but leave the stack lift on, so that the first recall pushes X
    // instead of overwriting it.
    made.add(replaces ? "FRAC RDOWN RDOWN" : "X<>Y X<>Y");  // FRAC leaves X in LAST X
    return finished(made.add("RCL", y).add("RCL", x));
}

substitute plan_clear_sums(const substitute_site& site) {
    const bool clears = clears_stack(site.source_model);
    command_sequence made(site.target);
    // A target whose CLSIGMA also clears the stack won't do for a source that keeps it; then zeros
    // are stored into the sums one by one.
    if (site.target.has("CLSIGMA") && (clears || !clears_stack(site.target_model))) {
        made.add("CLSIGMA");
        if (clears && !clears_stack(site.target_model)) made.add("CLX ENTER ENTER ENTER");
        return finished(made);
    }
    const register_layout* sums = statistics_for(site.target_model);
    if (!sums) return {};
    free_registers free = site.free;
    const int x = clears ? -1 : free.take();
    if (!clears) made.add("STO", x);
    made.add("CLX");
    // Sums in the second bank are stored through their first-bank numbers between two P<>S; the
    // second one puts the banks back. Negative entries of the layout are passed over.
    const bool apart = sums->sums[0] >= register_index::secondary;
    if (apart) made.add("P<>S");
    for (const int index : sums->sums)
        if (index >= 0) made.add("STO", apart ? index - register_index::secondary : index);
    if (apart) made.add("P<>S");
    if (clears)
        made.add("ENTER ENTER ENTER");
    else
        made.add("CLX").add("RCL", x);
    return finished(made);
}
