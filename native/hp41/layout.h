// What each register of an HP-41 holds: status, buffers, free registers, programs, data, extended
// memory.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>

#include "engine/sim.h"

enum class qd_mem_kind : uint8_t {
    unknown,
    status,
    ir_memory,
    x_functions,
    buffer,  // and key assignments
    free,
    program,
    data,
    x_memory_1,
    x_memory_2,
};
const char* qd_mem_kind_name(qd_mem_kind);

constexpr int qd_mem_registers = 1024;
constexpr int qd_mem_main_memory = 0x0C0;  // its first register
// The letters of the status registers 000 to 00F.
constexpr char qd_mem_status_letters[] = "TZYXLMNOPQRabcde";

struct qd_mem_layout {
    struct reg {
        uint64_t value = 0;
        bool valid = false;  // installed
        qd_mem_kind kind = qd_mem_kind::unknown;
        int buffer_size = 0;  // at the first register of a buffer or key assignment
    };
    std::array<reg, qd_mem_registers> registers{};
    int top = 0;         // behind the last register of main memory
    int curtain = 0;     // data register R00
    int end = 0;         // the .END. of program memory
    int first_free = 0;  // behind the buffers
    bool pointers_ok = false;
    bool chain_ok = false;  // every buffer leads to the next, up to the free registers

    const reg& operator[](int address) const { return registers[static_cast<size_t>(address)]; }
    int data_registers() const { return pointers_ok ? top - curtain : 0; }
    int free_registers() const { return chain_ok ? end - first_free : 0; }
};
// None for other calculators.
std::optional<qd_mem_layout> qd_mem_layout_read(sim_handle&);

const char* qd_mem_buffer_name(int identification);
// The identification that marks a register with key assignments.
constexpr int qd_mem_key_assignment = 0xF0;

// Every register by its block, as lines of text.
std::string qd_mem_blocks(sim_handle&, bool hide_zero_registers);
