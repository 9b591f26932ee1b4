// The files of the extended memory. Its blocks are a chain: the first register of each tells its
// own number and that of the next. Files lie one behind another, from high registers to low ones.
#include <algorithm>
#include <array>
#include <optional>

#include "engine/hp41_ram.h"
#include "engine/memory.h"
#include "engine/tables.h"
#include "hp41/memory.h"

namespace {

// A register is seven bytes wide. All ones also marks the end of the directory.
constexpr uint64_t register_mask = 0xFF'FFFF'FFFF'FFFF;
constexpr int program_file = 1;

struct block_place {
    int link;   // the register that links it; data is above
    int first;  // where data begins, downwards
};
// Extended functions, then the two extended memory modules.
constexpr std::array<block_place, 3> blocks{{{0x040, 0x0BF}, {0x201, 0x2EF}, {0x301, 0x3EF}}};

struct xm_register {
    int address;
    uint64_t value;
    // Byte 6 is the leftmost of the seven, byte 0 the rightmost.
    unsigned byte(int n) const { return value >> 8 * n & 0xFF; }
};

// Gives one bit, placed by the block's index in the table, so that the areas of a file's registers
// can be joined with |=. It is 0 outside the blocks.
unsigned area_of(int address) {
    for (size_t n = 0; n < hp41_ram_block_table.size(); ++n) {
        const hp41_ram_block& block = hp41_ram_block_table[n];
        if (address >= block.base && address < block.base + block.size) return 1u << n;
    }
    return 0;
}

// Goes down the chain, one register after another.
class cursor {
public:
    // Reads the links beforehand, so that next_block() has only numbers to compare. A link of
    // 0x2EF0BF gives own 0x0BF and next 0x2EF; a register that cannot be read leaves both at -1.
    explicit cursor(sim_handle& machine) : sim(machine) {
        for (size_t n = 0; n < blocks.size(); ++n)
            if (const auto link = read(blocks[n].link))
                links[n] = {static_cast<int>(*link & 0xFFF), static_cast<int>(*link >> 12 & 0xFFF)};
    }

    bool installed() { return links[0].own >= 0 && read(blocks[0].first); }

    // None at the end of the chain, and where it is broken.
    std::optional<xm_register> next() {
        // The link register is no data. The first block gives 0x0BF down to 0x041, 127 registers,
        // and at 0x040 the chain moves on.
        if (at <= blocks[block].link && !next_block()) return std::nullopt;
        const auto value = read(at);
        if (!value) {
            broken = true;
            return std::nullopt;
        }
        return xm_register{at--, *value & register_mask};
    }
    // Tells a broken chain from one that has ended, so ask it after next() has given nothing.
    bool is_broken() const { return broken; }

private:
    struct link_values {
        int own = -1;  // none: not installed
        int next = -1;
    };

    std::optional<uint64_t> read(int address) {
        if (address >= sim_get_max_ram_addr(sim)) return std::nullopt;
        return sim_read_ram(sim, address);
    }

    bool next_block() {
        if (over) return false;
        const int wanted = links[block].next;
        // An absent module has own -1, which must not match a next that is -1 as well.
        const auto follows = [&](size_t n) { return links[n].own >= 0 && links[n].own == wanted; };
        const size_t found = follows(1) ? 1 : follows(2) ? 2 : 0;
        over = found == 0;
        if (over) return false;
        // Entering a module twice would go round for ever, and two modules with the same number
        // leave no clear way. Both count as broken, whereas a number that no module has just ends
        // the chain.
        broken = visited[found] || (follows(1) && follows(2));
        over = broken;
        if (broken) return false;
        visited[found] = true;
        block = found;
        at = blocks[found].first;
        return true;
    }

    sim_handle& sim;
    std::array<link_values, blocks.size()> links;
    std::array<bool, blocks.size()> visited{true, false, false};
    size_t block = 0;
    int at = blocks[0].first;
    bool over = false;
    bool broken = false;
};

// Takes the characters from left to right, without zero bytes. For a name of spaces only,
// find_last_not_of() gives npos, and npos + 1 is 0, so everything is erased.
std::string file_name(const xm_register& reg) {
    std::string name;
    for (int byte = 6; byte >= 0; --byte)
        if (const unsigned code = reg.byte(byte)) name += static_cast<char>(code);
    name.erase(name.find_last_not_of(' ') + 1);
    return name;
}

// Takes the file's registers behind its name. False when some are missing.
bool read_file(cursor& chain, qd_mem_xm_file& file) {
    const auto descriptor = chain.next();
    if (!descriptor) return false;
    file.area_mask |= area_of(descriptor->address);
    file.type = static_cast<int>(descriptor->value >> 52 & 0xF);
    file.size = static_cast<int>(descriptor->value & 0xFFF);
    const bool program = file.type == program_file;
    const int bytes = static_cast<int>(descriptor->value >> 12 & 0xFFF);
    // A program's checksum is one more byte behind its last, and the division rounds up to whole
    // registers: 13 bytes need 2, but 14 need 3, with the checksum first in the third.
    const int body = program ? (bytes + 7) / 7 : file.size;
    for (int n = 0; n < body; ++n) {
        const auto reg = chain.next();
        if (!reg) return false;
        file.area_mask |= area_of(reg->address);
        if (!program) continue;
        for (int byte = 6; byte >= 0; --byte) {
            // Numbers the bytes through all registers from the left: byte 6 of register n = 2 is
            // number 14.
            const int number = 7 * n + 6 - byte;
            const auto code = static_cast<uint8_t>(reg->byte(byte));
            // The sum is a uint8_t, so it wraps at 256.
            if (number < bytes) file.computed_checksum += code;
            if (number != bytes) continue;
            file.stored_checksum = code;
            file.checksum_address = reg->address;
            file.checksum_byte = byte;
        }
    }
    file.has_checksum = program;
    file.byte_count = program ? bytes + 1 : 0;
    return true;
}

}  // namespace

qd_mem_answer<std::vector<qd_mem_xm_file>> qd_mem_xm_report(sim_handle& sim) {
    if (sim.platform != platform_coconut) return QD_MEM_UNSUPPORTED;
    cursor chain(sim);
    if (!chain.installed()) return QD_MEM_UNSUPPORTED;
    std::vector<qd_mem_xm_file> files;
    while (const auto name = chain.next()) {
        // Zeros or ones throughout, in place of a name, end the directory.
        if (name->value == 0 || name->value == register_mask) return files;
        qd_mem_xm_file file;
        file.address = name->address;
        file.name = file_name(*name);
        file.area_mask = area_of(name->address);
        // Once a name is there, its file must be complete, so here even a normal end of the chain
        // is an error.
        if (!read_file(chain, file)) return QD_MEM_CORRUPT;
        files.push_back(std::move(file));
    }
    if (chain.is_broken()) return QD_MEM_CORRUPT;
    return files;
}

// Finds the file by a new report, so the checksum is that of the bytes as they are now.
qd_mem_status qd_mem_xm_repair_checksum(sim_handle& sim, int address) {
    const auto files = qd_mem_xm_report(sim);
    if (!files) return files.status;
    const auto file = std::ranges::find(*files, address, &qd_mem_xm_file::address);
    if (file == files->end()) return QD_MEM_NO_REGISTER;
    const auto reg = sim_read_ram(sim, file->checksum_address);
    // Data and text files carry no checksum and are refused here.
    if (!file->has_checksum || !reg) return QD_MEM_CORRUPT;
    const int shift = 8 * file->checksum_byte;
    // Replaces a single byte, for example at bit 48 for byte 6. The other bytes of the register
    // may belong to the program and must stay.
    const uint64_t repaired =
        (*reg & ~(uint64_t{0xFF} << shift)) | uint64_t{file->computed_checksum} << shift;
    return sim_write_ram(sim, file->checksum_address, repaired) ? QD_MEM_OK : QD_MEM_CORRUPT;
}
