/*
 * Gives windows the text of the display, the choice of its font and a picture of the label on the
 * back. The label is found from the model and title of the loaded skin, then turned to its tall or
 * wide variant, and that one identifier serves for asking whether it exists, how large it is and
 * how it looks. Rendering fits it into the window with its proportions kept.
 */
#include "bridge/display.h"

#include <algorithm>

#include "bridge/qdq.h"
#include "core/app.h"
#include "core/display_text.h"
#include "engine/tables.h"
#include "face/back_label.h"

std::string qdq_display_text(const qdq_app* app) {
    return app ? qd_display_text(*app) : std::string();
}

bool qdq_hp41_font_applies(const qdq_app* app) {
    return app && app->machine.sim->platform == platform_coconut;
}
int qdq_hp41_font() { return qd_hp41_font(); }
void qdq_hp41_set_font(qdq_app* app, int index) { qd_hp41_set_font(app, index); }
const char* qdq_hp41_font_name(int index) { return qd_hp41_font_name(index); }
int qdq_hp41_font_find(const std::string& name) { return qd_hp41_font_find(name); }

namespace {
std::string back_label(const qdq_app* app, bool portrait) {
    if (!app) return {};
    const auto& skin = app->skin.kml;
    return qd_back_diagram_orient(qd_back_diagram_id(skin.model, skin.title), portrait);
}
}  // namespace

bool qdq_back_available(const qdq_app* app) {
    return qd_back_diagram_available(back_label(app, false));
}
std::optional<qdq_size> qdq_back_size(const qdq_app* app, bool portrait) {
    const auto size = qd_back_diagram_size(back_label(app, portrait));
    if (!size) return std::nullopt;
    return qdq_size{size->width, size->height};
}
std::optional<qdq_back_picture> qdq_back_render(const qdq_app* app, int width, int height) {
    // A square window counts as wide, for the tall variant needs a height greater than the width.
    const std::string label = back_label(app, height > width);
    const auto size = qd_back_diagram_size(label);
    if (!size || width <= 0 || height <= 0) return std::nullopt;
    // The tighter direction decides: a label of 400 x 200 in a window of 800 x 600 allows 2 across
    // and 3 down, so it is drawn at 2, as 800 x 400. The limits keep extreme windows from giving a
    // vanishing or a huge picture.
    const double scale = std::clamp(
        std::min(double(height) / size->height, double(width) / size->width), 1.0 / 64, 16.0);
    // Rounds to the nearest pixel and keeps at least one.
    const auto side = [&](int length) {
        return std::max(static_cast<int>(length * scale + 0.5), 1);
    };
    auto picture =
        qd_back_diagram_render_view(label, 0, 0, side(size->width), side(size->height), scale);
    if (!picture) return std::nullopt;
    return qdq_back_picture{picture->width, picture->height, std::move(picture->pixels)};
}
