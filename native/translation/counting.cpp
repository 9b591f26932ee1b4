/*
 * Works out which numbers the counting register can hold before a command, by running the program
 * on ranges instead of numbers. A `follower` starts at the entries, takes commands from a worklist
 * and sends the changed value along the ways on, where it is joined with what has arrived before;
 * a command is listed again when its value changes. Counting and comparing send a different part
 * of the range to either side, which also rules ways out. Both public functions go through
 * `follow`, which repeats the run until its assumption about ISZ holds.
 */
#include "translation/counting.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

#include "base/text.h"
#include "base/words.h"
#include "translation/computed.h"
#include "translation/lift.h"
#include "translation/models.h"
#include "translation/names.h"

namespace {

using enum counter_value::what;

constexpr counter_value ANYTHING = {anything, 0, 0, 0};

// Five decimals are kept: 1.01002 gives the number 1 and the fraction 1002. More decimals, a
// number beyond the limit or a negative number with a fraction, such as -1.5, give ANYTHING.
counter_value exactly(long double value) {
    const long double whole = std::trunc(value);
    const int fraction = static_cast<int>(std::lround((value - whole) * 100000));
    if (std::fabs(whole) > counter_limit || fraction < 0 ||
        std::fabs(value - whole - fraction / 100000.0L) > 1e-9L)
        return ANYTHING;
    const int number = static_cast<int>(whole);
    return {known, number, number, fraction};
}

// Relies on the order of the enum: `unreached` and `given` give way to whatever stands higher, so
// what the user left vanishes once a program value arrives. Two known ranges become one that spans
// both, 1 to 3 and 7 to 9 giving 1 to 9; different fractions give ANYTHING.
counter_value joined(const counter_value& a, const counter_value& b) {
    if (a.is < known && a.is <= b.is) return b;
    if (b.is < known) return a;
    if (!a.known() || !b.known() || a.fraction != b.fraction) return ANYTHING;
    return {known, std::min(a.low, b.low), std::max(a.high, b.high), a.fraction};
}

// An empty range comes back as `unreached`, which `add` drops, so a way that no number can take is
// not followed. Values that are not known pass unchanged.
counter_value within(counter_value value, int low, int high) {
    if (!value.known()) return value;
    value.low = std::max(value.low, low);
    value.high = std::min(value.high, high);
    return value.low > value.high ? counter_value() : value;
}

// Without one number in the middle of a range nothing can be said; at its ends it can.
counter_value without(const counter_value& value, int number) {
    if (!value.whole()) return value;
    if (value.low == number) return within(value, number + 1, counter_limit);
    if (value.high == number) return within(value, -counter_limit, number - 1);
    return value;
}

// How a number can compare with another.
constexpr int below = 1, same = 2, above = 4;

// `ways` combines the bits above. For 1 to 20 against 9, `below` gives 1 to 8 and `same | above`
// gives 9 to 20. `near` still includes the number itself, which is taken off when `same` is
// missing.
counter_value compared(const counter_value& value, int ways, int number) {
    if (!value.whole()) return value;
    const counter_value near = within(value, ways & below ? -counter_limit : number,
                                      ways & above ? counter_limit : number);
    return ways & same ? near : without(near, number);
}

class follower {
public:
    // An ISZ that does not come to zero skips nothing.
    follower(const program_flow& program, int chosen, const counter_value& at_first,
             const std::vector<bool>& comes_to_zero)
        : flow(program),
          direct(chosen >= 0),
          in_r0(selects_through_r0(program.model)),
          counter(direct                  ? chosen
                  : in_r0                 ? 0
                  : program.model == "65" ? 8
                                          : register_index::i),
          first(at_first),
          before(program.size()),
          changes(program.size()),
          entered(program.size()) {
        // Marks the commands that can be reached other than from the one above, because there the
        // steps before do not tell what is in X. Behind R/S and RTN even the following command
        // counts, as the user can have keyed something in between.
        for (int i = 0; i < flow.size(); i++)
            for (const int to : {flow[i].next, flow[i].skip, flow[i].destination})
                if (to >= 0 && (to != flow[i].skip || !counts_up_to_zero(i) || comes_to_zero[i]) &&
                    (to != i + 1 || flow[i].kind == command_kind::stop ||
                     flow[i].kind == command_kind::ret))
                    entered[to] = true;
        for (const int entry : entries(flow)) entered[entry] = true;
    }

    // At 0 or higher an ISZ moves away from zero, so it can only come to zero from a negative
    // number or from ANYTHING.
    std::vector<bool> come_to_zero() const {
        std::vector<bool> found(flow.size());
        for (int i = 0; i < flow.size(); i++)
            found[i] = counts_up_to_zero(i) &&
                       (before[i].is == anything || (before[i].known() && before[i].low < 0));
        return found;
    }

    std::vector<counter_value> run() {
        for (const int entry : entries(flow)) add(entry, first);
        while (!open.empty()) {
            const int index = open.back();
            open.pop_back();
            pass_on(index);
        }
        return before;
    }

private:
    void add(int to, counter_value value) {
        if (to < 0 || value.is == unreached) return;
        value = joined(before[to], value);
        if (value == before[to]) return;
        // What keeps growing grows to the end.
        if (++changes[to] > 30 && value.known()) {
            // A loop that counts down to zero stays above it.
            if (value.low < before[to].low) value.low = before[to].low > 1 ? 1 : -counter_limit;
            if (value.high > before[to].high) value.high = counter_limit;
        }
        // A bound at the limit says nothing, so the widening above ends in ANYTHING, except where
        // the low end stops at 1. When 4 to 9 keeps falling, the low end first goes to 1; if it
        // falls below that as well, the value becomes ANYTHING.
        if (value.known() && (value.low <= -counter_limit || value.high >= counter_limit))
            value = ANYTHING;
        before[to] = value;
        open.push_back(to);
    }

    void pass_on(int i) {
        const source_command& command = flow[i];
        const counter_value now = before[i];
        for (const int to : selectable_labels(flow, command)) add(to, now);
        if (command.kind == command_kind::jump) return add(command.destination, now);
        if (command.kind == command_kind::call) {
            add(command.destination, now);
            return go_on_behind(i);
        }
        if (command.kind == command_kind::ret) {
            // Returns are not matched with their calls: one value joins them all, and when it
            // changes, the calls reached so far must hand it on again. RTN then runs on to the end
            // of this method, since its `next` is where a restarted program continues.
            const counter_value all = joined(at_return, now);
            if (all != at_return) {
                at_return = all;
                for (int call = 0; call < flow.size(); call++)
                    if (flow[call].kind == command_kind::call && before[call].is != unreached)
                        go_on_behind(call);
            }
        }
        if (counts(command.name)) return pass_counter(command, now);
        if (pass_comparison(i, now)) return;
        const counter_value after = changed_by(i, now);
        add(command.next, after);
        add(command.skip, after);
    }

    // "9 RCLI X<=Y?" and "RCLI 9 X>Y?" say how far it goes.
    bool pass_comparison(int i, const counter_value& now) {
        const std::string& name = flow[i].name;
        if (i < 2 || entered[i] || !name.starts_with('X') || !name.ends_with("Y?")) return false;
        const auto recalled = [&](int at) {
            const register_command on = numbered_operand(flow[at].name);
            return on.index == counter && on.operation == "RCL";
        };
        // Either the counter is in X and the number in Y, as in "9 RCLI", or the number is in X
        // and the recall must stand right before its first key.
        const bool in_x = recalled(i - 1) && !entered[i - 1];
        int first = i;
        const auto number = literal_before(in_x ? i - 1 : i, &first);
        // What is recalled behind CLX takes the place of the zero.
        if (first == i || !number || std::trunc(*number) != *number ||
            std::fabs(*number) > counter_limit)
            return false;
        if (!in_x && (first == 0 || entered[first] || !recalled(first - 1))) return false;
        const auto has = [&](char sign) { return name.find(sign) != name.npos; };
        int ways = (has('<') ? below : 0) | (has('>') ? above : 0) | (has('=') ? same : 0);
        if (has('!')) ways = below | above;
        // With the number in X the direction turns round: "RCLI 9 X>Y?" holds while the counter is
        // below 9, so 1 to 20 goes on as 1 to 8 and skips as 9 to 20. Tests for equal or unequal
        // have neither or both of these bits and stay as they are.
        if (!in_x && !(ways & below) != !(ways & above)) ways ^= below | above;
        const int n = static_cast<int>(*number);
        add(flow[i].next, compared(now, ways, n));
        add(flow[i].skip, compared(now, (below | same | above) & ~ways, n));
        return true;
    }

    void go_on_behind(int i) {
        // Until a return is reached, nothing behind the call can run; `pass_on` comes back to this
        // call when one is.
        if (at_return.is == unreached) return;
        const source_command& call = flow[i];
        // A routine that leaves the counter alone gives the caller its own value back, which the
        // join of all returns could blur.
        const counter_value after = is_kept(call.destination, before[i]) ? before[i] : at_return;
        add(call.next, after);
        add(call.skip, after);
        if (repeats_routine(call.name)) add(call.destination, after);
    }

    // Whether a routine leaves it alone, whoever else calls it or starts it by hand.
    bool is_kept(int routine, const counter_value& now) {
        if (routine < 0) return false;
        // Empty means not worked out yet. The reached commands depend on the program alone and can
        // be kept, but whether they change the counter depends on `now` and is tested again.
        std::vector<bool>& reached = routines[routine];
        if (reached.empty()) reached = reached_from(flow, {routine});
        for (int i = 0; i < flow.size(); i++)
            if (reached[i] && (flow[i].destination == selected_by_i || counts(flow[i].name) ||
                               changed_by(i, now) != now))
                return false;
        return true;
    }

    bool counts_up_to_zero(int i) const { return has_word("ISZ ISZI", flow[i].name); }

    bool counts(std::string_view name) const {
        if (direct) return counted_register(name) == counter;
        return has_word(in_r0 ? "ISZ DSZ" : "ISZI DSZI ISGI DSEI DSZ:SKIP2", name);
    }

    void pass_counter(const source_command& command, counter_value now) {
        const bool up = command.name[0] == 'I', zero = command.name[2] == 'Z';
        // The last two of the five decimals are the step, with 0 meaning 1, and the first three
        // are the end. 1.01002 has the fraction 1002, so it steps by 2 and ends at 10: from 9, ISG
        // makes 11 and skips.
        const int step = zero || now.fraction % 100 == 0 ? 1 : now.fraction % 100;
        if (now.known()) {
            now.low += up ? step : -step;
            now.high += up ? step : -step;
            // Beyond zero the fraction would be taken away.
            if (now.low < 0 && now.fraction != 0) now = ANYTHING;
        }
        if (zero) {
            // All but the HP-65 skip at a zero in front of the fraction.
            const bool fraction = now.fraction != 0 && command.name != "DSZ:SKIP2";
            // DSZ on 1 to 5 leaves 0 to 4, so 1 to 4 goes on and 0 skips. With a fraction,
            // negative results are ANYTHING by now, and going on means 1 or more.
            add(command.next, fraction ? within(now, 1, counter_limit) : without(now, 0));
            add(command.skip, within(now, 0, 0));
            return;
        }
        const int end = now.fraction / 100;
        const counter_value below = within(now, -counter_limit, end);
        const counter_value above = within(now, end + 1, counter_limit);
        // ISG skips above the end, DSE at the end or below it.
        add(command.next, up ? below : above);
        add(command.skip, up ? above : below);
    }

    counter_value changed_by(int i, const counter_value& now) const {
        const std::string& name = flow[i].name;
        const register_command on = numbered_operand(name);
        if (name.starts_with("CLREG")) return exactly(0);
        if (direct && statistics_command(name)) return ANYTHING;
        if (name == "P<>S") return in_r0 ? ANYTHING : now;
        if (on.index != counter || on.operation.starts_with("RCL")) {
            // What (I) stores can be the register itself.
            const bool selected = name.find("(I)") != name.npos && !name.starts_with("RCL");
            const int own = is_hp6797(flow.model) ? register_index::i : 20;
            const bool itself = direct || (in_r0 ? now.low <= 0 : now.high >= own);
            return selected && now.is != given && (!now.known() || itself) ? ANYTHING : now;
        }
        const auto number = on.operation == "STO" ? literal_before(i) : std::nullopt;
        return number ? exactly(*number) : ANYTHING;
    }

    // The number in X, when the program keys it right before.
    std::optional<long double> literal_before(int i, int* begin = nullptr) const {
        // Storing leaves X as it is, so "9 STO1 STOI" still finds the 9.
        while (i > 0 && !entered[i] &&
               (flow[i - 1].name.starts_with("STO") && flow[i - 1].name.size() < 6))
            i--;
        if (i > 0 && !entered[i] && flow[i - 1].name == "CLX") return 0;
        std::string text;
        bool negative = false, exponent = false, negative_exponent = false;
        int first = i;
        while (first > 0 && !entered[first] && number_entry_step(flow[first - 1].name)) first--;
        // When another way leads into the middle of the digits, X can hold just a part of the
        // number there.
        if (first == i || (first > 0 && entered[first] && number_entry_step(flow[first - 1].name)))
            return {};
        // CHS in front of the digits changes the sign of what was in X before, so this is no keyed
        // number.
        if (flow[first].name == "CHS") return {};
        if (begin) *begin = first;
        for (; first < i; first++) {
            const std::string& key = flow[first].name;
            // CHS acts on the part being keyed: 2 EEX 3 CHS becomes 2e-3. EEX without digits
            // before it stands for 1e.
            if (key == "CHS")
                (exponent ? negative_exponent : negative) ^= true;
            else if (key == "EEX")
                text += text.empty() ? "1e" : "e", exponent = true;
            else
                text += key;
        }
        if (exponent && negative_exponent) text.insert(text.find('e') + 1, "-");
        const auto value = parse_number(text);
        if (!value) return {};
        return negative ? -*value : *value;
    }

    // `counter` is set from `direct` and `in_r0`, so they must stay declared before it.
    const program_flow& flow;
    bool direct;  // a numbered register of the HP-15C
    bool in_r0;
    int counter;  // the register that counts
    counter_value first;
    std::vector<counter_value> before;
    std::vector<int> changes, open;
    std::vector<bool> entered;                  // by more than the command before
    std::map<int, std::vector<bool>> routines;  // the commands that each of them can reach
    // Joined from the returns reached so far; `unreached` until the first.
    counter_value at_return;
};

std::vector<counter_value> follow(const program_flow& flow, int counter,
                                  const counter_value& at_first) {
    // Starts with no ISZ able to skip and adds those that the run shows coming to zero. Marks are
    // never taken back, so the loop ends.
    std::vector<bool> zero(flow.size());
    while (true) {
        follower tried(flow, counter, at_first, zero);
        std::vector<counter_value> found = tried.run();
        const std::vector<bool> seen = tried.come_to_zero();
        bool more = false;
        for (int i = 0; i < flow.size(); i++)
            if (seen[i] && !zero[i]) zero[i] = more = true;
        if (!more) return found;
    }
}

}  // namespace

std::vector<counter_value> counter_values(const program_flow& flow, int counter) {
    return follow(flow, counter, ANYTHING);
}

std::vector<counter_value> own_counter_values(const program_flow& flow) {
    return follow(flow, -1, {given, 0, 0, 0});
}
