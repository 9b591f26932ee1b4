// How functions become handlers in a processor's table of instructions.
#pragma once

#include <type_traits>

struct sim_handle;

// A handler as the table wants it, from a function that takes only what it needs.
template <auto execute, class state>
void run(sim_handle& sim, state& r, int word) {
    if constexpr (std::is_invocable_v<decltype(execute), state&>)
        execute(r);
    else if constexpr (std::is_invocable_v<decltype(execute), state&, int>)
        execute(r, word);
    else
        execute(sim, r, word);
}
