/*
 * Lays out the 64 KB that the processor sees as eight pages of 8 KB, each a pointer that is null
 * where there is no memory. Reads follow the pages, writes reach RAM only, and accesses that start
 * at FF00 or above go to the I/O functions. The window at 6000 shows one bank at a time from the
 * list that hp75_map_modules builds, so an added module can be selected only after that call. It
 * also holds the checks of ROM images and their checksums.
 */
#include "hp75/memory.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "hp75/bus.h"

namespace {

constexpr size_t bank_size = hp75_bank_size;
constexpr size_t most_banks = 20, most_modules = 18;
// Page numbers: 3 * 2000 is 6000, and 6 * 2000 is C000, both in hex.
constexpr int window = 3, ram_module_page = 6;

constexpr uint8_t alternate_id = 'F', diagnostic_id = 'H', mail_id = 'N', first_id = '0';

// The ids of other banks go up in steps of two, past those with a fixed owner.
uint8_t next_id(uint8_t id) {
    // After "D" both "F" and "H" are passed over and "J" is next; after "L" comes "P".
    do {
        id = static_cast<uint8_t>(id + 2);
    } while (id == alternate_id || id == diagnostic_id || id == mail_id);
    return id;
}

// The id that a ROM has for what it is; none: an ordinary module.
std::optional<uint8_t> own_id(const hp75_module& module) {
    const bool built_in = module.port == 0;
    if (built_in && begins(module.name, "ALT")) return alternate_id;
    if (built_in && begins(module.name, "MEL")) return mail_id;
    // A Diagnostic ROM counts in any port if its file has the right name, but only with a single
    // bank; a larger one is treated as an ordinary module.
    if (module.image.size() == bank_size &&
        (hp75_is_diagnostic_rom(module.name) || (built_in && begins(module.name, "DIA"))))
        return diagnostic_id;
    return std::nullopt;
}

const uint8_t* bank_image(const hp75_memory& memory, uint8_t id) {
    const auto found =
        std::ranges::find_if(memory.banks, [=](const hp75_bank& bank) { return bank.id == id; });
    return found == memory.banks.end() ? nullptr : found->image;
}

// Watches look at the bytes one by one and keep the first hit.
void note_watched(hp75_memory& memory, uint16_t address, uint8_t value) {
    // The first hit stays until someone else clears it; later writes are not looked at.
    if (memory.watch_hit) return;
    for (const hp75_memory_watch& watch : memory.watches)
        if (address >= watch.first && address <= watch.last) {
            memory.watch_hit = {address, value};
            return;
        }
}

}  // namespace

std::optional<uint8_t> hp75_peek(const hp75_machine& m, uint16_t address) {
    const uint8_t* page = m.memory.pages[address / bank_size];
    if (!page) return std::nullopt;
    return page[address % bank_size];
}

// Reaches RAM only and sets off no watch; other addresses are ignored.
void hp75_poke(hp75_machine& m, uint16_t address, uint8_t value) {
    if (address >= 0x8000 && address < m.memory.ram_end()) m.memory.ram[address - 0x8000u] = value;
}

uint64_t hp75_read_elsewhere(hp75_machine& m, uint16_t address, int bytes) {
    if (address >= hp75_io_page) return hp75_read_io(m, address, bytes);
    const bool from_ram = address >= 0x8000 && address < 0xE000;
    uint64_t value = 0;
    for (int n = 0; n < bytes; ++n) {
        const int at = address + n;
        // A read that starts in RAM does not run on into the system ROM: with the RAM module, two
        // bytes from DFFF give the RAM byte as the low one and FF as the high one, though E000 has
        // memory.
        const bool past_ram = from_ram && at >= m.memory.ram_end();
        const uint8_t byte =
            past_ram ? 0xFF : hp75_peek(m, static_cast<uint16_t>(at)).value_or(0xFF);
        value |= static_cast<uint64_t>(byte) << 8 * n;
    }
    return value;
}

void hp75_write_elsewhere(hp75_machine& m, uint16_t address, uint64_t value, int bytes) {
    if (address >= hp75_io_page) return hp75_write_io(m, address, value, bytes);
    for (int n = 0; n < bytes; ++n, value >>= 8) {
        const int at = address + n;
        // A byte outside RAM is dropped, but the value still moves on: of two bytes written to
        // 7FFF, the second lands at 8000.
        if (at < 0x8000 || at >= m.memory.ram_end()) continue;
        note_watched(m.memory, static_cast<uint16_t>(at), static_cast<uint8_t>(value));
        m.memory.ram[static_cast<size_t>(at) - 0x8000] = static_cast<uint8_t>(value);
    }
}

std::string hp75_load_sysrom(hp75_machine& m, std::span<const uint8_t> rom,
                             std::span<const uint8_t> basic) {
    hp75_memory& memory = m.memory;
    if (rom.size() != 3 * bank_size && rom.size() != 4 * bank_size)
        return "The HP-75 system ROM must be 24 KB or 32 KB";
    if (rom.size() == 3 * bank_size && basic.size() != bank_size)
        return "A 24 KB HP-75 system ROM needs the 8 KB BASIC ROM";
    // With 24 KB the copy ends where the BASIC ROM belongs; with 32 KB the array is full and the
    // BASIC ROM is not used.
    const auto rest = std::ranges::copy(rom, memory.rom.begin()).out;
    if (rest != memory.rom.end()) std::ranges::copy(basic, rest);
    // The I/O page shares the array with the ROM, whose last 256 bytes would otherwise show up as
    // register contents.
    std::ranges::fill(memory.io(), uint8_t{0});
    // The fourth ROM bank lies at E000, not behind the third; 6000 stays empty until a bank is
    // mapped.
    memory.pages = {&memory.rom[0],
                    &memory.rom[bank_size],
                    &memory.rom[2 * bank_size],
                    nullptr,
                    &memory.ram[0],
                    &memory.ram[bank_size],
                    nullptr,
                    &memory.rom[3 * bank_size]};
    // Has to be set before hp75_map_ram, which does nothing without it.
    memory.rom_loaded = true;
    hp75_map_ram(m);
    return {};
}

std::string hp75_add_module(hp75_machine& m, int port, std::string_view name,
                            std::span<const uint8_t> image) {
    if (m.memory.modules.size() >= most_modules) return "No room for another HP-75 module";
    // Rounded up to whole KB, so a file of 8190 bytes passes as 8 KB and gets two zero bytes; one
    // of 8193 becomes 9 KB and is refused.
    const size_t size = (image.size() + 1023) / 1024 * 1024;
    if (size == 0 || size > 4 * bank_size || size % bank_size)
        return "An HP-75 module must be 8, 16, 24 or 32 KB: " + std::string(name);
    hp75_module module{port, std::string(name), {image.begin(), image.end()}, 0};
    module.image.resize(size);
    m.memory.modules.push_back(std::move(module));
    return {};
}

// The window is empty afterwards, but for the alternate ROM: who changes modules selects again.
void hp75_map_modules(hp75_machine& m) {
    hp75_memory& memory = m.memory;
    ++memory.generation;
    memory.banks.clear();
    memory.diagnostic = false;
    uint8_t next = first_id;
    for (hp75_module& module : memory.modules) {
        // Stays 0 for a module that finds no room below.
        module.bank_id = 0;
        if (const auto id = own_id(module)) {
            module.bank_id = *id;
            // Only the first bank of such a ROM is listed, and it does not use up a number.
            memory.banks.push_back({*id, module.image.data()});
            if (*id == diagnostic_id) memory.diagnostic = true;
            continue;
        }
        const size_t banks = module.image.size() / bank_size;
        // The list stays below 20 here: with 16 banks in it, a module of four is left out, but a
        // later one of three still fits.
        if (memory.banks.size() + banks >= most_banks) continue;
        module.bank_id = next;
        // The ids run on from module to module: two banks get "0" and "2", and the next module
        // starts at "4".
        for (size_t n = 0; n < banks; ++n, next = next_id(next))
            memory.banks.push_back({next, &module.image[n * bank_size]});
    }
    memory.pages[window] = bank_image(memory, alternate_id);
}

void hp75_select_slot(hp75_machine& m, uint8_t id) {
    m.memory.rom_slot = id;
    // An id that no bank has leaves the window empty, and reads there give FF.
    m.memory.pages[window] = bank_image(m.memory, id ? id : alternate_id);
}

void hp75_map_ram(hp75_machine& m) {
    if (m.memory.rom_loaded)
        m.memory.pages[ram_module_page] =
            m.memory.ram_module ? &m.memory.ram[2 * bank_size] : nullptr;
}

void hp75_set_ram_module(hp75_machine& m, bool present) {
    m.memory.ram_module = present;
    // The module's 8 KB are filled with blanks both when it goes in and when it comes out, so
    // nothing of its old contents is left.
    std::ranges::fill(std::span(m.memory.ram).last<bank_size>(), uint8_t{' '});
    hp75_map_ram(m);
}

bool hp75_is_diagnostic_rom(std::string_view path) {
    // Without a folder find_last_of gives npos, and npos + 1 is 0, so the whole name is compared.
    return equal_ignoring_case(path.substr(path.find_last_of("/\\") + 1), "DIAG75.BIN");
}

// A good ROM's bytes add up to FF, each carry coming round to the end.
hp75_rom_report hp75_check_roms(const hp75_machine& m) {
    hp75_rom_report report;
    const auto check = [&](std::span<const uint8_t> bytes, size_t number) {
        unsigned sum = 0;
        for (const uint8_t byte : bytes) {
            sum += byte;
            // In hex, F0 + 20 = 110 becomes 11: the carry is added at the low end.
            if (sum > 0xFF) sum = (sum + 1) & 0xFF;
        }
        const bool good = sum == 0xFF;
        if (!good) ++report.bad;
        report.text += ' ' + std::to_string(number) + (good ? 'G' : 'B');
    };
    const std::span<const uint8_t> rom = m.memory.rom;
    report.text = "00 SYSROM ";
    for (size_t n = 0; n < 3; ++n) check(rom.subspan(n * bank_size, bank_size), n + 1);
    check(rom.subspan(3 * bank_size, bank_size - 256),
          4);  // the I/O page hides the rest
    report.text += '\n';
    for (const hp75_module& module : m.memory.modules) {
        // Id 00 marks a module that found no room in the list of banks, or one not yet mapped.
        report.text += format_text("%02X %-8s", module.bank_id, module.name.c_str());
        for (size_t n = 0; n < module.image.size() / bank_size; ++n)
            check(std::span(module.image).subspan(n * bank_size, bank_size), n + 1);
        report.text += '\n';
    }
    return report;
}
