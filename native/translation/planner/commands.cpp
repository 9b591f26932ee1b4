#include "translation/planner/commands.h"

#include <algorithm>

#include "base/text.h"
#include "listing/words.h"
#include "translation/banks.h"
#include "translation/flags.h"
#include "translation/names.h"
#include "translation/recipes/arithmetic.h"
#include "translation/recipes/counters.h"
#include "translation/recipes/printing.h"
#include "translation/recipes/statistics.h"
#include "translation/recipes/tests.h"

namespace {

// Without these a program computes the same on a calculator that has nothing of the kind.
bool needs_nothing(const command_catalog& catalog, std::string_view name) {
    if (name == "NOP" || name.starts_with("LBL") || printer_spacing(name)) return true;
    return has_word("DEG RAD GRD", name) && !catalog.has("SIN");
}

bool sets_display(std::string_view name) {
    return has_word("FIX SCI ENG", name.substr(0, 3)) || name.starts_with("DSP");
}

}  // namespace

command_writer::command_writer(const qd_program& source, const program_flow& described,
                               std::string_view target, register_homes& found)
    : program(source),
      flow(described),
      model(target),
      catalog(catalog_of(target)),
      homes(found),
      live(math_liveness(described)),
      states(entry_states(described)) {
    if (is_hp6797(source.model)) displays = topcat_display_states(flow, false);
    house_flags();
}

// Flags 2 and 3 of the HP-67 and HP-97 are cleared by a test, so nobody else's flag goes there.
bool command_writer::keeps_flag(int flag) const {
    return catalog.has("F" + std::to_string(flag) + "?") &&
           (flag < 2 || !is_hp6797(model) || is_hp6797(program.model));
}

// A flag that the target lacks is a register that holds 0 or 1.
void command_writer::house_flags() {
    std::string where;
    for (const source_command& command : flow.commands) {
        const flag_command use = topcat_flag(command.name);
        if (use.use == flag_use::none || keeps_flag(use.flag) || flag_registers[use.flag] >= 0)
            continue;
        free_registers free(catalog, homes.taken, homes.limit);
        const int home = free.take();
        if (home < 0) continue;
        homes.taken |= register_set{1} << home;
        flag_registers[use.flag] = home;
        where += format_text(" Flag %d uses R%s (0 or 1).", use.flag, register_name(home).c_str());
    }
    if (!where.empty()) notes.push_back("Keep the flag registers between runs." + where);
}

// The command with its registers where they live now.
std::string command_writer::renamed(const source_command& command) const {
    const std::string& name = command.name;
    if (const register_command on = register_used(command); access_of(on.operation))
        return direct_command(on.operation, homes.map[on.index]);
    // It counts in the register that the target counts in.
    const bool r0 = selects_through_r0(program.model), target_r0 = selects_through_r0(model);
    const bool there = homes.map[r0 ? 0 : register_index::i] == (target_r0 ? 0 : register_index::i);
    if (there && r0 && !target_r0 && (name == "ISZ" || name == "DSZ")) return name + "I";
    if (there && !r0 && target_r0 && (name == "ISZI" || name == "DSZI")) return name.substr(0, 3);
    return name;
}

substitute_site command_writer::site(int index) const {
    return {program.model, std::string(model), catalog,
            free_registers(catalog, homes.taken, homes.limit), live[index]};
}

substitute command_writer::write_flag(int index, const std::string& name) {
    const auto [use, flag] = topcat_flag(name);
    const bool clears = flag >= 2 && is_hp6797(program.model);
    if (keeps_flag(flag))
        return use == flag_use::test ? plan_clearing_test(site(index), flag) : substitute();
    const int home = flag_registers[flag];
    if (home < 0) return {};
    if (use == flag_use::test) return plan_flag_test(site(index), home, clears);
    return store_flag(site(index), home, use == flag_use::set);
}

// Others choose the format and the digits at once, and some show fewer digits.
std::string command_writer::display_command(int index, const std::string& name,
                                            written_command& made) {
    std::string full = name;
    if (name.size() == 3 || name.starts_with("DSP")) {
        if (displays.empty() || displays[index] == 0) return name;
        full = topcat_display_operand(name, displays[index]);
        if (full.empty()) {
            made.refused =
                format_text("Step %d (%s) can be reached with different display settings.",
                            flow[index].step + 1, flow[index].text.c_str());
            return name;
        }
    }
    const bool rounds = std::any_of(flow.commands.begin(), flow.commands.end(),
                                    [](const source_command& c) { return c.name == "RND"; });
    while (!rounds && !catalog.has(full) && full.back() > '6') full.back()--;
    return full;
}

// Some return an estimate together with the correlation, and some alone.
substitute command_writer::write_statistics(int index, const std::string& name) {
    for (const std::string& other : {name, name + ",R"})
        if (catalog.has(other))
            if (const auto made = plan_statistic_stack(site(index), name, other)) return made;
    return {};
}

// The counters ISZ and DSZ skip at zero, ISG and DSE beyond the end that their fraction names. They
// do the same to small whole numbers.
bool command_writer::write_counter(int index, const std::string& name, written_command& made) {
    const int selected = flow[index].selected;
    if (selected >= 0 && has_word("ISZ(I) DSZ(I)", name)) {
        const substitute counter =
            plan_counter(site(index), {.counter = homes.map[selected], .up = name[0] == 'I'});
        if (counter) made.commands = *counter;
        return made.recipe = counter.has_value();
    }
    if (!has_word("ISZ DSZ ISZI DSZI ISGI DSEI", name)) return false;
    if (values.empty()) values = counter_values(flow);
    const counter_value& value = values[index];
    const bool up = name[0] == 'I', at_zero = name[2] == 'Z';
    const std::string other = at_zero                     ? (up ? "ISGI" : "DSEI")
                              : selects_through_r0(model) ? "DSZ"
                                                          : "DSZI";
    const int home = homes.map[selects_through_r0(program.model) ? 0 : register_index::i];
    const bool selector = home == (selects_through_r0(model) ? 0 : register_index::i);
    if (value.whole() && catalog.has(other) && selector) {
        made.skips = !up && value.low >= 1;
        if (made.skips) made.commands.add(other);
        // It always skips then.
        if (up && at_zero && value.low >= 0) made.commands.add(other).add("ENTER");
        if (!made.commands.empty()) return true;
    }
    counter_rule rule = {.counter = home, .up = up, .whole = value.whole()};
    if (!at_zero) {
        if (!value.known()) return false;
        rule.end = value.fraction / 100;
        if (value.fraction % 100) rule.step = value.fraction % 100;
    }
    const substitute counter = plan_counter(site(index), rule);
    if (counter) made.commands = *counter;
    made.recipe = counter.has_value();
    return made.recipe;
}

// Clearing must reach all registers that it reached, and spare the others.
written_command command_writer::write_clearing(int index, const std::string& name) {
    written_command made(catalog);
    made.lacking = flow[index].text;
    substitute cleared;
    if (name == "CLSIGMA") {
        cleared = plan_clear_sums(site(index));
    } else {
        const register_usage usage = inspect_registers(flow);
        const bool spares = is_hp6797(program.model),
                   sums = usage.statistics || usage.exchanges_banks;
        const bool flags = std::any_of(flag_registers.begin(), flag_registers.end(),
                                       [](int home) { return home >= 0; });
        command_sequence all(catalog);
        if (catalog.has(name) && !flags && (spares == is_hp6797(model) || !sums)) {
            all.add(name);
            made.commands = all;
            made.lacking.clear();
            return made;
        }
        if (catalog.has(name) && !flags && is_hp6797(model)) {
            all.add(name).add("P<>S").add(name).add("P<>S");
        } else {
            if (usage.indirect) return made;
            free_registers free(catalog, homes.taken, homes.limit);
            const int x = free.take();
            all.add("STO", x).add("CLX");
            const register_layout* sources = statistics_for(program.model);
            register_set cleared_ones = usage.used();
            for (int i = 0; sources && !spares && usage.statistics && i < 6; i++)
                if (sources->sums[i] >= 0) cleared_ones |= register_set{1} << sources->sums[i];
            const int first = name == "CL.R" ? register_index::dotted : 0;
            const int last = name == "CL.R" ? register_index::letters : register_index::secondary;
            for (int i = first; i < last; i++)
                if (cleared_ones >> i & 1) all.add("STO", homes.map[i]);
            all.add("CLX").add("RCL", x);
        }
        cleared = finished(all);
    }
    if (!cleared) return made;
    made.lacking.clear();
    made.commands = *cleared;
    made.recipe = made.clears = true;
    return made;
}

substitute command_writer::substitute_for(int index, const std::string& name) {
    if (topcat_flag(name).use != flag_use::none) return write_flag(index, name);
    if (flow[index].can_skip()) return plan_test(site(index), name);
    if (has_word("PRTSTK STK", name)) {
        const shown_values shown = show_command(site(index), name);
        if (shown.commands && !shown.warning.empty()) notes.push_back(shown.warning);
        return shown.commands;
    }
    if (name == "P<>S")
        return exchange_banks(site(index), homes.map, inspect_registers(flow).used());
    if (name == "RND") {
        if (displays.empty()) displays = topcat_display_states(flow, !is_hp6797(program.model));
        const int digits = fixed_digits(displays[index]);
        return digits < 0 ? substitute() : plan_rounding(site(index), digits);
    }
    if (const register_command on = register_used(flow[index]); access_of(on.operation))
        return plan_storage(site(index), on.operation, homes.map[on.index]);
    return plan_arithmetic(site(index), name);
}

written_command command_writer::write(int index) {
    const source_command& command = flow[index];
    written_command made(catalog);
    std::string name = renamed(command);
    if (const register_command on = register_used(command);
        access_of(on.operation) && homes.map[on.index] >= register_index::secondary) {
        // P<>S turns the stack lift on, and a register may have to take the place of X.
        const bool replaces = on.operation == "RCL" && states[index] & entry_state::replaces;
        if (replaces && states[index] != entry_state::replaces) {
            made.refused =
                format_text("%s at step %d is reached with different states of the stack lift.",
                            command.text.c_str(), command.step + 1);
            return made;
        }
        if (replaces)
            made.commands.add("P<>S CLX")
                .add(direct_command(on.operation, homes.map[on.index]))
                .add("P<>S");
        else
            made.commands.add(on.operation, homes.map[on.index]);
        if (!made.commands.complete()) made.lacking = command.text;
        return made;
    }
    if (name == "CLREG" || name == "CL.R" || name == "CLSIGMA") return write_clearing(index, name);
    if (sets_display(name)) name = display_command(index, name, made);
    if (!made.refused.empty()) return made;
    const flag_command flag = topcat_flag(name);
    // Nothing is left of it but that it ends a number and turns the stack lift on.
    if (name == "P<>S:DONE") {
        made.commands.add("X<>Y X<>Y");
        made.idle = true;
        return made;
    }
    if (command.selected >= 0 && write_counter(index, name, made)) return made;
    const bool counts_elsewhere =
        has_word("ISZ DSZ ISZI DSZI ISGI DSEI", name) &&
        homes.map[selects_through_r0(program.model) ? 0 : register_index::i] !=
            (selects_through_r0(model) ? 0 : register_index::i);
    const bool own_flag =
        !counts_elsewhere && flag.use == flag_use::none ||
        (keeps_flag(flag.flag) && (flag.use != flag_use::test || flag.flag < 2 ||
                                   !is_hp6797(program.model) || is_hp6797(model)));
    if (flag.use == flag_use::test && flag.flag == 3 && is_hp6797(program.model) &&
        !is_hp6797(model) && !topcat_sets_flag(flow, 3, false)) {
        made.refused = format_text(
            "Step %d asks whether a number was keyed. The target cannot tell.", command.step + 1);
        return made;
    }
    if (own_flag && !counts_elsewhere) {
        if (command.can_skip()) {
            if (const catalog_command* test = find_test(catalog, name)) {
                made.commands.add(*test);
                made.skips = true;
                return made;
            }
            if (find_test(catalog, opposite_test(name))) {
                made.commands.jump_unless(name, command_sequence::exit);
                return made;
            }
        } else if (statistic_effect(program.model, name).results > 0) {
            if (const auto around = write_statistics(index, name)) {
                made.commands = *around;
                made.recipe = true;
                return made;
            }
            made.lacking = command.text;
            return made;
        } else if (const catalog_command* same = catalog.find(name)) {
            made.commands.add(*same);
            return made;
        } else if (needs_nothing(catalog, name)) {
            return made;
        }
    }
    if (write_counter(index, name, made)) return made;
    if (has_word("PRTX -X-", name)) {
        // A pause does to the stack lift what printing does.
        const shown_values shown = show_command(site(index), name);
        if (!shown.warning.empty()) notes.push_back(shown.warning);
        if (shown.commands) made.commands = *shown.commands;
        return made;
    }
    if (const substitute other = substitute_for(index, name)) {
        made.commands = *other;
        made.recipe = true;
    } else {
        made.lacking = command.text;
    }
    return made;
}
