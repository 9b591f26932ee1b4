#include "inspection/code.h"

#include "base/text.h"
#include "engine/debug.h"
#include "engine/memory.h"
#include "engine/tables.h"
#include "hp41/modules.h"
#include "hp41/system_names.h"
#include "inspection/breakpoints.h"
#include "inspection/capricorn.h"
#include "inspection/live_state.h"

namespace {

constexpr int system_rom_end = 0x3000;  // behind the pages that every HP-41 has

std::string target_text(sim_handle& sim, int target) {
    const int bank = sim_effective_rom_bank(sim, target);
    const std::string symbol = qd_debug_symbol(sim, bank, target);
    return qd_debug_place(sim, bank, target) + (symbol.empty() ? "" : " [" + symbol + "]");
}

std::string words_of(sim_handle& sim, const qd_debug_row& row) {
    const int count = (row.next - row.address) & 0xFFFF;
    std::string text;
    for (int n = 0; n < count; ++n)
        text +=
            format_text(n ? " %03X" : "%03X",
                        static_cast<unsigned>(
                            sim_read_rom(sim, row.bank, (row.address + n) & 0xFFFF).value_or(0)));
    return text;
}

// One row, and on to the next instruction.
std::optional<qd_debug_row> take_row(sim_handle& sim, disassembly_state& at, bool here) {
    qd_debug_row row;
    row.address = at.address;
    at.bank = row.bank = sim_effective_rom_bank(sim, row.address);
    if (!sim_read_rom(sim, row.bank, row.address)) return std::nullopt;
    row.boundary = at.word_state == 0;
    row.place = qd_debug_place(sim, row.bank, row.address);
    row.symbol = qd_debug_symbol(sim, row.bank, row.address);
    row.mark = qd_breakpoint_mark(sim, row.bank, row.address);

    const unsigned flags = sim.platform == platform_coconut ? unsigned{disassemble_os_calls} : 0;
    if (auto line = sim_disassemble(sim, flags, at)) {
        row.call = line->flow == flow_call;
        const auto live = here ? sim_debug_live_target(sim) : std::nullopt;
        if (live)
            row.target = live;
        else if (flow_type_info(line->flow).has_target)
            row.target = line->target;
        row.text = std::move(line->text);
        const size_t gap = row.text.find("%s");
        if (row.target && gap != std::string::npos)
            row.text.replace(gap, 2, target_text(sim, *row.target));
        else if (live)
            row.text += " -> " + target_text(sim, *row.target);
    } else {
        row.text = "(raw word)";
        at = {row.bank, row.address + 1, 0, false, 0, 0};
    }
    row.next = row.continues = at.address;
    row.words = words_of(sim, row);
    return row;
}

}  // namespace

std::vector<qd_debug_row> qd_debug_code(sim_handle& sim, int start, int count) {
    if (qd_capricorn(sim)) return qd_capricorn_code(sim, start, count);
    const auto pc = qd_debug_pc(sim);
    disassembly_state at;
    at.address = start;
    if (pc == start) at = LiveState(sim).at(0, start);
    std::vector<qd_debug_row> rows;
    while (static_cast<int>(rows.size()) < count && at.address < sim_get_max_rom_addr(sim)) {
        auto row = take_row(sim, at, pc == at.address);
        if (!row) break;
        rows.push_back(std::move(*row));
    }
    return rows;
}

std::string qd_debug_place(const sim_handle& sim, int bank, int address) {
    if (qd_capricorn(sim)) return qd_capricorn_location(sim, address);
    return format_text("%d#%04X", bank + 1, static_cast<unsigned>(address));
}

std::string qd_debug_symbol(sim_handle& sim, int bank, int address) {
    if (qd_capricorn(sim)) return qd_capricorn_symbol(sim, address);
    if (sim.platform != platform_coconut) return {};
    if (auto symbol = qd_module_symbol(sim, {bank, address})) return *symbol;
    const bool time_page = address >> 12 == 5;
    return bank == 0 && (address < system_rom_end || time_page)
               ? std::string(qd_breakpoint_label(sim, address))
               : std::string();
}

std::optional<int> qd_debug_resolve(sim_handle& sim, std::string_view text) {
    if (qd_capricorn(sim)) return qd_capricorn_resolve(sim, text);
    const bool digits = !text.empty() && text.size() <= 4 &&
                        text.find_first_not_of("0123456789abcdefABCDEF") == std::string_view::npos;
    if (digits) return static_cast<int>(*parse_integer(text, 16));
    const auto place = qd_breakpoint_parse(sim, text);
    // The rows show what the processor would read: a name in another bank leads nowhere.
    const bool visible =
        place && sim.platform == platform_coconut &&
        (place->bank < 0 || place->bank == sim_effective_rom_bank(sim, place->address));
    return visible ? std::optional(place->address) : std::nullopt;
}
