/*
 * Finds the displays that can be in force before a command, as sets of bits, and reads single
 * answers from such a set. `display_states` goes over the program again and again, sending sets
 * through `after` to the commands that can follow, until a round adds nothing. Sets only grow, so
 * this ends. The two functions at the end give an answer only when exactly one display is left.
 */
#include "translation/display_states.h"

#include <bit>

#include "base/words.h"
#include "translation/computed.h"
#include "translation/models.h"
#include "translation/names.h"

namespace {

constexpr int digit_counts = 11;  // 0 to 9 and what I says
constexpr display_state_set all_counts = (1 << digit_counts) - 1;
constexpr std::string_view FORMATS[] = {"FIX", "SCI", "ENG"};

// SCI with 4 digits is bit 1 * 11 + 4 = 15.
constexpr display_state_set state(int format, int digits) {
    return display_state_set{1} << (format * digit_counts + digits);
}

// The digits that are possible in any format.
display_state_set digits_of(display_state_set states) {
    // The mask also removes `first_digits_shown`, which the last shift brings down to bit 11.
    return (states | states >> digit_counts | states >> 2 * digit_counts) & all_counts;
}

// DSP4 turns FIX2 and SCI2 into FIX4 and SCI4. A bare FIX collects the digits of all formats under
// FIX and keeps `first_digits_shown`, because the digits have not been chosen yet; commands that
// set digits drop it.
display_state_set after(std::string_view name, display_state_set before) {
    if (name.starts_with("DSP") && name.size() == 4) {
        const int digits = name[3] == 'I' ? 10 : name[3] - '0';
        display_state_set made = 0;
        for (int format = 0; format < 3; format++)
            if (before >> (format * digit_counts) & all_counts) made |= state(format, digits);
        return made;
    }
    for (int format = 0; format < 3; format++) {
        if (!name.starts_with(FORMATS[format])) continue;
        if (name.size() == 3)
            return digits_of(before) << (format * digit_counts) | (before & first_digits_shown);
        if (name.size() == 4 && is_digit(name[3])) return state(format, name[3] - '0');
    }
    return before;
}

}  // namespace

std::vector<display_state_set> display_states(const program_flow& flow) {
    std::vector<display_state_set> before(flow.size());
    const std::vector<int> starts = entries(flow);
    display_state_set at_start = state(0, facts_of(flow.model)->first_digits) | first_digits_shown;
    display_state_set at_return = 0;
    for (bool changed = true; changed;) {
        changed = false;
        const auto add = [&](int to, display_state_set states) {
            if (to < 0 || (before[to] | states) == before[to]) return;
            before[to] |= states;
            changed = true;
        };
        for (const int start : starts) add(start, at_start);
        for (int i = 0; i < flow.size(); i++) {
            const source_command& command = flow[i];
            // An empty set means that nothing has reached this command so far.
            if (!before[i]) continue;
            const display_state_set now = after(command.name, before[i]);
            if (command.kind == command_kind::stop || command.kind == command_kind::ret) {
                // From here the user can start the program anywhere.
                changed |= (at_start | now) != at_start;
                at_start |= now;
                add(command.next, now);
            }
            if (command.kind == command_kind::ret) {
                changed |= (at_return | now) != at_return;
                at_return |= now;
            } else if (command.kind == command_kind::call) {
                add(command.destination, now);
                // Behind a call the display is whatever any return can leave; before the first
                // return that set is empty and adds nothing.
                add(command.next, at_return);
                add(command.skip, at_return);
                if (repeats_routine(command.name)) add(command.destination, at_return);
            } else {
                for (const int next : successors(flow, i, false)) add(next, now);
            }
            for (const int to : selectable_labels(flow, command)) add(to, now);
        }
    }
    return before;
}

std::string topcat_display_operand(std::string_view name, display_state_set before) {
    // For a command that does not set the display, `after` returns the set as it was, so the
    // answer would be the display already in force.
    const display_state_set made = after(name, before) & ~first_digits_shown;
    if (std::popcount(made) != 1) return {};
    const int only = std::countr_zero(made);
    const int digits = only % digit_counts;
    if (digits > 9) return {};
    return std::string(FORMATS[only / digit_counts]) + static_cast<char>('0' + digits);
}

int fixed_digits(display_state_set before) {
    before &= ~first_digits_shown;
    // FIX has the lowest bits, so below 10 means FIX with fixed digits. 10 depends on I, and
    // higher bits are SCI and ENG. An empty set fails the count.
    const int digits = std::countr_zero(before);
    return std::popcount(before) == 1 && digits < 10 ? digits : -1;
}
