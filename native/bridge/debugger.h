// The debugger of a calculator's processor, its breakpoints and its instruction trace.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

struct qdq_app;

bool qdq_debug_supported(const qdq_app*);

enum class qdq_debug_command {
    run,
    stop,
    step,
    step_over,
    step_out,
    run_to,
    breakpoint,  // at the position: none, enabled, disabled, none
    all_breakpoints,
    set_pc,
    profile,
    events,
};
// `run_to`, `breakpoint` and `set_pc` take a position, the other last ones 1 or 0; `bank` says
// which events. False when it cannot be done now.
bool qdq_debug_action(qdq_app*, qdq_debug_command, int bank = 0, int value = -1);
int qdq_debug_steps(qdq_app*, int count);  // how many were made; at most 100000

struct qdq_debug_status {
    int bank = 0;
    int address = 0;
    uint64_t version = 0;  // another one when the program has changed
    unsigned actions = 0;  // a bit for each command
    bool breakpoints_on = false;
    bool running = false;
    uint64_t stops = 0;
    uint64_t cycles = 0;
    uint64_t cycles_since_command = 0;
    std::string reason;  // why it stands still
    std::string place;
    bool can(qdq_debug_command command) const {
        return actions >> static_cast<unsigned>(command) & 1;
    }
};
// None where there is no such debugger.
std::optional<qdq_debug_status> qdq_debug_state(qdq_app*, bool has_position);

struct qdq_debug_row {
    int bank = 0;
    int address = 0;
    int target = -1;        // of a branch
    bool boundary = false;  // the processor can stop in front of it
    char mark = ' ';        // of a breakpoint: '*', or '-' for a disabled one
    std::string place, text, words;
};
// From an address on, or with -1 from where the processor stands.
std::vector<qdq_debug_row> qdq_debug_code(qdq_app*, int address, int rows);
std::optional<int> qdq_debug_resolve(qdq_app*, const std::string& text);

enum class qdq_debug_text { instructions, transfers, returns, profile };
std::string qdq_debug_report(qdq_app*, qdq_debug_text);

// --- Registers and memory. A format is one of the first `qdq_debug_formats`: raw, nibbles, bytes,
// BCD fields, ASCII ---

int qdq_debug_formats(const qdq_app*);
std::vector<std::string> qdq_debug_chips(const qdq_app*);
struct qdq_debug_register {
    int key = -1;  // -1: cannot be changed
    std::string label, value;
};
std::vector<qdq_debug_register> qdq_debug_registers(qdq_app*, int chip, bool all, int format);
std::string qdq_debug_memory(qdq_app*, int address, int format);

struct qdq_debug_target {
    bool ram = false;
    int chip = 0;
    int key = 0;  // of the register, or the address in RAM
    bool all = false;
};
struct qdq_debug_value {
    std::string label;
    std::string digits;  // hexadecimal
};
// Only while the machine stands still.
std::optional<qdq_debug_value> qdq_debug_edit_read(qdq_app*, const qdq_debug_target&);
bool qdq_debug_edit_write(qdq_app*, const qdq_debug_target&, const std::string& digits);

// An HP-75 takes bytes in place of words, with blanks between them.
bool qdq_debug_capricorn(const qdq_app*);
bool qdq_debug_write_bytes(qdq_app*, int address, const std::string& bytes);
// And it can stop when something is written: "82CE+2", "EDFILE", "R52" or "clear". The answer is
// for the user.
std::string qdq_debug_watch(qdq_app*, const std::string& what);

struct qdq_debug_events {
    unsigned offered = 0;  // 1, 2: the HP-41's interval timer and alarm; 4, 8: a watch's
    unsigned on = 0;
    bool profiling = false;
};
qdq_debug_events qdq_debug_events_now(qdq_app*);

// --- Breakpoints ---

struct qdq_breakpoint {
    int bank = 0;  // -1: all
    int address = 0;
    std::string text;
    bool enabled = false;
    bool operator==(const qdq_breakpoint&) const = default;
};
std::vector<qdq_breakpoint> qdq_breakpoints(qdq_app*);
bool qdq_bp_set(qdq_app*, const std::string& text);
bool qdq_bp_clear(qdq_app*, const std::string& text);
// Those at its place; nothing when there is none any more.
void qdq_bp_toggle(qdq_app*, const qdq_breakpoint&);
void qdq_bp_remove(qdq_app*, const qdq_breakpoint&);
bool qdq_bp_enabled(const qdq_app*);

// --- The trace ---

struct qdq_trace_wish {
    bool append = false;
    // 1, 2, 4: registers of the processor, clock and infrared chips; 8: octal addresses; 16: HP-IL
    // frames; 32: instruction words; 64: names of modules' functions.
    unsigned options = 0;
    int bank = -1;  // -1: all
    int first = 0, last = 0xFFFF;
};
bool qdq_trace_start(qdq_app*, const std::string& path, const qdq_trace_wish&);
void qdq_trace_stop(qdq_app*);
std::string qdq_trace_status(qdq_app*);
