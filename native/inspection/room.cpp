/*
 * Hooks the debugger, the trace, the module overlays and the Nut RAM capability into the core's
 * sockets; each call appends, so a second one would enter every hook twice.
 */
#include "inspection/room.h"

#include "core/overlays.h"
#include "core/peripherals.h"
#include "core/sockets.h"
#include "inspection/debugger.h"
#include "inspection/module_catalog.h"
#include "inspection/nut_ram.h"
#include "inspection/trace.h"

void plug_in_inspection() {
    Sockets& core = sockets();
    core.machine_bound.push_back(qd_debug_machine_bound);
    core.machine_bound.push_back(qd_trace_machine_bound);
    // The overlays need only the app, so the handle is dropped.
    core.machine_bound.push_back(
        [](qdq_app& app, sim_handle*) { qd_overlay_modules_changed(app); });
    core.hpil_frames.push_back(qd_trace_frame);
    core.module_overlays.push_back(qd_module_overlays);
    core.capabilities.push_back([](const qdq_app& app) {
        return qd_nut_ram_supported(app) ? unsigned{capability::nut_ram} : 0;
    });
}
