/*
 * Gives access to the ROM and RAM pages of plug-in modules in two ways: by place, as the top page
 * of a bank and page, and by module and origin, the index of the page in its module file. Each
 * slot holds a stack of pages, so a page found by origin may be covered by another one. Both
 * lookups check the processor and the ranges first and report failure as an empty result, which
 * the callers pass on. Code that changes which page is on top must regroup that page afterwards,
 * as the removal of a module does here.
 */
#include "engine/nut/module_pages.h"

#include "engine/modules.h"
#include "engine/nut/nut.h"
#include "engine/record.h"

namespace {

constexpr int highest_origin = 254;

nut_page* top_page(sim_handle& sim, int bank, int page) {
    if (sim.arch != arch_nut || bank < 0 || bank >= nut_bank_slots || page < 0 ||
        page >= nut_page_count)
        return nullptr;
    return nut(sim).page_at(bank, page);
}

// The pointer is borrowed from the page stack and holds only until that page is removed, so use it
// at once and don't keep it.
struct found_page {
    int bank, page;
    nut_page* at;
};

// Looks through the whole stack of each slot from the top down, so covered pages are found as
// well. If one origin occurs twice, the lowest bank wins, then the lowest page, then the upper one
// in the stack.
std::optional<found_page> find(sim_handle& sim, const plugin_module& module, int origin) {
    if (sim.arch != arch_nut || origin < 0 || origin > highest_origin) return std::nullopt;
    for (int bank = 0; bank < nut_bank_slots; ++bank)
        for (int page = 0; page < nut_page_count; ++page) {
            const auto& pages =
                nut(sim).rom_page[static_cast<size_t>(bank)][static_cast<size_t>(page)];
            for (auto at = pages.rbegin(); at != pages.rend(); ++at)
                if ((*at)->module == &module && (*at)->origin == origin)
                    return found_page{bank, page, at->get()};
        }
    return std::nullopt;
}

}  // namespace

// The result is -1 for an empty slot, for a page that belongs to no module and for arguments out
// of range alike.
int sim_get_rom_page_origin(sim_handle& sim, int bank, int page) {
    const nut_page* top = top_page(sim, bank, page);
    return top && top->module ? top->origin : -1;
}

// The module_page functions look pages up by this number, so after a change they find the page
// only under its new origin.
bool sim_set_rom_page_origin(sim_handle& sim, int bank, int page, int origin) {
    nut_page* top = top_page(sim, bank, page);
    if (!top || !top->module || origin < 0 || origin > highest_origin) return false;
    top->origin = origin;
    return true;
}

std::optional<module_page> sim_module_page_info(sim_handle& sim, const plugin_module& module,
                                                int origin) {
    const auto found = find(sim, module, origin);
    if (!found) return std::nullopt;
    return module_page{found->bank, found->page, found->at->ram, found->at->write_enable};
}

std::optional<int> sim_module_page_read(sim_handle& sim, const plugin_module& module, int origin,
                                        int offset) {
    const auto found = find(sim, module, origin);
    if (!found || offset < 0 || offset >= nut_page_size) return std::nullopt;
    return found->at->words[static_cast<size_t>(offset)];
}

// Writes ROM and protected RAM too, since neither ram nor write_enable is consulted. A word has
// ten bits, hence the limit 0x3FF.
bool sim_module_page_write(sim_handle& sim, const plugin_module& module, int origin, int offset,
                           int word) {
    const auto found = find(sim, module, origin);
    if (!found || offset < 0 || offset >= nut_page_size || word < 0 || word > 0x3FF) return false;
    found->at->words[static_cast<size_t>(offset)] = static_cast<uint16_t>(word);
    sim_record_rom_changed(sim, "Module page write");
    return true;
}

// Only a RAM page can be made writable. Clearing the flag is accepted for a ROM page too.
bool sim_module_page_write_enable(sim_handle& sim, const plugin_module& module, int origin,
                                  bool enable) {
    const auto found = find(sim, module, origin);
    if (!found || (enable && !found->at->ram)) return false;
    found->at->write_enable = enable;
    return true;
}

bool sim_page_is_rambox(sim_handle& sim, int bank, int page) {
    const nut_page* top = top_page(sim, bank, page);
    return top && plugin_module_get_hardware(top->module) == hardware_rambox;
}

void sim_set_page_bank_group(sim_handle& sim, int bank, int page, int group) {
    nut_page* top = top_page(sim, bank, page);
    if (!top) return;
    top->group = group;
    nut_regroup_page(nut(sim), page);
}

// Takes the module's pages out of every stack, covered ones included. Pages of other modules stay
// and may come to the top.
void sim_remove_module_pages(sim_handle& sim, const plugin_module& module) {
    if (sim.arch != arch_nut) return;
    nut_reg& r = nut(sim);
    for (int page = 0; page < nut_page_count; ++page) {
        bool changed = false;
        for (int bank = 0; bank < nut_bank_slots; ++bank) {
            const nut_page* top = r.page_at(bank, page);
            std::erase_if(r.rom_page[static_cast<size_t>(bank)][static_cast<size_t>(page)],
                          [&](const auto& one) { return one->module == &module; });
            // Only a new top page matters to the machine; the removal of a covered page leaves
            // banks and groups as they are. The old pointer may be dead by now, so it is compared
            // and not read.
            changed |= r.page_at(bank, page) != top;
        }
        if (!changed) continue;
        // The bank that was switched on may have lost its page. Bank 0 is selected then, before
        // the groups are worked out again.
        if (!r.active_page(page)) nut_select_bank(r, page, 0);
        nut_regroup_page(r, page);
    }
}
