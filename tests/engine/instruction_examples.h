// Instructions as a manual tells them: the words, the registers before, and what differs after. All
// other registers must be as they were, but for the program counter and the carry.
#pragma once

#include <sstream>

#include "machine.h"

struct instruction_example {
    const char* name;
    const char* words;  // in the radix of the processor's manual
    const char* before;
    const char* after;
};
inline void PrintTo(const instruction_example& e, std::ostream* out) {
    *out << e.name << ": " << e.words;
}

// One of two equal machines runs the words, the other is told what the manual says.
template <class State>
void expect_what_the_manual_says(const instruction_example& e, std::ios_base::fmtflags radix,
                                 const char* start, Machine<State>& machine,
                                 Machine<State>& expected) {
    for (Machine<State>* one : {&machine, &expected}) {
        set_registers(one->cpu(), start);
        set_registers(one->cpu(), e.before);
    }
    std::vector<int> words;
    std::istringstream text(e.words);
    text.setf(radix, std::ios::basefield);
    for (int word; text >> word;) words.push_back(word);

    State& after = expected.r();
    after.pc = static_cast<decltype(after.pc)>(after.pc + words.size());
    after.prev_carry = words.size() == 1 && after.carry;
    after.carry = false;
    set_registers(expected.cpu(), e.after);

    machine.run(words);
    EXPECT_EQ(all_registers(machine.cpu()), all_registers(expected.cpu()));
}
