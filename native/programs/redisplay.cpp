/*
 * Makes a waiting calculator redraw by pressing one key twice, ALPHA on an HP-41 and ON on a
 * Voyager, so that the second press undoes the first.
 */
#include "programs/redisplay.h"

#include "core/app.h"
#include "core/keymap.h"
#include "engine/memory.h"
#include "engine/tables.h"

void qd_register_redisplay(qdq_app& app) {
    constexpr int hp41_flags = 14;
    constexpr uint64_t enters_number = 1 << 10, has_prefix = 1 << 9, program_mode = 1 << 3;
    sim_handle& sim = *app.machine.sim;
    const bool hp41 = sim.platform == platform_coconut;
    if ((!hp41 && sim.platform != platform_voyager) || !sim.running ||
        sim_register(*sim.chips.front(), "awake").value_or(1))
        return;
    const uint64_t in_the_way = enters_number | has_prefix | program_mode;
    // An unreadable register yields the mask itself, which also means no key press.
    if (hp41 && sim_read_ram(sim, hp41_flags).value_or(in_the_way) & in_the_way) return;
    const auto key = qd_keymap(app).find(hp41 ? "ALPHA" : "ON");
    for (int time = 0; key && time < 2; ++time) qd_press(app, keys_to_press(app, *key));
}
