// ROM words and data registers.
#include <algorithm>

#include "engine/classic/classic.h"

namespace {

bool valid_rom(int bank, int address) {
    return bank == 0 && address >= 0 && address < classic_rom_size;
}

// The pointer leads into the vector itself, so it is good only until ram is resized. Null stands
// for an address outside.
uint64_t* find_register(sim_handle& sim, int address) {
    std::vector<uint64_t>& ram = classic(sim).ram;
    const bool there = address >= 0 && static_cast<size_t>(address) < ram.size();
    return there ? &ram[static_cast<size_t>(address)] : nullptr;
}

}  // namespace

std::optional<page_info> classic_get_page_info(sim_handle&, int bank, int page) {
    const auto known = [](int n) { return n == 0 || n == 1; };
    return known(bank) && known(page) ? std::optional(page_info{}) : std::nullopt;
}

// A word not marked as present gives nullopt, which keeps it apart from a stored 0.
std::optional<int> classic_read_rom(sim_handle& sim, int bank, int address) {
    const classic_state& r = classic(sim);
    if (!valid_rom(bank, address) || !r.rom_present[static_cast<size_t>(address)])
        return std::nullopt;
    return r.rom_words[static_cast<size_t>(address)];
}

bool classic_write_rom(sim_handle& sim, int bank, int address, int word) {
    if (!valid_rom(bank, address)) return false;
    classic_state& r = classic(sim);
    r.rom_present[static_cast<size_t>(address)] = true;
    // Bits above the tenth are dropped, not refused: 02001 is stored as 1.
    r.rom_words[static_cast<size_t>(address)] = static_cast<uint16_t>(word & 0x3FF);
    return true;
}

bool classic_create_ram(sim_handle& sim, int first, int count) {
    std::vector<bool>& present = classic(sim).ram_present;
    const int most = static_cast<int>(present.size());
    // Comparing with most - first avoids the sum first + count, which could overflow. A count of 0
    // passes and marks nothing, even with first at the end.
    if (first < 0 || count < 0 || first > most || count > most - first) return false;
    std::fill_n(present.begin() + first, count, true);
    return true;
}

// Models without a memory chip of their own have all the registers that their processor reaches.
bool classic_ram_installed(sim_handle& sim, int address) {
    const classic_state& r = classic(sim);
    if (address < 0 || static_cast<size_t>(address) >= r.ram.size()) return false;
    return r.variant != variant::classic_data_addressing ||
           r.ram_present[static_cast<size_t>(address)];
}

// Asks only whether the register is in ram, not whether classic_ram_installed would report it.
std::optional<uint64_t> classic_read_ram(sim_handle& sim, int address) {
    const uint64_t* reg = find_register(sim, address);
    return reg ? std::optional(*reg) : std::nullopt;
}

bool classic_write_ram(sim_handle& sim, int address, uint64_t value) {
    // A value above all_digits goes the same way as a bad address: the pointer is null, nothing is
    // written and the result is false.
    uint64_t* reg = value <= all_digits ? find_register(sim, address) : nullptr;
    if (reg) *reg = value;
    return reg != nullptr;
}
