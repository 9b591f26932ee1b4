// All that a module or a chip can change in a Nut machine, as text: what comes and goes must leave
// it as it was.
#pragma once

#include "base/sha256.h"
#include "engine/modules.h"
#include "nut_machine.h"

inline std::string machine_state(NutMachine& m) {
    std::ostringstream text;
    const nut_reg& r = m.r();
    for (int bank = 0; bank < nut_bank_slots; ++bank)
        for (size_t page = 0; page < nut_page_count; ++page)
            for (const auto& one : r.rom_page[static_cast<size_t>(bank)][page])
                text << bank << ':' << page << " group " << one->group << " origin " << one->origin
                     << (one->ram ? " ram" : "") << (one->write_enable ? " open " : " ")
                     << sha_256_text(calc_sha_256(std::string_view(
                            reinterpret_cast<const char*>(one->words.data()), sizeof one->words)))
                     << '\n';
    text << all_registers(m.cpu());
    for (const auto& one : m.sim->chips) text << one->detail->name << '\n';
    for (const auto& one : m.sim->modules) text << one->name << '\n';
    for (size_t n = 0; n < nut_ram_size; ++n) text << r.ram_present[n];
    for (size_t n = 0; n < 1024; ++n) text << (r.op_fcn[n] == nut_instructions()[n]);
    for (const auto& one : r.peripheral) text << (one.rd_n || one.wr_n || one.wr);
    for (const auto& one : r.selpf_fcn) text << (one != nullptr);
    text << (m.sim->realtime.timer_runs != nullptr);
    return text.str();
}

// Where the pages of a module lie, in the order of its file: bank and page, "18 28".
inline std::string places_of(NutMachine& m, const plugin_module& module) {
    std::ostringstream text;
    for (int n = 0; n < module.header.num_pages; ++n)
        for (int bank = 0; bank < nut_bank_slots; ++bank)
            for (size_t page = 0; page < nut_page_count; ++page)
                for (const auto& one : m.r().rom_page[static_cast<size_t>(bank)][page])
                    if (one->module == &module && one->origin == n)
                        text << (text.str().empty() ? "" : " ") << bank + 1 << std::hex
                             << std::uppercase << page;
    return text.str();
}
