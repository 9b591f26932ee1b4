/*
 * Keeps the device settings of an open calculator, and the defaults for new ones, and brings them
 * to the machine. apply() claims the files that would be written, switches off the devices whose
 * claim fails, and hands the rest to hp75_apply_devices. Without an HP-75 machine it changes
 * nothing.
 */
#include "hp75/loop_settings.h"

#include "core/app.h"
#include "core/files.h"
#include "hp75/capricorn.h"
#include "hp75/loop.h"

namespace {

hp75_device_settings& defaults() {
    static hp75_device_settings all;
    return all;
}

struct Hp75Loop {
    // A copy: later changes of the defaults do not reach a calculator that already has its
    // settings.
    hp75_device_settings settings = defaults();
    hp75_refused_devices refused;
    std::vector<std::shared_ptr<const FileClaim>> claims;
};

// False when another window has the file.
bool claim(Hp75Loop& loop, const std::string& path) {
    auto mine = qd_claim_file(path);
    if (!mine) return false;
    loop.claims.push_back(std::move(mine));
    return true;
}

void apply(qdq_app& app) {
    hp75_machine* m = capricorn_machine(*app.machine.sim);
    if (!m) return;
    auto& loop = app.attached.get<Hp75Loop>();
    const auto before = std::move(loop.claims);  // until the same files are claimed again
    loop.claims.clear();
    // Refusals switch devices off in this copy only; the settings keep the user's wish, and the
    // next apply() tries the files again.
    hp75_device_settings wanted = loop.settings;
    for (size_t n = 0; n < wanted.drives.size(); ++n) {
        auto& drive = wanted.drives[n];
        // An image that is only read needs no claim.
        const bool writes = drive.on && !drive.image.empty() && !drive.write_protected;
        loop.refused.drives[n] = writes && !claim(loop, drive.image);
        if (loop.refused.drives[n]) drive.on = false;
    }
    loop.refused.doslink =
        wanted.doslink && !wanted.doslink_output.empty() && !claim(loop, wanted.doslink_output);
    if (loop.refused.doslink) wanted.doslink = false;
    // The old claims are still held here, so the devices get their new files before the old ones
    // are given up.
    hp75_apply_devices(*m, wanted);
}

}  // namespace

void hp75_set_device_defaults(const hp75_device_settings& settings) { defaults() = settings; }

const hp75_device_settings& hp75_device_settings_of(const qdq_app* app) {
    return app ? app->attached.get<Hp75Loop>().settings : defaults();
}

void hp75_set_devices(qdq_app& app, const hp75_device_settings& settings) {
    defaults() = app.attached.get<Hp75Loop>().settings = settings;
    apply(app);
}

hp75_refused_devices hp75_refused(const qdq_app& app) {
    return app.attached.get<Hp75Loop>().refused;
}

void hp75_restart_doslink(qdq_app& app) {
    if (hp75_machine* m = capricorn_machine(*app.machine.sim)) m->devices.doslink.device.clear();
}

void hp75_write_doslink(qdq_app& app, double) {
    if (hp75_machine* m = capricorn_machine(*app.machine.sim)) m->devices.doslink.device.write();
}

std::string hp75_doslink_trouble(const qdq_app& app) {
    const hp75_machine* m = capricorn_machine(*app.machine.sim);
    return m ? m->devices.doslink.device.trouble() : std::string();
}

// The settings belong to the window, not to the machine, so a new machine has to be given them
// again.
void hp75_devices_bound(qdq_app& app, sim_handle*) { apply(app); }
