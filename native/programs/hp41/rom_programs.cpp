/*
 * Finds user programs in the ROM pages of a simulated HP-41 and turns an address into a listing or
 * a step number. Rom reads one bank, follows a page's function table to the labels, and bounds a
 * program by the nearest labels around an address. The catalog gives ids that the listing takes
 * back, and line_at counts steps for the ROM pointer and the RAM pointer alike. A word that cannot
 * be read travels as -1.
 */
#include "programs/hp41/rom_programs.h"

#include <algorithm>

#include "engine/debug.h"
#include "engine/memory.h"
#include "engine/tables.h"
#include "listing/hp41/disassembler.h"
#include "listing/hp41/encoder.h"

namespace {

constexpr int page_words = 4096, pages = 16, first_page = 3;
constexpr int pointer_register = 12;

struct Entry {
    int address;
    std::string name;
};

class Rom {
public:
    Rom(sim_handle& of, int in_bank) : sim(of), bank(in_bank) {}

    // The programs with a name in a page's table of functions.
    std::vector<Entry> entries(int page) const {
        // A page without a table is told by its first words: the number must be 0 to 31, the count
        // 1 to 64, and two zero words must follow the entries. With a count of 3 the entries fill
        // words 2 to 7 and the zeros stand at 8 and 9. A word of -1 fails these tests.
        constexpr int most_entries = 64, modules = 32, is_program = 0x200;
        std::vector<Entry> found;
        const int base = page * page_words;
        const int number = word(base), count = word(base + 1);
        if (number < 0 || number >= modules || count < 1 || count > most_entries) return found;
        const int end = base + 2 + 2 * count;
        if (word(end) != 0 || word(end + 1) != 0) return found;
        for (int at = base + 2; at < end; at += 2) {
            const int high = word(at), low = word(at + 1);
            if (high < 0 || low < 0 || !(high & is_program)) continue;
            const auto address = target(page, (high & 0xFF) << 8 | (low & 0xFF));
            if (auto name = address ? label(*address) : std::nullopt)
                found.push_back({*address, std::move(*name)});
        }
        return found;
    }

    // The program around an address: from its label to that of the next.
    std::optional<std::pair<int, int>> bounds(int address) const {
        const int page = address / page_words;
        // A start that stays 0 means that no label lies at or before the address.
        int start = 0, end = (page + 1) * page_words;
        const auto look = [&](int in) {
            for (const Entry& entry : entries(in))
                if (entry.address > address)
                    end = std::min(end, entry.address);
                else
                    start = std::max(start, entry.address);
        };
        // A program may run on into the next page of its module or begin on the one before, and a
        // table can name labels on the page after its own.
        if (page + 1 < pages && one_image(page, page + 1)) {
            end += page_words;
            look(page + 1);
        }
        if (page > first_page && one_image(page - 1, page)) look(page - 1);
        look(page);
        if (start == 0) return std::nullopt;
        return std::pair(start, end);
    }

    // Up to a word that cannot be read.
    hp41_bytes code(int start, int end) const {
        hp41_bytes bytes;
        for (int at = start; at < end; ++at) {
            const int read = word(at);
            if (read < 0) break;
            bytes.push_back(static_cast<uint8_t>(read));
        }
        return bytes;
    }

private:
    int word(int address) const {
        return address < pages * page_words ? sim_read_rom(sim, bank, address).value_or(-1) : -1;
    }

    bool one_image(int page, int other) const {
        const auto a = sim_get_page_info(sim, bank, page);
        const auto b = sim_get_page_info(sim, bank, other);
        return a && b && a->module == b->module;
    }

    // Below 0x2000 an entry is a plain offset within two pages; with the top bit set its low
    // twelve bits count from the next page. So 0x8123 in page 12 gives offset 0x1123 and address
    // 0xD123. An offset past the page holds only if the next page belongs to the same module.
    std::optional<int> target(int page, int entry) const {
        constexpr int next_page = 0x8000;
        int offset = entry;
        if (entry & next_page)
            offset = (entry & 0xFFF) + page_words;
        else if (entry >= 2 * page_words)
            return std::nullopt;
        if (offset >= page_words && (page + 1 == pages || !one_image(page, page + 1)))
            return std::nullopt;
        return page * page_words + offset;
    }

    std::optional<std::string> label(int address) const {
        // The low digit of the third byte counts the bytes behind it. The first of those is passed
        // over and the others are the name: 0xF5 gives four characters, from address + 4 to
        // address + 7.
        const int third = word(address + 2) & 0xFF;
        if (!is_hp41_global(word(address) & 0xFF) || third < 0xF2) return std::nullopt;
        std::string name;
        for (int at = address + 4; at < address + 3 + (third & 0xF); ++at) {
            const int read = word(at);
            if (read < 0) return std::nullopt;
            const int character = read & 0xFF;
            name += character >= 0x20 && character < 0x7F ? static_cast<char>(character) : '?';
        }
        return name;
    }

    sim_handle& sim;
    int bank;
};

// Looks two bytes ahead without a check, so callers first learn from step_end that the instruction
// is whole.
bool is_end(hp41_code code, size_t at) { return is_hp41_global(code[at]) && code[at + 2] < 0xF0; }

// The end of the instruction, a number being one; 0 when the code cuts it short.
size_t step_end(hp41_code code, size_t at) {
    const size_t size = instruction_bytes(code, at);
    if (size == 0) return 0;
    size_t end = at + size;
    if (is_hp41_digit(code[at]))
        while (end < code.size() && is_hp41_digit(code[end])) ++end;
    return end;
}

// The line of code at a position, counted from the END before it, and which program that is.
program_position line_at(hp41_code code, int position, bool exact) {
    program_position at;
    for (size_t start = 0; start < code.size();) {
        if (code[start] == 0) {
            ++start;
            continue;
        }
        const size_t end = step_end(code, start);
        if (end == 0) break;
        ++at.step;
        const auto here = static_cast<int>(start);
        // With a number in bytes 1 and 2, position 2 gives its step if exact is false. If exact is
        // true, the loop passes the position and gives nothing.
        if (here == position || (!exact && here < position && position < static_cast<int>(end)))
            return at;
        if (here > position) break;
        // Comes after the test above, so that an END still belongs to the program it closes.
        if (is_end(code, start)) at = {at.program + 1, 0};
        start = end;
    }
    return {};
}

}  // namespace

std::vector<hp41_rom_program> qd_hp41_rom_catalog(sim_handle& sim) {
    std::vector<hp41_rom_program> programs;
    if (sim.platform != platform_coconut) return programs;
    for (int bank = 0; bank < sim_get_max_rom_bank(sim); ++bank)
        for (int page = first_page; page < pages; ++page)
            for (Entry& entry : Rom(sim, bank).entries(page))
                programs.push_back({static_cast<uint32_t>((bank + 1) << 16 | entry.address),
                                    std::move(entry.name)});
    return programs;
}

std::optional<std::vector<hp41_rom_line>> qd_hp41_rom_listing(sim_handle& sim, uint32_t program) {
    const auto address = static_cast<int>(program & 0xFFFF);
    const Rom rom(sim, static_cast<int>(program >> 16) - 1);
    if (sim.platform != platform_coconut || program <= 0xFFFF) return std::nullopt;
    const auto bounds = rom.bounds(address);
    // An address inside a program has bounds as well, so the start must match exactly.
    if (!bounds || bounds->first != address) return std::nullopt;
    const hp41_bytes code = rom.code(address, bounds->second);
    std::vector<hp41_rom_line> lines;
    for (size_t at = 0; at < code.size();) {
        if (code[at] == 0) {
            ++at;
            continue;
        }
        const size_t end = step_end(code, at);
        if (end == 0) break;
        lines.push_back(
            {render_step(code, at).text, hexadecimal(hp41_code(code).subspan(at, end - at))});
        if (is_end(code, at)) break;
        at = end;
    }
    return lines;
}

program_position qd_hp41_rom_step(sim_handle& sim, bool exact) {
    const auto pointer = sim_read_ram(sim, pointer_register);
    if (!pointer) return {};
    const auto address = static_cast<int>(*pointer & 0xFFFF);
    const int bank = sim_effective_rom_bank(sim, address);
    const Rom rom(sim, bank);
    const auto bounds = rom.bounds(address);
    if (!bounds) return {};
    constexpr int longest_instruction = 32;
    // Steps are counted from the label, so reading begins there; bytes far behind the pointer do
    // not bear on its number.
    const hp41_bytes code =
        rom.code(bounds->first, std::min(bounds->second, address + longest_instruction));
    program_position at = line_at(code, address - bounds->first, exact);
    if (at.step == 0 || at.program > 0) return {};  // behind its END
    at.program = static_cast<uint32_t>((bank + 1) << 16 | bounds->first);
    return at;
}

program_position qd_hp41_pointer_step(sim_handle& sim, bool exact) {
    constexpr int pointers_register = 13, main_memory = 0x0C0, main_memory_end = 0x200;
    const auto pointers = sim_read_ram(sim, pointers_register);
    const auto pointer = sim_read_ram(sim, pointer_register);
    if (!pointers || !pointer) return {};
    const auto end = static_cast<int>(*pointers & 0xFFF);
    const auto curtain = static_cast<int>(*pointers >> 12 & 0xFFF);
    const auto address = static_cast<int>(*pointer & 0xFFF);
    const auto byte = static_cast<int>(*pointer >> 12 & 0xF);
    // A curtain at or below end fails too, as no address then lies between them.
    if (end < main_memory || curtain > main_memory_end || byte > 6 || address < end ||
        address >= curtain)
        return {};
    hp41_bytes code;
    for (int at = curtain - 1; at >= end; --at) {
        // A program runs from high registers to low and, within one, from byte 6 down to 0. A
        // register that cannot be read goes in as seven nulls, which keeps later positions right.
        const uint64_t value = sim_read_ram(sim, at).value_or(0);
        for (int n = 6; n >= 0; --n) code.push_back(static_cast<uint8_t>(value >> 8 * n));
    }
    // With the curtain at 0x1A0, register 0x19F and byte 6 give position 0, and byte 0 gives 6.
    // The program in the result is the count of ENDs passed, not an id as for ROM.
    return line_at(code, 7 * (curtain - address) - byte - 1, exact);
}
