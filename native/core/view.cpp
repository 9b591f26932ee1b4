#include "core/view.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/app.h"
#include "display/pixel_boxes.h"
#include "face/queries.h"
#include "face/transfer.h"

namespace {
// A face that leaves less of the asked size than this fills it, so that no thin border remains.
constexpr int negligible_border = 4;

void start_display(qdq_app& app) {
    auto& build = app.view.shown.build;
    app.view.display =
        SegmentDisplay(app.skin.kml, build.segment_coverage.value_or(qd_segment_coverage{}),
                       std::move(build.annunciator_plane));
}

qd_rect whole(const Picture& picture) { return {0, 0, picture.width, picture.height}; }

// The part of a picture that lies at `place` in the live one.
void copy_part(const Picture& from, const qd_rect& place, Picture& live, const qd_rect& part) {
    const qd_rect box = overlap(overlap(place, part), whole(live));
    if (box.empty()) return;
    for (int y = box.y; y < box.bottom(); ++y) {
        const uint32_t* source = from.pixels.data() + ptrdiff_t{y - place.y} * from.width;
        std::copy_n(source + (box.x - place.x), box.w, Canvas(live).row(y) + box.x);
    }
}

size_t button_of(const kml_t& kml, int key) {
    const auto it = std::find_if(kml.buttons.begin(), kml.buttons.end(),
                                 [&](const auto& button) { return button.number == key; });
    return static_cast<size_t>(it - kml.buttons.begin());
}

qd_rect redrawn(const kml_button_t& button) {
    return {button.redraw.x, button.redraw.y, button.redraw.width, button.redraw.height};
}

// From the bare face up: switches, pressed keys, and what the display shows.
void compose(qdq_app& app, const qd_rect& part) {
    auto& view = app.view;
    auto& live = view.shown.live_pixels;
    copy_part(view.shown.build.face_pixels, whole(live), live, part);
    for (const auto& s : view.shown.build.layout.switches) {
        const auto number = static_cast<size_t>(s.id);
        const int position = view.switches[number];
        if (position != s.default_position && position < s.positions)
            copy_part(view.shown.build.switch_pictures[number][static_cast<size_t>(position)],
                      s.area, live, part);
    }
    for (int key : view.keys_down) {
        const size_t button = button_of(app.skin.kml, key);
        if (const auto* picture = qd_face_press_art(view.shown, button))
            copy_part(*picture, redrawn(app.skin.kml.buttons[button]), live, part);
    }
    view.display.paint(live, part);
}

std::vector<qd_rect> moved_keys(qdq_app& app) {
    std::vector<int> moved;
    auto shown = app.view.keys_down, down = app.machine.keys_down;
    std::sort(shown.begin(), shown.end());
    std::sort(down.begin(), down.end());
    std::set_symmetric_difference(shown.begin(), shown.end(), down.begin(), down.end(),
                                  std::back_inserter(moved));
    app.view.keys_down = app.machine.keys_down;

    std::vector<qd_rect> parts;
    for (int key : moved) {
        const size_t button = button_of(app.skin.kml, key);
        if (qd_face_press_art(app.view.shown, button))
            parts.push_back(redrawn(app.skin.kml.buttons[button]));
    }
    return parts;
}

std::vector<qd_rect> moved_switches(qdq_app& app) {
    std::vector<qd_rect> parts;
    const auto& positions = app.machine.sim->switch_position;
    for (const auto& s : app.view.shown.build.layout.switches)
        if (const auto n = static_cast<size_t>(s.id); positions[n] != app.view.switches[n])
            parts.push_back(s.area);
    app.view.switches = positions;
    return parts;
}
}  // namespace

bool view_open(qdq_app& app, std::string& error) {
    if (app.skin.kml.face_file.empty()) {
        error = app.skin.path + ": the skin names no face";
        return false;
    }
    auto shown = qd_face_open(app.skin.kml, app.skin.path, error);
    if (!shown) return false;
    app.view.shown = std::move(*shown);
    const keymap* known = qd_keymap_find(app.skin.kml.model);
    app.skin.keys = known ? *known : keymap_of_face(*app.view.shown.face);
    start_display(app);
    return true;
}

bool qd_set_render_size(qdq_app& app, int width, int height) {
    auto& shown = app.view.shown;
    if (!shown.face) return false;
    const qd_face* face = qd_face_pick(shown.face.get(), shown.other_face.get(), width, height);
    const bool turned = face != shown.face.get();
    if (!turned && width == shown.live_pixels.width && height == shown.live_pixels.height)
        return true;
    auto build = build_face(*face, width, height, qd_build_options::of(app.skin.kml));
    kml_t moved = app.skin.kml;
    if (!build || !apply_kml(moved, build->layout)) return false;
    app.skin.kml = std::move(moved);
    if (turned) std::swap(shown.face, shown.other_face);
    install(shown, app.skin.kml, std::move(*build));
    start_display(app);
    return true;
}

bool qd_set_render_size_fitted(qdq_app& app, int width, int height) {
    auto& shown = app.view.shown;
    if (!shown.face || width <= 0 || height <= 0) return false;
    const qd_face* face = qd_face_pick(shown.face.get(), shown.other_face.get(), width, height);
    const int design_width = qd_face_design_width(face);
    const int design_height = qd_face_design_height(face);
    const double scale = std::min(double(height) / design_height, double(width) / design_width);
    const auto fitted = [&](int side) { return static_cast<int>(std::lround(side * scale)); };
    if (width - fitted(design_width) < negligible_border &&
        height - fitted(design_height) < negligible_border)
        return qd_set_render_size(app, width, height);
    return qd_set_render_size(app, fitted(design_width), fitted(design_height));
}

std::optional<qd_rect> qd_draw(qdq_app& app) {
    auto& shown = app.view.shown;
    auto parts = moved_keys(app);
    for (const auto& part : moved_switches(app)) parts.push_back(part);
    if (app.machine.display_changed || shown.repaint)
        for (const auto& part : app.view.display.show(app.machine.display)) parts.push_back(part);
    if (shown.repaint) parts = {whole(shown.live_pixels)};
    app.machine.display_changed = false;
    shown.repaint = false;

    qd_rect changed;
    for (const auto& part : parts) {
        compose(app, part);
        changed = around(changed, part);
    }
    changed = overlap(changed, whole(shown.live_pixels));
    if (changed.empty()) return std::nullopt;
    return changed;
}
