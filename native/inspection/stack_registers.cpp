/*
 * Names the stack and Last X registers among RAM addresses, for the listings of data memory. Each
 * family has its own rule, and an address without a name gives an empty label.
 */
#include "inspection/stack_registers.h"

#include "base/text.h"
#include "core/voyager_memory.h"
#include "engine/calcdef.h"
#include "engine/tables.h"

namespace {

std::string_view voyager_label(const voyager_places& places, int address) {
    const bool integers = places.kind == y_16c;
    if (address == places.display) return "X display";
    if (address == places.last_x) return integers ? "Last X (low)" : "Last X";
    static const char* const labels[] = {"Y", "Z", "T", "Y (low)", "Z (low)", "T (low)"};
    const int level = address - places.y;
    // The 16C takes the second half of the table: one above `y` is level 1, so label 4, "Z (low)".
    return level >= 0 && level < 3 ? labels[level + (integers ? 3 : 0)] : "";
}

}  // namespace

std::string_view qd_debug_ram_label(const sim_handle& sim, int address) {
    if (sim.platform == platform_coconut) {
        static const char* const labels[] = {"T", "Z", "Y", "X", "Last X"};
        return address >= 0 && address < 5 ? labels[address] : "";
    }
    if (const voyager_places* places = voyager_places_of(sim))
        return voyager_label(*places, address);
    if (sim.arch != arch_woodstock) return {};
    const std::string& model = calcdef_get_model_name(*sim.definition);
    // Last X is at 15 on the 27 and at 8 on the 25 and 25C; other Woodstocks get no label.
    const bool last_x = equal_ignoring_case(model, "27")
                            ? address == 15
                            : address == 8 && (model == "25" || equal_ignoring_case(model, "25c"));
    return last_x ? "Last X" : "";
}
