/*
 * Formats chip registers for the debugger and writes edited values back. A listing goes from a
 * chip number to its registers, either all of them or, for the processor, a chosen summary, and
 * gives rows a key that packs register number and element. An edit brings that key back:
 * find_field unpacks and checks it, qd_debug_edit_read gives the present value and width, and
 * qd_debug_edit_write reads first, tries a register's value on a copy of the machine, and only
 * then writes. RAM words are edited with their address as the key.
 */
#include "inspection/registers.h"

#include <algorithm>

#include "base/text.h"
#include "core/app.h"
#include "engine/memory.h"
#include "engine/tables.h"
#include "hp41/v41.h"
#include "inspection/capricorn.h"
#include "inspection/ram.h"
#include "programs/machine_copy.h"

namespace {

// Fourteen digits of four bits; also the width in which a RAM word is edited.
constexpr int word_width = 56;

// The processors' registers in the order in which people look for them.
struct summary {
    int arch;
    std::vector<const char*> registers;
};
// The entry with arch 0 ends the table and matches everything, so the search cannot run off the
// end. An architecture without an entry of its own gets an empty list.
const std::vector<const char*>& summary_of(int arch) {
    static const summary summaries[] = {
        {arch_classic,
         {"a", "b", "c", "d", "e", "f", "m", "p", "s", "carry", "group", "rom", "pc",
          "display_enable", "ram_addr"}},
        {arch_woodstock,
         {"a", "b", "c", "y", "z", "t", "m1", "m2", "p", "f", "s", "carry", "decimal", "pc",
          "ram_addr", "display_enable"}},
        {arch_cricket,
         {"a", "b", "c", "d", "m", "dsp", "cl", "sw", "al", "p", "f", "s", "carry", "pc",
          "rom_page", "display_on", "sleeping"}},
        {arch_nut,
         {"a", "b", "c", "m", "n", "g", "p", "q", "q_sel", "s", "carry", "decimal", "fo",
          "ext_flag", "pc", "ram_addr", "key_buf", "pf_addr"}},
        {0, {}},
    };
    return std::ranges::find_if(summaries,
                                [&](const summary& s) { return !s.arch || s.arch == arch; })
        ->registers;
}

const chip* chip_at(const sim_handle& sim, int index) {
    return index >= 0 && static_cast<size_t>(index) < sim.chips.size()
               ? sim.chips[static_cast<size_t>(index)].get()
               : nullptr;
}

// Rounds up to whole digits: a 10-bit register takes (10 + 3) / 4 = 3.
std::string digits(uint64_t value, int width) {
    return format_text("%0*lX", (width + 3) / 4, value);
}

// Only 48-bit and 56-bit registers, twelve and fourteen digits, follow the chosen format; other
// widths are plain hexadecimal.
std::string shown(const reg_detail& reg, uint64_t value, qd_debug_format format) {
    const bool word = reg.width == 48 || reg.width == word_width;
    return word ? qd_debug_word(value, reg.width / 4, format) : digits(value, reg.width);
}

std::vector<qd_debug_register> all_registers(const chip& of, qd_debug_format format) {
    std::vector<qd_debug_register> rows;
    qd_debug_each_element(of, [&](int index, const reg_detail& reg, int n, uint64_t value) {
        const std::string label = reg.count == 1 ? reg.name : format_text("%s[%d]", reg.name, n);
        // Register 3, element 2 gives the key 0x20003, which find_field takes apart again.
        rows.push_back({index | n << 16, label, shown(reg, value, format)});
    });
    return rows;
}

std::vector<qd_debug_register> processor_summary(sim_handle& sim, qd_debug_format format) {
    const chip& cpu = *sim.chips.front();
    const bool hp41 = sim.platform == platform_coconut;
    std::vector<qd_debug_register> rows;
    for (const std::string_view name : summary_of(sim.arch)) {
        const int index = sim_find_register(cpu, name);
        // A name that this chip lacks is left out, as is a RAM address where there is no RAM to
        // address.
        if (index < 0 || (name == "ram_addr" && !qd_debug_ram_limit(sim)) ||
            (name == "pf_addr" && !hp41))
            continue;
        const reg_detail& reg = cpu.detail->regs[static_cast<size_t>(index)];
        const uint64_t value = reg.get(cpu.data.get(), 0);
        std::string label(name), text = shown(reg, value, format);
        if (name == "decimal") text += value ? "  (decimal)" : "  (hex)";
        if (name == "q_sel") {
            label = "pointer";
            text += value ? "  (Q)" : "  (P)";
        }
        if (name == "s" || name == "ext_flag") {
            label = name == "s" ? "ST" : "FI";
            text += "  " + qd_v41_bits(static_cast<unsigned>(value), reg.width - 1, 0);
        }
        // The bare register number is also the key of element 0, the one whose value is shown.
        rows.push_back({index, std::move(label), std::move(text)});
    }
    constexpr size_t name_length = 4;  // "BK: "
    if (hp41) rows.push_back({-1, "BK", qd_v41_bk(sim).value_or("").substr(name_length)});
    return rows;
}

// The register field that an edit is for; none when it may not be changed.
struct field_place {
    chip* of;
    int index, element;
    const reg_detail& reg() const { return of->detail->regs[static_cast<size_t>(index)]; }
};
// Turns a place from the list into a chip, register and element, and gives nothing unless all
// three exist. Reading and writing of registers both come through here, so a key that cannot be
// read cannot be written either.
std::optional<field_place> find_field(sim_handle& sim, const qd_debug_place_edited& place) {
    const auto* of = const_cast<chip*>(chip_at(sim, place.chip));
    if (!of || place.key < 0) return std::nullopt;
    const field_place found{const_cast<chip*>(of), place.key & 0xFFFF, place.key >> 16};
    if (static_cast<size_t>(found.index) >= of->detail->regs.size() ||
        found.element >= found.reg().count)
        return std::nullopt;
    // Chips set the processor's flag inputs anew all the time.
    const bool flag_inputs = place.chip == 0 && found.reg().name == std::string_view("ext_flag");
    // The flag inputs can be edited from the full list but not from the summary.
    return flag_inputs && !place.all ? std::nullopt : std::optional(found);
}

bool write_field(sim_handle& sim, const qd_debug_place_edited& place, uint64_t value) {
    const auto field = find_field(sim, place);
    return field && sim_write_register(*field->of, field->index, field->element, value);
}

// Some values do not go with the others, or stand for a module that is not there. No saved state
// would open with them, and all that the calculator holds would be gone at the next start.
bool spoils_saved_states(const Machine& machine, const qd_debug_place_edited& place,
                         uint64_t value) {
    // A rehearsal away from the real machine: one copy takes the new value, and a second copy is
    // made from the first. If that second copy fails, the value is refused.
    Machine changed, opened;
    std::string ignored;
    return copy_machine(changed, machine, ignored) && write_field(*changed.sim, place, value) &&
           !copy_machine(opened, changed, ignored);
}

}  // namespace

// Formats are counted from the start of qd_debug_format, so 3 ends at bytes, 4 adds the BCD fields
// and 5 adds ASCII. The order of that enum therefore decides what each model offers.
int qd_debug_format_count(const sim_handle& sim) {
    if (sim.arch == arch_cricket) return 3;
    return sim.platform == platform_coconut ? 5 : 4;
}

std::string qd_debug_word(uint64_t value, int count, qd_debug_format format) {
    const std::string raw = format_text("%0*lX", count, value);
    std::string text;
    switch (format) {
        case qd_debug_format::nibbles:
        case qd_debug_format::bytes: {
            const size_t group = format == qd_debug_format::nibbles ? 1 : 2;
            // 0x12AB in four digits becomes "1 2 A B" or, by bytes, "12 AB".
            for (size_t at = 0; at < raw.size(); at += group)
                text += (at ? " " : "") + raw.substr(at, group);
            return text;
        }
        case qd_debug_format::bcd_fields:
            // Only a full fourteen-digit word has these fields: 01234567890123 becomes "0
            // 1234567890 1 23". A 48-bit register stays raw.
            if (raw.size() != 14) return raw;
            return raw.substr(0, 1) + ' ' + raw.substr(1, 10) + ' ' + raw.substr(11, 1) + ' ' +
                   raw.substr(12);
        case qd_debug_format::ascii:
            // From the highest byte down, with a dot for codes that do not print: 0x4849 in four
            // digits gives "4849 |HI|".
            for (int byte = count / 2 - 1; byte >= 0; --byte) {
                const auto code = static_cast<char>(value >> 8 * byte & 0xFF);
                text += code >= 32 && code <= 126 ? code : '.';
            }
            return raw + " |" + text + '|';
        case qd_debug_format::raw:
            break;
    }
    return raw;
}

void qd_debug_each_element(
    const chip& of, const std::function<void(int, const reg_detail&, int, uint64_t)>& visit) {
    int index = 0;
    for (const reg_detail& reg : of.detail->regs) {
        // Held keys are not cut off at the limit, since a pressed one may lie beyond it; those
        // that are up are skipped, so the list stays short.
        const bool keys = reg.name == std::string_view("held_keys");
        const int count = keys ? reg.count : std::min(reg.count, qd_debug_most_elements);
        for (int n = 0; n < count; ++n) {
            const uint64_t value = reg.get(of.data.get(), n);
            if (!keys || value) visit(index, reg, n, value);
        }
        ++index;
    }
}

std::vector<std::string> qd_debug_chips(const sim_handle& sim) {
    // By the type of the chip; others are shown by their own names.
    struct {
        chip_type type;
        const char* name;
    } static const names[] = {
        {chip_type::classic_clock_driver, "Clock Driver"},
        {chip_type::classic_cathode_driver, "Cathode Driver"},
        {chip_type::classic_anode_driver, "Anode Driver"},
        {chip_type::classic_rom, "ROM"},
        {chip_type::classic_ram, "RAM"},
        {chip_type::classic_program_memory, "Program Memory"},
        {chip_type::woodstock_cathode_driver_12, "Cathode Driver"},
        {chip_type::woodstock_cathode_driver_14, "Cathode Driver"},
        {chip_type::woodstock_anode_driver, "ROM / Anode"},
        {chip_type::woodstock_ram, "RAM"},
        {chip_type::woodstock_rom_ram, "ROM / RAM"},
        {chip_type::woodstock_pick, "Printer"},
        {chip_type::woodstock_crc, "Card Reader"},
        {chip_type::cricket_rom, "ROM"},
        {chip_type::nut_rom, "ROM"},
        {chip_type::nut_ram, "RAM"},
        {chip_type::coconut_lcd, "LCD"},
        {chip_type::nut_phineas, "Clock"},
        {chip_type::nut_helios, "Printer"},
        {chip_type::nut_hyster, "Card Reader"},
        {chip_type::nut_cheshire, "Wand"},
        {chip_type::nut_grapenuts, "HP-IL"},
        {chip_type::nut_blinky, "Infrared"},
        {chip_type::nut_hepax, "HEPAX"},
        {chip_type::voyager_r2d2, "LCD"},
    };
    std::vector<std::string> chips;
    // Names keep the order of sim.chips, because a name's position is the chip number that
    // qd_debug_registers takes.
    for (const auto& one : sim.chips) {
        const chip_type type = one->detail->type;
        const auto* known =
            std::ranges::find(names, type, [](const auto& row) { return row.type; });
        // A type that the table lacks is taken for a processor, except an unknown one or one from
        // rezirorev_lp on, which goes by the chip's own name.
        chips.emplace_back(known != std::end(names) ? known->name
                           : type == chip_type::unknown || type >= chip_type::rezirorev_lp
                               ? one->detail->name
                               : "CPU");
    }
    return chips;
}

std::vector<qd_debug_register> qd_debug_registers(sim_handle& sim, int index, bool all,
                                                  qd_debug_format format) {
    const chip* of = chip_at(sim, index);
    if (!of) return {};
    // The Capricorn has its own summary; asking for all of its registers, or for another chip,
    // goes the common way.
    if (index == 0 && !all && qd_capricorn(sim)) return qd_capricorn_registers(sim);
    return index > 0 || all ? all_registers(*of, format) : processor_summary(sim, format);
}

std::optional<qd_debug_edit> qd_debug_edit_read(sim_handle& sim,
                                                const qd_debug_place_edited& place) {
    if (sim.running || place.key < 0) return std::nullopt;
    if (place.ram && qd_capricorn(sim)) return std::nullopt;  // bytes, and no words
    if (place.ram) {
        const auto value = sim_read_ram(sim, place.key);
        if (!value) return std::nullopt;
        return qd_debug_edit{format_text("RAM %03X (hex)", static_cast<unsigned>(place.key)),
                             digits(*value, word_width), word_width};
    }
    const auto field = find_field(sim, place);
    if (!field) return std::nullopt;
    const reg_detail& reg = field->reg();
    return qd_debug_edit{format_text("%s[%d] (hex)", reg.name, field->element),
                         digits(reg.get(field->of->data.get(), field->element), reg.width),
                         reg.width};
}

bool qd_debug_edit_write(qdq_app& app, const qd_debug_place_edited& place,
                         std::string_view hexadecimal) {
    sim_handle& sim = *app.machine.sim;
    const auto before = qd_debug_edit_read(sim, place);
    const auto value = qd_debug_number(hexadecimal);
    // The shift finds digits beyond the register's width: at 4 bits 0xF passes and 0x10 is
    // refused. At 64 bits nothing can exceed it, and a shift by 64 would be undefined.
    if (!before || !value || (before->width < 64 && *value >> before->width)) return false;
    // RAM words are written at once; register values go through the trial copy first.
    const bool written = place.ram ? sim_write_ram(sim, place.key, *value)
                                   : !spoils_saved_states(app.machine, place, *value) &&
                                         write_field(sim, place, *value);
    if (written) ++app.input.touched;
    return written;
}
