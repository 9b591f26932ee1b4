// The Cricket's ROM: sixteen pages of 256 words. It has no data registers.
#include "engine/cricket/cricket.h"

namespace {
bool valid(int bank, int address) {
    return bank == 0 && address >= 0 && address < cricket_rom_size;
}
}  // namespace

std::optional<page_info> cricket_get_page_info(sim_handle& sim, int bank, int page) {
    if (bank != 0 || page < 0 || page >= cricket_rom_size / cricket_page_size) return std::nullopt;
    // The optional is tested, not the word in it, so a page whose one stored word is 0 still
    // exists.
    for (int n = 0; n < cricket_page_size; ++n)
        if (cricket_read_rom(sim, bank, page * cricket_page_size + n)) return page_info{};
    return std::nullopt;
}

std::optional<int> cricket_read_rom(sim_handle& sim, int bank, int address) {
    const cricket_state& r = cricket(sim);
    // The address is checked first because it becomes an unsigned index; -1 would otherwise land
    // far outside the arrays.
    if (!valid(bank, address) || !r.rom_present[static_cast<size_t>(address)]) return std::nullopt;
    return r.rom_words[static_cast<size_t>(address)];
}

bool cricket_write_rom(sim_handle& sim, int bank, int address, int word) {
    // A word has ten bits, so 1023 is the largest taken. A refusal leaves both arrays untouched.
    if (!valid(bank, address) || word < 0 || word > 0x3FF) return false;
    cricket_state& r = cricket(sim);
    r.rom_present[static_cast<size_t>(address)] = true;
    r.rom_words[static_cast<size_t>(address)] = static_cast<uint16_t>(word);
    return true;
}
