/*
 * Works out which commands run inside a call and which run without one, and fits the RTNs of a
 * program to what the target does when no call waits. contexts_of follows the flow from its
 * entries and then from each routine that is called. settle_returns uses this to unlink RTNs, to
 * turn them into stops or, through wrap_shared_routines, to put a call and a stop before a routine
 * that runs both ways. ends_alike judges the last command afterwards and relies on the links that
 * settle_returns has left.
 */
#include "translation/planner/returns.h"

#include <algorithm>
#include <set>

#include "translation/computed.h"
#include "translation/lift.h"
#include "translation/models.h"
#include "translation/names.h"

namespace {

// Follows the program without going into its calls, and notes their routines.
std::vector<bool> follow(const program_flow& flow, std::vector<int> open, bool called,
                         std::set<int>& routines) {
    // The starting points must be valid indices; later ones pass through add, which drops special
    // negative destinations.
    std::vector<bool> seen(flow.size());
    const auto add = [&](int to) {
        if (to >= 0 && !seen[to]) open.push_back(to);
    };
    while (!open.empty()) {
        const int index = open.back();
        open.pop_back();
        if (seen[index]) continue;
        seen[index] = true;
        const source_command& command = flow[index];
        // The routine is only noted, and the walk goes on behind the call as if it had returned.
        if (command.kind == command_kind::call && command.destination >= 0)
            routines.insert(command.destination);
        for (const int label : selectable_labels(flow, command)) {
            if (command.kind == command_kind::call)
                routines.insert(label);
            else
                add(label);
        }
        if (command.kind == command_kind::jump) {
            add(command.destination);
            continue;
        }
        // In a called routine RTN goes back to the caller, so its next is not part of the walk.
        if (command.kind == command_kind::ret && called) continue;
        add(command.next);
        add(command.skip);
    }
    return seen;
}

// Where R/S goes on behind the routine that begins here, when no call waits for it.
std::set<int> resumptions(const program_flow& flow, int routine) {
    // calls only takes what follow notes about inner routines; their RTNs return into this one and
    // do not count.
    std::set<int> calls, found;
    const std::vector<bool> body = follow(flow, {routine}, true, calls);
    for (int i = 0; i < flow.size(); i++)
        if (body[i] && flow[i].kind == command_kind::ret) found.insert(flow[i].next);
    return found;
}

// A routine that is also run without a call is called there, too, and its RTN leads to a stop:
// GSB, R/S, and on to where R/S goes on behind that RTN.
bool wrap_shared_routines(program_flow& flow) {
    // Each round wraps one routine and shifts the indices, so contexts and crossings are worked
    // out again.
    for (int wrapped = 0; wrapped < label_count; wrapped++) {
        const run_contexts runs = contexts_of(flow);
        const auto shared = [&](int i) { return i >= 0 && runs.alone[i] && runs.called[i]; };
        const auto only_alone = [&](int i) { return runs.alone[i] && !runs.called[i]; };
        std::vector<int> crossings = entries(flow);
        for (int i = 0; i < flow.size(); i++) {
            // Collects the places where code that runs only without a call can pass into a shared
            // routine. The destination of a call is no such place.
            if (!only_alone(i)) continue;
            if (flow[i].kind != command_kind::jump) crossings.push_back(flow[i].next);
            crossings.push_back(flow[i].skip);
            if (flow[i].kind == command_kind::call) continue;
            crossings.push_back(flow[i].destination);
            for (const int label : selectable_labels(flow, flow[i])) crossings.push_back(label);
        }
        const auto wrong = [&](int i) {
            // No stub is needed if no RTN is reached, or if R/S goes on at the top behind each of
            // them, which the RTN of the target does by itself.
            if (!shared(i)) return false;
            const std::set<int> nexts = resumptions(flow, i);
            return !nexts.empty() && nexts != std::set<int>{0};
        };
        const auto found = std::find_if(crossings.begin(), crossings.end(), wrong);
        if (found == crossings.end()) return true;
        const int routine = *found;
        // What I selects keeps its label.
        for (const source_command& command : flow.commands) {
            const std::vector<int> labels = selectable_labels(flow, command);
            if (std::find(labels.begin(), labels.end(), routine) != labels.end()) return false;
        }
        // A call would end a number that goes on here.
        if (number_entry_step(flow[routine].name) &&
            entry_states(flow)[routine] & entry_state::goes_on)
            return false;
        const std::set<int> nexts = resumptions(flow, routine);
        // The one stop of a stub can lead to one place only.
        if (nexts.size() != 1) return false;

        // With a label at 5, the stub takes 5 to 7 as label, GSB and R/S, and the old label
        // becomes a NOP at 8, where calls still lead. Without a label the stub has two commands.
        std::vector<source_command> stub;
        source_command label = flow[routine], call = label, stop = label;
        const bool labelled = label.kind == command_kind::label;
        if (labelled) {
            // The key of the label leads here from now on.
            flow.commands[routine].name = "NOP";
            flow.commands[routine].kind = command_kind::plain;
            stub.push_back(label);
        }
        call.name = "GSB";
        call.kind = command_kind::call;
        call.skip = stop.skip = nowhere;
        stop.name = "R/S";
        stop.kind = command_kind::stop;
        stub.push_back(call);
        stub.push_back(stop);
        const int size = static_cast<int>(stub.size());
        insert_commands(flow, routine, stub);
        // What starts at the routine must now start at the stub, or its RTN would find no caller.
        std::swap(flow.commands[routine].entry, flow.commands[routine + size].entry);
        const int behind = *nexts.begin();
        for (int i = 0; i < size; i++) {
            source_command& command = flow.commands[routine + i];
            command.next = routine + i + 1;
            command.destination = command.kind == command_kind::call ? routine + size : nowhere;
        }
        // behind is an index from before the insertion: with a stub of three at 5, 9 becomes 12
        // and 2 stays 2.
        flow.commands[routine + size - 1].next = behind >= routine ? behind + size : behind;
        // Behind the routine may be the routine itself.
        if (behind == routine) flow.commands[routine + size - 1].next = routine;
        // Code that runs only without a call is turned to the stub, while the calls keep the
        // routine itself. runs still goes by the old indices, hence old.
        for (int i = 0; i < flow.size(); i++) {
            const int old = i < routine ? i : i - size;
            if (i >= routine && i < routine + size) continue;
            if (!only_alone(old)) continue;
            source_command& command = flow.commands[i];
            if (command.next == routine + size) command.next = routine;
            if (command.skip == routine + size) command.skip = routine;
            if (command.kind == command_kind::jump && command.destination == routine + size)
                command.destination = routine;
        }
    }
    return false;  // no calculator has so many labels
}

}  // namespace

run_contexts contexts_of(const program_flow& flow) {
    std::set<int> routines;
    run_contexts runs;
    runs.alone = follow(flow, entries(flow), false, routines);
    // A routine may call others that are not known yet, so the walk is repeated until the set
    // stops growing.
    for (size_t known = 0; known != routines.size();) {
        known = routines.size();
        runs.called = follow(flow, {routines.begin(), routines.end()}, true, routines);
    }
    // Without any routine the loop never runs and called is still empty, though callers index it
    // by command.
    runs.called.resize(flow.size());
    return runs;
}

bool settle_returns(program_flow& flow, std::string_view target_model) {
    const model_facts& target = *facts_of(target_model);
    const bool goes_on = target.calls > 0 && target.returns == after_return::behind;
    // The flow is wrapped only for a target that has calls but does not go on behind a RTN. A
    // false result does not stop the translation; it leads to a note.
    bool same = goes_on || target.calls == 0 || wrap_shared_routines(flow);
    // Wrapping may have moved commands, so the contexts are taken afresh.
    const run_contexts runs = contexts_of(flow);
    for (int i = 0; i < flow.size(); i++) {
        source_command& command = flow.commands[i];
        if (command.kind != command_kind::ret) continue;
        // If only calls reach this RTN, nothing ever goes on behind it.
        if (!runs.alone[i]) {
            command.next = nowhere;
        } else if (!goes_on && target.calls > 0 && (command.next == 0 || runs.called[i])) {
            command.next = nowhere;  // the target goes to its top
        } else if (!goes_on) {
            // Without a caller a stop does the same and keeps its next. That covers targets
            // without calls, and RTNs that no call reaches and that go on elsewhere than at the
            // top.
            command.name = "R/S";
            command.kind = command_kind::stop;
        }
    }
    return same;
}

bool ends_alike(const program_flow& flow, const run_contexts& contexts, int implied_end,
                std::string_view target_model) {
    const source_command& end = flow[implied_end];
    const bool stops = end.kind == command_kind::stop, returns = end.kind == command_kind::ret;
    // settle_returns marks a RTN that leads to the top of the target with nowhere, so both forms
    // count.
    const bool to_top = end.next == 0 || (returns && end.next == nowhere);
    switch (facts_of(target_model)->end) {
        case past_end::stop_to_top:
            // A RTN passes for a stop only where no call reaches it, as a caller would expect to
            // get control back.
            return (stops || (returns && !contexts.called[implied_end])) && to_top;
        case past_end::stop_for_good:
            return stops && end.next == implied_end;
        case past_end::return_to_top:
            // The reverse case: a stop passes for a RTN unless a call reaches it, since the target
            // would then return instead of stopping.
            return (returns || (stops && !contexts.called[implied_end])) && to_top;
        case past_end::wrap:
            return end.kind == command_kind::jump && end.destination == 0;
    }
    return false;
}
