/*
 * Reads the functions of a ROM page and their names straight from its words. rom_page() fetches a
 * page from the simulator; the other functions work on any such array and keep no state. The table
 * is the XROM number, a count, two words a function and two zero words at the end. What reads the
 * table asks function_count() first, which gives 0 if the page does not have this form.
 */
#include "hp41/function_table.h"

#include <algorithm>

#include "base/hp41_characters.h"
#include "engine/nut/nut.h"
#include "engine/tables.h"

namespace {

constexpr int most_functions = 64;
constexpr int longest_name = 11;
constexpr int user_code_bit = 0x200;

int word(const rom_words& page, int at) { return page[static_cast<size_t>(at)] & 0x3FF; }

function_entry entry_at(const rom_words& page, int n) {
    // Each word gives eight bits of the address: 0x201 and 0x0A4 are user code at 0x1A4.
    const int high = word(page, 2 + 2 * n);
    return {(high & user_code_bit) != 0, (high & 0xFF) << 8 | (word(page, 3 + 2 * n) & 0xFF)};
}

int function_count(const rom_words& page) {
    const int count = word(page, 1);
    const bool table = word(page, 0) < 32 && count >= 1 && count <= most_functions &&
                       !word(page, 2 + 2 * count) && !word(page, 3 + 2 * count);
    return table ? count : 0;
}

}  // namespace

const rom_words* rom_page(sim_handle& sim, int bank, int page) {
    if (sim.platform != platform_coconut || bank < 0 || bank >= nut_bank_slots || page < 0 ||
        page >= rom_page_count)
        return nullptr;
    const nut_page* found = nut(sim).page_at(bank, page);
    return found ? &found->words : nullptr;
}

function_table read_function_table(const rom_words& page) {
    function_table table{word(page, 0), {}};
    for (int n = 0; n < function_count(page); ++n) table.entries.push_back(entry_at(page, n));
    return table;
}

std::string function_name(const rom_words& page, int entry) {
    std::string name;
    // The first letter is next to the entry, and bit 0x80 marks the last one. Without that mark
    // the name stops after 11 characters or at the start of the page.
    for (int at = entry - 1; at >= std::max(0, entry - longest_name); --at) {
        const int code = word(page, at);
        name += LCD_TO_UTF8[static_cast<size_t>(code & 0x7F)];
        if (code & 0x80) break;
    }
    return name;
}

std::string label_name(const rom_words& page, int address) {
    if (address + 3 > rom_page_size) return {};
    const int first = word(page, address);
    // The length counts the key's code as well: 0xF4 stands for that code and three letters.
    const int length = word(page, address + 2) - 0xF0;
    if (first < 0xC0 || first > 0xCD || length < 2 || length > 0xF ||
        address + 3 + length > rom_page_size)
        return {};
    std::string name;
    for (int at = address + 4; at < address + 3 + length; ++at) {  // behind the key's code
        const int code = word(page, at) & 0xFF;
        name += code & 0x80 ? "~" : qd_hp41_alpha_glyph(code);
        if (code == 0x02) name += "\u0304";  // x with a bar
    }
    return name;
}

std::string function_at(const rom_words& page, int offset) {
    // Offset 0 is the word with the XROM number, so no function begins there.
    const int count = offset ? function_count(page) : 0;
    for (int n = 0; n < count; ++n)
        if (const auto entry = entry_at(page, n); !entry.user_code && entry.address == offset)
            return function_name(page, offset);
    return {};
}
