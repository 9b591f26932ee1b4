// Reads listing files, which give ROM words the source lines that traces show.
#include <cstdio>
#include <sstream>

#include "base/files.h"
#include "base/text.h"
#include "engine/memory.h"

namespace {
// Fills sim.listing_lines, which has one string for each ROM word over all banks, from a listing
// file. Each line is cut, trimmed and given to the processor's parser; if that yields an address
// and a word, the text is stored for the banks concerned, with a warning where the ROM differs.
// sim_source_line later reads the table through the same index.
constexpr size_t longest_file = 64u << 20;
constexpr size_t longest_line = 79;

size_t place_of(sim_handle& sim, int bank, int address) {
    return static_cast<size_t>(bank) * static_cast<size_t>(sim_get_max_rom_addr(sim)) +
           static_cast<size_t>(address);
}

void attach(sim_handle& sim, const rom_line& line, std::string_view text) {
    if (line.address < 0 || line.address >= sim_get_max_rom_addr(sim)) return;
    for (int bank = 0; bank < sim_get_max_rom_bank(sim); ++bank) {
        // Bit n stands for bank n: with banks equal to 5, the line goes to banks 0 and 2.
        if (!(line.banks >> bank & 1)) continue;
        std::string& source = sim.listing_lines[place_of(sim, bank, line.address)];
        const std::string before = printable(source);
        const auto word = sim_read_rom(sim, bank, line.address);
        if (!word)
            std::fprintf(stderr,
                         "listing line for which there was no code in object file, bank %d "
                         "address %o\nsrc: %s\n",
                         bank, static_cast<unsigned>(line.address), before.c_str());
        else if (*word != line.word)
            std::fprintf(stderr,
                         "listing line for which object code does not match object file, bank %d "
                         "address %o\nsrc: %s\nobject file: %04o\n",
                         bank, static_cast<unsigned>(line.address), before.c_str(),
                         static_cast<unsigned>(*word));
        source = text;
    }
}
}  // namespace

bool sim_read_listing_file(sim_handle& sim, const std::string& path) {
    const auto file = read_text(path, longest_file);
    if (!file) {
        std::fputs("error opening listing file\n", stderr);
        return false;
    }
    if (!sim.ops->parse_listing_line) return true;
    // The index of address 0 in the bank after the last is the size of the whole table.
    sim.listing_lines.resize(place_of(sim, sim_get_max_rom_bank(sim), 0));
    std::istringstream lines(*file);
    for (std::string line; std::getline(lines, line);) {
        line.resize(cut_at_character(line, longest_line).size());
        // For a blank line the search gives npos, and npos + 1 wraps to 0, which empties the line.
        line.resize(line.find_last_not_of(" \t\r\n\v\f") + 1);
        if (const auto word = sim.ops->parse_listing_line(line)) attach(sim, *word, line);
    }
    return true;
}

std::string sim_source_line(sim_handle& sim, int bank, int address) {
    const size_t place = place_of(sim, bank, address);
    // Before a listing has been read the table is empty, and the answer is an empty string.
    return place < sim.listing_lines.size() ? sim.listing_lines[place] : "";
}
