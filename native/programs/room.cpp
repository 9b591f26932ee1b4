/*
 * Connects program support to the rest: HP-41 stepping functions go to the simulator, and handlers
 * for capabilities, keys, ticks and saved notes go to the shared sockets. `plug_in_programs`
 * appends without looking for earlier entries, so it must run once.
 */
#include "programs/room.h"

#include "core/calculator.h"
#include "core/firmware.h"
#include "core/peripherals.h"
#include "core/sockets.h"
#include "engine/lowpower/lowpower.h"
#include "engine/stepping.h"
#include "programs/debug_keys.h"
#include "programs/hp41/rom_programs.h"
#include "programs/library.h"
#include "programs/program_store.h"
#include "programs/stored_notes.h"

namespace {

bool has_programs(const qdq_app& app) {
    const program_kind kind = qd_progmem_catalog_for(app);
    // Other kinds have programs if their store can read them. Keyed ones go by the model, and an
    // HP-55 on a board without RAM has none.
    if (kind != program_kind::keyed) return store_of(kind).read;
    return qd_progmem_caps_for(qd_active_model(app)).applies &&
           !qd_lp_hp55_without_ram(*app.machine.sim);
}

unsigned capabilities(const qdq_app& app) {
    const bool library = qd_program_library_model_supported(qd_firmware_listing_model(app));
    return (has_programs(app) ? unsigned{capability::program_view} : 0) |
           (library ? unsigned{capability::program_library} : 0);
}

}  // namespace

void plug_in_programs() {
    sim_register_hp41_steps(qd_hp41_pointer_step, qd_hp41_rom_step);
    sockets().capabilities.push_back(capabilities);
    sockets().pressed_keys.push_back(qd_program_debug_key);
    sockets().tick_steps.push_back(qd_program_debug_continue);
    sockets().state_sections.push_back(listing_notes_section);
}
