// The Nut's memory: ROM pages in sixteen places and five bank slots, and the RAM registers.
#include "engine/memory.h"

#include <cstdio>

#include "engine/modules.h"
#include "engine/nut/nut.h"

namespace {

// Pages with nothing in them fetch zeros from here, so the fetch pointer can be followed without a
// null test.
constexpr std::array<uint16_t, nut_page_size> empty_page{};

bool is_rambox(const nut_page* page) {
    return page && plugin_module_get_hardware(page->module) == hardware_rambox;
}

// Guards the array indexing; page_at and push_page are used only with numbers that pass it.
bool valid_slot(int bank, int page) {
    return bank >= 0 && bank < nut_bank_slots && page >= 0 && page < nut_page_count;
}

// The upper bits of the address choose the page: 0x4ABC is word 0xABC of page 4. The result is
// null for a bad bank or address and for an empty slot. The sign is tested before the shift.
nut_page* page_of_address(sim_handle& sim, int bank, int address) {
    return address >= 0 && valid_slot(bank, address >> 12) ? nut(sim).page_at(bank, address >> 12)
                                                           : nullptr;
}

// A slot is a stack that owns its pages, with the newest at the end. Mapping again is needed
// because the new page may now be the active one.
void push_page(nut_reg& r, int bank, int page, std::unique_ptr<nut_page> added) {
    r.rom_page[static_cast<size_t>(bank)][static_cast<size_t>(page)].push_back(std::move(added));
    nut_map_page(r, page);
}

}  // namespace

// The processor's fetch pointer is a plain copy of the active page's address. It must be renewed
// after every change of what is active, or it would point at old or freed words.
void nut_map_page(nut_reg& r, int page) {
    const nut_page* active = r.active_page(page);
    r.fetch[static_cast<size_t>(page)] = active ? active->words.data() : empty_page.data();
}

// Takes over the group of the active page too; an empty place gets group 0.
void nut_regroup_page(nut_reg& r, int page) {
    const nut_page* active = r.active_page(page);
    r.bank_group[static_cast<size_t>(page)] = active ? active->group : 0;
    nut_map_page(r, page);
}

// Expects a valid bank and leaves the bank group as it is.
void nut_select_bank(nut_reg& r, int page, int bank) {
    r.active_bank[static_cast<size_t>(page)] = static_cast<uint8_t>(bank);
    nut_map_page(r, page);
}

void nut_reset_banks(nut_reg& r, bool keep_rambox) {
    for (int page = 0; page < nut_page_count; ++page) {
        uint8_t& bank = r.active_bank[static_cast<size_t>(page)];
        // With keep_rambox set, a place whose active page belongs to a RAMBOX keeps its bank; the
        // others go back to bank 0.
        if (bank && !(keep_rambox && is_rambox(r.active_page(page)))) bank = 0;
        nut_regroup_page(r, page);
    }
}

bool nut_create_page(sim_handle& sim, int bank, int page, bool ram, plugin_module* module) {
    nut_reg& r = nut(sim);
    const nut_page* below = valid_slot(bank, page) ? r.page_at(bank, page) : nullptr;
    // An occupied slot is refused unless its page belongs to a RAMBOX, which a new page may cover.
    if (!valid_slot(bank, page) || (below && !is_rambox(below))) {
        std::fprintf(stderr, "create bank %d page %x failed\n", bank, static_cast<unsigned>(page));
        return false;
    }
    auto added = std::make_unique<nut_page>();
    added->module = module;
    added->ram = ram;
    push_page(r, bank, page, std::move(added));
    return true;
}

bool nut_destroy_page(sim_handle& sim, int bank, int page) {
    nut_reg& r = nut(sim);
    if (!valid_slot(bank, page) || !r.page_at(bank, page)) return false;
    // Frees the page. If its bank is active, fetch may still point into it until the steps below
    // renew the pointer.
    r.rom_page[static_cast<size_t>(bank)][static_cast<size_t>(page)].pop_back();
    if (r.active_bank[static_cast<size_t>(page)] != bank) return true;
    // With no page left underneath, the place falls back to bank 0. Otherwise the uncovered page
    // takes over in the same bank.
    if (!r.page_at(bank, page)) nut_select_bank(r, page, 0);
    nut_regroup_page(r, page);
    return true;
}

std::optional<page_info> nut_get_page_info(sim_handle& sim, int bank, int page) {
    const nut_page* found = valid_slot(bank, page) ? nut(sim).page_at(bank, page) : nullptr;
    if (!found) return std::nullopt;
    return page_info{found->module, found->ram, found->write_enable};
}

std::optional<int> nut_read_rom(sim_handle& sim, int bank, int address) {
    const nut_page* page = page_of_address(sim, bank, address);
    if (!page) return std::nullopt;
    return page->words[static_cast<size_t>(address & 0xFFF)];
}

// Writes whether or not the page is RAM or write enabled, and creates a missing page that belongs
// to no module. Words are cut to ten bits, so 0x7FF is stored as 0x3FF.
bool nut_write_rom(sim_handle& sim, int bank, int address, int word) {
    if (address < 0 || !valid_slot(bank, address >> 12)) return false;
    if (!page_of_address(sim, bank, address))
        push_page(nut(sim), bank, address >> 12, std::make_unique<nut_page>());
    page_of_address(sim, bank, address)->words[static_cast<size_t>(address & 0xFFF)] =
        static_cast<uint16_t>(word & 0x3FF);
    return true;
}

bool nut_set_rom_write_enable(sim_handle& sim, int bank, int address, bool enable) {
    nut_page* page = page_of_address(sim, bank, address);
    if (!page) return false;
    // Only enabling needs RAM; disabling works on any page that exists.
    if (enable && !page->ram) {
        std::fprintf(stderr, "attempting to write enable ROM in page %x bank %d\n",
                     static_cast<unsigned>(address >> 12), bank);
        return false;
    }
    page->write_enable = enable;
    return true;
}

bool nut_set_bank_group(sim_handle& sim, int group, int address) {
    // The address must be the start of a page: 0x4000 means page 4, 0x4001 is refused.
    if (address < 0 || address >= nut_page_count * nut_page_size || address % nut_page_size)
        return false;
    nut_reg& r = nut(sim);
    const int page = address / nut_page_size;
    r.bank_group[static_cast<size_t>(page)] = group;
    // Pages without a module remember the group as well, so that nut_regroup_page finds it again.
    // Pages of a module keep their own.
    for (int bank = 0; bank < nut_bank_slots; ++bank)
        if (nut_page* top = r.page_at(bank, page); top && !top->module) top->group = group;
    return true;
}

bool nut_create_ram(sim_handle& sim, int first, int count) {
    // Clips the range to RAM: first -2 with count 5 marks registers 0 to 2. Contents are not
    // cleared.
    for (int address = std::max(first, 0); address < first + count && address < nut_ram_size;
         ++address)
        nut(sim).ram_present[static_cast<size_t>(address)] = true;
    return true;
}

// Gives the stored value directly, without the register's read function.
std::optional<uint64_t> nut_read_ram(sim_handle& sim, int address) {
    const nut_reg& r = nut(sim);
    if (address < 0 || address >= nut_ram_size || !r.ram_present[static_cast<size_t>(address)])
        return std::nullopt;
    return r.ram[static_cast<size_t>(address)];
}

bool nut_write_ram(sim_handle& sim, int address, uint64_t value) {
    // The read serves as the test that the register exists.
    if (value > all_digits || !nut_read_ram(sim, address)) return false;
    nut(sim).ram[static_cast<size_t>(address)] = value;
    return true;
}

// WROM: C holds the address in digits 6..3 and the word in digits 2..0.
void op_write_mldl(sim_handle&, nut_reg& r, int) {
    nut_page* page = r.active_page(r.c_addr() >> 12);
    // A write to an empty place, to ROM or to a protected page does nothing and reports nothing.
    if (page && page->ram && page->write_enable)
        page->words[static_cast<size_t>(r.c_addr() & 0xFFF)] = r.c & 0x3FF;
}
