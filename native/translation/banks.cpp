/*
 * Removes the bank exchange from a program by working out, for each command, whether the banks are
 * exchanged when it runs. A walk from the entries follows jumps, calls and returns with that
 * state. The program is then written anew, with commands that run in both states standing twice
 * and register commands bound to one bank. It gives up when the state or an indirect register
 * cannot be settled. Apart from that, it can also write a command sequence that really swaps the
 * registers, for use where the exchange itself is wanted.
 */
#include "translation/banks.h"

#include <algorithm>
#include <map>
#include <set>

#include "translation/counting.h"
#include "translation/names.h"

namespace {

constexpr int secondary = register_index::secondary;

// A command, and whether the banks are exchanged when it runs.
using copy = std::pair<int, bool>;

// The same within a routine and the bank that this began with; -1: no call waits.
struct point {
    copy at;
    copy routine = {-1, false};

    auto operator<=>(const point&) const = default;
};

// The walk fills reached, behind, callers and ends, and build() reads the first two, so it has to
// come after the walk. Once possible is false it stays false.
class separator {
public:
    explicit separator(const program_flow& program)
        : flow(program), values(counter_values(program)) {}

    std::optional<program_flow> run() {
        for (const int entry : entries(flow)) add({{entry, false}});
        while (possible && !open.empty()) {
            const point from = open.back();
            open.pop_back();
            follow(from);
        }
        if (!possible) return {};
        return build();
    }

private:
    // Negative indices mean that there is nowhere to go. A point seen before is not queued again,
    // which is what ends the walk on loops and recursion.
    void add(const point& to) {
        if (to.at.first < 0 || !seen.insert(to).second) return;
        reached.insert(to.at);
        open.push_back(to);
    }

    void follow(const point& from) {
        const auto [i, exchanged] = from.at;
        const source_command& command = flow[i];
        // The state behind this command. P<>S flips it, and everything else hands it on.
        const bool now = command.name == "P<>S" ? !exchanged : exchanged;
        // Sums are kept in the bank that is not in use.
        if (exchanged && statistics_command(command.name)) possible = false;
        if (command.destination == selected_by_i) possible = false;
        if (command.kind == command_kind::jump) {
            add({{command.destination, now}, from.routine});
        } else if (command.kind == command_kind::call) {
            // A routine is identified by its entry and the state it starts in. The call is noted
            // for ends found later and goes on at once for ends found earlier, so the order of
            // discovery does not matter.
            const copy routine = {command.destination, now};
            add({routine, routine});
            callers[routine].insert(from);
            for (const bool end : std::set<bool>(ends[routine])) go_on(from, end);
        } else if (command.kind == command_kind::ret && from.routine.first >= 0) {
            // The return resumes the callers noted so far, each in its own outer routine. Callers
            // that come later find this end in the set.
            ends[from.routine].insert(exchanged);
            for (const point& caller : std::set<point>(callers[from.routine]))
                go_on(caller, exchanged);
        } else {
            // Behind its end the user can start the program anywhere.
            const bool ends = command.kind == command_kind::ret || command.implied();
            if (ends && exchanged) possible = false;
            go_on(from, now);
        }
    }

    void go_on(const point& from, bool exchanged) {
        // The first path to get here fixes the state behind the command, and any other path must
        // agree. A routine that returns exchanged on one path and not on another makes its call
        // fail here.
        const auto known = behind.emplace(from.at, exchanged);
        possible &= known.first->second == exchanged;
        add({{flow[from.at.first].next, exchanged}, from.routine});
        add({{flow[from.at.first].skip, exchanged}, from.routine});
    }

    // The register that I selects here; -1: it is not known.
    int selected(int i, bool exchanged) const {
        const counter_value& value = values[i];
        if (!value.whole() || value.low != value.high || value.low < 0 || value.low > 25) return -1;
        const int number = value.low;
        if (number >= 20) return number;
        return (number < 10) == exchanged ? secondary + number % 10 : number % 10;
    }

    std::optional<program_flow> build() {
        // Those that run with both banks stand again before the program's end.
        const auto both = [&](int i) {
            return reached.contains({i, false}) && reached.contains({i, true});
        };
        std::vector<copy> order;
        const int last = flow.size() - 1;
        // The last command must stay last and single, so it cannot be written for both states.
        if (both(last)) return {};
        // Each command first stands once in its old order, with the plain state if it runs in both
        // or is not reached. The exchanged copies follow. If only command 1 of 0 to 3 runs in
        // both, the order is 0, 1, 2, 1 exchanged, 3.
        for (int i = 0; i < last; i++)
            order.emplace_back(i, reached.contains({i, true}) && !both(i));
        for (int i = 0; i < last; i++)
            if (both(i)) order.emplace_back(i, true);
        order.emplace_back(last, reached.contains({last, true}));
        std::map<copy, int> place;
        for (size_t i = 0; i < order.size(); i++) place[order[i]] = static_cast<int>(i);

        program_flow made{flow.model, {}};
        for (const copy& from : order) {
            const auto [i, exchanged] = from;
            source_command command = flow[i];
            command.entry &= !exchanged;
            // Turns an old index and state into a new index. Commands that are not reached may
            // point to a state that was not written, and then the other copy is taken; at least
            // one exists for each index.
            const auto to = [&](int index, bool bank) {
                if (index < 0) return index;
                const auto found = place.find({index, bank});
                return found == place.end() ? place.at({index, !bank}) : found->second;
            };
            made.stops_with_other_bank |=
                exchanged && command.kind == command_kind::stop && reached.contains(from);
            // A branch arrives with the state right after the command, but a call goes on with the
            // state its routine returns in. So the destination is resolved before the recorded
            // state replaces this one.
            bool after = command.name == "P<>S" ? !exchanged : exchanged;
            command.destination = to(command.destination, after);
            if (const auto known = behind.find(from); known != behind.end()) after = known->second;
            command.next = to(command.next, after);
            command.skip = to(command.skip, after);
            // The same label must not stand twice. Branches are held as indices and still find the
            // copy, so a NOP can take its place.
            if (exchanged && both(i) && command.kind == command_kind::label) {
                command.kind = command_kind::plain;
                command.name = "NOP";
            }
            if (command.name == "P<>S") command.name = "P<>S:DONE";
            if (exchanged && command.name == "CLREG") command.name = "CLREG:SECOND";
            const register_command on = numbered_operand(command.name);
            // With the banks exchanged, a command on register 3 means secondary + 3. Registers
            // from 10 on are left as they are.
            if (exchanged && on.index >= 0 && on.index < 10)
                command.selected = on.index + secondary;
            if (command.name.find("(I)") != command.name.npos && reached.contains(from)) {
                command.selected = selected(i, exchanged);
                if (command.selected < 0) return {};
            }
            made.commands.push_back(std::move(command));
        }
        return made;
    }

    // Held by reference, so the program has to outlive this object.
    const program_flow& flow;
    std::vector<counter_value> values;
    std::set<point> seen;
    std::set<copy> reached;
    std::vector<point> open;
    std::map<copy, std::set<point>> callers;
    std::map<copy, std::set<bool>> ends;  // of a routine
    std::map<copy, bool> behind;          // a command the banks are like this
    bool possible = true;
};

}  // namespace

std::optional<program_flow> separate_banks(const program_flow& flow) {
    return separator(flow).run();
}

// Swaps through two free registers, one for X and one for the value in transit. Bit i of the set
// selects register i and its twin.
substitute exchange_banks(const substitute_site& site, const register_map& homes,
                          register_set exchanged) {
    free_registers free = site.free;
    const int x = free.take(), other = free.take();
    command_sequence made(site.target);
    made.add("STO", x);
    for (int i = 0; i < 10; i++) {
        if (!(exchanged >> i & 1)) continue;
        const int first = homes[i], second = homes[i + secondary];
        // CLX turns off the stack lift, so the recall that follows overwrites X instead of pushing
        // the stack. Without it Y, Z and T would be lost.
        made.add("CLX").add("RCL", first).add("STO", other).add("CLX").add("RCL", second);
        made.add("STO", first).add("CLX").add("RCL", other).add("STO", second);
    }
    return finished(made.add("CLX").add("RCL", x));
}
