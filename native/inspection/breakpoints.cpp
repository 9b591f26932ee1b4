#include "inspection/breakpoints.h"

#include <algorithm>

#include "base/text.h"
#include "engine/debug.h"
#include "engine/memory.h"
#include "engine/tables.h"
#include "hp41/modules.h"
#include "hp41/system_names.h"
#include "hp41/v41.h"

namespace {

constexpr int highest_address = 0xFFFF;

std::optional<int> number(std::string_view digits, int base, std::string_view allowed) {
    if (digits.empty() || digits.find_first_not_of(allowed) != std::string_view::npos)
        return std::nullopt;
    const auto value = parse_integer(digits, base);
    return value && *value <= highest_address ? std::optional(static_cast<int>(*value))
                                              : std::nullopt;
}

std::optional<int> octal(std::string_view text) {
    constexpr size_t longest = 16;
    if (!text.ends_with('o') || text.size() > longest) return std::nullopt;
    return number(text.substr(0, text.size() - 1), 8, "01234567");
}

std::optional<breakpoint_place> module_function(sim_handle& sim, std::string_view name, int bank) {
    const auto place = qd_module_resolve(sim, name, bank);
    return place ? std::optional(breakpoint_place{place->bank, place->address}) : std::nullopt;
}

std::string_view without_blanks(std::string_view text) {
    return text.substr(std::min(text.find_first_not_of(' '), text.size()));
}

}  // namespace

std::optional<int> qd_debug_pc(sim_handle& sim) {
    const auto pc = sim_current_pc(sim);
    return pc && *pc < sim_get_max_rom_addr(sim) ? pc : std::nullopt;
}

std::optional<breakpoint_place> qd_breakpoint_parse(sim_handle& sim, std::string_view text) {
    text = without_blanks(text);
    int bank = any_bank;
    if (const size_t mark = text.find('#'); mark != std::string_view::npos) {
        const auto written = number(text.substr(0, mark), 10, "0123456789");
        if (!written || *written < 1 || *written > 4) return std::nullopt;
        bank = *written - 1;
        text.remove_prefix(mark + 1);
    }
    if (text.starts_with('@')) return module_function(sim, text.substr(1), bank);

    const int end = sim_get_max_rom_addr(sim);
    const auto in_rom = [&](std::optional<int> address) {
        return address && *address < end ? std::optional(breakpoint_place{bank, *address})
                                         : std::nullopt;
    };
    if (const auto address = in_rom(octal(text))) return address;
    if (const auto address = number(text, 16, "0123456789abcdefABCDEF")) return in_rom(address);
    if (const auto address = in_rom(qd_breakpoint_lookup_name(sim, text))) return address;
    return module_function(sim, text, bank);
}

bool qd_breakpoint_set(sim_handle& sim, std::string_view text) {
    std::optional<breakpoint_place> place;
    if (!without_blanks(text).empty())
        place = qd_breakpoint_parse(sim, text);
    else if (const auto pc = qd_debug_pc(sim))
        place = {sim_effective_rom_bank(sim, *pc), *pc};
    if (!place) return false;
    sim_set_breakpoint(sim, place->address, place->bank);
    return std::ranges::any_of(sim.debug.breakpoints, [&](const breakpoint& b) {
        return b.address == place->address && b.bank == place->bank;
    });
}

bool qd_breakpoint_clear(sim_handle& sim, std::string_view text) {
    const auto place = qd_breakpoint_parse(sim, text);
    if (place && place->bank == any_bank)
        sim_clear_breakpoint(sim, place->address);  // those of single banks, too
    else if (place)
        sim_clear_breakpoint_bank(sim, place->address, place->bank);
    return place.has_value();
}

std::optional<std::string> qd_breakpoint_format(sim_handle& sim, int index) {
    const auto& table = sim.debug.breakpoints;
    if (index < 0 || static_cast<size_t>(index) >= table.size()) return std::nullopt;
    const breakpoint& b = table[static_cast<size_t>(index)];
    const bool all = b.bank == any_bank;
    std::string text;
    if (sim.platform == platform_coconut)
        text = qd_v41_breakpoint_line(sim, all ? 0 : b.bank, b.address, v41_radix::hexadecimal)
                   .value_or("") +
               (all ? " (all banks)" : "");
    else
        text = (all ? std::string() : format_text("%d#", b.bank + 1)) +
               format_text("%04x", static_cast<unsigned>(b.address));
    return b.enabled ? text : text + " (disabled)";
}

const breakpoint* qd_breakpoint_at(const sim_handle& sim, int bank, int address) {
    const breakpoint* found = nullptr;
    for (const breakpoint& b : sim.debug.breakpoints) {
        if (b.address != address) continue;
        if (b.bank == bank) return &b;
        if (b.bank == any_bank) found = &b;
    }
    return found;
}

char qd_breakpoint_mark(const sim_handle& sim, int bank, int address) {
    const breakpoint* there = qd_breakpoint_at(sim, bank, address);
    return !there ? ' ' : there->enabled ? '*' : '-';
}

bool qd_breakpoint_cycle(sim_handle& sim, int bank, int address) {
    auto& table = sim.debug.breakpoints;
    const breakpoint* there = qd_breakpoint_at(sim, bank, address);
    if (there && there->enabled)
        sim_breakpoint_set_enabled(sim, static_cast<int>(there - table.data()), false);
    else if (there)
        sim_clear_breakpoint_bank(sim, address, there->bank);
    else {
        const size_t before = table.size();
        sim_set_breakpoint(sim, address, bank);
        return table.size() > before;
    }
    return true;
}
