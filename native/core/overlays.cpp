/*
 * Puts a keyboard overlay on the calculator or takes it away, and keeps in app.overlay where it
 * came from. The library is shared through the settings, while the choice belongs to the app.
 * Choices by the user and by modules both go through show(), and the record they leave tells a
 * later change of modules whether it may touch the overlay.
 */
#include "core/overlays.h"

#include <algorithm>
#include <memory>

#include "core/app.h"
#include "core/appearance.h"
#include "core/calculator.h"
#include "core/settings.h"
#include "core/sockets.h"
#include "display/overlay.h"
#include "engine/tables.h"

namespace {

const std::vector<OverlayLibrary::Entry>& entries() { return settings().overlays.entries; }

// An empty overlay means that reading it failed, and the reason is already in error. The choice is
// written last, so after a failure the record still describes the overlay from before.
bool show(qdq_app& app, std::optional<KeyboardOverlay> overlay, OverlayChoice choice,
          std::string& error) {
    if (!overlay) return false;
    if (!qd_set_overlay(app, std::make_shared<const KeyboardOverlay>(std::move(*overlay)), error))
        return false;
    app.overlay = choice;
    return true;
}

}  // namespace

bool qd_overlay_open_library(const std::string& path, std::string& error) {
    auto library = qd_overlay_library_read(path, error);
    if (!library) return false;
    settings().overlays = std::move(*library);
    return true;
}

bool qd_overlay_available(const qdq_app& app) {
    const sim_handle& sim = *app.machine.sim;
    // These machines have overlays even when no library entry fits; for others the library
    // decides.
    if (sim.platform == platform_coconut || sim.arch == arch_capricorn) return true;
    for (size_t index = 0; index < entries().size(); ++index)
        if (qd_overlay_fits(app, index)) return true;
    return false;
}

bool qd_overlay_fits(const qdq_app& app, size_t index) {
    // The range is checked first, so an index past the end simply does not fit.
    return index < entries().size() && entries()[index].fits(qd_active_model(app));
}

// The order is that of the sockets and their files, and the search in found keeps it while
// dropping repeats. The first entry is the one that qd_overlay_modules_changed shows.
std::vector<int> qd_overlay_module_entries(const qdq_app& app) {
    std::vector<int> found;
    for (const auto files_of : sockets().module_overlays)
        for (const std::string& file : files_of(app))
            for (size_t index = 0; index < entries().size(); ++index) {
                const int entry = static_cast<int>(index);
                if (entries()[index].file == file && qd_overlay_fits(app, index) &&
                    std::find(found.begin(), found.end(), entry) == found.end())
                    found.push_back(entry);
            }
    return found;
}

int qd_overlay_choice(const qdq_app& app) {
    // The index counts only while an overlay is on.
    return app.view.chosen.overlay ? app.overlay.index : no_overlay;
}

bool qd_overlay_choose(qdq_app& app, int index, std::string& error) {
    error.clear();
    if (index >= 0)
        return show(app, qd_overlay_load(settings().overlays, static_cast<size_t>(index), error),
                    {index, false, false}, error);
    if (app.view.chosen.overlay && !qd_set_overlay(app, nullptr, error)) return false;
    // Recorded even if there was no overlay to remove: declined keeps modules from bringing theirs
    // until the user chooses an overlay again.
    app.overlay = {no_overlay, false, true};
    return true;
}

bool qd_overlay_choose_text(qdq_app& app, std::string_view file, std::string& error) {
    error.clear();
    if (file.size() > overlay_most_bytes) {
        error = "The file is too large for a keyboard overlay.";
        return false;
    }
    return show(app, qd_overlay_read(file, error), {overlay_given_as_text, false, false}, error);
}

void qd_overlay_modules_changed(qdq_app& app) {
    const auto plugged = qd_overlay_module_entries(app);
    std::string error;  // a module works without its card
    const int shown = qd_overlay_choice(app);
    if (shown != no_overlay) {
        // A module's overlay stays while its entry is still plugged in. If entry 4 is shown and 4
        // and 7 are plugged, nothing changes; if only 7 is left, 4 is removed and 7 takes its
        // place below.
        const bool gone = std::find(plugged.begin(), plugged.end(), shown) == plugged.end();
        if (!app.overlay.by_module || !gone) return;
        if (!qd_set_overlay(app, nullptr, error)) return;
        app.overlay = {};
    }
    if (app.overlay.declined || plugged.empty()) return;
    show(app, qd_overlay_load(settings().overlays, static_cast<size_t>(plugged.front()), error),
         {plugged.front(), true, false}, error);
}
