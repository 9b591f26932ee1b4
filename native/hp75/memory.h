// The 64 KB that the Capricorn sees: system ROM, a window for one bank of the other ROMs, RAM, and
// the page of I/O registers at the top.
#pragma once

#include <string>
#include <string_view>

#include "hp75/machine.h"

// None where there is no memory. I/O registers give their stored bytes and notice nothing.
std::optional<uint8_t> hp75_peek(const hp75_machine&, uint16_t address);
void hp75_poke(hp75_machine&, uint16_t address, uint8_t value);  // RAM alone
inline uint16_t hp75_peek_word(const hp75_machine& m, uint16_t address) {
    return static_cast<uint16_t>(hp75_peek(m, address).value_or(0xFF) |
                                 hp75_peek(m, address + 1).value_or(0xFF) << 8);
}

// These return the reason, in words for the user, when they refuse; nothing has changed then. A
// system ROM of 24 KB needs that of BASIC beside it.
std::string hp75_load_sysrom(hp75_machine&, std::span<const uint8_t> rom,
                             std::span<const uint8_t> basic = {});
std::string hp75_add_module(hp75_machine&, int port, std::string_view name,
                            std::span<const uint8_t> image);

void hp75_map_modules(hp75_machine&);              // after any change of the modules
void hp75_select_slot(hp75_machine&, uint8_t id);  // 0: the alternate ROM
void hp75_map_ram(hp75_machine&);
void hp75_set_ram_module(hp75_machine&, bool present);
bool hp75_is_diagnostic_rom(std::string_view path);

// A report of the checksums of all ROMs, and how many are wrong.
struct hp75_rom_report {
    std::string text;
    int bad = 0;
};
hp75_rom_report hp75_check_roms(const hp75_machine&);
