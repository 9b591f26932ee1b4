/*
 * Keeps the simulator's chips: it installs and removes them, finds them by name, type or clock,
 * and gives checked access to their registers. The list owns each chip, while cycle_chips holds
 * plain pointers to those with a cycle function, so both must change together. Register access
 * goes from a name to an index, then through find_element, which checks index and element before a
 * getter or setter touches the chip's data. Writes must also pass the register's own rule.
 */
#include "engine/chip.h"

#include <algorithm>

#include "base/log.h"
#include "engine/calcdef.h"
#include "engine/record.h"
#include "engine/sim.h"

chip& install_chip(sim_handle& sim, plugin_module* module, const chip_detail& detail,
                   std::unique_ptr<void, void (*)(void*)> data) {
    // Each chip has its own allocation, so references to it stay valid when the vector grows.
    sim.chips.push_back(
        std::make_unique<chip>(chip{&sim, module, &detail, std::move(data), nullptr}));
    chip& installed = *sim.chips.back();
    if (detail.cycle_fn) sim.cycle_chips.push_back(&installed);
    return installed;
}

// Null can mean a kind without an install function, which is warned of, or whatever the install
// function returned null for.
chip* sim_add_chip(sim_handle& sim, plugin_module* module, chip_type type, int index, int flags) {
    const chip_type_info& info = get_chip_type_info(type);
    if (info.install) return info.install(sim, module, type, index, flags);
    warning("don't know how to add a chip of type %s\n", info.name);
    return nullptr;
}

// The order matters: the chip gets its event while its data still lives, then the pointers to it
// are dropped, and the last line frees it. `leaving` is dangling afterwards.
void sim_remove_chip(sim_handle& sim, chip& leaving) {
    sim_event(sim, leaving, event_remove);
    std::erase(sim.cycle_chips, &leaving);
    if (sim.definition) calcdef_forget_chip(*sim.definition, leaving);
    std::erase_if(sim.chips, [&](const auto& one) { return one.get() == &leaving; });
}

chip* sim_find_chip(sim_handle& sim, std::string_view name) {
    for (const auto& one : sim.chips)
        if (name == one->detail->name) return one.get();
    return nullptr;
}

chip* sim_find_chip_of_type(sim_handle& sim, chip_type type) {
    for (const auto& one : sim.chips)
        if (one->detail->type == type) return one.get();
    return nullptr;
}

// Once a fault is found the remaining chips are not asked, so the first in list order wins.
std::string sim_restore_fault(const sim_handle& sim, bool done) {
    std::string fault;
    for (const auto& one : sim.chips)
        if (const auto ask = one->detail->restore_fault; ask && fault.empty())
            fault = ask(*one, done);
    return fault;
}

chip* sim_find_clock(sim_handle& sim) {
    for (const auto& one : sim.chips)
        if (one->detail->clock) return one.get();
    return nullptr;
}

void sim_send_chip_msg_to_gui(chip& from, chip_message message) {
    if (from.message_callback) from.message_callback(from, std::move(message));
}

namespace {
// The sign is tested before the cast, since -1 would turn into a huge size_t.
const reg_detail* find_element(const chip& of, int index, int element) {
    if (index < 0 || static_cast<size_t>(index) >= of.detail->regs.size()) return nullptr;
    const reg_detail& reg = of.detail->regs[static_cast<size_t>(index)];
    return element >= 0 && element < reg.count ? &reg : nullptr;
}
}  // namespace

int sim_find_register(const chip& of, std::string_view name) {
    const auto regs = of.detail->regs;
    const auto found =
        std::find_if(regs.begin(), regs.end(), [&](const auto& reg) { return name == reg.name; });
    return found == regs.end() ? -1 : static_cast<int>(found - regs.begin());
}

bool sim_read_register(const chip& of, int index, int element, uint64_t& value) {
    const reg_detail* reg = find_element(of, index, element);
    value = reg ? reg->get(of.data.get(), element) : 0;
    return reg != nullptr;
}

// A register without a setter accepts nothing. With `highest` 15 and no `valid`, 15 passes and 16
// does not.
bool sim_register_accepts(const chip& of, int index, int element, uint64_t value) {
    const reg_detail* reg = find_element(of, index, element);
    if (!reg || !reg->set) return false;
    return reg->valid ? reg->valid(of.data.get(), value) : value <= reg->highest;
}

bool sim_write_register(chip& of, int index, int element, uint64_t value) {
    if (!sim_register_accepts(of, index, element, value)) return false;
    // The index needs no second check, because sim_register_accepts has just made it.
    of.detail->regs[static_cast<size_t>(index)].set(of.data.get(), element, value);
    sim_record_mark(*of.sim, "Register write");
    return true;
}

// An unknown name becomes index -1, which find_element refuses, so it ends as nullopt.
std::optional<uint64_t> sim_register(const chip& of, std::string_view name, int element) {
    uint64_t value = 0;
    if (!sim_read_register(of, sim_find_register(of, name), element, value)) return std::nullopt;
    return value;
}
