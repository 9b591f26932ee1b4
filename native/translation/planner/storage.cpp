// Commands on registers, and flags, which can be registers.
#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "translation/banks.h"
#include "translation/flags.h"
#include "translation/lift.h"
#include "translation/liveness.h"
#include "translation/names.h"
#include "translation/planner/commands.h"
#include "translation/recipes/arithmetic.h"
#include "translation/recipes/counters.h"
#include "translation/recipes/statistics.h"
#include "translation/recipes/tests.h"

bool command_writer::write_exchange() {
    // Nothing is left of it but that it ends a number and turns the stack lift on.
    if (name == "P<>S:DONE") return made.idle = use("X<>Y X<>Y");
    if (name != "P<>S") return false;
    return settled(use(name) || use_recipe(exchange_banks(site(), homes.map, homes.paired)));
}

bool command_writer::write_register() {
    const register_command on = register_used(*command);
    if (!access_of(on.operation)) return false;
    const int home = homes.map[on.index];
    const bool second_bank = to_topcat && home >= register_index::secondary;
    const std::string direct =
        direct_command(on.operation, second_bank ? home - register_index::secondary : home);
    if (!second_bank)
        return settled(use(direct) || use_recipe(plan_storage(site(), on.operation, home)));
    // P<>S turns the stack lift on.
    const bool replaces = on.operation == "RCL" && recall_replaces();
    return !made.refused.empty() ||
           settled(use((replaces ? "P<>S CLX " : "P<>S ") + direct + " P<>S"));
}

// Whether the register takes the place of X, where what stands for RCL turns the stack lift on.
bool command_writer::recall_replaces() {
    if (!(states[at] & entry_state::replaces)) return false;
    if (states[at] == entry_state::replaces) return true;
    using namespace stack_mask;
    const bool by_itself = entry_states(flow, true)[at] & entry_state::replaces;
    if (by_itself || program_liveness(flow, states)[at] & (y | z | t))
        return refuse(format_text("%s at step %d would move the number below it.",
                                  command->text.c_str(), step()));
    // Only the user can have turned the lift off, and the program reads nothing below.
    tell("The stack below the results can hold one number more.");
    return false;
}

// Where the sums took the registers that I selects, these have moved together. I is changed for the
// command alone.
bool command_writer::write_selected() {
    if (!homes.selected_offset || !name.ends_with("(I)") || command->selected >= 0) return false;
    const bool recall = name == "RCL(I)";
    const bool replaces = recall && recall_replaces();
    if (!made.refused.empty()) return true;
    using namespace register_access;
    free_registers free(catalog, homes.taken, homes.limit);
    const int moved = free.take(store | recall | store_plus), x = free.take(),
              selector = free.take();
    command_sequence written(catalog);
    written.add("STO", x).add("CLX RCLI").add("STO", selector).add("STO", moved).add("CLX");
    for (const char digit : std::to_string(homes.selected_offset)) written.add({&digit, 1});
    written.add("STO+", moved).add("CLX").add("RCL", moved).add("STOI CLX");
    if (recall)
        written.add(name).add("STO", moved);
    else
        written.add("RCL", x).add(name).add("STO", x);
    written.add("CLX").add("RCL", selector).add("STOI CLX");
    if (!replaces) written.add("RCL", x);
    if (recall) written.add("RCL", moved);
    return settled(use_recipe(finished(written)));
}

// X and a zero for each register that the program uses.
command_sequence command_writer::cleared_registers(const register_usage& usage) {
    const register_set all = usage.used() | homes.housed;
    // Between two P<>S the HP-67 clears the second bank, with the sums, and the letters.
    const bool second = name == "CLREG:SECOND";
    const int first = name == "CL.R" ? register_index::dotted
                      : second       ? register_index::letters
                                     : 0;
    const int last = name == "CL.R" ? register_index::letters
                     : second       ? register_index::further
                                    : register_index::secondary;
    free_registers free(catalog, homes.taken, homes.limit);
    const int x = free.take();
    command_sequence written(catalog);
    written.add("STO", x).add("CLX");
    for (int i = first; i < last; i++)
        if (all >> i & 1) written.add("STO", homes.map[i]);
    return written.add("CLX").add("RCL", x);
}

// Clearing must reach all registers that it reached, and spare the others. The HP-67 and HP-97
// spare the second bank, and with it the sums.
bool command_writer::write_clearing() {
    if (!has_word("CLREG CLREG:SECOND CL.R CLSIGMA", name)) return false;
    made.clears = true;
    if (name == "CLSIGMA") return settled(use_recipe(plan_clear_sums(site())));
    const register_usage usage = inspect_registers(flow);
    bool second_bank =
        usage.statistics || usage.exchanges_banks || usage.used() >> register_index::secondary;
    second_bank |= from_topcat && homes.housed >> register_index::secondary;
    for (int i = 0; i < register_index::secondary; i++)
        second_bank |=
            to_topcat && homes.housed >> i & 1 && homes.map[i] >= register_index::secondary;
    if (name == "CLREG:SECOND") return settled(use_recipe(finished(cleared_registers(usage))));
    if (name == "CL.R") {
        bool are_second_bank = to_topcat;
        for (int i = 0; i < register_index::count; i++) {
            const bool cleared = i >= register_index::dotted && i < register_index::letters;
            if ((usage.used() | homes.housed) >> i & 1)
                are_second_bank &= cleared == (homes.map[i] >= register_index::letters);
        }
        if (are_second_bank && use("P<>S CLREG P<>S")) return made.recipe = true;
        return settled(use(name) || use_recipe(finished(cleared_registers(usage))));
    }
    const bool flags = std::any_of(flag_registers.begin(), flag_registers.end(),
                                   [](int home) { return home >= 0; });
    if (!flags && (from_topcat == to_topcat || !second_bank) && use(name)) return true;
    if (!flags && to_topcat && use("CLREG P<>S CLREG P<>S")) return made.recipe = true;
    return settled(use_recipe(finished(cleared_registers(usage))));
}

// The HP-15C counts in any register, and so does the HP-41.
// ISZ and DSZ skip at zero, ISG and DSE beyond the end that the counter's fraction names. They do
// the same to small whole numbers.
bool command_writer::write_counter() {
    const bool selected = has_word("ISZ(I) DSZ(I)", name) && command->selected >= 0;
    const bool classic = name == "DSZ:SKIP2";
    const int counted = counted_register(name);
    const bool up = name[0] == 'I', at_zero = name.substr(0, 3).ends_with('Z');
    if (has_word("ISZ(I) DSZ(I)", name) && !selected && !catalog.has(name))
        return settled(use_recipe(plan_counter(site(), {.up = up, .selected = true})));
    if (!selected && !classic && counted < 0 && !has_word("ISZ DSZ ISZI DSZI ISGI DSEI", name))
        return false;
    const int home = homes.map[selected       ? command->selected
                               : classic      ? 8
                               : counted >= 0 ? counted
                                              : homes.source_selector];
    const std::string operand = homes.target_selector == 0 ? "" : "I";
    const std::string same = std::string(name.substr(0, 3)) + operand;
    const bool there = !selected && home == homes.target_selector;
    if (there && use(same)) return made.skips = true;
    if (counted >= 0 && use(direct_command(name.substr(0, 3), home))) return made.skips = true;

    if (values.empty()) values = counter_values(flow);
    const counter_value value = selected       ? counter_value{}
                                : counted >= 0 ? counter_values(flow, counted)[at]
                                               : values[at];
    const std::string other =
        (up ? "IS" : "DS") + std::string(at_zero ? up ? "G" : "E" : "Z") + operand;
    if (there && value.whole()) {
        if (!up && value.low >= 1 && use(other)) return made.skips = true;
        // It always skips then.
        if (up && at_zero && value.low >= 0 && use(other + " ENTER")) return true;
    }
    counter_rule rule = {.counter = home, .up = up, .whole = value.whole(), .classic = classic};
    if (!at_zero) {
        if (!value.known()) return settled(use_recipe(plan_field_counter(site(), home, up)));
        rule.end = value.fraction / 100;
        if (value.fraction % 100) rule.step = value.fraction % 100;
    }
    if (!whole_counters && use_recipe(plan_counter(site(), rule))) return true;
    const bool keeps_whole = own_counter_values(flow)[at].fraction == 0;
    if (at_zero && there && keeps_whole && use_recipe(plan_whole_counter(site(), up))) {
        tell("Counters must hold whole numbers.");
        return true;
    }
    if (use_recipe(plan_counter(site(), rule))) return true;
    return settled(!at_zero && use_recipe(plan_field_counter(site(), home, up)));
}

// What the user must keep to at a stop behind a number, as far as something reads below his own.
std::string command_writer::prompt_note(bool takes_it_out) const {
    using namespace stack_mask;
    const std::vector<int> behind = program_liveness(flow, states);
    int read = 0;
    for (int i = 0; i < flow.size(); i++)
        if (flow[i].kind == command_kind::stop && states[i] & entry_state::goes_on)
            read |= behind[i];
    // Who keys a number there and starts another function has the stack lift on.
    const int by_others = live_at_entries(flow, entry_states(flow, true));
    const std::string where = "Where the program stops behind a number of its own, ",
                      one = "key one number only, without CLX.";
    if (!takes_it_out) return where + "press CLX before you key another.";
    if (by_others & (y | z | t))
        return where + "press CLX before you key another, unless you go on with R/S: then " + one;
    return read & (y | z | t) ? where + one : "";
}

// The target must know whether a number was keyed, and then leaves out the one before.
written_command command_writer::write_prompt(int index) {
    at = index;
    command = &flow[index];
    made = written_command(catalog);
    const char* clear = to_topcat ? "CF3" : "CF:22";
    const char* keyed = to_topcat ? "F3?" : "F:22?";
    const bool possible = catalog.has(clear) && catalog.has(keyed);
    if (const std::string note = prompt_note(possible); !note.empty()) tell(note);
    if (!possible) {
        use("R/S");
        return made;
    }
    free_registers free(catalog, homes.taken, homes.limit);
    const int t = free.take();
    command_sequence written(catalog);
    const int end = written.new_place();
    written.add("RUP").add("STO", t).add("RDOWN").add(clear).add("R/S").jump_unless(keyed, end);
    written.add("X<>Y CLX").add("RCL", t).add("RDOWN").mark(end);
    if (!use_recipe(finished(written))) settled(false);
    return made;
}

// Flags 2 and 3 of the HP-67 and HP-97 are cleared by a test, so nobody else's flag goes there.
bool command_writer::keeps_flag(int flag) const {
    return find_test(catalog, "F" + std::to_string(flag) + "?") &&
           !belongs_to_system(model, flag) && (flag < 2 || !to_topcat || from_topcat);
}

// The HP-65's flag 2 is the flag 0 of others.
int command_writer::original_flag(int flag) const {
    return program.model == "65" && flag == 0 ? 2 : flag;
}

// A flag that the target lacks is a register that holds 0 or 1.
void command_writer::house_flags() {
    std::string where;
    for (const source_command& each : flow.commands) {
        const flag_command on = topcat_flag(each.name);
        if (on.use == flag_use::none || flag_registers[on.flag] >= 0) continue;
        // See write_flag.
        const bool keyed = from_topcat && on.flag == 3 && catalog.has("F:22?:CLEARS");
        if (keyed || keeps_flag(on.flag)) {
            const int before = original_flag(on.flag), now = keyed ? 22 : on.flag;
            if (now != before)
                tell(format_text("Use flag %d for the original flag %d.", now, before));
            continue;
        }
        free_registers free(catalog, homes.taken, homes.limit);
        const int home = free.take();
        if (home < 0) continue;
        homes.taken |= register_set{1} << home;
        flag_registers[on.flag] = home;
        where += format_text(" Flag %d uses R%s (0 or 1, at first %d).", original_flag(on.flag),
                             register_label(model, home).c_str(),
                             program.initial_flag_values >> on.flag & 1);
    }
    if (!where.empty()) tell("Keep the flag registers between runs." + where);
}

bool command_writer::write_flag() {
    const auto [usage, flag] = topcat_flag(name);
    if (usage == flag_use::none) return false;
    if (belongs_to_system(program.model, flag) && model.substr(0, 3) != program.model.substr(0, 3))
        return refuse(
            format_text("Flag %d at step %d belongs to the calculator itself.", flag, step()));
    const bool test = usage == flag_use::test, cleared_by_test = flag >= 2 && from_topcat;
    // The HP-41 sets a flag for a keyed number, too.
    if (flag == 3 && from_topcat && catalog.has("F:22?:CLEARS")) {
        made.skips = test;
        return settled(use(test ? "F:22?:CLEARS" : usage == flag_use::set ? "SF:22" : "CF:22"));
    }
    // Who keys a number sets flag 3 there, and nowhere else.
    if (test && flag == 3 && from_topcat && !to_topcat && !topcat_sets_flag(flow, 3, false))
        return refuse(format_text(
            "Step %d asks whether a number was keyed. The target cannot tell.", step()));
    if (keeps_flag(flag)) {
        if (test && cleared_by_test && !to_topcat && use(std::string(name) + ":CLEARS"))
            return made.skips = true;
        if (test && cleared_by_test && !to_topcat)
            return settled(use_recipe(plan_clearing_test(site(), flag)));
        if (!test) return settled(use(name));
        made.commands.add(*find_test(catalog, name));
        return made.skips = true;
    }
    const int home = flag_registers[flag];
    if (home < 0)
        return refuse(format_text("Capacity: no free register can hold flag %d at step %d.",
                                  original_flag(flag), step()));
    return settled(use_recipe(test ? plan_flag_test(site(), home, cleared_by_test)
                                   : store_flag(site(), home, usage == flag_use::set)));
}
