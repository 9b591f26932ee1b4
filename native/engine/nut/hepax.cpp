/*
 * Moves a four-bank ROM between pages of the Nut's memory and toggles the write protection of RAM
 * pages. Pages lie in stacks, one for each bank and page, and a move carries the back entry of
 * each of the ROM's four stacks to the new page. Two instruction words, chip events, state
 * restoring and outside callers meet in hepax_move_rom_to_page, which checks first and then
 * changes the stacks and rom_page together. Suspending and resuming split the same move in two,
 * with the caller's holder owning the ROM in between.
 */
#include "engine/nut/hepax.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "engine/modules.h"

namespace {

constexpr int op_move_rom = 0x030;
constexpr int op_toggle_protection = 0x1F0;
// Where a RAM page waits while the ROM lies at its page.
constexpr int aside = 4;

// rom_page has to agree with the stacks, because each move takes the ROM from wherever this field
// says it is.
struct hepax_state {
    sim_handle* sim = nullptr;
    plugin_module* module = nullptr;  // none: the calculator's own
    int home = 0;                     // where the ROM returns when the calculator is switched off
    int rom_page = 0;                 // where it is now
};

// The bank may also be `aside`, a fifth one beyond the ROM's banks 0 to 3. Nothing checks the
// range here, so callers must have validated the page.
nut_reg::page_stack& pages_at(nut_reg& r, int bank, int page) {
    return r.rom_page[static_cast<size_t>(bank)][static_cast<size_t>(page)];
}

// The source must not be empty, and the two must be different stacks: within one stack the pop
// would destroy the page just pushed. That is why a move to the current page returns early.
void move_top(nut_reg::page_stack& from, nut_reg::page_stack& to) {
    to.push_back(std::move(from.back()));
    from.pop_back();
}

hepax_state* find_hepax(sim_handle& sim) {
    if (sim.arch != arch_nut || !nut(sim).hepax_chip) return nullptr;
    return &chip_data<hepax_state>(*nut(sim).hepax_chip);
}

// A null page belongs to nobody. For a HEPAX without a module, the pages that match are those
// whose module is null too.
bool is_own(const hepax_state& h, const nut_page* page, bool ram) {
    return page && page->module == h.module && page->ram == ram;
}

bool is_valid_page(int page) { return page >= 0 && page < nut_page_count; }

// All four banks are checked before anything moves, so that a move can't stop halfway with the ROM
// split between two pages.
bool has_whole_rom(const nut_reg& r, const hepax_state& h) {
    for (int bank = 0; bank < 4; ++bank)
        if (!is_own(h, r.page_at(bank, h.rom_page), false)) return false;
    return true;
}

// Parks the RAM only when the ROM is about to land on its home and nothing is parked there yet.
// With home 8, a move to page 8 sends the RAM from bank 0 to `aside`, while a move to page 10
// parks nothing.
void make_room(nut_reg& r, const hepax_state& h, int page) {
    if (page == h.home && is_own(h, r.page_at(0, page), true) && !r.page_at(aside, page))
        move_top(pages_at(r, 0, page), pages_at(r, aside, page));
}

// The inverse of make_room. It runs after the ROM has left, and does nothing if no RAM of this
// module waits at the page.
void bring_ram_back(nut_reg& r, const hepax_state& h, int page) {
    if (is_own(h, r.page_at(aside, page), true))
        move_top(pages_at(r, aside, page), pages_at(r, 0, page));
}

// The selected bank may have lost its page through the move, as when the ROM leaves banks that
// nothing else fills. Bank 0 is selected then, and the page is regrouped in either case.
void refresh(nut_reg& r, int page) {
    if (!r.active_page(page)) nut_select_bank(r, page, 0);
    nut_regroup_page(r, page);
}

// The last digit of C names the target: with a 9 there the ROM goes to page 9. A refused move
// changes nothing and is not reported to the program.
void hepax_op_move_hepax_rom(sim_handle& sim, nut_reg& r, int) {
    hepax_move_rom_to_page(sim, digit_of(r.c, 0));
}

// Looks from the top of the bank 0 stack downwards, so RAM that lies beneath another page is found
// as well. RAM of any HEPAX module counts there; the parked page is tried last and must be this
// module's own.
void hepax_op_write_protect_toggle(sim_handle& sim, nut_reg& r, int) {
    const hepax_state& h = *find_hepax(sim);
    const int page = digit_of(r.c, 0);
    const auto can_be_written = [&](const auto& one) {
        return one->ram && (one->module == h.module ||
                            plugin_module_get_hardware(one->module) == hardware_hepax);
    };
    const auto& pages = pages_at(r, 0, page);
    const auto found = std::find_if(pages.rbegin(), pages.rend(), can_be_written);
    nut_page* ram = found != pages.rend() ? found->get() : r.page_at(aside, page);
    // The parked page may be null, which is_own turns into a plain return.
    if (found == pages.rend() && !is_own(h, ram, true)) return;
    ram->write_enable = !ram->write_enable;
}

void unplug(sim_handle& sim, hepax_state& h) {
    // This has to come while hepax_chip is still set, since the move finds its state through it.
    hepax_move_rom_to_page(sim, h.home);
    nut_reg& r = nut(sim);
    // Both words get back the handlers of the common instruction table.
    for (const size_t word : {op_move_rom, op_toggle_protection})
        r.op_fcn[word] = nut_instructions()[word];
    r.hepax_chip = nullptr;
}

void hepax_event_fn(sim_handle& sim, chip& c, chip_event_code code, uint32_t, uint32_t) {
    hepax_state& h = chip_data<hepax_state>(c);
    switch (code) {
        case event_sleep:
        case event_wake:
            if (nut(sim).display_on) return;  // a light sleep
            [[fallthrough]];
        case event_reset:
            hepax_move_rom_to_page(sim, h.home);
            return;
        case event_remove:
            return unplug(sim, h);
        default:
            return;
    }
}

// A restored page number goes through a real move instead of into the field, so that the stacks
// follow. A page that doesn't exist is refused and leaves the ROM where it is.
void hepax_restore_rom_page(void* data, int, uint64_t page) {
    hepax_move_rom_to_page(*static_cast<hepax_state*>(data)->sim, static_cast<int>(page));
}

constexpr reg_detail rom_page() {
    reg_detail row = reg<&hepax_state::rom_page>("rom_page", 4, 16);
    row.set = hepax_restore_rom_page;
    return row;
}

constexpr reg_detail hepax_reg_detail[] = {rom_page()};

const chip_detail hepax_chip_detail{"HEPAX", chip_type::nut_hepax, hepax_reg_detail,
                                    hepax_event_fn};

// Finds the module's ROM, and the page of its first RAM, which is its home.
bool find_pages(const nut_reg& r, hepax_state& h) {
    bool found = false;
    // Serves as "none found": only RAM with an origin below one page size is accepted, and the
    // lowest origin wins.
    int first_ram = nut_page_size;
    for (int page = 0; page < nut_page_count; ++page) {
        if (is_own(h, r.page_at(0, page), false)) {
            h.rom_page = page;
            found = true;
        }
        // RAM is sought in every bank and at every depth, while the ROM is looked for only through
        // page_at on bank 0.
        for (const auto& bank : r.rom_page)
            for (const auto& one : bank[static_cast<size_t>(page)])
                if (is_own(h, one.get(), true) && one->origin < first_ram) {
                    first_ram = one->origin;
                    h.home = page;
                }
    }
    // Without such RAM, the page where the ROM was found is its home.
    if (first_ram == nut_page_size) h.home = h.rom_page;
    return found;
}

}  // namespace

chip* hepax_install(sim_handle& sim, plugin_module* module, chip_type, int index, int) {
    if (sim.arch != arch_nut) {
        std::fputs("HEPAX only supports Nut architecture\n", stderr);
        return nullptr;
    }
    nut_reg& r = nut(sim);
    if (r.hepax_chip) return nullptr;
    // Default for a calculator's own HEPAX: index 1 gives 2 * 1 + 6, page 8. For a module,
    // find_pages replaces the values.
    hepax_state found{&sim, module, 2 * index + 6, 2 * index + 6};
    if (module && !find_pages(r, found)) return nullptr;
    r.hepax_chip = &install_chip<hepax_state>(sim, module, hepax_chip_detail);
    chip_data<hepax_state>(*r.hepax_chip) = found;
    r.op_fcn[op_move_rom] = hepax_op_move_hepax_rom;
    r.op_fcn[op_toggle_protection] = hepax_op_write_protect_toggle;
    return r.hepax_chip;
}

// The current page is accepted without looking at the banks, because moving there does nothing.
bool hepax_can_move_rom_to_page(sim_handle& sim, int page) {
    const hepax_state* h = find_hepax(sim);
    if (!h || !is_valid_page(page)) return false;
    return page == h->rom_page || has_whole_rom(nut(sim), *h);
}

bool hepax_move_rom_to_page(sim_handle& sim, int page) {
    if (!hepax_can_move_rom_to_page(sim, page)) return false;
    hepax_state& h = *find_hepax(sim);
    if (page == h.rom_page) return true;
    nut_reg& r = nut(sim);
    make_room(r, h, page);
    for (int bank = 0; bank < 4; ++bank)
        move_top(pages_at(r, bank, h.rom_page), pages_at(r, bank, page));
    // rom_page still names the old page here; the exchange in the next step sets the new one and
    // hands the old one to refresh.
    bring_ram_back(r, h, h.rom_page);
    refresh(r, std::exchange(h.rom_page, page));
    refresh(r, page);
    return true;
}

// A holder that already has a ROM is refused, since its pages would be overwritten. While the ROM
// is out, rom_page keeps its old value.
bool hepax_suspend_rom(sim_handle& sim, hepax_rom& holder) {
    const hepax_state* h = find_hepax(sim);
    if (!h || holder.page != -1) return false;
    nut_reg& r = nut(sim);
    if (!has_whole_rom(r, *h)) return false;
    for (int bank = 0; bank < 4; ++bank) {
        auto& pages = pages_at(r, bank, h->rom_page);
        holder.banks[static_cast<size_t>(bank)] = std::move(pages.back());
        pages.pop_back();
    }
    holder.page = h->rom_page;
    bring_ram_back(r, *h, h->rom_page);
    refresh(r, h->rom_page);
    return true;
}

bool hepax_resume_rom(sim_handle& sim, hepax_rom& holder) {
    hepax_state* h = find_hepax(sim);
    // Dereferences h, so it may run only after the null test in the condition below.
    const auto is_rom = [&](const auto& page) { return is_own(*h, page.get(), false); };
    if (!h || !is_valid_page(holder.page) || !std::ranges::all_of(holder.banks, is_rom))
        return false;
    nut_reg& r = nut(sim);
    // Sets the page to -1, which marks the holder as empty and ready for another suspension.
    h->rom_page = std::exchange(holder.page, -1);
    make_room(r, *h, h->rom_page);
    for (int bank = 0; bank < 4; ++bank)
        pages_at(r, bank, h->rom_page)
            .push_back(std::move(holder.banks[static_cast<size_t>(bank)]));
    refresh(r, h->rom_page);
    return true;
}

int hepax_home_page(sim_handle& sim) {
    const hepax_state* h = find_hepax(sim);
    return h ? h->home : -1;
}

// Looks through all depths and banks, the parked pages included. Without a HEPAX there is nothing
// to object to, so the answer is true.
bool hepax_exportable_home(sim_handle& sim) {
    const hepax_state* h = find_hepax(sim);
    if (!h) return true;
    for (const auto& bank : nut(sim).rom_page)
        for (const auto& one : bank[static_cast<size_t>(h->home)])
            if (one->module != h->module &&
                plugin_module_get_hardware(one->module) != hardware_rambox)
                return false;
    return true;
}

// True also when there was nothing to do; false comes only from a refused move. The search begins
// at page 5 and looks at bank 0 alone.
bool hepax_reconfigure(sim_handle& sim, bool skip) {
    if (skip || !find_hepax(sim)) return true;
    for (int page = 5; page < nut_page_count; ++page)
        if (!nut(sim).page_at(0, page)) return hepax_move_rom_to_page(sim, page);
    return true;
}
