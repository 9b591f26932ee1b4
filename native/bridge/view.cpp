/*
 * Answers how a calculator's face is shown and changes it through the core, with false, 0 or
 * nothing when there is no calculator. The last two functions need none: they decide whether a
 * window keeps the face's proportions and work out its size while it is dragged.
 */
#include "bridge/view.h"

#include "bridge/qdq.h"
#include "core/app.h"
#include "core/appearance.h"
#include "core/orientation.h"
#include "core/proportions.h"
#include "face/queries.h"

bool qdq_has_two_orientations(const qdq_app* app) { return app && qd_has_two_orientations(*app); }
char qdq_shown_orientation(const qdq_app* app) { return app ? qd_shown_orientation(app->view) : 0; }
std::optional<qdq_size> qdq_alt_design_size(const qdq_app* app) {
    // A missing calculator leaves here too, which is why app can be followed below without a check
    // of its own.
    if (!qdq_has_two_orientations(app)) return std::nullopt;
    const auto* other = app->view.shown.other_face.get();
    return qdq_size{qd_face_design_width(other), qd_face_design_height(other)};
}
bool qdq_show_orientation(qdq_app* app, char orientation) {
    return app && qd_show_orientation(*app, orientation);
}
char qdq_orientation_lock(const qdq_app* app) {
    return app ? app->view.chosen.orientation_lock : 0;
}
void qdq_set_orientation_lock(qdq_app* app, char orientation) {
    if (app) qd_set_orientation_lock(*app, orientation);
}

bool qdq_magnify(const qdq_app* app) { return app && qd_magnify(*app); }
void qdq_set_magnify(qdq_app* app, bool on) {
    if (app) qd_set_magnify(*app, on);
}
bool qdq_has_compact(const qdq_app* app) { return app && qd_has_compact(*app); }
bool qdq_compact(const qdq_app* app) { return app && qd_compact(*app); }
void qdq_set_compact(qdq_app* app, bool on) {
    if (app) qd_set_compact(*app, on);
}

bool qdq_keymap_labels_available(const qdq_app* app) { return app && qd_has_keymap_labels(*app); }
bool qdq_keymap_labels(const qdq_app* app) { return app && qd_keymap_labels(*app); }
void qdq_set_keymap_labels(qdq_app* app, bool on) {
    if (app) qd_set_keymap_labels(*app, on);
}

bool qdq_keep_proportions(bool adaptive, bool setting, bool control_held) {
    // Control inverts the setting: on and held gives false, off and held gives true. A face that
    // is not adaptive keeps its proportions in either case.
    return !adaptive || setting != control_held;
}
bool qdq_aspect_fit(qdq_window_shape& window, qdq_edge dragged) {
    // Filled by position, so the order must stay that of WindowShape's fields.
    WindowShape shape{window.width,         window.height,        window.chrome_width,
                      window.chrome_height, window.design_width,  window.design_height,
                      window.minimum_width, window.minimum_height};
    // The edge goes over as its bare number, so the values of qdq_edge must agree with those that
    // fit_to_design expects.
    if (!fit_to_design(shape, static_cast<int>(dragged))) return false;
    window.width = shape.width;
    window.height = shape.height;
    return true;
}
