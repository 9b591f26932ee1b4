/*
 * Reads and changes registers, flags and ALPHA in the simulator's RAM, and writes a report about
 * them. The two register functions serve any calculator, while the others want an HP-41. Nothing
 * is kept between calls. A change to part of a register reads the whole, replaces the bits and
 * writes it back, so that the neighbours stay as they were. Failures travel as a qd_mem_status up
 * to the caller.
 */
#include "hp41/memory.h"

#include "base/text.h"
#include "engine/memory.h"
#include "engine/tables.h"

namespace {

constexpr uint64_t register_mask = 0xFF'FFFF'FFFF'FFFF;
constexpr int flags_register = 0x00E;

// The ALPHA register is M to P, and of P only the three bytes on the right.
constexpr int alpha_first = 0x005;  // M
struct alpha_slot {
    int reg;   // from M on
    int byte;  // 0 on the right
};
// The first of the 24 characters is 23 places from the right, hence register 3 (P), byte 2. The
// last one is register 0 (M), byte 0.
constexpr alpha_slot slot_at(size_t n) {  // the leftmost character first
    const int from_right = static_cast<int>(qd_mem_alpha_length - 1 - n);
    return {from_right / 7, from_right % 7};
}
using alpha_registers = std::array<uint64_t, 4>;

bool is_hp41(const sim_handle& sim) { return sim.platform == platform_coconut; }

// An address out of range and a register that cannot be read give the same empty answer.
std::optional<uint64_t> read(sim_handle& sim, int address) {
    if (address < 0 || address >= sim_get_max_ram_addr(sim)) return std::nullopt;
    return sim_read_ram(sim, address);
}

// Gives whole registers, also the four bytes of P that are not ALPHA, because qd_mem_alpha_write()
// has to put them back.
std::optional<alpha_registers> read_alpha(sim_handle& sim) {
    alpha_registers alpha;
    for (size_t n = 0; n < alpha.size(); ++n) {
        const auto value = read(sim, alpha_first + static_cast<int>(n));
        if (!value) return std::nullopt;
        alpha[n] = *value;
    }
    return alpha;
}

}  // namespace

const char* qd_mem_status_text(qd_mem_status status) {
    switch (status) {
        case QD_MEM_OK:
            return "ok";
        case QD_MEM_UNSUPPORTED:
            return "not supported by this calculator";
        case QD_MEM_NO_REGISTER:
            return "register not installed or out of range";
        case QD_MEM_NOT_REPRESENTABLE:
            return "value not representable";
        case QD_MEM_CORRUPT:
            return "memory structure is corrupt";
    }
    // Reached only by a number that is none of the enumerators. Without a default case, compilers
    // can warn when a new one is left out above.
    return "unknown status";
}

qd_mem_answer<uint64_t> qd_mem_read_register(sim_handle& sim, int address) {
    if (const auto value = read(sim, address)) return *value;
    return QD_MEM_NO_REGISTER;
}

qd_mem_status qd_mem_write_register(sim_handle& sim, int address, uint64_t value) {
    if (address < 0 || address >= sim_get_max_ram_addr(sim)) return QD_MEM_NO_REGISTER;
    if (value > register_mask) return QD_MEM_NOT_REPRESENTABLE;
    // An address below the limit may still have no register, which must be told apart from a write
    // that fails.
    if (!read(sim, address)) return QD_MEM_NO_REGISTER;
    return sim_write_ram(sim, address, value) ? QD_MEM_OK : QD_MEM_CORRUPT;
}

qd_mem_answer<bool> qd_mem_flag_read(sim_handle& sim, int flag) {
    if (!is_hp41(sim)) return QD_MEM_UNSUPPORTED;
    if (flag < 0 || flag >= qd_mem_flag_count) return QD_MEM_NO_REGISTER;
    const auto flags = read(sim, flags_register);
    if (!flags) return QD_MEM_CORRUPT;
    // Flags count from the left: flag 0 is bit 55, and flag 55 is bit 0.
    return (*flags >> (qd_mem_flag_count - 1 - flag) & 1) != 0;
}

qd_mem_status qd_mem_flag_write(sim_handle& sim, int flag, bool set) {
    // The read makes the tests for calculator, range and register, and its status is passed on.
    const auto before = qd_mem_flag_read(sim, flag);
    if (!before) return before.status;
    if (*before == set) return QD_MEM_OK;
    // The register was readable a moment ago, so the value is taken without a test. The flag is
    // known to differ from what is wanted, so the exclusive-or below both sets and clears.
    const uint64_t flags = *read(sim, flags_register);
    const uint64_t bit = uint64_t{1} << (qd_mem_flag_count - 1 - flag);
    return sim_write_ram(sim, flags_register, flags ^ bit) ? QD_MEM_OK : QD_MEM_CORRUPT;
}

qd_mem_answer<std::string> qd_mem_alpha_read(sim_handle& sim) {
    if (!is_hp41(sim)) return QD_MEM_UNSUPPORTED;
    const auto alpha = read_alpha(sim);
    if (!alpha) return QD_MEM_CORRUPT;
    std::string text;
    for (size_t n = 0; n < qd_mem_alpha_length; ++n) {
        const alpha_slot slot = slot_at(n);
        const auto code =
            static_cast<char>((*alpha)[static_cast<size_t>(slot.reg)] >> 8 * slot.byte & 0xFF);
        // Zero bytes are empty places, so a short text comes without its padding; a zero between
        // two characters is dropped too.
        if (code) text += code;
    }
    return text;
}

qd_mem_status qd_mem_alpha_write(sim_handle& sim, std::string_view text) {
    if (!is_hp41(sim)) return QD_MEM_UNSUPPORTED;
    if (text.size() > qd_mem_alpha_length) return QD_MEM_NOT_REPRESENTABLE;
    auto alpha = read_alpha(sim);
    if (!alpha) return QD_MEM_CORRUPT;
    // The text stands on the right, behind zeros: "AB" has 22 of them before it, with A in byte 1
    // of M and B in byte 0.
    const size_t empty = qd_mem_alpha_length - text.size();
    for (size_t n = 0; n < qd_mem_alpha_length; ++n) {
        const alpha_slot slot = slot_at(n);
        const uint64_t code = n < empty ? 0 : static_cast<unsigned char>(text[n - empty]);
        uint64_t& reg = (*alpha)[static_cast<size_t>(slot.reg)];
        reg = (reg & ~(uint64_t{0xFF} << 8 * slot.byte)) | code << 8 * slot.byte;
    }
    for (size_t n = 0; n < alpha->size(); ++n)
        if (!sim_write_ram(sim, alpha_first + static_cast<int>(n), (*alpha)[n]))
            return QD_MEM_CORRUPT;
    return QD_MEM_OK;
}

qd_mem_answer<std::string> qd_mem_report(sim_handle& sim) {
    if (!is_hp41(sim)) return QD_MEM_UNSUPPORTED;
    std::string report = "HP-41 memory report\r\nFlags set:";
    for (int flag = 0; flag < qd_mem_flag_count; ++flag)
        if (const auto set = qd_mem_flag_read(sim, flag); set && *set)
            report += format_text(" %d", flag);
    report += "\r\n";
    if (const auto alpha = qd_mem_alpha_read(sim)) report += "ALPHA: \"" + *alpha + "\"\r\n";

    const auto files = qd_mem_xm_report(sim);
    // Extended memory that cannot be read does not spoil the rest: the reason becomes a line, and
    // the answer still counts as QD_MEM_OK.
    if (!files) return report + "X-Memory: " + qd_mem_status_text(files.status) + "\r\n";
    if (files->empty()) report += "X-Memory: no files\r\n";
    for (const qd_mem_xm_file& file : *files) {
        static const char* const type_names[] = {"@.", "P", "D", "A"};
        // The type is a field of four bits, so values from 4 to 15 can occur and must not index
        // the names.
        report +=
            format_text("X-Memory %03x: %-7s %s %d regs", static_cast<unsigned>(file.address),
                        file.name.c_str(), file.type < 4 ? type_names[file.type] : "@", file.size);
        if (file.has_checksum)
            report += format_text(", checksum %02x=%02x%s", file.computed_checksum,
                                  file.stored_checksum, file.checksum_ok() ? " ok" : " MISMATCH");
        report += "\r\n";
    }
    return report;
}
