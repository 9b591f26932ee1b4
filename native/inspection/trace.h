// The instruction trace: a text file with a line for every instruction that is executed.
#pragma once

#include <cstdint>
#include <string>

#include "engine/sim.h"

struct qdq_app;

namespace trace_option {
enum : unsigned {
    cpu_registers = 1,
    clock_registers = 2,
    infrared_registers = 4,
    octal = 8,
    hpil_frames = 16,
    words = 32,    // of the instructions, on an HP-41
    symbols = 64,  // the names of addresses, as comments
    all = 127,
};
}

struct qd_trace_settings {
    bool append = false;
    unsigned options = 0;
    int bank = -1;  // 0 to 3; -1: all
    int first = 0, last = 0xFFFF;
    size_t limit = size_t{64} << 20;  // bytes
};
// False when a trace is being written, or the file cannot be.
bool qd_trace_start(qdq_app&, const std::string& path, const qd_trace_settings&);
void qd_trace_stop(qdq_app&);
// Also writes to the disc what there is so far.
std::string qd_trace_status(qdq_app&);

// For the sockets: a trace ends with its machine.
void qd_trace_machine_bound(qdq_app&, sim_handle* before);
void qd_trace_frame(sim_handle&, bool received, unsigned frame);
