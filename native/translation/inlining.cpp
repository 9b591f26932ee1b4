/*
 * Cuts down how deeply a program's calls nest by copying a routine behind its call and, the other
 * way round, turns a repeated command into one short routine. The cutting goes in rounds: count
 * how many calls can wait at each command, pick one call that is too deep, replace it by a jump
 * into a copy, and count anew, as the commands behind the call have moved. The rounds end when no
 * such call is left or when the report gets a refusal. The caller's flow stays as it was, since
 * the work is done on a copy.
 */
#include "translation/inlining.h"

#include <algorithm>

#include "base/text.h"
#include "translation/computed.h"
#include "translation/models.h"
#include "translation/names.h"

namespace {

// Checked after each copied routine, because copies of copies can multiply the commands long
// before the calls run out.
constexpr int size_limit = 2 * program_step_limit;

// The result converts to an empty flow, so callers can return it directly. The step counts from
// zero, while the messages show it plus one; -1 stands for no single step.
std::nullopt_t refuse(translation_report& report, int step, std::string message) {
    report.code = 2;
    report.reason = refusal::missing_command;
    report.step = step;
    report.message = std::move(message);
    return std::nullopt;
}

// How many calls can wait when each command runs; -1: it does not run. Counting ends at the limit.
std::vector<int> call_depths(const program_flow& flow, int limit) {
    std::vector<int> depths(flow.size(), -1);
    std::vector<int> open;
    const auto add = [&](int to, int depth) {
        // A command is visited again only when more calls wait than before. As depths only rise
        // and stop at the limit, the search ends even for a routine that calls itself.
        if (to < 0 || depths[to] >= depth || depth > limit) return;
        depths[to] = depth;
        open.push_back(to);
    };
    for (const int entry : entries(flow)) add(entry, 0);
    while (!open.empty()) {
        const int i = open.back();
        open.pop_back();
        const source_command& command = flow[i];
        const int depth = depths[i];
        // If the program calls A and A calls B, the call to A has depth 0, the call to B depth 1,
        // and B's commands depth 2.
        if (command.kind == command_kind::call) add(command.destination, depth + 1);
        if (command.kind == command_kind::ret && depth == 0) add(command.next, 0);
        if (command.kind == command_kind::ret) continue;
        for (const int next : successors(flow, i, false)) add(next, depth);
        for (const int to : selectable_labels(flow, command))
            add(to, depth + (command.kind == command_kind::call));
    }
    return depths;
}

// Looks at the same commands that copy_routine would copy, so a routine that passes here brings no
// further calls along.
bool calls_others(const program_flow& flow, int routine) {
    const std::vector<bool> body = reached_from(flow, {routine}, false);
    for (int i = 0; i < flow.size(); i++)
        if (body[i] && flow[i].kind == command_kind::call) return true;
    return false;
}

// The routine's commands stand behind the call, and its RTN leads to what follows there.
void copy_routine(program_flow& flow, int call) {
    const std::vector<bool> body = reached_from(flow, {flow[call].destination}, false);
    // Maps a command of the routine to its position among the copies. The routine can lie
    // scattered: for commands 10, 11 and 20, place[20] is 2.
    std::vector<int> place(flow.size(), nowhere);
    std::vector<source_command> copies;
    for (int i = 0; i < flow.size(); i++) {
        if (!body[i]) continue;
        place[i] = static_cast<int>(copies.size());
        copies.push_back(flow[i]);
    }
    const int at = call + 1, count = static_cast<int>(copies.size());
    const int first = place[flow[call].destination];
    insert_commands(flow, at, copies);
    // The copies still hold numbers from before the insertion. With the call at 3 and three
    // copies, at is 4, so 10 becomes 13 while 2 stays.
    const auto moved = [&](int to) { return to >= at ? to + count : to; };
    const int back = flow[call].next;
    for (int i = 0; i < count; i++) {
        source_command& copy = flow.commands[at + i];
        const source_command& original = copies[i];
        // Leads into the copy instead of the original: with at 4 and a routine that begins at 10,
        // a branch to 11 becomes 5. Negative values are no commands and stay.
        const auto inside = [&](int to) { return to < 0 ? to : at + place[to]; };
        copy.next = inside(original.next);
        copy.skip = inside(original.skip);
        // A call within the routine still goes to the one original of what it calls; other
        // branches stay inside the copy.
        copy.destination = original.kind == command_kind::call && original.destination >= 0
                               ? moved(original.destination)
                               : inside(original.destination);
        // A second label of the same name must not appear. A NOP takes its place, so the positions
        // worked out above still hold.
        if (copy.kind == command_kind::label) {
            copy.kind = command_kind::plain;
            copy.name = "NOP";
        } else if (copy.kind == command_kind::ret) {
            // No call is waiting for this copy, so its return becomes a jump to what follows the
            // call.
            copy.kind = command_kind::jump;
            copy.name = "GTO";
            copy.next = nowhere;
            copy.destination = back;
        }
        copy.width = 0;
        copy.slot = flow[call].slot;
    }
    // Where nobody else calls the routine, its label has no use.
    const int routine = flow[call].destination;
    // The call being replaced still points to the routine here and counts as one, so only a count
    // above 1 means another user. This has to come before the caller gets its new destination.
    const bool needed =
        flow[routine].entry ||
        std::count_if(flow.commands.begin(), flow.commands.end(),
                      [&](const source_command& c) { return c.destination == routine; }) > 1;
    if (!needed && flow[routine].kind == command_kind::label) {
        flow.commands[routine].kind = command_kind::plain;
        flow.commands[routine].name = "NOP";
    }
    source_command& caller = flow.commands[call];
    caller.kind = command_kind::jump;
    caller.name = "GTO";
    caller.width = 0;
    caller.next = nowhere;
    // The copies keep the order of the listing, so the routine's start need not be the first of
    // them.
    caller.destination = at + first;
}

}  // namespace

// With zero calls allowed, a call at depth 0 is already too deep. One that cannot run has depth -1
// and is left alone.
std::optional<program_flow> inline_calls(const program_flow& flow, translation_report& report) {
    return fit_call_stack(flow, 0, report);
}

std::optional<program_flow> fit_call_stack(const program_flow& flow, int calls,
                                           translation_report& report) {
    const int known = facts_of(flow.model)->calls;
    program_flow made = flow;
    while (true) {
        const std::vector<int> depths = call_depths(made, known + 1);
        int deepest = nowhere;
        bool leaf = false;
        for (int i = 0; i < made.size(); i++) {
            if (made[i].kind != command_kind::call || depths[i] < calls) continue;
            if (made[i].destination == nowhere) continue;  // whoever writes the program says so
            const int step = made[i].step + 1;
            // The depth counts the calls already waiting, so with known at 4 a call at depth 4
            // would be the fifth.
            if (depths[i] >= known)
                return refuse(
                    report, step - 1,
                    format_text("The call path at step %d can exceed even the source's %d "
                                "nested calls.",
                                step, known));
            if (made[i].destination < 0 || repeats_routine(made[i].name))
                return refuse(report, step - 1,
                              format_text("The target supports %d nested subroutine call%s. The "
                                          "subroutine called at step %d cannot stand in its place.",
                                          calls, calls == 1 ? "" : "s", step));
            // Routines that call no others first, so that nothing is copied twice.
            const bool simple = !calls_others(made, made[i].destination);
            // The first call to a routine without calls wins; only if there is none does the first
            // other call stay chosen.
            if (deepest != nowhere && (leaf || !simple)) continue;
            deepest = i;
            leaf = simple;
        }
        if (deepest == nowhere) return made;
        copy_routine(made, deepest);
        if (made.size() > size_limit)
            return refuse(report, -1, "The listing is too large after inlining its subroutines.");
    }
}

// Depths above the model's own number are not recorded, so a routine that calls itself gives that
// number. The flow needs at least one command, as an empty range has no maximum.
int deepest_call(const program_flow& flow) {
    return std::ranges::max(call_depths(flow, facts_of(flow.model)->calls));
}

program_flow share_command(const program_flow& flow, std::string_view name) {
    program_flow made = flow;
    source_command shared, back;
    for (source_command& command : made.commands) {
        if (command.name != name) continue;
        // The last command of that name serves as the body for all of them, so they must be alike
        // in everything but their place.
        shared = back = command;
        command.name = "GSB";
        command.kind = command_kind::call;
        command.destination = flow.size() - 1;
    }
    if (shared.name.empty()) return made;
    back.name = "RTN";
    back.kind = command_kind::ret;
    const int at = flow.size() - 1;
    insert_commands(made, at, {shared, back});
    // The insertion is expected to move destinations from at to at + 2, along with the command
    // that stood there. In a flow of 10, the routine takes 9 and 10 and the old last command is
    // 11. Comparing with the original name leaves alone a GSB that really meant that last command.
    for (int i = 0; i < made.size(); i++)
        if (made[i].name == "GSB" && made[i].kind == command_kind::call &&
            made[i].destination == at + 2 && flow[i].name == name)
            made.commands[i].destination = at;
    made.commands[at].next = at + 1;
    made.commands[at + 1].next = at + 2;
    return made;
}
