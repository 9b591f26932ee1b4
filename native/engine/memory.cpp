/*
 * Passes each request for ROM, RAM, pages and bank groups on to the table of functions that the
 * simulator's processor supplies in `ops`. An entry may be null, and the request then answers 0,
 * false or nothing, so callers need not know which processor they have. Successful ROM and RAM
 * writes are also noted in the record, while the snapshot functions go to the table directly and
 * leave no note.
 */
#include "engine/memory.h"

#include "engine/record.h"

int sim_get_max_rom_bank(sim_handle& sim) {
    return sim.ops->get_max_rom_bank ? sim.ops->get_max_rom_bank(sim) : 0;
}
int sim_get_max_rom_addr(sim_handle& sim) {
    return sim.ops->get_max_rom_addr ? sim.ops->get_max_rom_addr(sim) : 0;
}

std::optional<int> sim_read_rom(sim_handle& sim, int bank, int address) {
    return sim.ops->read_rom ? sim.ops->read_rom(sim, bank, address) : std::nullopt;
}

bool sim_write_rom(sim_handle& sim, int bank, int address, int word) {
    // A missing function and a refused write both end here, so the record is told only of words
    // that were really written.
    if (!sim.ops->write_rom || !sim.ops->write_rom(sim, bank, address, word)) return false;
    sim_record_rom_changed(sim, "ROM changed");
    return true;
}

bool sim_set_rom_write_enable(sim_handle& sim, int bank, int address, bool enable) {
    return sim.ops->set_rom_write_enable &&
           sim.ops->set_rom_write_enable(sim, bank, address, enable);
}

int sim_create_bank_group() {
    static int newest = 0;
    // The first group is 1, so 0 is not handed out.
    return ++newest;
}

bool sim_set_bank_group(sim_handle& sim, int group, int address) {
    return sim.ops->set_bank_group && sim.ops->set_bank_group(sim, group, address);
}

bool sim_create_page(sim_handle& sim, int bank, int page, bool ram, plugin_module* owner) {
    return sim.ops->create_page && sim.ops->create_page(sim, bank, page, ram, owner);
}
bool sim_destroy_page(sim_handle& sim, int bank, int page) {
    return sim.ops->destroy_page && sim.ops->destroy_page(sim, bank, page);
}
std::optional<page_info> sim_get_page_info(sim_handle& sim, int bank, int page) {
    return sim.ops->get_page_info ? sim.ops->get_page_info(sim, bank, page) : std::nullopt;
}

int sim_get_max_ram_addr(sim_handle& sim) {
    return sim.ops->get_max_ram_addr ? sim.ops->get_max_ram_addr(sim) : 0;
}
bool sim_create_ram(sim_handle& sim, int first, int count) {
    return sim.ops->create_ram && sim.ops->create_ram(sim, first, count);
}

namespace {
bool installed(sim_handle& sim, int address) {
    // Here a missing function means yes: a processor that cannot tell which RAM is installed has
    // its addresses passed on, and read_ram or write_ram decides.
    return !sim.ops->ram_installed || sim.ops->ram_installed(sim, address);
}
}  // namespace

std::optional<uint64_t> sim_read_ram(sim_handle& sim, int address) {
    return installed(sim, address) ? sim_read_snapshot_ram(sim, address) : std::nullopt;
}

bool sim_write_ram(sim_handle& sim, int address, uint64_t value) {
    if (!installed(sim, address) || !sim_write_snapshot_ram(sim, address, value)) return false;
    sim_record_mark(sim, "RAM write");
    return true;
}

std::optional<uint64_t> sim_read_snapshot_ram(sim_handle& sim, int address) {
    return sim.ops->read_ram ? sim.ops->read_ram(sim, address) : std::nullopt;
}

bool sim_write_snapshot_ram(sim_handle& sim, int address, uint64_t value) {
    return sim.ops->write_ram && sim.ops->write_ram(sim, address, value);
}
