/*
 * Turns data memory into lines of text, a page at a time, and parses the hexadecimal numbers that
 * people type. The limit is worked out first, because it decides whether there is a page at all;
 * Capricorn machines take their own path, with bytes in place of registers.
 */
#include "inspection/ram.h"

#include "base/text.h"
#include "engine/calcdef.h"
#include "engine/memory.h"
#include "engine/tables.h"
#include "hp75/capricorn.h"
#include "inspection/capricorn.h"
#include "inspection/stack_registers.h"

int qd_debug_ram_limit(sim_handle& sim) {
    if (qd_capricorn(sim)) return capricorn_machine(sim)->memory.rom_loaded ? 0x10000 : 0;
    if (sim.arch == arch_classic) return calcdef_data_limit(*sim.definition);
    int limit = sim_get_max_ram_addr(sim);
    // A Nut's top addresses may have nothing installed, so the limit moves down to just above the
    // highest register that can be read. Gaps below it stay and are shown as uninstalled.
    if (sim.arch == arch_nut)
        while (limit > 0 && !sim_read_ram(sim, limit - 1)) --limit;
    return limit;
}

std::vector<std::string> qd_debug_memory(sim_handle& sim, int address, qd_debug_format format) {
    const int limit = qd_debug_ram_limit(sim);
    if (limit == 0) return {"No addressable data RAM"};
    if (address < 0 || address >= limit) return {"Address outside data memory"};
    const int first = address - address % qd_debug_memory_row;
    std::vector<std::string> lines;
    if (qd_capricorn(sim)) {  // a row of bytes for each register of others
        for (int row = 0; row < qd_debug_memory_row && first + 16 * row < limit; ++row)
            lines.push_back(qd_capricorn_memory_row(sim, first + 16 * row));
        return lines;
    }
    for (int at = first; at < std::min(first + qd_debug_memory_row, limit); ++at) {
        const auto value = sim_read_ram(sim, at);
        lines.push_back(
            format_text("%03X  %s  ", static_cast<unsigned>(at),
                        value ? qd_debug_word(*value, 14, format).c_str() : "uninstalled") +
            std::string(qd_debug_ram_label(sim, at)));
    }
    return lines;
}

std::optional<uint64_t> qd_debug_number(std::string_view text) {
    if (text.starts_with("0x") || text.starts_with("0X")) text.remove_prefix(2);
    constexpr size_t most_digits = 16;
    if (text.empty() || text.find_first_not_of("0123456789abcdefABCDEF") != std::string_view::npos)
        return std::nullopt;
    // Leading zeros do not count towards the sixteen digits, but one digit must remain: "000"
    // becomes "0". What passes fits 64 bits, so stoull cannot overflow.
    text.remove_prefix(std::min(text.find_first_not_of('0'), text.size() - 1));
    if (text.size() > most_digits) return std::nullopt;
    return std::stoull(std::string(text), nullptr, 16);
}
