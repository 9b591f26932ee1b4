/*
 * Gives names to addresses of the HP-75 and finds the address for a name. Both lookups go through
 * one table, which begins with the fixed names and, once the system's ROM is loaded, goes on with
 * keywords read from the ROM images. The table is kept in the machine and built anew when the
 * memory's generation has changed. An entry for a routine in the window carries the image it
 * belongs to, because the same address there means something else in another bank.
 */
#include "hp75/symbols.h"

#include <algorithm>
#include <vector>

#include "base/text.h"
#include "hp75/memory.h"

namespace {

struct fixed_name {
    uint16_t address;
    const char* name;
};
constexpr fixed_name fixed_names[] = {
    {0x4661, "MELJSB"}, {0x466D, "SYSJSB"}, {0x4694, "ROMJSB"}, {0x8180, "INPBUF"},
    {0x8243, "PRFILE"}, {0x8245, "EDFILE"}, {0x8253, "NXTMEM"}, {0x8257, "TOS"},
    {0x825B, "LAVAIL"}, {0x829D, "ROMFL"},  {0x82A1, "SLOT"},   {0x82A3, "ROMPTR"},
    {0x82A5, "ROMOFF"}, {0x82C8, "DCOVFL"}, {0x8364, "PRECNT"}, {0x837F, "DCMLEN"},
    {0x83D3, "ONFLG"},  {0x844C, "ROMNUM"}, {0x854A, "DIRECT"},
};

constexpr uint16_t window = 0x6000, window_end = 0x8000;
constexpr uint16_t system_table = 0xE016, module_table = 0x6016;
constexpr uint8_t alternate_rom = 'F';
constexpr size_t most_symbols = 640;

bool in_window(int address) { return address >= window && address < window_end; }

// The ROMs as one bank sees them: the system's, and its own image in the window.
struct rom_view {
    const hp75_machine& m;
    const uint8_t* bank;

    std::optional<uint8_t> byte(int address) const {
        if (in_window(address)) return bank ? std::optional(bank[address - window]) : std::nullopt;
        if (address < window) return m.memory.rom[static_cast<size_t>(address)];
        // The ROM's image leaves out what lies between, so 0xE000 is found at index 0x6000, right
        // behind 0x5FFF.
        if (address >= 0xE000 && address <= 0xFFFF)
            return m.memory.rom[static_cast<size_t>(address) - 0x8000];
        return std::nullopt;
    }
    // Low byte first; a word with only one readable byte counts as unreadable.
    std::optional<uint16_t> word(int address) const {
        const auto low = byte(address), high = byte(address + 1);
        if (!low || !high) return std::nullopt;
        return static_cast<uint16_t>(*low | *high << 8);
    }
};

// The first name for an address in an image stays, so the fixed names win over keywords that come
// later. A full table drops whatever else is added.
void add(std::vector<hp75_symbol_entry>& table, hp75_symbol_entry entry) {
    const auto same = [&](const hp75_symbol_entry& other) {
        return other.address == entry.address && other.image == entry.image;
    };
    if (table.size() < most_symbols && std::ranges::none_of(table, same))
        table.push_back(std::move(entry));
}

// A table's header has the addresses of its routines, by token, and of the keywords' texts. The
// last character of each text has its highest bit set.
void add_keywords(std::vector<hp75_symbol_entry>& table, const rom_view& rom, uint16_t header,
                  int first_token) {
    constexpr int tokens = 256;
    constexpr size_t longest_text = 22;
    const auto routines = rom.word(header + 2), texts = rom.word(header + 4);
    if (!routines || !texts) return;
    // The texts have no addresses of their own and are found only by walking through them in the
    // order of the tokens.
    int at = *texts;
    for (int token = first_token; token < first_token + tokens; ++token) {
        std::string text;
        for (bool last = false; !last;) {
            const auto next = rom.byte(at++);
            // 0xFF in place of a first character ends the list. So does the end of the readable
            // ROM, which bounds the walk when no last character is marked.
            if (!next || (text.empty() && *next == 0xFF)) return;
            text += static_cast<char>(*next & 0x7F);
            last = *next & 0x80;
        }
        text = trim(text.substr(0, longest_text));
        // Two bytes for each token, counted from 0: the system's first one, 37, has its routine at
        // offset 74.
        const auto routine = rom.word(*routines + 2 * token);
        // Anything else is a ROM without keywords.
        const auto in_keywords = [](char c) { return c >= ' ' && c <= '_'; };
        // Skipping a text still counts its token, so the ones behind it keep their routines.
        if (text.empty() || text[0] < 'A' || text[0] > 'Z' ||
            !std::ranges::all_of(text, in_keywords) || !routine)
            continue;
        // A routine outside the window gets no image, and its name then holds whichever bank is
        // switched in.
        add(table, {*routine, in_window(*routine) ? rom.bank : nullptr, text + "."});
    }
}

// A module's first bank alone says what the module has.
bool begins_module(const hp75_machine& m, const hp75_bank& bank) {
    return std::ranges::any_of(m.memory.modules, [&](const hp75_module& module) {
        return module.image.data() == bank.image;
    });
}

std::vector<hp75_symbol_entry> build(const hp75_machine& m) {
    std::vector<hp75_symbol_entry> table;
    for (const fixed_name& fixed : fixed_names) add(table, {fixed.address, nullptr, fixed.name});
    if (!m.memory.rom_loaded) return table;
    const auto alternate = std::ranges::find(m.memory.banks, alternate_rom, &hp75_bank::id);
    add_keywords(table, {m, alternate == m.memory.banks.end() ? nullptr : alternate->image},
                 system_table, 37);
    for (const hp75_bank& bank : m.memory.banks) {
        const rom_view rom{m, bank.image};
        // Texts below the window would be read from the system's ROM and not from the module.
        if (begins_module(m, bank) && *rom.word(module_table + 4) >= window)
            add_keywords(table, rom, module_table, 1);
    }
    return table;
}

const std::vector<hp75_symbol_entry>& symbols(const hp75_machine& m) {
    hp75_symbols& kept = m.symbols;
    // Entries point to the images of banks, hence the check of the generation. The table is empty
    // only before the first call, as the fixed names are there even without a ROM.
    if (kept.generation != m.memory.generation || kept.entries.empty())
        kept = {m.memory.generation, build(m)};
    return kept.entries;
}

}  // namespace

std::optional<std::string> hp75_symbol(const hp75_machine& m, uint16_t address) {
    const uint8_t* image = in_window(address) ? m.memory.pages[window / hp75_bank_size] : nullptr;
    // A null image would otherwise match entries that belong to no bank.
    if (in_window(address) && !image) return std::nullopt;
    for (const hp75_symbol_entry& entry : symbols(m))
        if (entry.address == address && entry.image == image) return entry.name;
    return std::nullopt;
}

std::optional<hp75_symbol_place> hp75_symbol_find(const hp75_machine& m, std::string_view name) {
    // No name in the table is longer: 22 characters of a keyword and its full stop.
    std::string wanted(name.substr(0, 23));
    std::ranges::transform(wanted, wanted.begin(), [](char c) {
        return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c;
    });
    const auto& all = symbols(m);
    auto found = std::ranges::find(all, wanted, &hp75_symbol_entry::name);
    // The exact name goes first, so TOS finds the fixed name even if a keyword has the same text.
    if (found == all.end()) found = std::ranges::find(all, wanted + ".", &hp75_symbol_entry::name);
    if (found == all.end()) return std::nullopt;
    hp75_symbol_place place{found->address, std::nullopt};
    for (const hp75_bank& bank : m.memory.banks)
        if (found->image && bank.image == found->image) place.bank = bank.id;
    return place;
}
