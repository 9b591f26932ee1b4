/*
 * Sorts an HP-41's registers into groups by the kind that the memory layout gives them, then
 * labels single registers: status letters, data register numbers, buffers, statistics sums and
 * extended memory files. Without a layout it leaves the map untouched.
 */
#include "base/text.h"
#include "hp41/layout.h"
#include "hp41/memory.h"
#include "hp41/modules.h"
#include "inspection/ram_groups.h"

namespace {

const char* title_of(qd_mem_kind kind) {
    switch (kind) {
        case qd_mem_kind::status:
            return "Status (first page)";
        case qd_mem_kind::buffer:
            return "Buffers";
        case qd_mem_kind::free:
            return "Free registers";
        default:
            return qd_mem_kind_name(kind);
    }
}

void tag_buffer(RamGroups& map, const qd_mem_layout::reg& reg, int at) {
    // The identification is the top byte, bits 48 to 55, of the 56-bit register.
    const auto identification = static_cast<int>(reg.value >> 48 & 0xFF);
    map.tag(at, identification == qd_mem_key_assignment
                    ? "Key assignment"
                    : format_text("Buffer %02X (%s), %d registers",
                                  static_cast<unsigned>(identification),
                                  qd_mem_buffer_name(identification), reg.buffer_size));
}

}  // namespace

void group_hp41_ram(sim_handle& sim, RamGroups& map) {
    const auto layout = qd_mem_layout_read(sim);
    if (!layout) return;
    for (int high = nut_registers - 1; high >= 0; --high) {
        if (!map[high].installed) continue;
        const qd_mem_kind kind = (*layout)[high].kind;
        const int low = map.run_down(high, [&](int at) { return (*layout)[at].kind == kind; });
        map.group(title_of(kind), low, high, kind == qd_mem_kind::status);
        // The loop's own decrement then goes on below the run. A run also ends at a register that
        // is not installed, so one kind can give several groups with the same title.
        high = low;
    }
    for (int at = 0; at < 16; ++at) map.tag(at, std::string(1, qd_mem_status_letters[at]));
    for (int at = 0; at < qd_mem_registers; ++at) {
        const qd_mem_layout::reg& reg = (*layout)[at];
        if (reg.kind == qd_mem_kind::data) map.tag(at, format_text("R%02d", at - layout->curtain));
        if (reg.kind == qd_mem_kind::buffer && reg.buffer_size) tag_buffer(map, reg, at);
    }
    if (layout->pointers_ok) {
        static const char* const sums[] = {"Σx", "Σx²", "Σy", "Σy²", "Σxy", "n (Σ)"};
        // The top three digits of register 00D are the address of the first of six sums: 0FE there
        // puts Σx at 0FE and n at 103. The address can point past memory or outside the data
        // registers, so each sum is checked before it is labelled.
        int at = static_cast<int>((*layout)[0x00D].value >> 44 & 0xFFF);
        for (const char* sum : sums) {
            if (at < qd_mem_registers && (*layout)[at].kind == qd_mem_kind::data) map.tag(at, sum);
            ++at;
        }
    }
    static const char* const types[] = {"other", "program", "data", "ASCII"};
    for (const qd_mem_xm_file& file : *qd_mem_xm_report(sim))
        map.tag(file.address,
                format_text("File %s (%s, %d registers)", qd_state_module_title(file.name).c_str(),
                            types[file.type & 3], file.size));
}
