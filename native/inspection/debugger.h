// The debugger of a processor's own program: where it stands, and the commands that move it.
#pragma once

#include <cstdint>
#include <string>

#include "engine/sim.h"

struct qdq_app;

enum class qd_debug_command {
    run,
    stop,
    step,
    step_over,  // with the subroutine that it calls
    step_out,   // of the subroutine
    run_to,
    breakpoint,  // at the position: none, enabled, disabled, none
    all_breakpoints,
    set_pc,
    profile,
    events,  // of the clock chips, that stop the machine
};

struct qd_debug_status {
    int bank = 0;
    int address = 0;
    uint64_t version = 0;  // another one when the ROM has changed
    unsigned actions = 0;  // a bit for each command from `run` to `all_breakpoints`
    bool breakpoints_on = false;
    bool running = false;
    uint64_t stops = 0;
    uint64_t cycles = 0;
    uint64_t cycles_since_command = 0;
    std::string reason;  // why it stands still
    std::string place;
};
// A low-power board shows a calculator that it plays itself: there is no processor to look into.
bool qd_debug_supported(const sim_handle&);
qd_debug_status qd_debug_status_now(sim_handle&, bool has_position);

// What the position is good for: `run_to`, `breakpoint` and `set_pc`. For the last three commands
// `value` switches on or off, and `bank` says which events. False when it cannot be done now.
bool qd_debug_action(qdq_app&, qd_debug_command, int bank = 0, int value = -1);
// How many instructions were executed: fewer when one of them begins at a breakpoint, or the
// processor falls asleep.
constexpr int qd_debug_most_steps = 100000;
int qd_debug_steps(qdq_app&, int count);

struct qd_debug_capabilities {
    unsigned events_offered = 0;
    unsigned events_on = 0;
    bool profiling = false;
    int ram_limit = 0;
};
qd_debug_capabilities qd_debug_capabilities_now(sim_handle&);

// Breakpoints and events outlive a change of modules, and a state of the same model that is loaded.
void qd_debug_machine_bound(qdq_app&, sim_handle* before);
