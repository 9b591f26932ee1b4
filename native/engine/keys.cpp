// Keys and switches, from the codes of the definition to the chips that read them.
#include "engine/calcdef.h"
#include "engine/sim.h"

namespace {
// Turns the user's key and switch codes into events for chips. An installed board is asked first;
// what it declines is looked up in the definition and sent to the chip named there, or to the
// first chip when none is named.
chip& receiver(sim_handle& sim, chip* named) { return named ? *named : *sim.chips.front(); }
}  // namespace

void sim_key(sim_handle& sim, int user_keycode, bool pressed) {
    if (sim.board.key && sim.board.key(user_keycode, pressed)) return;
    if (sim.chips.empty()) return;
    if (sim.ops->own_key_codes) {
        sim_event(sim, *sim.chips.front(), event_key, static_cast<uint32_t>(user_keycode), pressed);
        return;
    }
    const auto key = calcdef_get_key(*sim.definition, user_keycode);
    if (!key) return;
    sim_event(sim, receiver(sim, key->line1 ? key->line1->to : nullptr), event_key,
              static_cast<uint32_t>(key->hw_keycode), pressed);
    if (key->line2)
        sim_event(sim, receiver(sim, key->line2->to), event_set_flag,
                  static_cast<uint32_t>(key->line2->flag), pressed);
}

bool sim_set_switch(sim_handle& sim, int number, int position) {
    if (number < 0 || number > 3 || position < 0 || position > 2) return false;
    // Stored before the board is asked, so that sim_get_switch also reports positions that the
    // board handles itself.
    sim.switch_position[static_cast<size_t>(number)] = position;
    if (sim.board.set_switch && sim.board.set_switch(number, position)) return true;
    // One position may set several flags. The first index without a flag ends the walk, and a
    // position with no flags at all still counts as success.
    for (int index = 0;; ++index) {
        const auto flag =
            calcdef_get_switch_position_flag(*sim.definition, number, position, index);
        if (!flag) return true;
        sim_event(sim, receiver(sim, flag->to), event_set_flag, static_cast<uint32_t>(flag->flag),
                  flag->value);
    }
}

std::optional<int> sim_get_switch(const sim_handle& sim, int number) {
    if (number < 0 || number > 3) return std::nullopt;
    return sim.switch_position[static_cast<size_t>(number)];
}
