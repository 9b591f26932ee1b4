/*
 * Copies a Nut's registers once, then lets callers claim ranges of them for groups and attach
 * labels. A register stays with the first group that claims it, so callers must name special
 * ranges before general ones.
 */
#include "inspection/ram_groups.h"

#include "base/words.h"
#include "engine/memory.h"

namespace {

// "R" and a number, or a decimal register's "R.".
bool names_data_register(std::string_view item) {
    return item.size() > 1 && item[0] == 'R' && (is_digit(item[1]) || item[1] == '.');
}

// Finds whole items only, between the start or a space and the end or a comma: "R10" is not found
// in "R100".
bool has_item(std::string_view label, std::string_view item) {
    for (size_t at = label.find(item); at != std::string_view::npos;
         at = label.find(item, at + 1)) {
        const size_t end = at + item.size();
        if ((at == 0 || label[at - 1] == ' ') && (end == label.size() || label[end] == ','))
            return true;
    }
    return false;
}

}  // namespace

RamGroups::RamGroups(sim_handle& sim) {
    for (int at = 0; at < nut_registers; ++at)
        if (const auto value = sim_read_ram(sim, at)) {
            registers[static_cast<size_t>(at)].value = *value;
            registers[static_cast<size_t>(at)].installed = true;
        }
}

void RamGroups::group(const std::string& title, int first, int last, bool all) {
    bool any = false;
    for (int at = std::max(first, 0); at <= std::min(last, nut_registers - 1); ++at) {
        Register& reg = registers[static_cast<size_t>(at)];
        if (!reg.installed || reg.group >= 0) continue;
        // The group is made at its first register, so a range with nothing left to claim adds no
        // empty title.
        if (!any) groups.push_back({title, all});
        any = true;
        reg.group = static_cast<int>(groups.size()) - 1;
    }
}

void RamGroups::tag(int address, const std::string& item) {
    if (address < 0 || address >= nut_registers || item.empty()) return;
    Register& reg = registers[static_cast<size_t>(address)];
    if (!reg.installed || has_item(reg.label, item)) return;
    if (reg.label.empty())
        reg.label = item;
    else
        reg.label = names_data_register(item) ? item + ", " + reg.label : reg.label + ", " + item;
}
