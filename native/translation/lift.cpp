/*
 * Tracks, as sets of entry_state bits, what the next digit would do at each command. state_after
 * carries a set across one command by its name, and entry_states seeds the program's entries with
 * what the keyboard can leave, then spreads the sets along jumps, calls and returns until none
 * grows. lift_is_dead needs no sets: it walks forward from one command and looks for a use of the
 * lift. Both go by the word lists and prefixes below, and a name that these don't know counts as
 * one that turns the lift on.
 */
#include "translation/lift.h"

#include "base/words.h"
#include "translation/computed.h"
#include "translation/models.h"
#include "translation/names.h"

namespace {

using namespace entry_state;

constexpr std::string_view TURNS_OFF = "ENTER CLX SIGMA+ SIGMA-";
constexpr std::string_view LEAVES = "NOP DEG RAD GRD SPACE SPACE:NO-PRINT RTN R/S";
// Of these the manuals do not say it for every model.
constexpr std::string_view PERHAPS = "PSE PRTX -X- PRTSTK STK PRTREG";

bool leaves_lift(std::string_view name) {
    return has_word(LEAVES, name) ||
           starts_with_any(name, {"LBL", "GTO", "GSB", "JUMP", "FIX", "SCI", "ENG", "DSP"});
}

bool storage_or_test(std::string_view name) {
    return name.starts_with("STO") || name.starts_with("X<>(") || skips_instruction(name) ||
           (name.size() == 3 && starts_with_any(name, {"SF", "CF"}));
}

// state_after reaches this only for the words in PERHAPS, since storage_or_test has answered
// before; lift_is_dead relies on both halves and walks on past them.
bool perhaps_sets_lift(std::string_view name) {
    return has_word(PERHAPS, name) || storage_or_test(name);
}

// What a user leaves behind who may key a number, ENTER or CLX.
unsigned from_the_keyboard(const program_flow& flow) {
    return joins_numbers(flow.model) && flow.joins_keyed_numbers ? any : pushes | replaces;
}

}  // namespace

unsigned state_after(std::string_view name, unsigned before) {
    if (name.empty()) return any;
    // CHS changes the sign of a number being keyed and leaves it open; after anything else it
    // works on X and turns the lift on. From replaces | goes_on (6) comes goes_on | pushes (5).
    if (name == "CHS") return (before & goes_on) | (before & ~goes_on ? pushes : 0);
    if (number_entry_step(name)) return goes_on;
    if (has_word(TURNS_OFF, name)) return replaces;
    // Even a command that leaves the lift alone ends the number being keyed, and the next digit
    // then pushes: 6 (replaces | goes_on) becomes 3 (replaces | pushes).
    const unsigned ended = (before & ~goes_on) | (before & goes_on ? pushes : 0);
    if (leaves_lift(name)) return ended;
    if (storage_or_test(name)) return pushes;
    if (perhaps_sets_lift(name)) return ended | pushes;
    return pushes;
}

std::vector<unsigned> entry_states(const program_flow& flow, bool lift_on) {
    const unsigned keyboard = lift_on ? pushes : from_the_keyboard(flow);
    std::vector<unsigned> before(flow.size());
    for (const int entry : entries(flow)) before[entry] = keyboard;
    std::vector<int> returns;
    // SOLVE and INTEGRATE are left out, because a RTN in their routine goes back to them and not
    // to the command behind.
    for (const source_command& command : flow.commands)
        if (command.kind == command_kind::call && !repeats_routine(command.name))
            returns.push_back(command.next);
    // Ends because bits are only ever added, and a command has just three.
    for (bool changed = true; changed;) {
        changed = false;
        const auto add = [&](int to, unsigned states) {
            if (to < 0 || (before[to] | states) == before[to]) return;
            before[to] |= states;
            changed = true;
        };
        for (int i = 0; i < flow.size(); i++) {
            const source_command& command = flow[i];
            // An empty set means that no path has reached the command so far.
            if (!before[i]) continue;
            const unsigned after = state_after(command.name, before[i]);
            if (command.kind == command_kind::ret) {
                // Which call is waiting is not tracked, so a RTN leads behind every ordinary call.
                for (const int point : returns) add(point, after);
                add(command.next, keyboard);
            } else if (command.kind == command_kind::stop) {
                // Where numbers join, one that was open before the stop can still go on behind it.
                const unsigned own = joins_numbers(flow.model) ? before[i] & goes_on : 0;
                add(command.next, keyboard | own);
            } else if (command.kind == command_kind::call && command.destination >= 0) {
                add(command.destination, after);
                if (repeats_routine(command.name))
                    for (const int behind : {command.next, command.skip}) add(behind, pushes);
            } else {
                for (const int next : successors(flow, i, true)) add(next, after);
            }
            for (const int to : selectable_labels(flow, command)) add(to, after);
        }
    }
    return before;
}

// `from` must be the index of a command. A loop that neither uses nor sets the lift counts as
// dead, since a command seen before is not followed again.
bool lift_is_dead(const program_flow& flow, int from) {
    std::vector<bool> seen(flow.size());
    std::vector<int> open = {from};
    while (!open.empty()) {
        const int index = open.back();
        open.pop_back();
        if (seen[index]) continue;
        seen[index] = true;
        const source_command& command = flow[index];
        const std::string& name = command.name;
        const bool passes = leaves_lift(name) || perhaps_sets_lift(name);
        if (!passes) {
            // An empty name counts as a use because nothing is known of the command. The next line
            // takes out the three that match here but push nothing.
            const bool uses = name.empty() || number_entry_step(name) || name.starts_with("RCL") ||
                              name == "PI" || name == "LASTX" || statistics_command(name);
            if (uses && name != "SIGMA+" && name != "SIGMA-" && name != "CHS") return false;
            continue;
        }
        if (command.kind == command_kind::ret || command.kind == command_kind::stop ||
            (command.kind == command_kind::jump && command.destination < 0) ||
            (command.kind == command_kind::call && command.destination < 0))
            return false;
        // A routine that leaves the lift alone ends with a RTN, which is not dead.
        for (const int next : successors(flow, index, true)) open.push_back(next);
    }
    return true;
}
