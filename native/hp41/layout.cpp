/*
 * Sorts the registers of an HP-41 into kinds. qd_mem_layout_read() first copies the installed
 * registers, with the kind that a fixed address gives, and then divides main memory by the two
 * pointers in register 00D. From low to high addresses come buffers, free registers, programs and
 * data. The order of steps matters: the walk through the buffers needs an end that has been
 * tested, and where a test fails, the kinds that depend on it stay unknown.
 */
#include "hp41/layout.h"

#include <algorithm>

#include "engine/memory.h"
#include "engine/tables.h"

namespace {

constexpr int pointers_register = 0x00D;  // c
constexpr int main_memory_end = 0x200;

// Both ends belong to the range.
struct fixed_range {
    int first, last;
    qd_mem_kind kind;
};
constexpr fixed_range fixed_ranges[] = {
    {0x000, 0x00F, qd_mem_kind::status},      {0x020, 0x02F, qd_mem_kind::ir_memory},
    {0x040, 0x0BF, qd_mem_kind::x_functions}, {0x201, 0x2EF, qd_mem_kind::x_memory_1},
    {0x301, 0x3EF, qd_mem_kind::x_memory_2},
};

// Behind the key assignments and buffers, or where their chain breaks.
int walk_buffers(qd_mem_layout& layout) {
    int at = qd_mem_main_memory;
    layout.chain_ok = true;
    // A zero register is the first free one; without any, the buffers reach up to the end of the
    // programs.
    while (at < layout.end && layout[at].value != 0) {
        const auto identification = static_cast<int>(layout[at].value >> 48 & 0xFF);
        // A key assignment takes one register, while a buffer tells its size in the second byte: a
        // register that begins with AA 05 has identification 0xAA and 5 registers.
        const int size = identification == qd_mem_key_assignment
                             ? 1
                             : static_cast<int>(layout[at].value >> 40 & 0xFF);
        // A size of 0 would never move on, and one that is too large would lead into the programs.
        if (size == 0 || size > layout.end - at) {
            layout.chain_ok = false;
            break;
        }
        layout.registers[static_cast<size_t>(at)].buffer_size = size;
        at += size;
    }
    return at;
}

void set_kind(qd_mem_layout& layout, int first, int end, qd_mem_kind kind) {
    for (int at = first; at < end; ++at) layout.registers[static_cast<size_t>(at)].kind = kind;
}

}  // namespace

const char* qd_mem_kind_name(qd_mem_kind kind) {
    // The value of qd_mem_kind is the index, so both must keep the same order.
    static const char* const names[] = {"Unknown",    "Status",         "IR-Memory", "X-Functions",
                                        "Buffer",     "Free Registers", "PRGM",      "Data",
                                        "X-Memory 1", "X-Memory 2"};
    return names[static_cast<size_t>(kind)];
}

const char* qd_mem_buffer_name(int identification) {
    static const char* const names[16] = {
        "Ladybug",
        "David Assembler",
        "David Assembler",
        "Eramco RSU-1B",
        "Eramco RSU-1A",
        "CCD / Advantage",
        "Extended IL / Formula Eval",
        "PK3e & PK3f / Extended IL / Formula Eval",
        "41Z",
        "SandMath / PowerCL / VoRaNoGe",
        "TIME",
        "Plotter / HPIL-DIAG",
        "CMT-200 / HPIL-DEV",
        "CMT-300 / FORTH",
        "Advantage / SandMath",
        "OS4",
    };
    // The lower digit alone counts: 0xAA takes entry 10, and no number leads out of the table.
    return names[identification & 0xF];
}

std::optional<qd_mem_layout> qd_mem_layout_read(sim_handle& sim) {
    if (sim.platform != platform_coconut) return std::nullopt;
    qd_mem_layout layout;
    const int installed = std::min(sim_get_max_ram_addr(sim), qd_mem_registers);
    for (int at = 0; at < installed; ++at) {
        const auto value = sim_read_ram(sim, at);
        if (!value) continue;
        layout.registers[static_cast<size_t>(at)] = {*value, true, qd_mem_kind::unknown, 0};
        for (const fixed_range& range : fixed_ranges)
            if (at >= range.first && at <= range.last)
                layout.registers[static_cast<size_t>(at)].kind = range.kind;
    }
    // Main memory reaches up to the first register that is not installed, at most to 0x200.
    layout.top = qd_mem_main_memory;
    while (layout.top < main_memory_end && layout[layout.top].valid) ++layout.top;

    const qd_mem_layout::reg& pointers = layout[pointers_register];
    // 0x19C18B gives the curtain 0x19C and the end 0x18B.
    layout.end = static_cast<int>(pointers.value & 0xFFF);
    layout.curtain = static_cast<int>(pointers.value >> 12 & 0xFFF);
    layout.first_free = qd_mem_main_memory;
    // This order also keeps the steps below inside the array. Equal pointers are allowed: a
    // curtain at the top means no data registers.
    layout.pointers_ok = pointers.valid && layout.top > qd_mem_main_memory &&
                         qd_mem_main_memory <= layout.end && layout.end <= layout.curtain &&
                         layout.curtain <= layout.top;
    if (!layout.pointers_ok) return layout;

    layout.first_free = walk_buffers(layout);
    // In a broken chain the buffers cannot be told from the free registers, so both stay unknown.
    // Programs and data depend on the pointers alone.
    if (layout.chain_ok) {
        set_kind(layout, qd_mem_main_memory, layout.first_free, qd_mem_kind::buffer);
        set_kind(layout, layout.first_free, layout.end, qd_mem_kind::free);
    }
    set_kind(layout, layout.end, layout.curtain, qd_mem_kind::program);
    set_kind(layout, layout.curtain, layout.top, qd_mem_kind::data);
    return layout;
}
