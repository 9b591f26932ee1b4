#include "core/machine.h"

#include "engine/tables.h"
#include "face/kml.h"

bool machine_open(Machine& machine, const std::string& definition_path, std::string& error) {
    auto show = [&machine](int digits, const segment_words& words) {
        segment_words shown{};
        for (size_t i = 0; i < shown.size() && i < static_cast<size_t>(digits); ++i)
            shown[i] = words[i];
        if (shown == machine.display) return;
        machine.display = shown;
        machine.display_changed = true;
    };
    auto sim = sim_init(definition_path, show, error);
    if (!sim) return false;
    machine.sim = std::move(sim);
    machine.definition_path = definition_path;
    sim_start(*machine.sim);
    return true;
}

void machine_set_switches(Machine& machine, const kml_t& skin) {
    for (size_t n = 0; n < skin.switches.size(); ++n)
        if (const auto& s = skin.switches[n])
            sim_set_switch(*machine.sim, static_cast<int>(n), s->default_position);
}

bool has_rollover(const Machine& machine) { return machine.sim->arch == arch_nut; }
