/*
 * Gives each way into a number its own steps, so that a step no longer has to serve both a number
 * that goes on and one that begins. Both functions change a copy of the flow: entry_states tells
 * where a number may still be open, duplicates go in right before the last command, and chosen
 * links are turned to them. WAYS holds the links that are searched and turned.
 */
#include "translation/planner/numbers.h"

#include "translation/lift.h"
#include "translation/names.h"

namespace {

constexpr int source_command::*WAYS[] = {&source_command::next, &source_command::skip,
                                         &source_command::destination};

}  // namespace

program_flow copy_shared_numbers(const program_flow& flow, bool only_calls) {
    program_flow made = flow;
    const std::vector<unsigned> states = entry_states(flow);
    for (int i = 1; i < flow.size(); i++) {
        if (!number_entry_step(flow[i].name) || !(states[i] & entry_state::goes_on)) continue;
        // Copies go before the program's end, so everything else keeps its place.
        const int at = made.size() - 1;
        // Falling in from the step above is the number's own way and keeps the original digits,
        // but going on behind a stop counts as entering.
        const auto enters = [&](const source_command& command, int source_command::*way) {
            const bool falls = &command == &made[i - 1] && way == &source_command::next &&
                               command.kind != command_kind::stop;
            const bool counts = !only_calls || (command.kind == command_kind::call &&
                                                way == &source_command::destination);
            return counts && command.*way == i && !falls;
        };
        bool entered = false;
        for (const source_command& command : made.commands)
            for (const auto way : WAYS) entered |= enters(command, way);
        if (!entered) continue;
        std::vector<source_command> digits;
        int next = i;
        for (; next >= 0 && number_entry_step(made[next].name); next = made[next].next)
            digits.push_back(made[next]);
        const int count = static_cast<int>(digits.size());
        // Until the insertion, at is still the index of the last command, so links to the copies
        // could not be told from links to the end.
        for (source_command& command : made.commands)
            for (const auto way : WAYS)
                if (enters(command, way)) command.*way = -100;  // until the copies are there
        insert_commands(made, at, digits);
        for (source_command& command : made.commands)
            for (const auto way : WAYS)
                if (command.*way == -100) command.*way = at;
        for (int d = 0; d < count; d++) made.commands[at + d].next = at + d + 1;
        // With at 9 and two digits that went on at 9, the copies take 9 and 10, and the second
        // leads to the end at 11.
        made.commands[at + count - 1].next = next >= at ? next + count : next;
    }
    return made;
}

program_flow part_prompts(program_flow flow) {
    const auto stops = [&](int i) {
        // The bound ends the search where CHS steps lead in a circle.
        for (int n = 0; i >= 0 && flow[i].name == "CHS" && n < flow.size(); n++) i = flow[i].next;
        return i >= 0 && flow[i].kind == command_kind::stop;
    };
    for (bool parted = true; parted;) {
        parted = false;
        std::vector<unsigned> states = entry_states(flow);
        for (int i = 0; i < flow.size() && !parted; i++) {
            const bool always = states[i] == entry_state::goes_on;
            if (always || !(states[i] & entry_state::goes_on) || !stops(i)) continue;
            // It goes before the program's end, so everything else keeps its place.
            const int at = flow.size() - 1;
            insert_commands(flow, at, {flow[i]});
            // The last command has moved up by one, and the loop below reads the states by the new
            // indices.
            states.insert(states.begin() + at, states[i]);
            for (int from = 0; from < flow.size(); from++) {
                source_command& command = flow.commands[from];
                // What may leave a number open stays with the original. If a CHS at 3 leads to a
                // stop at 4, the CHS is parted in one pass and the stop in the next, with new
                // states.
                if (state_after(command.name, states[from]) & entry_state::goes_on) continue;
                for (int source_command::*way : WAYS)
                    if (command.*way == i) command.*way = at;
            }
            parted = true;
        }
    }
    return flow;
}
