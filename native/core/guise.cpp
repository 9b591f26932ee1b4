/*
 * Compares the model that a low-power board plays with the guise the view wears, and paints the
 * face anew when they differ. The new guise is loaded completely, then swapped into the view
 * before the rebuild, and swapped back if that fails. Models count from one here, since 0 stands
 * for the board's own keys.
 */
#include "core/guise.h"

#include <utility>

#include "core/app.h"
#include "core/face_size.h"
#include "core/settings.h"
#include "engine/lowpower/lowpower.h"
#include "face/load.h"

namespace {
Guise guise_of(const qdq_app& app, int model) {
    const sim_handle& sim = *app.machine.sim;
    Guise guise;
    guise.model = model + 1;
    if (const auto name = qd_lp_model_name(sim, model); !name.empty())
        guise.look.title = "Rezirorev " + name;
    const lp_guise wanted = qd_lp_guise_face(sim, model);
    if (!wanted.face) return guise;
    if (wanted.labels) guise.look.letters = wanted.labels;
    const std::string& base = app.view.shown.adaptive_base;
    // Only the upright face is reported as missing. Without a landscape one, on() uses the upright
    // face for both orientations.
    bool missing = false;
    guise.look.face = guise_load(base, wanted.face, "", &missing);
    guise.landscape = guise_load(base, wanted.face, "-landscape");
    if (missing) guise.missing = wanted.face;
    return guise;
}
}  // namespace

std::optional<qd_face_guise> Guise::on(char orientation) const {
    if (model <= 0) return std::nullopt;
    qd_face_guise guise = look;
    if (orientation == 'L' && landscape) guise.face = landscape;
    return guise;
}

bool qd_lp_guise_update(qdq_app& app) {
    auto& view = app.view;
    if (!view.shown.face) return false;
    const int played = qd_lp_running(*app.machine.sim);
    const bool wears = qd_lp_guise() && !view.shown.adaptive_base.empty() &&
                       played != qd_lp_own_type(*app.machine.sim);
    const int model = wears ? played + 1 : 0;
    // Host keys press other keys when another model is played.
    const bool labels_change = view.host_keys_shown && view.guise.labelled != played + 1;
    // The guise can stay the same while the labels of the host keys are out of date.
    if (model == view.guise.model && !labels_change) return false;

    Guise next = wears ? guise_of(app, played) : Guise();
    next.labelled = played + 1;
    std::swap(view.guise, next);
    if (view_rebuild(app)) return true;
    // With the old guise back, the next update sees the difference again and makes another
    // attempt.
    std::swap(view.guise, next);
    return false;
}

void qd_lp_guise_retry(qdq_app& app) {
    if (app.view.guise.missing.empty()) return;
    app.view.guise.missing.clear();
    // Matches neither 0 nor a model's number plus one, so the next update cannot take the guise
    // for current.
    app.view.guise.model = -1;
}

void qd_lp_set_guise(bool on) { settings().guise = on; }
bool qd_lp_guise() { return settings().guise; }
