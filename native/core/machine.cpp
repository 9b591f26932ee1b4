/*
 * Opens a simulator from its definition and collects what its display reports in the Machine that
 * owns it. The simulator reports through a callback bound to one Machine, so when two of them
 * exchange simulators, both callbacks must be made anew and the held keys forgotten. A digest of
 * the ROM is taken at opening and travels with the simulator.
 */
#include "core/machine.h"

#include <utility>

#include "base/sha256.h"
#include "engine/memory.h"
#include "face/kml.h"

namespace {

display_receiver shown_by(Machine& machine) {
    return [&machine](int digits, const segment_words& words) {
        // A display without digits has annunciators at most, and reports only what has changed.
        const bool plain = digits == 0;
        // Starts from zeros, so with 10 digits the words after the tenth stay zero and cannot make
        // an unchanged display look changed.
        segment_words shown{};
        for (size_t i = 0; i < shown.size() && (plain || i < static_cast<size_t>(digits)); ++i)
            shown[i] = words[i];
        if (shown == machine.display && !plain) return;
        machine.display = shown;
        machine.display_changed = true;
    };
}

// Must run after the exchange: until then the callback still writes into the Machine that the
// simulator came from. A Machine without a simulator is allowed.
void take_over(Machine& machine) {
    if (machine.sim) machine.sim->on_display = shown_by(machine);
    machine.display_changed = true;
    machine.keys_down.clear();
    ++machine.restarts;
}

std::string digest_of_rom(sim_handle& sim) {
    if (!sim.ops->get_page_info) return {};  // an HP-75, with RAM and modules among its ROM
    constexpr int block = 256;               // is there as a whole, or not at all
    std::string words;
    // Two bytes for each value, the high one first: 0x1A2 becomes 01 A2.
    const auto add = [&](int value) {
        words += {static_cast<char>(value >> 8), static_cast<char>(value)};
    };
    add(sim.arch_variant);  // says how banks switch
    for (int bank = 0; bank < sim_get_max_rom_bank(sim); ++bank)
        for (int first = 0; first < sim_get_max_rom_addr(sim); first += block) {
            // The first word tells whether the block exists. Bank and address go in before its
            // words, so the same words at another place give another digest.
            if (!sim_read_rom(sim, bank, first)) continue;
            add(bank);
            add(first);
            for (int at = first; at < first + block; ++at)
                add(sim_read_rom(sim, bank, at).value_or(0));
        }
    return sha_256_text(calc_sha_256(words));
}

}  // namespace

bool machine_open(Machine& machine, const std::string& definition_path, std::string& error) {
    auto sim = sim_init(definition_path, shown_by(machine), error);
    if (!sim) return false;
    // Reached only after success: a refused definition leaves the simulator, path and digest of
    // the Machine as they were.
    machine.sim = std::move(sim);
    machine.definition_path = definition_path;
    machine.rom = digest_of_rom(*machine.sim);
    sim_start(*machine.sim);
    return true;
}

void machine_swap(Machine& machine, Machine& other) {
    std::swap(machine.sim, other.sim);
    std::swap(machine.definition_path, other.definition_path);
    std::swap(machine.rom, other.rom);
    std::swap(machine.display, other.display);
    take_over(machine);
    take_over(other);
}

void machine_set_switches(sim_handle& sim, const kml_t& skin) {
    // The index is the number of the switch, so gaps in the list are skipped without moving the
    // others up.
    for (size_t n = 0; n < skin.switches.size(); ++n)
        if (const auto& s = skin.switches[n])
            sim_set_switch(sim, static_cast<int>(n), s->default_position);
}

bool has_rollover(const Machine& machine) { return machine.sim->ops->key_rollover; }
