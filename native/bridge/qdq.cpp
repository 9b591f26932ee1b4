// The open calculator for windows: convert, forward, return.
#include "bridge/qdq.h"

#include <utility>

#include "core/calculator.h"
#include "core/face_size.h"
#include "core/settings.h"
#include "face/queries.h"
#include "paint/resample.h"

// Ownership passes from the core's pointer to one whose deleter calls qdq_close. The reason for a
// failure goes into the shared settings, not into the handle.
qdq_app_ref qdq_open(const std::string& path) {
    return qdq_app_ref(qd_open(path, settings().open_error).release());
}
// A reference to the shared text: copy it if it must outlast another attempt to open.
const std::string& qdq_open_error() { return settings().open_error; }
void qdq_close(qdq_app* app) { delete app; }

std::string qdq_model(const qdq_app* app) { return app ? qd_active_model(*app) : std::string(); }
std::string qdq_model_title(const qdq_app* app) {
    return app ? catalog_title(app->skin.kml.title, app->skin.kml.model) : std::string();
}
bool qdq_is_hp75(const qdq_app* app) { return app && qd_is_hp75(*app); }

void qdq_tick(qdq_app* app, double seconds) {
    if (app) qd_tick(*app, seconds);
}
// No calculator counts as idle, so a caller need not tick quickly for it.
bool qdq_idle(const qdq_app* app) { return !app || qd_idle(*app); }

// `changed` is written only when something was repainted; otherwise it keeps its old value.
bool qdq_draw(qdq_app* app, qdq_rect* changed) {
    const auto part = app ? qd_draw(*app) : std::nullopt;
    if (part && changed) *changed = {part->x, part->y, part->w, part->h};
    return part.has_value();
}
const uint32_t* qdq_pixels(const qdq_app* app) {
    return app ? app->view.shown.live_pixels.pixels.data() : nullptr;
}
int qdq_width(const qdq_app* app) { return app ? app->view.shown.live_pixels.width : 0; }
int qdq_height(const qdq_app* app) { return app ? app->view.shown.live_pixels.height : 0; }

// None also when either side of the face's design size is 0 or less, so callers may divide by
// both.
std::optional<qdq_size> qdq_shown_design_size(const qdq_app* app) {
    if (!qdq_adaptive(app)) return std::nullopt;
    const auto* face = app->view.shown.face.get();
    const qdq_size size{qd_face_design_width(face), qd_face_design_height(face)};
    if (size.width <= 0 || size.height <= 0) return std::nullopt;
    return size;
}
bool qdq_adaptive(const qdq_app* app) { return app && app->view.shown.face; }
bool qdq_fit(qdq_app* app, int width, int height) {
    return app && qd_set_render_size_fitted(*app, width, height);
}
bool qdq_fit_stretched(qdq_app* app, int width, int height) {
    return app && qd_set_render_size(*app, width, height);
}

// Gives the header's opaque name a body without showing qd_resampler there. Objects are made and
// deleted as qdq_scaler, so the base needs no virtual destructor for this.
struct qdq_scaler : qd_resampler {};
qdq_scaler_ref qdq_scaler_new() { return qdq_scaler_ref(new qdq_scaler); }
void qdq_scaler_free(qdq_scaler* scaler) { delete scaler; }
const uint32_t* qdq_scale(qdq_scaler* scaler, const uint32_t* source, int source_width,
                          int source_height, uint64_t frame, int width, int height) {
    return scaler ? scaler->get(source, source_width, source_height, frame, width, height)
                  : nullptr;
}

// Only a press is passed on. A call with `pressed` false does nothing; the release has to come
// through qdq_pointer_release.
void qdq_pointer(qdq_app* app, int x, int y, bool pressed) {
    if (app && pressed) qd_pointer(*app, x, y);
}
void qdq_pointer_move(qdq_app* app, int x, int y) {
    if (app) qd_pointer_move(*app, x, y);
}
void qdq_pointer_release(qdq_app* app) {
    if (app) qd_pointer_release(*app);
}
// True over switches, keys and printed paper alike, while qdq_skin_control is true for switches
// only.
bool qdq_hover_control(const qdq_app* app, int x, int y) {
    return qdq_skin_control(app, x, y) ||
           (app && (key_at(app->skin.kml, x, y) || on_printed_paper(*app, x, y)));
}
bool qdq_skin_control(const qdq_app* app, int x, int y) {
    return app && switch_at(app->skin.kml, x, y);
}
// A switch that lies on the glass wins, so pressing it does not drag the window.
bool qdq_skin_drag(const qdq_app* app, int x, int y) {
    return app && on_glass(app->skin.kml, x, y) && !qdq_skin_control(app, x, y);
}

// As with the pointer, `pressed` false is ignored. qdq_key_release must follow with the same
// identity.
void qdq_key(qdq_app* app, int identity, int host_key, bool pressed) {
    if (app && pressed) qd_key(*app, identity, host_key);
}
void qdq_key_release(qdq_app* app, int identity) {
    if (app) qd_key_release(*app, identity);
}
