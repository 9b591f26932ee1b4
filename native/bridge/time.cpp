/*
 * Gives menus the core's table of speeds by index, and passes pausing and speed changes on to a
 * calculator if there is one. A lookup checks its index first, so a bad one yields factor 1 and an
 * empty label instead of a read outside the table.
 */
#include "bridge/time.h"

#include "core/app.h"
#include "core/settings.h"

namespace {
const Speed* speed_at(int index) {
    return index >= 0 && index < qdq_speed_count() ? &speeds[static_cast<size_t>(index)] : nullptr;
}
}  // namespace

// No calculator counts as not paused.
bool qdq_paused(const qdq_app* app) { return app && !app->machine.sim->running; }
bool qdq_pause(qdq_app* app) { return app && qd_pause(*app); }

int qdq_speed_count() { return static_cast<int>(speeds.size()); }
int qdq_speed_default() { return default_speed; }
double qdq_speed_value(int index) {
    const auto* speed = speed_at(index);
    return speed ? speed->factor : 1;
}
std::string qdq_speed_label(int index) {
    const auto* speed = speed_at(index);
    return speed ? speed->label : "";
}
void qdq_set_speed(qdq_app* app, double factor) {
    if (app) qd_set_speed(*app, factor);
}

void qdq_set_host_clock(bool follow) { settings().host_clock = follow; }
