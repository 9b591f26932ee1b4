// ENBANK: which pages of memory follow when the firmware selects another bank.
#include <cstdio>

#include "base/log.h"
#include "base/text.h"
#include "engine/modules.h"
#include "engine/nut/module_pages.h"
#include "engine/nut/nut.h"

namespace {

// Both of a RAMBOX's banks lie at this page.
bool in_both_banks(const nut_reg& r, int page, int group) {
    const nut_page* first = r.page_at(0, page);
    const nut_page* second = r.page_at(1, page);
    return first && second && first->group == group && second->group == group;
}

// A RAMBOX switches its odd pages with bank 2 and its even ones with bank 3; bank 1 brings all of
// them back.
void select_rambox_bank(nut_reg& r, plugin_module& module, int group, int bank) {
    // Selections add up: 1 sets bit 0 of the stored mask and 2 sets bit 1, while bank 0 clears the
    // whole mask. These numbers start at zero, so odd pages answer to 1 and even pages to 2.
    plugin_module_set_rambox_bank(module, bank ? bank | plugin_module_get_rambox_bank(module) : 0);
    for (int page = 0; page < nut_page_count && bank < 3; ++page) {
        if (!in_both_banks(r, page, group)) continue;
        if (bank == 0)
            nut_select_bank(r, page, 0);
        else if (page % 2 == bank % 2)
            nut_select_bank(r, page, 1);
        nut_regroup_page(r, page);
    }
}

}  // namespace

void op_enbank(sim_handle&, nut_reg& r, int word) {
    // Bit 6 of the word weighs 2 and bit 7 weighs 1, so 0x100 gives bank 0, 0x180 bank 1, 0x140
    // bank 2 and 0x1C0 bank 3.
    const int bank = (word >> 5 & 2) | (word >> 7 & 1);
    // The page is that of the ENBANK word itself, since pc may already point into the next page.
    const int here = r.prev_pc >> 12;
    const nut_page* active = r.active_page(here);
    plugin_module* module = active ? active->module : nullptr;

    if (plugin_module_get_hardware(module) == hardware_rambox) {
        if (active->group) select_rambox_bank(r, *module, active->group, bank);
        return;
    }
    if (module) {
        const int group = active->group;
        for (int page = 0; page < nut_page_count; ++page) {
            const nut_page* other = r.page_at(bank, page);
            if (!other || other->module != module) continue;
            // A grouped page takes along the pages of its group in the same module; an ungrouped
            // one switches alone.
            if (group ? other->group != group : page != here) continue;
            nut_select_bank(r, page, bank);
            nut_regroup_page(r, page);
        }
        return;
    }
    // Pages that belong to no module follow the group table instead, and a page without the wanted
    // bank stays as it is.
    if (const int group = r.bank_group[static_cast<size_t>(here)]) {
        for (int page = 0; page < nut_page_count; ++page)
            if (r.page_at(bank, page) && r.bank_group[static_cast<size_t>(page)] == group)
                nut_select_bank(r, page, bank);
        return;
    }
    if (r.page_at(bank, here))
        nut_select_bank(r, here, bank);
    else if (!r.reported[r.prev_pc]) {
        r.reported[r.prev_pc] = true;
        report_once(stderr, format_text("bank %d select for page %x: nonexistent!\n", bank,
                                        static_cast<unsigned>(here)));
    }
}

// Brings the page selection back in line with the masks stored in the modules. Bit 0 of a mask
// stands for odd pages and bit 1 for even ones, so mask 2 puts page 8 into bank 1.
void sim_rambox_reconfigure(sim_handle& sim) {
    if (sim.arch != arch_nut) return;
    nut_reg& r = nut(sim);
    for (int page = 0; page < nut_page_count; ++page) {
        const nut_page* first = r.page_at(0, page);
        const nut_page* second = r.page_at(1, page);
        if (!sim_page_is_rambox(sim, 0, page) || !second || second->module != first->module ||
            !first->group || first->group != second->group)
            continue;
        const int bank = plugin_module_get_rambox_bank(*first->module);
        if (bank == 0)
            nut_select_bank(r, page, 0);
        else if (bank & (page % 2 ? 1 : 2))
            nut_select_bank(r, page, 1);
        nut_regroup_page(r, page);
    }
}
