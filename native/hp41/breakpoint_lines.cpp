/*
 * Turns the simulator's breakpoints into LOD lines, and the two numbers of such a line back into a
 * breakpoint. Both ways share one packed value, with the address in the lower 16 bits and the bank
 * above them. Import changes the simulator's list, while export works on a copy of it.
 */
#include "hp41/breakpoint_lines.h"

#include <algorithm>
#include <vector>

#include "base/text.h"
#include "engine/debug.h"
#include "engine/memory.h"

namespace {
constexpr int bank_count = 4;
}

bool qd_breakpoint_lod_import(sim_handle& sim, int enabled, unsigned value) {
    const int bank = static_cast<int>(value >> 16);
    const int address = value & 0xFFFF;
    auto& breakpoints = sim.debug.breakpoints;
    // 0x201A4 has become bank 2 and address 0x01A4. These tests come before the list is touched,
    // so a line refused here changes nothing.
    if (enabled < 0 || enabled > 1 || bank >= bank_count || address >= sim_get_max_rom_addr(sim) ||
        breakpoints.size() >= max_breakpoints)
        return false;
    sim_set_breakpoint(sim, address, bank);
    const auto set = std::ranges::find_if(
        breakpoints, [&](const breakpoint& b) { return b.address == address && b.bank == bank; });
    if (set == breakpoints.end()) return false;
    sim_breakpoint_set_enabled(sim, static_cast<int>(set - breakpoints.begin()), enabled);
    return true;
}

std::optional<std::string> qd_breakpoint_lod_export(sim_handle& sim) {
    std::vector<breakpoint> lines;
    const auto add = [&](int address, int bank, bool enabled) {
        const auto same = std::ranges::find_if(
            lines, [&](const breakpoint& b) { return b.address == address && b.bank == bank; });
        // Two breakpoints can come to the same bank and address. They share a line, enabled if
        // either is.
        if (same == lines.end())
            lines.push_back({address, bank, enabled});
        else
            same->enabled |= enabled;
    };
    for (const breakpoint& b : sim.debug.breakpoints) {
        // A line has no place for the common switch, so with that off they are all written with 0.
        const bool enabled = b.enabled && sim.debug.breakpoints_enabled;
        // A line must name one bank, so a breakpoint for any bank becomes four lines, which all
        // count towards the limit below.
        if (b.bank == any_bank)
            for (int bank = 0; bank < bank_count; ++bank) add(b.address, bank, enabled);
        else
            add(b.address, b.bank, enabled);
    }
    if (lines.size() > max_breakpoints) return std::nullopt;
    std::string text;
    for (const breakpoint& line : lines)
        text += format_text(":BREAKPT %d %05X\r\n", line.enabled,
                            static_cast<unsigned>(line.bank << 16 | line.address));
    return text;
}
