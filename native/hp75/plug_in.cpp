/*
 * Makes the HP-75 known to the rest of the program: its processor to the engine, its loop
 * interface to the links, and its functions for keys, screen, ticks and typing to the core's
 * sockets.
 */
#include "hp75/plug_in.h"

#include "core/app.h"
#include "core/peripherals.h"
#include "core/sockets.h"
#include "engine/tables.h"
#include "hp75/capricorn.h"
#include "hp75/host_keys.h"
#include "hp75/loop_settings.h"
#include "hp75/processor.h"
#include "hp75/screen_view.h"
#include "links/links.h"

namespace {

// An empty state must not take the place of the real one, which waits for the ROMs to come back.
bool has_no_roms(const qdq_app& app) {
    // The pointer is null when the calculator is no HP-75, which then does not count as busy here.
    const hp75_machine* m = capricorn_machine(*app.machine.sim);
    return m && !m->memory.rom_loaded;
}

unsigned large_screen(const qdq_app& app) {
    return hp75_has_large_screen(app) ? unsigned{capability::hp75_screen} : 0u;
}

}  // namespace

// To be called once: a second call would append the same functions to the sockets' lists again,
// and the tick steps would be there twice.
void hp75_plug_in() {
    sim_register_processor(arch_capricorn, capricorn_processor);
    links_know_interface(chip_type::capricorn_cpu, [](chip& cpu) -> hpil_interface& {
        return chip_data<hp75_machine>(cpu).hpil;
    });
    Sockets& all = sockets();
    all.busy.push_back(has_no_roms);
    all.capabilities.push_back(large_screen);
    all.host_keys.push_back(hp75_takes_host_key);
    all.host_key_meanings.push_back(hp75_key_for);
    all.machine_bound.push_back(hp75_devices_bound);
    all.picture_layers.push_back({hp75_screen_changed, hp75_screen_paint});
    all.tick_steps.push_back(hp75_blink);
    all.tick_steps.push_back(hp75_write_doslink);
    all.restless.push_back(hp75_blinks);
    all.typewriter = {hp75_can_type, hp75_type, hp75_has_character, hp75_shown_text};
}
