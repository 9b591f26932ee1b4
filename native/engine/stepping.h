// The calculator's own keystroke program, followed while it runs: where it stands, breakpoints on
// its steps, and runs that end at one. The firmware of every model executes a step at an address of
// its own; only a ROM that has the expected words there is followed.
#pragma once

#include <compare>
#include <cstdint>
#include <vector>

struct sim_handle;
struct sim_record;
struct plugin_module;
struct program_firmware;

// Step 0 is no position. The program is 0 where there is only one; on the HP-41 the number of a
// program in RAM, or (ROM bank + 1) x 65536 + the first address of one in a module.
struct program_position {
    uint32_t program = 0;
    uint32_t step = 0;
    auto operator<=>(const program_position&) const = default;

    bool in_rom() const { return program > 0xFFFF; }
};

enum program_command : uint8_t {
    command_run,
    command_step,
    command_step_over,  // with the subroutine that it calls
    command_step_out,   // of the subroutine
    command_run_to,
};

struct program_breakpoint {
    program_position at;
    bool enabled = true;
};

// What one run leaves behind. A change from outside, such as a reset, ends it.
struct program_run {
    program_command arm_kind = command_run;  // what ends the run, beside breakpoints
    program_position arm_target;
    int arm_depth = 0;        // of pending subroutine returns when it began
    bool skip_first = false;  // a step over that began at a standstill: its first step counts not

    bool stop_decided = false;  // the machine was stopped in front of a step
    bool step_seen = false;     // the program runs; the firmware ends that when it waits for a key
    program_position last_position;
    uint64_t observed_cycle = 0;  // when it was seen there; 0: never

    // For those who press the calculator's own SST and R/S.
    bool key_pending = false;    // the last of them was SST
    bool key_executing = false;  // R/S must follow when the step that SST began is done
};

struct program_stepping : program_run {
    const program_firmware* firmware = nullptr;   // none: the program cannot be followed
    std::vector<program_breakpoint> breakpoints;  // in order
    bool breakpoints_suspended = false;
    bool observation_flag = false;  // somebody shows the program while it runs
    program_position display_position;
    bool display_fresh = false;  // show it as it stands, not as it was last seen running
};

// How many steps can be followed; 0 for a model without programs, or with other firmware.
int sim_debug_user_step_limit(sim_handle&);
sim_record& sim_program_open(sim_handle&);
program_position sim_program_position_now(sim_handle&);
program_position sim_program_display_position(sim_handle&);
bool sim_program_has_return(sim_handle&);  // the program stands in a subroutine
// Another number whenever the program memory has changed.
uint64_t sim_program_storage_version(sim_handle&);

enum class program_mark { none, enabled, disabled };
program_mark sim_program_breakpoint(const sim_handle&, program_position);
bool sim_debug_user_step_set(sim_handle&, int step, bool enable);   // where there is one program
bool sim_program_cycle(sim_handle&, program_position);              // none, enabled, disabled, none
void sim_program_remove_module(sim_handle&, const plugin_module&);  // with its breakpoints

// Resumes the machine until the command is done. A step out needs a subroutine.
bool sim_program_arm(sim_handle&, program_command, program_position target = {});

// For the run loop: whether there is anything to observe, and to stop in front of the step that the
// address begins.
bool program_stepping_armed(const program_stepping&);
bool sim_program_observe(sim_handle&, int address);
int sim_debug_user_step_hit(sim_handle&, int address);  // a step with a breakpoint, or 0

// The step of an HP-41 program at its pointer, in RAM and in a module. Where none begins exactly
// there, `exact` asks for none. The room that reads such programs enters its functions.
using hp41_step_fn = program_position (*)(sim_handle&, bool exact);
void sim_register_hp41_steps(hp41_step_fn pointer_step, hp41_step_fn rom_step);
