/*
 * Turns one command of the source program into commands that the target has, into a recipe that
 * does the same, or into a reason why neither will do. write() calls written_here(), which sets
 * at, command, name and made for the step and offers it to a row of writers until one claims it. A
 * writer that returns true has dealt with the command, which need not mean that it found a way.
 * Scratch registers are chosen by what homes leaves free, and remarks for the user gather in notes
 * from call to call.
 */
#include "translation/planner/commands.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "translation/lift.h"
#include "translation/models.h"
#include "translation/names.h"
#include "translation/recipes/arithmetic.h"
#include "translation/recipes/printing.h"
#include "translation/recipes/statistics.h"
#include "translation/recipes/tests.h"

namespace {

// For their factorial, which is the gamma function.
bool takes_fractions(std::string_view model) {
    return has_word("34c 11c 15c 15c-192 15c-ce", model);
}

}  // namespace

command_writer::command_writer(const qd_program& source, const program_flow& described,
                               std::string_view target, register_homes& found)
    : program(source),
      flow(described),
      model(target),
      catalog(catalog_of(target)),
      homes(found),
      from_topcat(is_hp6797(source.model)),
      to_topcat(is_hp6797(target)),
      live(math_liveness(described)),
      states(entry_states(described)),
      displays(display_states(described)),
      made(catalog) {
    flag_registers.fill(-1);
    house_flags();
}

// The first attempt is the one returned. If it lacks something, a second one runs with more
// registers, only to learn whether registers were the trouble; its commands are dropped and just
// the sentence in refused comes of it.
written_command command_writer::write(int index) {
    written_command written = written_here(index);
    if (written.lacking.empty()) return written;
    // Perhaps there would be a way if the program left more registers.
    const register_homes found = homes;
    const std::vector<std::string> told = notes;
    // Pretends that the program occupies none of the numbered registers. site() and
    // keeping_last_x() read both values when they look for scratch registers.
    homes.taken = 0;
    homes.limit = register_index::letters;
    if (written_here(index).lacking.empty())
        written.refused = format_text("What stands for %s at step %d needs more free registers.",
                                      written.lacking.c_str(), step());
    // homes is a reference to the caller's object. Left as it was for the attempt, it would offer
    // registers that hold the program's own data to the commands that follow.
    homes = found;
    notes = told;
    return written;
}

written_command command_writer::written_here(int index) {
    at = index;
    command = &flow[index];
    name = command->name;
    // Starts afresh, so that nothing of the previous command or attempt stays behind in the
    // result.
    made = written_command(catalog);
    constexpr bool (command_writer::*WRITERS[])() = {
        &command_writer::write_exchange, &command_writer::write_register,
        &command_writer::write_selected, &command_writer::write_clearing,
        &command_writer::write_counter,  &command_writer::write_flag,
        &command_writer::write_test,     &command_writer::write_display,
        &command_writer::write_printing, &command_writer::write_statistics,
        &command_writer::write_function};
    // The order matters: write_function comes last because it claims whatever reaches it, and it
    // would copy a command unchanged that an earlier writer has to treat specially.
    for (const auto writer : WRITERS)
        if ((this->*writer)()) break;
    // With own_sums the sums stay in the registers of the source, so the HP-41 is told where they
    // lie before it runs a statistics command.
    if (homes.own_sums && statistics_command(name)) {
        command_sequence placed(catalog);
        made.commands = placed.add("SIGMAREG14").add(made.commands);
    }
    return made;
}

// The command has been dealt with: it is written, or the target lacks it.
bool command_writer::settled(bool written) {
    // A refusal already has its own sentence. Leaving lacking empty then also keeps write() from
    // trying again with more registers.
    if (!written && made.refused.empty()) made.lacking = command->text;
    return true;
}

// Builds the sequence aside and takes it over only when it is complete, so after a failure made is
// unchanged and the caller can try another way.
bool command_writer::use(std::string_view commands) {
    command_sequence written(catalog);
    written.add(commands);
    if (!written.complete()) return false;
    made.commands = written;
    return true;
}

bool command_writer::use_recipe(const substitute& found) {
    if (!found) return false;
    made.commands = *found;
    return made.recipe = true;
}

// Once.
void command_writer::tell(std::string note) {
    if (std::find(notes.begin(), notes.end(), note) == notes.end())
        notes.push_back(std::move(note));
}

bool command_writer::refuse(std::string sentence) {
    made.refused = std::move(sentence);
    return true;
}

// The last member is what later steps still need of the stack and LAST X, so that a recipe knows
// what it must preserve.
substitute_site command_writer::site() const {
    return {program.model, model, catalog, free_registers(catalog, homes.taken, homes.limit),
            live[at]};
}

bool command_writer::write_test() {
    if (!command->can_skip()) return false;
    if (const catalog_command* test = find_test(catalog, name)) {
        made.commands.add(*test);
        return made.skips = true;
    }
    // Three cases: the target has the test itself, or only its opposite, or neither. The opposite
    // is enough for a jump to the exit; with neither, a recipe must do. Only the first case sets
    // skips, as the others leave by a jump.
    if (!find_test(catalog, opposite_test(name)))
        return settled(use_recipe(plan_test(site(), name)));
    made.commands.jump_unless(name, command_sequence::exit);
    return true;
}

// Others choose the format and the digits at once, and some show fewer digits.
bool command_writer::write_display() {
    if (!has_word("FIX SCI ENG DSP", name.substr(0, 3))) return false;
    // ENG4 is the probe for an ENG that takes digits. Without it ENG3 becomes SCI3, with the same
    // digit.
    if (name.size() == 4 && name.starts_with("ENG") && !catalog.has("ENG4")) {
        tell("SCI stands for ENG.");
        return settled(use("SCI" + std::string(name.substr(3))));
    }
    // RND rounds to the digits shown, so with an RND anywhere in the program fewer digits would
    // change results and not just the display.
    const bool rounds = std::any_of(flow.commands.begin(), flow.commands.end(),
                                    [](const source_command& c) { return c.name == "RND"; });
    std::string full(name);
    if ((name.size() == 3 || name[0] == 'D') && !to_topcat && from_topcat) {
        full = topcat_display_operand(name, displays[at]);
        // Nobody sees the format that the next command replaces.
        const bool replaced = has_word("FIX SCI ENG", flow[command->next].name);
        // If DSP4 is reached with different formats but a SCI follows, FIX4 will do: only the 4
        // has to last.
        if (full.empty() && replaced && name.size() == 4 && is_digit(name[3]))
            full = std::string("FIX") + name[3];
        if (full.empty())
            return refuse(
                format_text("Step %d (%s) can be reached with different display settings.", step(),
                            command->text.c_str()));
    }
    // FIX9 is tried as FIX8, FIX7 and FIX6, and the first that the target has is taken. It never
    // goes below 6; if that is missing too, the command counts as lacking.
    while (!rounds && !catalog.has(full) && full.back() > '6' && is_digit(full.back()))
        full.back()--;
    return settled(use(full));
}

// A PSE that the target has is not claimed here, and write_function copies it.
bool command_writer::write_printing() {
    const bool pause = name == "PSE" && !catalog.has(name);
    if (!pause && !has_word("PRTX -X- PRTSTK STK", name)) return false;
    const shown_values shown = show_command(site(), name);
    // A stop leaves the stack lift, which printing may turn on.
    const bool stops = shown.commands && !catalog.has("PSE") && !catalog.has("PRTX");
    // It matters only if the lift can be off before this step and a later step can tell the
    // difference.
    if (stops && states[at] & entry_state::replaces && !lift_is_dead(flow, command->next))
        return refuse(format_text(
            "Showing the value at step %d would leave the stack lift in a different state.",
            step()));
    if (!shown.warning.empty()) tell(shown.warning);
    // use_recipe() sets recipe, but the next statement decides it by length: a single command is
    // no recipe, two or more are.
    settled(use_recipe(shown.commands));
    // A pause does to the stack lift what printing does.
    made.recipe = made.commands.items().size() > 1;
    return true;
}

// Some return an estimate together with the correlation, and some alone.
bool command_writer::write_statistics() {
    if (statistic_effect(program.model, name).results == 0) return false;
    // With a long number left in Y, the squares can add up to a little less than they should.
    if (name == "STDDEV" && has_word("25 25c 19c 29c 67 97", program.model) &&
        (model == "34c" || model.starts_with("41")))
        tell(
            "Set Y to zero before you enter single values. Else the deviation of Y can stop the "
            "program.");
    // For STDDEV this tries STDDEV and then STDDEV,R. The first that the target has and that can
    // be planned wins.
    for (const std::string& other : {std::string(name), std::string(name) + ",R"})
        if (catalog.has(other) && use_recipe(plan_statistic_stack(site(), name, other)))
            return true;
    const register_layout *from = statistics_for(program.model), *to = statistics_for(model);
    if (name != "RCLSIGMA+" || !from || !to) return settled(false);
    // The sums are recalled from where they lie on the target, which with own_sums is the layout
    // of the source.
    const auto& sums = homes.own_sums ? from->sums : to->sums;
    return settled(use_recipe(plan_recalled_sums(site(), sums[1], sums[3])));
}

// The HP-34C puts the result of this conversion into LAST X, and all others its argument.
substitute command_writer::keeping_last_x(std::string_view conversion) {
    free_registers free(catalog, homes.taken, homes.limit);
    const bool argument = model == "34c";
    const int x = argument ? free.take() : -1, result = free.take();
    command_sequence written(catalog);
    if (argument) written.add("STO", x);
    written.add(conversion).add("STO", result);
    if (argument) written.add("CLX").add("RCL", x);
    // FRAC is there only to put its argument into LAST X. With 3 in X and 4 in Y the result is 5:
    // for the HP-34C, FRAC runs on the saved 3, for others on the 5. CLX turns the lift off, so
    // RCL overwrites X and the angle stays in Y.
    return finished(written.add("FRAC CLX").add("RCL", result));
}

bool command_writer::write_function() {
    // Needed only if exactly one of the two is an HP-34C and a later step reads LAST X. Otherwise
    // the plain command is copied below.
    if (name == "R->P" && (program.model == "34c") != (model == "34c") &&
        live[at] & stack_mask::last_x)
        return settled(use_recipe(keeping_last_x(name)));
    if (model == "65" && has_word("H->H.MS H<-H.MS", name) &&
        std::any_of(flow.commands.begin(), flow.commands.end(),
                    [](const source_command& c) { return c.name == "RAD"; }))
        return refuse(format_text(
            "Step %d converts hours, and the HP-65 takes them for angles after RAD.", step()));
    if (name == "FACT" && takes_fractions(program.model) && !takes_fractions(model))
        tell("Here x! takes whole numbers only.");
    if (use(name)) {
        const int digits = facts_of(program.model)->first_digits;
        // As long as the setting from the start can still be in force, RND depends on it, and the
        // two calculators may start with different digits.
        if (name == "RND" && displays[at] & first_digits_shown &&
            digits != facts_of(model)->first_digits)
            tell(format_text("RND rounds to the digits shown. Show %d decimal places first.",
                             digits));
        return true;
    }
    // Without these a program computes the same on a calculator that has nothing of the kind.
    if (name == "NOP" || name.starts_with("LBL") || printer_spacing(name)) return true;
    // Returning with no commands and nothing lacking means that the step may simply vanish.
    if (has_word("DEG RAD GRD", name) && !catalog.has("SIN")) return true;
    if (name == "RND") {
        const int digits = fixed_digits(displays[at]);
        if (digits < 0)
            return refuse(format_text(
                "Step %d rounds to a format that is no FIX, or to different numbers of digits.",
                step()));
        tell(format_text("Step %d rounds to FIX %d, whatever the display shows.", step(), digits));
        return settled(use_recipe(plan_rounding(site(), digits)));
    }
    // settled() is true in either case, so the condition looks at made.recipe: the notes are given
    // only if a recipe was found.
    if (settled(use_recipe(plan_arithmetic(site(), name))); made.recipe) {
        if (name == "DECIMALTOOCTAL") tell("Numbers that become octal must be below 8000000000.");
        if (name.starts_with("H.MS") && catalog.has("H->H.MS") && !catalog.has("H.MS+"))
            tell("Sums of times are rounded: 59.99... seconds can stand for a full minute.");
        if (name.starts_with("BTU")) tell("A Btu is 1055.055853 J.");
    }
    // After 0 0 0 0, keying 5 gives 5 0 0 0 whether it pushes or replaces.
    if (name == "CLSTK") made.recipe = false;  // below zeros nobody notices a push
    return true;
}
