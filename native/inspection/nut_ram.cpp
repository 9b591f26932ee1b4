/*
 * Turns the memory of an HP-41 or a Voyager into a flat list of rows, indented by depth, for
 * display. qd_nut_ram_read first lays a RamGroups map over the registers: the groups of the
 * platform, then the names of the values that the register report finds in RAM, then one group for
 * what is left. Writer walks that map from the highest address down and folds runs of empty
 * registers. The RAM pages of modules follow, folded in the same way by rows of eight words. Their
 * numbers are positions in module_ram_pages, so a row's page number means something only while
 * that list stays the same.
 */
#include "inspection/nut_ram.h"

#include <algorithm>
#include <span>

#include "base/text.h"
#include "base/words.h"
#include "core/app.h"
#include "core/calculator.h"
#include "engine/modules.h"
#include "engine/nut/module_pages.h"
#include "engine/tables.h"
#include "hp41/modules.h"
#include "inspection/module_ram.h"
#include "inspection/ram_groups.h"
#include "programs/registers/report.h"

namespace {

constexpr int page_words = 4096, row_words = 8;
constexpr int hidden_bank = 4;

using Rows = std::vector<qd_nut_ram_entry>;

// A register that holds nothing, whatever its place is called: R05, or a1,2 of a matrix.
bool is_empty(const RamGroups::Register& reg) {
    const std::string& label = reg.label;
    const auto digit = [&](size_t at) { return at < label.size() && is_digit(label[at]); };
    const bool element = !label.empty() && label[0] >= 'a' && label[0] <= 'e' && digit(1);
    // Any other label, such as the name of a stack register, keeps a zero visible, because the
    // name itself tells the reader something.
    const bool data = label.starts_with('R') && (digit(1) || label.starts_with("R."));
    return reg.value == 0 && (label.empty() || data || element);
}

// Keeps references to the map and the rows, so both must outlive it.
class Writer {
public:
    Writer(const RamGroups& groups, int digits, Rows& out)
        : map(groups), width(digits), rows(out) {}

    void write() {
        for (int high = nut_registers - 1; high >= 0; --high) {
            if (!map[high].installed || map[high].group < 0) continue;
            const int group = map[high].group;
            // One heading covers a connected stretch of registers with the same group. A group
            // that lies in two stretches gets a heading for each. The loop goes on below low.
            const int low = map.run_down(high, [&](int at) { return map[at].group == group; });
            write_group(high, low);
            high = low;
        }
    }

private:
    std::string hex(int address) const {
        // The width pads the address: C0 is written 0C0 with three digits and C0 with two.
        return format_text("%0*X", width, static_cast<unsigned>(address));
    }

    void write_group(int high, int low) {
        const RamGroups::Group& group = map.group_of(high);
        rows.push_back(
            {.text = group.title + " (" + hex(high) + (high == low ? "" : "–" + hex(low)) + ")"});
        for (int at = high; at >= low; --at) {
            // With 1F0 to 1EE empty and 1ED in use, end stops at 1ED and at - end is 3, which
            // gives "3 empty registers (1F0–1EE)". A group marked all never folds, and a single
            // empty register is written like a filled one, since folding it would save nothing.
            int end = at;  // behind the run of empty registers
            while (!group.all && end >= low && is_empty(map[end])) --end;
            if (at - end < 2) {
                write_register(at, 1);
                continue;
            }
            rows.push_back({.depth = 1,
                            .kind = nut_ram_row::empty_run,
                            .text = format_text("%d empty registers (%s–%s)", at - end,
                                                hex(at).c_str(), hex(end + 1).c_str())});
            for (; at > end; --at) write_register(at, 2);
            // The inner loop leaves at on end, which is not written yet. This makes up for the
            // --at of the outer loop, which would skip it.
            ++at;
        }
    }

    void write_register(int at, int depth) {
        rows.push_back({.depth = depth,
                        .kind = nut_ram_row::reg,
                        .address = at,
                        .value = map[at].value,
                        .text = map[at].label});
    }

    const RamGroups& map;
    int width;
    Rows& rows;
};

// What a register holds of a value that is shown among the calculator's registers.
std::string part_of(const register_row& row, const std::string& name, const register_location& at) {
    if (row.kind == row_kind::flag) return "Flags";
    // value_bit counts within the value, bit within the register. A piece of 44 bits from bit 12
    // on ends at bit 55 and so covers nibbles 13–3. With value_bit 8 and a count of 8, it holds
    // bits 15–8 of the value.
    const int last = at.value_bit + at.count - 1, low = at.bit / 4,
              high = (at.bit + at.count - 1) / 4;
    const std::string nibbles =
        low == high ? format_text("nibble %d", low) : format_text("nibbles %d–%d", high, low);
    const bool whole = at.bit == 0 && at.count >= 56 && at.value_bit == 0;
    const auto places = std::span(row.places).first(static_cast<size_t>(row.place_count));
    // Places outside RAM don't count: a value with one piece in RAM and another elsewhere is not
    // parted here.
    const bool parted =
        std::ranges::count(places, register_location::ram, &register_location::in) > 1;
    // The plain name is enough for a full 56-bit register, and for an undivided value that is no
    // integer. An undivided integer also gets its nibbles, and the pieces of a parted value get
    // their bits.
    if (whole || (at.value_bit == 0 && !parted && !row.integer)) return name;
    if (!row.integer) return name + format_text(" (bits %d–%d)", last, at.value_bit);
    if (at.value_bit == 0 && !parted) return name + " (" + nibbles + ")";
    return name + format_text(" bits %d–%d (%s)", last, at.value_bit, nibbles.c_str());
}

void tag_places(const qdq_app& app, RamGroups& map) {
    for (const register_row& row : qd_register_report(app).rows) {
        // The label is cut before " (R". Without that text, find returns npos and substr keeps the
        // whole label.
        const std::string name = row.label.substr(0, row.label.find(" (R"));
        if (name.empty()) continue;
        for (int n = 0; n < row.place_count; ++n)
            if (const auto& at = row.places[static_cast<size_t>(n)];
                at.in == register_location::ram)
                map.tag(at.address, part_of(row, name, at));
    }
}

std::string page_title(const module_ram_page& page) {
    const std::string name = qd_state_module_title(page.module->name);
    // Banks count from 0 inside and from 1 in the text. The format for the hidden bank has no
    // place for the bank number, and printf formatting ignores the surplus argument.
    return (name.empty() ? "Module" : name) +
           format_text(page.bank == hidden_bank ? ": RAM page %X (hidden under the HEPAX ROM)"
                                                : ": RAM page %X (bank %d)",
                       static_cast<unsigned>(page.page), page.bank + 1) +
           (page.write_enable ? "" : ", write-protected");
}

// Gathers all rows of the page first, because a run of empty ones must be measured before its
// heading can be written.
void write_page(sim_handle& sim, const module_ram_page& page, int number, Rows& rows) {
    rows.push_back({.kind = nut_ram_row::module_page, .text = page_title(page)});
    const int base = page.page * page_words;
    std::vector<qd_nut_ram_entry> lines;  // from the top down
    // The first row starts at word 4088: for page A that is AFF8, and the last one is A000. Within
    // a row the words still go upwards.
    for (int first = page_words - row_words; first >= 0; first -= row_words) {
        qd_nut_ram_entry line;
        line.depth = 1;
        line.kind = nut_ram_row::words;
        line.address = base + first;
        line.page = number;
        // A word that can't be read counts as 0, so it can also become part of an empty run.
        for (int n = 0; n < row_words; ++n)
            line.words[static_cast<size_t>(n)] = static_cast<uint16_t>(
                sim_module_page_read(sim, *page.module, page.slot, first + n).value_or(0));
        lines.push_back(std::move(line));
    }
    const auto filled = [](const qd_nut_ram_entry& line) {
        return std::ranges::any_of(line.words, [](int word) { return word != 0; });
    };
    for (auto at = lines.begin(); at != lines.end();) {
        // end is the next row with a nonzero word. If that is at itself, or the one after it, the
        // row at at is written unfolded.
        const auto end = std::find_if(at, lines.end(), filled);
        if (end - at < 2) {
            rows.push_back(std::move(*at++));
            continue;
        }
        // The text must be made before the rows are moved away below. As rows run downwards, the
        // range starts at the last word of the first row: AFF8, AFF0 and AFE8 give "3 empty rows
        // (AFFF–AFE8)".
        rows.push_back({.depth = 1,
                        .kind = nut_ram_row::empty_run,
                        .text = format_text("%d empty rows (%04X–%04X)", static_cast<int>(end - at),
                                            static_cast<unsigned>(at->address + row_words - 1),
                                            static_cast<unsigned>(end[-1].address))});
        for (; at != end; ++at) {
            at->depth = 2;
            rows.push_back(std::move(*at));
        }
    }
}

}  // namespace

// The result points to modules owned by the machine, so it must not be kept beyond a change of its
// modules. Platforms other than the HP-41 get an empty list.
std::vector<module_ram_page> module_ram_pages(sim_handle& sim) {
    std::vector<module_ram_page> pages;
    if (sim.platform != platform_coconut) return pages;
    for (const auto& module : sim.modules)
        for (int slot = 0; slot < module->header.num_pages; ++slot)
            if (const auto info = sim_module_page_info(sim, *module, slot); info && info->ram)
                pages.push_back({module.get(), slot, info->bank, info->page, info->write_enable});
    // The negated page puts high pages first while banks still ascend, so the hidden bank 4 comes
    // last in its page. Equal keys keep the order of modules and slots, which makes the numbering
    // repeatable.
    std::ranges::stable_sort(
        pages, {}, [](const module_ram_page& page) { return std::pair(-page.page, page.bank); });
    return pages;
}

bool qd_nut_ram_supported(const qdq_app& app) {
    const int platform = app.machine.sim->platform;
    return platform == platform_coconut || platform == platform_voyager;
}

int qd_nut_ram_digits(const qdq_app& app) {
    return app.machine.sim->platform == platform_coconut ? 3 : 2;
}

std::vector<qd_nut_ram_entry> qd_nut_ram_read(qdq_app& app) {
    Rows rows;
    if (!qd_nut_ram_supported(app)) return rows;
    sim_handle& sim = *app.machine.sim;
    RamGroups map(sim);
    if (sim.platform == platform_coconut)
        group_hp41_ram(sim, map);
    else
        group_voyager_ram(sim, map);
    tag_places(app, map);
    // Writer skips registers without a group, so the installed ones that the platform's grouping
    // left out would vanish from the list without this.
    for (int high = nut_registers - 1; high >= 0; --high) {
        if (!map[high].installed || map[high].group >= 0) continue;
        const int low = map.run_down(high, [&](int at) { return map[at].group < 0; });
        map.group("Scratch", low, high);
        high = low;
    }
    Writer(map, qd_nut_ram_digits(app), rows).write();
    // Counts every page in the order of module_ram_pages. qd_nut_ram_row and qd_nut_ram_set_words
    // look the number up in the same order.
    int number = 0;
    for (const module_ram_page& page : module_ram_pages(sim)) write_page(sim, page, number++, rows);
    return rows;
}

std::string qd_nut_ram_bytes(uint64_t value) {
    std::string text;
    // Starts with byte 6, bits 55–48, since a register has 56 bits. The top byte of the 64 is not
    // shown.
    for (int byte = 6; byte >= 0; --byte)
        text +=
            format_text(byte ? "%02X " : "%02X", static_cast<unsigned>(value >> 8 * byte & 0xFF));
    return text;
}

std::string qd_nut_ram_words_text(const std::array<uint16_t, 8>& words) {
    std::string text;
    for (const uint16_t word : words)
        text += format_text(text.empty() ? "%03X" : " %03X", word & 0x3FFu);
    return text;
}
