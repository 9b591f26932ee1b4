/*
 * Builds and keeps what a window shows of a skin, be it a drawn face or a set of pictures. Opening
 * a face loads it with its optional second one, paints a first build and installs it; a picture
 * skin is installed from its loaded pictures. Both installs go through the same reset, which gives
 * the build a new serial, copies its pixels into the live picture and forgets the old pressed
 * keys. A face's pressed keys are painted on first request and kept until the next install.
 */
#include "face/presentation.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "base/files.h"
#include "face/load.h"
#include "face/paint.h"
#include "face/pixel_geometry.h"
#include "face/preflight.h"
#include "face/queries.h"
#include "face/skin_pictures.h"
#include "face/transfer.h"

namespace {

// The longer side, in pixels, of a first build that is asked to be small.
constexpr int small_side = 320;

// Returns the first face and puts the second, if the skin names one, into `other`. Null means
// failure, and `other` may be filled even then.
std::unique_ptr<qd_face> load_face_pair(const kml_t& kml, const std::string& path,
                                        std::unique_ptr<qd_face>& other, std::string& message) {
    auto face = qd_face_load_beside(path, kml.face_file, message);
    if (!face) return nullptr;
    if (!kml.image.empty() || !kml.buttons.empty() || kml.digit_count != 0 || kml.paper) {
        message = path + ": a face skin must not also declare images, buttons, a display or paper";
        return nullptr;
    }
    if (!kml.face_file2.empty()) {
        other = qd_face_load_beside(path, kml.face_file2, message);
        if (!other) return nullptr;
        std::string difference;
        if (!qd_face_compatible(face.get(), other.get(), &difference)) {
            message = path + ": " + difference;
            return nullptr;
        }
    }
    // The catalog leaves out such a face; painting it would take minutes.
    for (const qd_face* one : {face.get(), other.get()}) {
        std::string reason;
        // Each face gets a fresh budget. One whose cost cannot be told counts as 0 and passes
        // here; it is left to first_build() to fail on it, so that why_not_shown() can give the
        // reason.
        if (one && !skin_budget().add(qd_face_cost(*one).value_or(0), reason)) {
            message = path + ": " + reason;
            return nullptr;
        }
    }
    // Only the first face is counted. One without digits counts 0 and is refused for a dot matrix.
    const int digits = face->digits ? face->digits->count : 0;
    if (kml.dm_style && (digits < 11 || digits > 12 || face->annunciators.size() > 12)) {
        message = path +
                  ": a dot matrix in place of digits needs a face with 11 or 12 digits and at most "
                  "12 annunciators";
        return nullptr;
    }
    return face;
}

// Tries the reduced size first and falls back to the design size when that is not wanted, not
// possible or fails. A face of 400 by 800 is first built at 160 by 320; one whose longer side is
// 320 or less is not enlarged.
std::optional<qd_face_build> first_build(const qd_face& face, const kml_t& kml, bool small) {
    const int width = qd_face_design_width(&face);
    const int height = qd_face_design_height(&face);
    const qd_build_options options = qd_build_options::of(kml);
    const int larger = std::max(width, height);
    if (small && larger > small_side) {
        const auto shrink = [&](int side) {
            return static_cast<int>(std::lround(static_cast<double>(side) * small_side / larger));
        };
        // A long, narrow face can shrink too far: 100 by 1000 would become 32 by 320, so its
        // design size is used instead.
        if (std::min(shrink(width), shrink(height)) >= qd_smallest_side) {
            if (auto build = build_face(face, shrink(width), shrink(height), options)) return build;
        }
    }
    return build_face(face, width, height, options);
}

// For use after first_build() has failed: it tells a face that is too small from one whose parts
// do not fit, by the design size alone.
std::string why_not_shown(const qd_face& face, const std::string& path) {
    const int smaller = std::min(qd_face_design_width(&face), qd_face_design_height(&face));
    if (smaller < qd_smallest_side) {
        return path +
               ": the face is too small to be shown; it must be at least 64 units wide and "
               "high";
    }
    return path +
           ": the face cannot be shown at its own size; make its digits larger, and the "
           "display large enough for them";
}

// Where an adaptive face lies, other models' faces lie in folders beside its own.
std::string find_adaptive_base(const std::string& folder, const std::string& model) {
    if (model.empty()) return {};
    for (const char* kind : {"-adaptive/", "-old/", "/"}) {
        const std::string name = model + kind;
        // Keeps the unsigned subtraction below from wrapping around.
        if (folder.size() < name.size()) continue;
        const size_t start = folder.size() - name.size();
        // The name must be a whole folder name. For model "x1", "skins/x1-adaptive/" gives
        // "skins/" and "x1/" gives "./", while "skins/ax1/" gives nothing because an "a" comes
        // before the match.
        if (folder.compare(start, name.size(), name) == 0 &&
            (start == 0 || folder[start - 1] == '/')) {
            return start == 0 ? "./" : folder.substr(0, start);
        }
    }
    return {};
}

// Counts from 1. The counter is atomic, so builds installed from different threads get different
// numbers too.
int next_serial() {
    static std::atomic<int> counter{0};
    return ++counter;
}

// Must run before key_of_button or press_pictures are filled, since it empties both. The live
// picture is a copy, so what is drawn into it later leaves the build's own pixels as they were.
void start(qd_face_presentation& presentation, const kml_t& kml, qd_face_build build) {
    presentation.build = std::move(build);
    presentation.layout_serial = next_serial();
    presentation.live_pixels = presentation.build.face_pixels;
    presentation.repaint = true;
    presentation.press_pictures.clear();
    presentation.key_of_button.assign(kml.buttons.size(), std::nullopt);
}

}  // namespace

// Needs presentation.face to be set already, and its keys in the same order as the layout's, as
// one index serves both.
void install(qd_face_presentation& presentation, const kml_t& kml, qd_face_build build) {
    start(presentation, kml, std::move(build));
    const auto& keys = presentation.build.layout.keys;
    for (size_t i = 0; i < keys.size(); i++) {
        // Only keys that look different when pressed are linked to a button; for the others
        // qd_face_press_art() returns null. Of several buttons with the same number the first one
        // is taken.
        const bool changes = keys[i].overlaid || presentation.face->keys[i].pressed_art;
        for (size_t button = 0; changes && button < kml.buttons.size(); button++) {
            if (kml.buttons[button].number != keys[i].code) continue;
            presentation.key_of_button[button] = i;
            break;
        }
    }
}

// Moves the canvas, the switch pictures and the pressed keys out of the skin, but leaves its
// segment atlas and annunciators there for the caller.
void install(qd_face_presentation& presentation, const kml_t& kml, qd_png_skin& skin) {
    qd_face_build build;
    build.face_pixels = std::move(skin.canvas);
    build.switch_pictures = std::move(skin.switch_pictures);
    qd_face_layout& layout = build.layout;
    layout.width = build.face_pixels.width;
    layout.height = build.face_pixels.height;
    for (size_t number = 0; number < kml.switches.size(); ++number) {
        const auto& control = kml.switches[number];
        if (!control) continue;
        qd_layout_switch placed;
        placed.id = static_cast<int>(number);
        placed.rect =
            placed.area = {control->offset.x, control->offset.y, control->size.w, control->size.h};
        placed.positions = static_cast<int>(control->positions.size());
        placed.default_position = control->default_position;
        layout.switches.push_back(placed);
    }
    start(presentation, kml, std::move(build));
    for (size_t button = 0; button < skin.pressed_buttons.size(); ++button) {
        if (skin.pressed_buttons[button].empty()) continue;
        // Here the value only marks that a picture exists; it is no index into the layout's keys,
        // which this install leaves empty. That works because the picture is stored at once, so
        // qd_face_press_art() finds it before it would look up a key.
        presentation.key_of_button[button] = button;
        presentation.press_pictures[button] = std::move(skin.pressed_buttons[button]);
    }
}

std::optional<qd_face_presentation> qd_face_open(kml_t& kml, const std::string& path,
                                                 std::string& message, bool small) {
    qd_face_presentation presentation;
    presentation.face = load_face_pair(kml, path, presentation.other_face, message);
    if (!presentation.face) return std::nullopt;
    const qd_face& face = *presentation.face;
    // Points at the face itself, not at the member that owns it, so it stays valid when the
    // presentation is moved to the caller.
    presentation.first_face = &face;

    auto build = first_build(face, kml, small);
    if (!build) {
        message = why_not_shown(face, path);
        return std::nullopt;
    }
    // Has to come before install(), which moves the build away and sizes key_of_button by the
    // skin's buttons.
    if (!apply_kml(kml, build->layout)) {
        message = path +
                  ": a skin has room for annunciators 0 to 15 only; number the face's "
                  "annunciators accordingly";
        return std::nullopt;
    }
    install(presentation, kml, std::move(*build));

    const std::string folder = folder_of(path);
    presentation.adaptive_base = find_adaptive_base(folder, kml.model);
    const std::string basic = "/" + kml.model + "-basic/";
    // The added slash lets a folder at the very start of the path match as well: "x1-basic/"
    // becomes "/x1-basic/", while "ax1-basic/" still does not match.
    const std::string rooted = "/" + folder;
    const bool is_basic = rooted.size() >= basic.size() &&
                          rooted.compare(rooted.size() - basic.size(), basic.size(), basic) == 0;
    presentation.labels_available = !face.keys.empty() && !is_basic;
    return presentation;
}

// The picture belongs to the presentation and is gone after the next install. Null means that the
// button has no pressed look of its own.
const Picture* qd_face_press_art(qd_face_presentation& presentation, size_t button) {
    if (button >= presentation.key_of_button.size() || !presentation.key_of_button[button]) {
        return nullptr;
    }
    const auto cached = presentation.press_pictures.find(button);
    if (cached != presentation.press_pictures.end()) return &cached->second;

    const qd_face_layout& layout = presentation.build.layout;
    const qd_layout_key& key = layout.keys[*presentation.key_of_button[button]];
    if (key.cover.empty()) return nullptr;
    Picture picture(key.cover.w, key.cover.h);
    // The canvas begins at the cover's corner, so the key is painted at its place in the layout
    // and still lands in this small picture.
    const Canvas canvas(picture, key.cover.x, key.cover.y);
    if (!qd_face_paint_key(*presentation.face, layout, key.code, canvas)) {
        presentation.key_of_button[button].reset();  // not tried again
        return nullptr;
    }
    return &presentation.press_pictures.emplace(button, std::move(picture)).first->second;
}

std::optional<qd_segment_coverage> qd_face_segment_coverage(
    const qd_face_presentation& presentation, int width, int height) {
    if (width <= 0 || height <= 0 || !presentation.face) return std::nullopt;
    // Works on a copy in which only the digit cell's size changes, so that coverage can be had for
    // another size without touching the build.
    qd_face_layout layout = presentation.build.layout;
    layout.digit_cell.w = width;
    layout.digit_cell.h = height;
    return polygon_coverage(layout);
}

// Draws into live_pixels only. The painted ink serves as a mask: its alpha is used and its own
// colour is replaced by `colour`. Nothing is erased first, so drawing twice makes soft edges
// stronger.
bool qd_face_matrix_annunciator(qd_face_presentation& presentation, int number, uint32_t colour) {
    if (!presentation.face || !presentation.face->matrix) return false;
    const qd_face_layout& layout = presentation.build.layout;
    const auto found =
        std::find_if(layout.annunciators.begin(), layout.annunciators.end(),
                     [&](const qd_layout_annunciator& one) { return one.id == number; });
    if (found == layout.annunciators.end() || found->rect.empty()) return false;

    Picture ink(found->rect.w, found->rect.h);
    // The painter takes the place in the list, which need not equal the annunciator's id.
    const auto index = static_cast<size_t>(found - layout.annunciators.begin());
    if (!qd_face_paint_annunciator(*presentation.face, layout, index, ink)) return false;
    // An annunciator's box is relative to the display, the live picture to the whole face.
    const int left = layout.display_rect.x + found->rect.x;
    const int top = layout.display_rect.y + found->rect.y;
    Picture& live = presentation.live_pixels;
    for (int y = std::max(0, -top); y < ink.height && top + y < live.height; y++) {
        for (int x = std::max(0, -left); x < ink.width && left + x < live.width; x++) {
            const uint32_t alpha = ink.pixels[static_cast<size_t>(y * ink.width + x)] >> 24;
            if (alpha == 0) continue;
            uint32_t& pixel =
                live.pixels[static_cast<size_t>(top + y) * static_cast<size_t>(live.width) +
                            static_cast<size_t>(left + x)];
            // The result is opaque whatever was there before. With alpha 128, a channel going from
            // 0 towards 255 becomes (255 * 128 + 127) / 255 = 128.
            uint32_t blended = 0xFF000000;
            for (int shift : {16, 8, 0}) {
                const uint32_t old = pixel >> shift & 0xFF;
                const uint32_t ink_part = colour >> shift & 0xFF;
                blended |= ((old * (255 - alpha) + ink_part * alpha + 127) / 255) << shift;
            }
            pixel = blended;
        }
    }
    return true;
}
