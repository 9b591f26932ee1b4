/*
 * Keeps the live picture in step with the machine by redrawing only the rectangles that changed.
 * For each frame qd_draw collects them from the keys, the switches and the layers, and then builds
 * each one anew from the bare face upwards. The view remembers the keys and switches as they were
 * last drawn; comparing these with the machine finds the moves and updates the memory, so this has
 * to come before the painting. Opening a skin goes from its face or pictures to its key map and
 * last to the display, which is made from what was loaded.
 */
#include "core/view.h"

#include <algorithm>
#include <utility>

#include "base/files.h"
#include "core/app.h"
#include "core/display_text.h"
#include "core/orientation.h"
#include "core/settings.h"
#include "core/sockets.h"
#include "display/bitmap_display.h"
#include "display/pixel_boxes.h"
#include "face/load.h"

namespace {
qd_rect whole(const Picture& picture) { return {0, 0, picture.width, picture.height}; }

// The part of a picture that lies at `place` in the live one.
void copy_part(const Picture& from, const qd_rect& place, Picture& live, const qd_rect& part) {
    // Cut to the place, the part asked for and the live picture, but not to `from`, which must
    // therefore be at least as large as its place.
    const qd_rect box = overlap(overlap(place, part), whole(live));
    if (box.empty()) return;
    for (int y = box.y; y < box.bottom(); ++y) {
        // Rows are counted from the top of the place: with the place at y 100, row 110 of the live
        // picture comes from row 10 of the source.
        const uint32_t* source = from.pixels.data() + ptrdiff_t{y - place.y} * from.width;
        std::copy_n(source + (box.x - place.x), box.w, Canvas(live).row(y) + box.x);
    }
}

// Gives the number of buttons when no button has this key. Callers ask qd_face_press_art first and
// use the index only if that finds a picture.
size_t button_of(const kml_t& kml, int key) {
    const auto it = std::find_if(kml.buttons.begin(), kml.buttons.end(),
                                 [&](const auto& button) { return button.number == key; });
    return static_cast<size_t>(it - kml.buttons.begin());
}

qd_rect redrawn(const kml_button_t& button) {
    return {button.redraw.x, button.redraw.y, button.redraw.width, button.redraw.height};
}

// Painted in this order, so a later layer covers an earlier one where they meet. Those from the
// sockets follow and lie on top.
constexpr PictureLayer own_layers[] = {
    {digits_changed, digits_paint}, {dots_changed, dots_paint}, {paper_changed, paper_paint}};

template <class Use>
void for_each_layer(Use use) {
    std::ranges::for_each(own_layers, use);
    std::ranges::for_each(sockets().picture_layers, use);
}

// From the bare face up: switches, pressed keys, and the layers over them.
void compose(qdq_app& app, const qd_rect& part) {
    auto& view = app.view;
    auto& live = view.shown.live_pixels;
    // Starting from the bare face wipes out what was drawn in this part before, such as a key that
    // has been released since.
    copy_part(view.shown.build.face_pixels, whole(live), live, part);
    for (const auto& s : view.shown.build.layout.switches) {
        const auto number = static_cast<size_t>(s.id);
        // The position as remembered in the view, not the machine's. A switch in its default
        // position gets no picture of its own, and a position beyond those of the layout is not
        // drawn.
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
    for_each_layer([&](const PictureLayer& layer) { layer.paint(app, part); });
}

// In order: those that are held, and those that the machine keeps down by itself.
std::vector<int> keys_drawn_down(const qdq_app& app) {
    const sim_handle& sim = *app.machine.sim;
    std::vector<int> down = app.machine.keys_down;
    // A simulator may lack this operation; then only the held keys count.
    if (const auto latched = sim.ops->key_latched)
        for (const auto& button : app.skin.kml.buttons)
            if (latched(sim, button.number)) down.push_back(button.number);
    // A key can be both held and latched. Sorting brings the two together for removal, and the
    // comparison in moved_keys needs sorted lists too.
    std::ranges::sort(down);
    const auto twice = std::ranges::unique(down);
    down.erase(twice.begin(), twice.end());
    return down;
}

// Finds the keys that are in just one of the two lists: from 3 and 5 to 5 and 7, the keys 3 and 7
// have moved. The new list replaces the old one, so a second call finds nothing until a key moves
// again.
std::vector<qd_rect> moved_keys(qdq_app& app) {
    std::vector<int> moved, down = keys_drawn_down(app);
    std::ranges::set_symmetric_difference(app.view.keys_down, down, std::back_inserter(moved));
    app.view.keys_down = std::move(down);

    std::vector<qd_rect> parts;
    for (int key : moved) {
        const size_t button = button_of(app.skin.kml, key);
        // A key without a picture of its pressed state looks the same either way and needs no
        // redrawing.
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
    // Stored only after the loop, which compares against the old positions.
    app.view.switches = positions;
    return parts;
}

// Pictures do not name their keys. The calculator's own face does, which lies in the catalog: in a
// folder beside theirs, while nobody has read that.
keymap keymap_of_own_face(const Skin& skin) {
    const std::string& model = skin.kml.model;
    const auto* own = catalog_find(settings().catalog, model);
    const std::string path =
        own ? own->skin : folder_of(skin.path) + "../" + model + "/" + model + ".kml";
    // The errors are dropped on purpose: without a face to read, the skin still opens, with an
    // empty key map.
    std::string ignored;
    const auto kml = read_kml_file(path, ignored);
    const auto face = kml ? qd_face_load_beside(path, kml->face_file, ignored) : nullptr;
    return face ? keymap_of_face(*face) : keymap();
}
}  // namespace

std::vector<qd_rect> digits_changed(qdq_app& app) {
    auto& display = app.view.display;
    // A repaint sets the font again, and this must come before has_font is asked below.
    if (app.view.shown.repaint) display.set_font(display_font(app));
    // Both flags are still set here because qd_draw clears them only after asking all the layers.
    if (!app.machine.display_changed && !app.view.shown.repaint) return {};
    if (!display.has_font()) return display.show(app.machine.display);
    return display.show(app.machine.display,
                        qd_display_places(*app.machine.sim, app.machine.display));
}

void digits_paint(qdq_app& app, const qd_rect& part) {
    app.view.display.paint(app.view.shown.live_pixels, part);
}

bool view_start_display(Skin& skin, Presentation& view) {
    if (!view.pictures) {
        auto& build = view.shown.build;
        // A copy, so that the skin keeps its digit count when the display is made without digits.
        kml_t shown = skin.kml;
        if (shown.dm_style) shown.digit_count = 0;  // dots take the place of the digits
        view.display = SegmentDisplay(shown, build.segment_coverage.value_or(qd_segment_coverage{}),
                                      std::move(build.annunciator_plane));
        return true;
    }
    // Pictures without digits are no failure; the display stays as it is.
    if (skin.kml.digit_count == 0) return true;
    const bool magnify = view.chosen.magnify[magnify_slot(qd_shown_orientation(view))];
    auto display = qd_bitmap_display(skin.kml, view.pictures->segment_atlas,
                                     view.pictures->annunciators, magnify);
    if (display) view.display = std::move(*display);
    return display.has_value();
}

bool view_open(Skin& skin, Presentation& view, std::string& error) {
    if (!skin.kml.face_file.empty()) {
        // The face goes into the view only once it is open, so a failure leaves the former one in
        // place.
        auto shown = qd_face_open(skin.kml, skin.path, error);
        if (!shown) return false;
        view.shown = std::move(*shown);
    } else if (skin.kml.image.empty()) {
        error = skin.path + ": the skin names no face and no picture";
        return false;
    } else {
        view.pictures = qd_load_png_skin(skin.kml, skin.path, error);
        if (!view.pictures) {
            error = skin.path + ": " + error;
            return false;
        }
        // The glass is painted onto the canvas before the pictures are installed, so that they are
        // installed with it.
        qd_bitmap_glass(skin.kml, view.pictures->canvas);
        install(view.shown, skin.kml, *view.pictures);
    }
    // A map known for the model comes first, then one from the open face, and last one from the
    // face that belongs to the model.
    const keymap* known = qd_keymap_find(skin.kml.model);
    if (known)
        skin.keys = *known;
    else if (view.shown.face)
        skin.keys = keymap_of_face(*view.shown.face);
    else
        skin.keys = keymap_of_own_face(skin);
    if (view_start_display(skin, view)) return true;
    error = skin.path + ": the skin's display has no segments that can be shown";
    return false;
}
bool view_open(qdq_app& app, std::string& error) { return view_open(app.skin, app.view, error); }

std::optional<qd_rect> qd_draw(qdq_app& app) {
    auto& shown = app.view.shown;
    auto parts = moved_keys(app);
    const auto add = [&](const std::vector<qd_rect>& more) {
        parts.insert(parts.end(), more.begin(), more.end());
    };
    add(moved_switches(app));
    for_each_layer([&](const PictureLayer& layer) { add(layer.changed(app)); });
    // The layers are asked even when everything is to be repainted, because asking also updates
    // them, as digits_changed does with its font.
    if (shown.repaint) parts = {whole(shown.live_pixels)};
    app.machine.display_changed = false;
    shown.repaint = false;

    qd_rect changed;
    for (const auto& part : parts) {
        // Each part is composed by itself, but the result is one box around them all: parts 10
        // wide at x 0 and x 90 are reported as one 100 wide.
        compose(app, part);
        changed = around(changed, part);
    }
    changed = overlap(changed, whole(shown.live_pixels));
    if (changed.empty()) return std::nullopt;
    return changed;
}
