#include "inspection/stack_registers.h"

#include <algorithm>

#include "base/text.h"
#include "engine/calcdef.h"
#include "engine/tables.h"

namespace {

constexpr voyager_stack voyagers[] = {
    {{"10C"}, 252, 255, 1, false},
    {{"11C"}, 0, 3, 4, false},
    {{"12C", "12C-improved"}, 0, 234, 4, false},
    {{"15C", "15C-CE", "15C-192"}, 0, 19, 4, false},
    {{"16C", "16C-extended", "16C-plus"}, 0, 3, 4, true},
};

std::string_view voyager_label(const voyager_stack& stack, int address) {
    if (address == stack.display) return "X display";
    if (address == stack.last_x) return stack.raw ? "Last X (low)" : "Last X";
    static const char* const labels[] = {"Y", "Z", "T", "Y (low)", "Z (low)", "T (low)"};
    const int level = address - stack.first;
    return level >= 0 && level < 3 ? labels[level + (stack.raw ? 3 : 0)] : "";
}

}  // namespace

const voyager_stack* voyager_stack_of(const sim_handle& sim) {
    if (sim.platform != platform_voyager) return nullptr;
    const std::string& model = calcdef_get_model_name(*sim.definition);
    for (const voyager_stack& stack : voyagers)
        for (const char* name : stack.models)
            if (name && equal_ignoring_case(name, model)) return &stack;
    return nullptr;
}

std::string_view qd_debug_ram_label(const sim_handle& sim, int address) {
    if (sim.platform == platform_coconut) {
        static const char* const labels[] = {"T", "Z", "Y", "X", "Last X"};
        return address >= 0 && address < 5 ? labels[address] : "";
    }
    if (const voyager_stack* stack = voyager_stack_of(sim)) return voyager_label(*stack, address);
    if (sim.arch != arch_woodstock) return {};
    const std::string& model = calcdef_get_model_name(*sim.definition);
    const bool last_x = equal_ignoring_case(model, "27")
                            ? address == 15
                            : address == 8 && (model == "25" || equal_ignoring_case(model, "25c"));
    return last_x ? "Last X" : "";
}
