// Builds the memory and the chips that a definition names.
#include <ranges>

#include "base/text.h"
#include "engine/calcdef_record.h"
#include "engine/memory.h"

namespace {
constexpr int bank_group_words = 4096;

// Memories of one chip that answer in different banks switch together. A processor without bank
// groups has rules of its own.
bool needs_bank_group(sim_handle& sim, const chip_definition& chip) {
    if (!sim.ops->set_bank_group) return false;
    unsigned banks = 0;
    for (const auto& memory : chip.memories) {
        if (memory.addr_space != "inst") continue;
        if (banks && banks != memory.banks) return true;
        banks = memory.banks;
    }
    return false;
}

bool fill_rom(sim_handle& sim, const memory_definition& memory, int group, std::string& error) {
    for (int bank = 0; bank < 32; ++bank) {
        if (!(memory.banks >> bank & 1)) continue;
        for (int n = 0; n < memory.size; ++n) {
            const int address = memory.base_addr + n;
            if (!sim_write_rom(sim, bank, address, memory.words[static_cast<size_t>(n)])) {
                error = format_text("cannot initialize ROM bank %d address %05o", bank,
                                    static_cast<unsigned>(address));
                return false;
            }
            if (group && address % bank_group_words == 0 &&
                !sim_set_bank_group(sim, group, address)) {
                error = format_text("cannot set ROM bank group at %04x",
                                    static_cast<unsigned>(address));
                return false;
            }
        }
    }
    return true;
}

bool fill_memory(sim_handle& sim, const memory_definition& memory, int group, std::string& error) {
    if (memory.addr_space == "inst") return fill_rom(sim, memory, group, error);
    if (sim_create_ram(sim, memory.base_addr, memory.size)) return true;
    error = format_text("cannot create RAM at %05o", static_cast<unsigned>(memory.base_addr));
    return false;
}
}  // namespace

bool calcdef_init_chips(calcdef& def, std::string& error) {
    sim_handle& sim = *def.sim;
    for (auto& chip : def.chips | std::views::reverse) {
        const int group = needs_bank_group(sim, chip) ? sim_create_bank_group() : 0;
        for (const auto& memory : chip.memories | std::views::reverse)
            if (!fill_memory(sim, memory, group, error)) return false;
        // None is no failure: a kind may add no record, or refuse a second display.
        if (get_chip_type_info(chip.type).install)
            chip.installed = sim_add_chip(sim, nullptr, chip.type, chip.index, chip.flags);
    }
    return true;
}
