// The memory of an HP-41: its registers, the 56 flags, the ALPHA register, and the files of its
// extended memory.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/sim.h"

enum qd_mem_status {
    QD_MEM_OK,
    QD_MEM_UNSUPPORTED,        // not an HP-41
    QD_MEM_NO_REGISTER,        // not installed, or out of range
    QD_MEM_NOT_REPRESENTABLE,  // too wide, or too long
    QD_MEM_CORRUPT,
};
const char* qd_mem_status_text(qd_mem_status);

// What a reading gave, or why it gave nothing.
template <class T>
struct qd_mem_answer {
    qd_mem_status status = QD_MEM_OK;
    T value{};
    qd_mem_answer(T read) : value(std::move(read)) {}
    qd_mem_answer(qd_mem_status why) : status(why) {}
    explicit operator bool() const { return status == QD_MEM_OK; }
    const T& operator*() const& { return value; }
    T operator*() && { return std::move(value); }
    const T* operator->() const { return &value; }
};

// Registers of any calculator; 14 digits are 56 bits.
qd_mem_answer<uint64_t> qd_mem_read_register(sim_handle&, int address);
qd_mem_status qd_mem_write_register(sim_handle&, int address, uint64_t value);

constexpr int qd_mem_flag_count = 56;
qd_mem_answer<bool> qd_mem_flag_read(sim_handle&, int flag);
qd_mem_status qd_mem_flag_write(sim_handle&, int flag, bool set);

// At most 24 characters, as the calculator codes them.
constexpr size_t qd_mem_alpha_length = 24;
qd_mem_answer<std::string> qd_mem_alpha_read(sim_handle&);
qd_mem_status qd_mem_alpha_write(sim_handle&, std::string_view text);

struct qd_mem_xm_file {
    int address = 0;  // of the register with its name
    std::string name;
    int type = 0;            // 1: program, 2: data, 3: text
    int size = 0;            // in registers
    unsigned area_mask = 0;  // the blocks that it lies in, as in hp41_ram_block_table
    // Of a program only.
    bool has_checksum = false;
    int byte_count = 0;  // with the checksum
    uint8_t computed_checksum = 0;
    uint8_t stored_checksum = 0;
    int checksum_address = 0;  // the register that holds it,
    int checksum_byte = 0;     // and its byte there, 6 on the left

    bool checksum_ok() const { return computed_checksum == stored_checksum; }
};
// The directory of the extended memory, in its own order.
qd_mem_answer<std::vector<qd_mem_xm_file>> qd_mem_xm_report(sim_handle&);
// Gives the program file at this address the checksum that its bytes have.
qd_mem_status qd_mem_xm_repair_checksum(sim_handle&, int address);

// Flags, ALPHA and the extended memory as lines of text.
qd_mem_answer<std::string> qd_mem_report(sim_handle&);
