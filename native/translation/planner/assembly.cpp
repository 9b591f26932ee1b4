/*
 * Writes the planned commands as one sequence for the target, in the order of the flow, and adds
 * jumps where the next command is not the one written behind, and separations where two numbers
 * would run together. run() first finds what can follow a keyed number and which tests may skip by
 * themselves, then writes everything and checks that guess against the widths that came out. Each
 * failed check withdraws some tests and all is written anew. Places up to the size of the flow are
 * the indices of its commands and its end; those made later have higher numbers.
 */
#include "translation/planner/assembly.h"

#include <algorithm>
#include <set>

#include "listing/profiles.h"
#include "translation/labels.h"
#include "translation/lift.h"
#include "translation/models.h"
#include "translation/names.h"
#include "translation/shortcuts.h"

namespace {

class assembler {
public:
    // The target must be a model that facts_of knows, because its result is dereferenced at once.
    assembler(const planned_program& planned, const qd_program& program, std::string_view target)
        : plan(planned),
          flow(planned.flow),
          runs(planned.runs),
          states(planned.states),
          written(planned.written),
          pieces(planned.pieces),
          natural_end(planned.natural_end),
          source(program),
          model(target),
          catalog(catalog_of(target)),
          facts(*facts_of(target)),
          numbers(qd_program_step_targets(target)),
          out(catalog) {}

    // Tests that skip one step stay as they are where a single step follows; the others jump. Each
    // jump can need a label, which makes a test before it jump, too.
    assembled_program run() {
        // Comes before the writing, which reads `keyed` to decide on separations.
        find_keyed();
        skipping.assign(flow.size(), false);
        // A first guess: the command run on no skip is written right behind the test, and the skip
        // leads to the one after that. With 5 and 6 written, a test at 4 qualifies if it goes to 5
        // or 6, but not if it skips to 9.
        for (int i = 0; i < flow.size(); i++)
            skipping[i] =
                written[i] &&
                (pieces[i].skips || (flow[i].kind == command_kind::call && flow[i].can_skip())) &&
                flow[i].next == plan.following(i) &&
                flow[i].skip == plan.following(plan.following(i));
        // This ends, because a failed check clears at least one flag in `skipping` and nothing
        // sets one again.
        do write_all();
        while (!check_skips());
        take_shortcuts(out, entry_places);
        // Worked out from the sequence as it stands behind take_shortcuts, since the labels must
        // fit the jumps that are left.
        const std::set<int> jumped = jumped_to();
        std::vector<bool> with_label(flow.size());
        for (int i = 0; i < flow.size(); i++) with_label[i] = labelled(i, jumped);
        // Asked before the return, whose first member moves `out` away.
        const bool at_end = starts_at_end();
        return {std::move(out), entry_places, keyed, with_label, lift_lost, at_end};
    }

private:
    // True if an entry's place has no command, jump or call behind it. The places of separations
    // and of the end are no entries of the flow and are passed over.
    bool starts_at_end() const {
        const auto& items = out.items();
        for (size_t i = items.size(); i > 0; i--) {
            if (items[i - 1].what != sequence_item::kind::place) return false;
            const int place = items[i - 1].place;
            if (place < flow.size() && entry_places.contains(place)) return true;
        }
        return true;
    }

    // Starts from nothing on each pass, except for `keyed` and `skipping`, which steer it.
    void write_all() {
        out = command_sequence(catalog);
        lift_lost = nowhere;
        entry_places.clear();
        starts.assign(flow.size() + 1, 0);
        // One more than there are commands, so that place i is command i and the last one is the
        // end. separate() takes its places from behind these.
        for (int i = 0; i <= flow.size(); i++) out.new_place();
        for (int i = 0; i < flow.size(); i++) {
            // Noted for commands that are left out, too: they get a width of zero and the
            // differences of `starts` stay right.
            starts[i] = out.items().size();
            if (!written[i]) continue;
            out.mark(i);
            write_command(i);
            out.set_line(line_of(i));
        }
        starts[flow.size()] = out.items().size();
        out.mark(flow.size());
        // The entries need labels, and check_skips has to know of them.
        note_entries();
    }

    void write_command(int i) {
        const source_command& command = flow[i];
        // Its place is marked already, so jumps to it still arrive at the end.
        if (i == natural_end) return;
        // After a 12, a recipe that begins with 2 would make 122 of it. The second case is a
        // number of the source that would go on with digits just keyed, on models that join them.
        const bool joins = states[i] & entry_state::goes_on && begins_with_number(pieces[i]);
        if (joins || (begins_number(i) && keyed[i] && joins_numbers(model))) separate();
        switch (command.kind) {
            case command_kind::jump:
                return write_jump(command);
            case command_kind::call:
                if (command.destination == selected_by_i)
                    out.add(command.name);
                else
                    out.call(command.destination, branch_of(command));
                if (command.can_skip() && !skipping[i]) {
                    // The order matters: without a skip the first jump is taken, and a skip passes
                    // over it to the second.
                    out.jump(command.next).jump(command.skip);
                    return;
                }
                break;
            case command_kind::ret:
                out.add("RTN");
                if (command.next == nowhere) return;
                break;
            case command_kind::stop:
                if (write_stop(i)) return;
                break;
            default:
                if (command.can_skip()) return write_test(i);
                if (pieces[i].commands.empty()) keep_numbers_apart(i);
                // The states are sets of bits, so this comparison asks that no other state is
                // possible. An idle piece is left out then.
                if (!pieces[i].idle || states[i] != entry_state::pushes)
                    out.add(pieces[i].commands);
                // Before go_on, as a CLX behind the jump would not be run.
                if (pieces[i].recipe) repair_lift(i, command.next);
        }
        go_on(i, command.next);
    }

    static bool begins_with_number(const written_command& piece) {
        const auto& items = piece.commands.items();
        return piece.recipe && !items.empty() && items[0].command &&
               number_entry_step(items[0].command->name);
    }

    bool begins_number(int i) const {
        return number_entry_step(flow[i].name) || begins_with_number(pieces[i]);
    }

    // Recipes turn the stack lift on. Where the source has it off, the next number takes the place
    // of X, and so it may as well take the place of a zero.
    void repair_lift(int i, int next) {
        // Nothing needs repair if the source cannot have the lift off here, if nothing follows, or
        // if what follows does not depend on it.
        const unsigned after = state_after(flow[i].name, states[i]);
        if (!(after & entry_state::replaces) || next < 0 || lift_is_dead(flow, next)) return;
        if (pieces[i].clears && states[i] != entry_state::replaces) return;
        // Labels and jumps leave the stack alone, so the first command behind them decides.
        while (flow[next].kind == command_kind::label || flow[next].kind == command_kind::jump) {
            next =
                flow[next].kind == command_kind::label ? flow[next].next : flow[next].destination;
            if (next < 0) break;
        }
        const std::string_view name = next < 0 ? "" : std::string_view(flow[next].name);
        // CHS is a step of number entry but does not begin a number: it would change the sign of
        // the zero.
        const bool number = number_entry_step(name) && name != "CHS";
        // Say the source has 5 in X with the lift off, and 7 follows. CLX makes the 5 a zero and
        // turns the lift off, and 7 replaces it, as it did the 5. This needs the lift to be off
        // for certain; otherwise the first such command is kept in lift_lost.
        if (after == entry_state::replaces &&
            (number || name.starts_with("RCL") || name == "PI" || name == "LASTX"))
            out.add("CLX");
        else if (lift_lost == nowhere)
            lift_lost = i;
    }

    void go_on(int i, int next) {
        if (next >= 0 && next != plan.following(i)) out.jump(behind_jumps(next));
    }

    // A jump to a jump can as well lead where that leads.
    int behind_jumps(int index) const {
        // The limit ends a ring of jumps. Wherever the search stops, the result is right, since it
        // lies on the same way. A destination without an index ends it as well.
        for (int steps = 0; steps < 10; steps++) {
            const source_command& command = flow[index];
            if (command.kind != command_kind::jump || command.destination < 0) break;
            index = command.destination;
        }
        return index;
    }

    // The solver and the integral keep a branch of their own; other calls become GSB.
    static std::string_view branch_of(const source_command& command) {
        for (const std::string_view name : {"SOLVE", "INTEGRATE"})
            if (command.name.starts_with(name)) return name;
        return "GSB";
    }

    // The target stops and goes to its top by a single step.
    bool stops_at_top(int i) const { return !numbers && !runs.called[i] && goes_to_top(); }
    // stops_at_top also asks that the command is not in a called routine, where RTN would go back
    // to the caller instead of stopping.
    bool goes_to_top() const { return facts.calls > 0 && facts.returns == after_return::top; }

    void write_jump(const source_command& command) {
        if (command.destination == selected_by_i) {
            out.add(command.name);
            return;
        }
        const source_command& to = flow[command.destination];
        // The index comes from the address, so the command must be the element of the flow itself
        // and no copy. passes_by relies on this, too.
        const int index = static_cast<int>(&command - flow.commands.data());
        // A jump to the end of the program, which stops and goes on from the top: a single RTN
        // does both.
        if (to.implied() && to.next == 0 && to.kind == command_kind::stop && stops_at_top(index))
            out.add("RTN");
        else if (passes_by(command))
            keep_numbers_apart(index);
        else
            out.jump(command.destination);
    }

    // What ended the number in the source may have been left out.
    bool behind_number() const {
        // Looks back past places and jumps to the last item that holds a command.
        const auto& items = out.items();
        const auto last = std::find_if(items.rbegin(), items.rend(),
                                       [](const sequence_item& item) { return item.command; });
        return last != items.rend() && number_entry_step(last->command->name);
    }

    // True: nothing more is to be written.
    bool write_stop(int i) {
        const int next = flow[i].next;
        if (!pieces[i].commands.empty()) {
            out.add(pieces[i].commands);
            return false;
        }
        // Running off the end stops this target and takes it to the top, so a jump to the end does
        // for the stop.
        if (next == 0 && facts.end == past_end::stop_to_top) {
            out.jump(flow.size());
            return true;
        }
        if (next == 0 && stops_at_top(i)) {
            out.add("RTN");
            return true;
        }
        // A stop that is followed by nothing but stops is one of these.
        const bool last = next >= 0 && next != i && flow[next].implied() &&
                          flow[next].kind == command_kind::stop && flow[next].next == next;
        // The implied stop behind it does the work, and go_on leads there. For natural_end nothing
        // is written, so an R/S is needed here.
        if (last && next != natural_end) return false;
        if (model == "65" && (states[i] & entry_state::goes_on || behind_number())) out.add("NOP");
        out.add("R/S");
        return false;
    }

    void write_test(int i) {
        const source_command& command = flow[i];
        const written_command& piece = pieces[i];
        // The skip is the machine's own, so no jump may be added: it would be the step that is
        // skipped.
        if (skipping[i]) {
            out.add(piece.commands);
            return;
        }
        if (piece.skips) {
            // A jump goes with the plain test: "X=Y?:SKIP2" becomes "X=Y?".
            std::string test = piece.commands.items()[0].command->name;
            if (test.ends_with(":SKIP2")) test.resize(test.size() - 6);
            // One side falls through and the other jumps. With 5 behind the test, a skip to 5 and
            // otherwise 20 gives a jump to 20 if true; a skip to 9 and otherwise 5 gives a jump to
            // 9 if false.
            if (command.skip == plan.following(i)) {
                out.jump_if(test, behind_jumps(command.next));
                return;
            }
            out.jump_unless(test, behind_jumps(command.skip));
        } else {
            // The piece branches to the skipped side by itself, and the other side goes on below,
            // where the lift may need repair.
            out.add(piece.commands, behind_jumps(command.skip));
            if (piece.recipe) repair_lift(i, command.next);
        }
        go_on(i, command.next);
    }

    // Ends a number that would go on, and does nothing else.
    void separate() {
        // Without a NULL, a jump to the very next step ends the number, or a label does. The
        // lookup in entry_places makes an entry without text, and that is enough for jumped_to to
        // count the place among those that need a label.
        if (catalog.has("NULL")) {
            out.add("NULL");
            return;
        }
        const int here = out.new_place();
        if (numbers)
            out.jump(here);
        else
            entry_places[here];
        out.mark(here);
    }

    // The user can have keyed a number right before this one.
    void find_keyed() {
        keyed.assign(flow.size(), false);
        std::vector<int> open = entries(flow);
        for (int i = 0; i < flow.size(); i++)
            if (written[i] &&
                (flow[i].kind == command_kind::stop || flow[i].kind == command_kind::ret))
                open.push_back(flow[i].next);
        // Where nothing is written for a command, the keyed number is still open at the next one,
        // so the search goes on there. `keyed` itself stops it in loops.
        while (!open.empty()) {
            const int i = open.back();
            open.pop_back();
            if (i < 0 || keyed[i]) continue;
            keyed[i] = true;
            if (is_silent(i))
                open.push_back(passes_by(flow[i]) ? flow[i].destination : flow[i].next);
        }
    }

    // Nothing is written for it.
    bool is_silent(int i) const {
        return passes_by(flow[i]) ||
               (pieces[i].commands.empty() &&
                (flow[i].kind == command_kind::plain || flow[i].kind == command_kind::label));
    }

    // A jump of our own that leads to the next command.
    bool passes_by(const source_command& command) const {
        // A jump of the source has a width and does not pass, even if it leads to the next
        // command.
        const int index = static_cast<int>(&command - flow.commands.data());
        return command.kind == command_kind::jump && command.width == 0 &&
               command.destination == plan.following(index);
    }

    // Nothing is written for this command, which ended a number.
    void keep_numbers_apart(int i) {
        // If the command between 12 and 3 is left out, the target would read 123. Further silent
        // commands are passed over to find what is really written next.
        if (!(states[i] & entry_state::goes_on)) return;
        do i = plan.following(i);
        while (i < flow.size() && is_silent(i));
        if (i < flow.size() && begins_number(i)) separate();
    }

    std::set<int> jumped_to() const {
        std::set<int> places;
        for (const sequence_item& item : out.items())
            if (item.what == sequence_item::kind::jump || item.what == sequence_item::kind::call)
                places.insert(item.place);
        // Entries need labels even if no jump leads to them.
        for (const auto& [place, label] : entry_places) places.insert(place);
        return places;
    }

    // In program steps. On the HP-65 a branch and its label take one each, and places take none.
    int width_between(size_t from, size_t to) const {
        int width = 0;
        for (size_t i = from; i < to; i++) {
            const sequence_item& item = out.items()[i];
            if (item.what == sequence_item::kind::command) width += item.command->width();
            if (item.what == sequence_item::kind::jump || item.what == sequence_item::kind::call)
                width += model == "65" ? 2 : 1;
        }
        return width;
    }

    // On the HP-41 a number is a single instruction.
    bool splits_number(int i) const {
        // A test of the source that skips the 1 of 12 goes on with 2; here it would skip the whole
        // 12.
        return catalog.has("NULL") && number_entry_step(flow[i].name) && flow[i].next >= 0 &&
               number_entry_step(flow[flow[i].next].name) && !pieces[i].recipe;
    }

    // A label that is written as such needs no second one, and step numbers need none at all.
    bool labelled(int i, const std::set<int>& jumped) const {
        const bool own = flow[i].kind == command_kind::label && !pieces[i].commands.empty();
        return !numbers && !own && jumped.contains(i);
    }

    // Goes through all tests before it answers. A withdrawn test brings jumps, and their labels
    // can spoil a skip that was right in this pass.
    bool check_skips() {
        const std::set<int> jumped = jumped_to();
        bool right = true;
        for (int i = 0; i < flow.size(); i++) {
            if (!skipping[i]) continue;
            const int next = flow[i].next;
            const int width = width_between(starts[next], starts[next + 1]);
            const bool only_jumps = model != "55" || flow[next].kind == command_kind::jump;
            // A call is a single key there, and a false test skips two.
            const bool too_short = model == "65" && flow[next].kind == command_kind::call;
            // What is skipped must be as wide as the skip: a command that became two steps would
            // be entered in its middle, and a label before it would be skipped in its place.
            if (width == (model == "65" ? 2 : 1) && !too_short && only_jumps &&
                !labelled(next, jumped) && !splits_number(next))
                continue;
            skipping[i] = right = false;
        }
        return right;
    }

    // Keys that start a program in its source start it with another label, or at a step.
    void note_entries() {
        if (source.model == "95c") return note_slots();
        // A key finds the first label of its name, and that need be no entry.
        const auto hidden = [&](const source_command& label) {
            return std::ranges::any_of(flow.commands, [&](const source_command& other) {
                return other.name == label.name && other.step < label.step;
            });
        };
        std::set<std::string> known;
        for (const int i : entries(flow)) {
            // Where the source counts steps, an entry needs no label of its own. If it has one,
            // the name replaces this below.
            if (qd_program_step_targets(source.model) && i > 0) entry_places[i] = any_label;
            if (flow[i].kind != command_kind::label || hidden(flow[i])) continue;
            const std::string label = flow[i].name.substr(3);
            if (known.insert(label).second && !keeps_label(i)) entry_places[i] = label;
        }
    }

    // A slot has a key of its own. GTO and R/S start it at its labels, the first of each name.
    void note_slots() {
        // The first entry of slot B is noted as "B", and its label 3 further on as "B3". Later
        // labels of the same name are passed over.
        std::set<std::string> known;
        for (const int i : entries(flow)) {
            const std::string slot(1, flow[i].slot);
            const bool label = flow[i].kind == command_kind::label;
            const std::string name = label ? slot + flow[i].name.substr(3) : slot;
            const bool top = known.insert(slot).second, found = known.insert(name).second;
            if (top)
                entry_places[i] = slot;
            else if (found && !keeps_label(i))
                entry_places[i] = name;
        }
    }
    bool keeps_label(int i) const { return !numbers && !pieces[i].commands.empty(); }

    // Implied commands have no step in the source and take the line of the last real one before
    // them; 0 if there is none.
    int line_of(int index) const {
        const int count = static_cast<int>(source.steps.size());
        while (index > 0 && flow[index].step >= count) index--;  // the end of a program or slot
        return flow[index].step < count ? source.steps[flow[index].step].line : 0;
    }

    // References to what the caller owns, so an assembler must not outlive it. Members are set up
    // in this order, and `out` needs `catalog` before it.
    const planned_program& plan;
    const program_flow& flow;
    const run_contexts& runs;
    const std::vector<unsigned>& states;
    const std::vector<bool>& written;
    const std::vector<written_command>& pieces;
    const int natural_end;
    const qd_program& source;
    std::string model;
    const command_catalog& catalog;
    const model_facts& facts;
    bool numbers;  // branches lead to step numbers

    std::vector<bool> keyed;
    std::vector<bool> skipping;  // tests that skip by themselves
    command_sequence out;
    std::vector<size_t> starts;  // of each command in `out`
    // By place: the label that starts the program in the source, or no text for a mere separation.
    std::map<int, std::string> entry_places;
    int lift_lost = nowhere;
};

}  // namespace

// Gives the size of the flow, the place of the end, if nothing more is written.
int planned_program::following(int index) const {
    do index++;
    while (index < flow.size() && !written[index]);
    return index;
}

assembled_program assemble(const planned_program& plan, const qd_program& source,
                           std::string_view target_model) {
    return assembler(plan, source, target_model).run();
}
