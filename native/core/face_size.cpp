/*
 * Builds the face's picture for a size and puts it on the screen once it is complete. face_for
 * picks the face, build makes a Candidate with its own kml, and show installs both, so a failed
 * build leaves the screen and the skin as they were. Beside the shown picture there is room for
 * one spare in `kept`: the one just replaced, or one that qd_paint_ahead began. qd_set_render_size
 * takes the spare when face, size and magnification match.
 */
#include "core/face_size.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/app.h"
#include "core/appearance.h"
#include "core/orientation.h"
#include "display/overlay.h"
#include "face/geometry.h"
#include "face/queries.h"
#include "face/transfer.h"

namespace {
// A face that leaves less of the asked size than this fills it, so that no thin border remains.
constexpr int negligible_border = 4;

// Chosen for each orientation apart, so it goes by the face and not by the window's size.
bool magnified(const qdq_app& app, const qd_face& face) {
    return app.view.chosen.magnify[magnify_slot(qd_orientation_of(face))];
}

// All that decides how a face looks besides its size. The lambda captures `overlay` by value,
// because the options are returned and used after this call has ended.
qd_build_options look_of(const qdq_app& app, const qd_face& face) {
    const Presentation& view = app.view;
    auto options = qd_build_options::of(app.skin.kml);
    options.magnify = magnified(app, face);
    if (const auto overlay = view.chosen.overlay)
        options.overlay = [overlay](const qd_face& under, qd_face_layout& layout) {
            return qd_overlay_apply(*overlay, under, layout);
        };
    options.guise = view.guise.on(qd_orientation_of(face));
    if (view.host_keys_shown) options.labels = host_key_labels(app);
    return options;
}

// A build of the face and the skin as it is with it.
struct Candidate {
    qd_face_build build;
    kml_t kml;
};
// Works on a copy of the kml, since apply_kml may fail; the skin in use is replaced later, in
// show.
std::optional<Candidate> build(const qdq_app& app, const qd_face& face, int width, int height,
                               Picture painted = {}) {
    auto made = build_face(face, width, height, look_of(app, face), std::move(painted));
    if (!made) return std::nullopt;
    Candidate candidate{std::move(*made), app.skin.kml};
    if (!apply_kml(candidate.kml, candidate.build.layout)) return std::nullopt;
    return candidate;
}

// The kml goes in first, as install is handed the skin's own. The display starts last, on the new
// face.
void show(qdq_app& app, Candidate candidate) {
    app.skin.kml = std::move(candidate.kml);
    install(app.view.shown, app.skin.kml, std::move(candidate.build));
    view_start_display(app.skin, app.view);
}

// What is on the screen may be wanted again, unless the picture for the other orientation is.
void keep_picture(qdq_app& app, int width, int height) {
    // Must run before the faces are swapped and the new build is installed: it notes the old face
    // and size and moves the old pixels out.
    auto& shown = app.view.shown;
    auto& kept = shown.kept;
    // A 800x480 picture painted ahead thus survives a resize from 480x800 to 500x820, and is still
    // there when the window is turned.
    if (kept.painted_ahead && (kept.height < kept.width) != (height < width)) return;
    kept.drop();
    kept.face = shown.face.get();
    kept.width = shown.live_pixels.width;
    kept.height = shown.live_pixels.height;
    kept.magnify = magnified(app, *shown.face);
    kept.pixels = std::move(shown.build.face_pixels);
}

bool is_shown(const qd_face_presentation& shown, const qd_face* face, int width, int height) {
    return face == shown.face.get() && width == shown.live_pixels.width &&
           height == shown.live_pixels.height;
}
}  // namespace

qd_face* face_for(const qdq_app& app, int width, int height) {
    const auto& shown = app.view.shown;
    // When face_in has none for the lock, the size decides.
    if (auto* locked = face_in(app, app.view.chosen.orientation_lock)) return locked;
    return qd_face_pick(shown.face.get(), shown.other_face.get(), width, height);
}

bool qd_set_render_size(qdq_app& app, int width, int height) {
    auto& shown = app.view.shown;
    const qd_face* face = face_for(app, width, height);
    if (!face) return false;
    if (is_shown(shown, face, width, height)) return true;
    Picture painted;
    // A spare taken here is used up, even if the build then fails.
    if (shown.kept.shows(*face, width, height, magnified(app, *face))) painted = shown.kept.take();
    auto candidate = build(app, *face, width, height, std::move(painted));
    if (!candidate) return false;
    // Not before the build has succeeded, because this takes the pixels away from the shown
    // picture.
    keep_picture(app, width, height);
    if (face != shown.face.get()) std::swap(shown.face, shown.other_face);
    show(app, std::move(*candidate));
    return true;
}

std::optional<FacePlace> qd_face_rect(const qdq_app& app, int width, int height) {
    const qd_face* face = face_for(app, width, height);
    if (!face || std::min(width, height) < qd_smallest_side ||
        std::max(width, height) > qd_largest_side)
        return std::nullopt;
    const qd_face_xform xform = resolve_xform(*face, width, height);
    // The left and top edges of a cropped face are those of its crop, scaled.
    const bool cropped = face->compact && face->crop;
    const double left = xform.offset_x + (cropped ? face->crop->x * xform.scale_x : 0);
    const double top = xform.offset_y + (cropped ? face->crop->y * xform.scale_y : 0);
    const auto pixel = [](double at) { return static_cast<int>(std::lround(at)); };
    // Edges are rounded, not lengths. A face from 10.4 that is 100.3 wide ends at 110.7: x is 10,
    // the right edge 111, the width 101. Rounding the width by itself would give 100 and end one
    // pixel short.
    const int x = pixel(left), y = pixel(top);
    return FacePlace{{x, y, pixel(qd_face_design_width(face) * xform.scale_x + left) - x,
                      pixel(qd_face_design_height(face) * xform.scale_y + top) - y},
                     qd_orientation_of(*face)};
}

bool qd_set_render_size_fitted(qdq_app& app, int width, int height) {
    const qd_face* face = face_for(app, width, height);
    if (!face || width <= 0 || height <= 0) return false;
    const int design_width = qd_face_design_width(face);
    const int design_height = qd_face_design_height(face);
    // The tighter side decides. A 400x800 design in 500x900 gets the scale 1.125, not 1.25, and
    // becomes 450x900.
    const double scale = std::min(double(height) / design_height, double(width) / design_width);
    const auto fitted = [&](int side) { return static_cast<int>(std::lround(side * scale)); };
    // The same design in 452x900 leaves a border of 2, so it is stretched to the full size.
    if (width - fitted(design_width) < negligible_border &&
        height - fitted(design_height) < negligible_border)
        return qd_set_render_size(app, width, height);
    return qd_set_render_size(app, fitted(design_width), fitted(design_height));
}

bool view_rebuild(qdq_app& app) {
    auto& shown = app.view.shown;
    // The spare was painted with the choices before, and its match looks at face, size and
    // magnification, not at the overlay or the labels.
    shown.kept.drop();
    if (!shown.face) {
        shown.repaint = true;
        return view_start_display(app.skin, app.view);
    }
    auto candidate = build(app, *shown.face, shown.live_pixels.width, shown.live_pixels.height);
    if (candidate) show(app, std::move(*candidate));
    return candidate.has_value();
}

bool qd_paint_ahead(qdq_app& app, int width, int height, bool soon) {
    auto& shown = app.view.shown;
    const qd_face* face = face_for(app, width, height);
    if (!face || std::min(width, height) < qd_smallest_side ||
        is_shown(shown, face, width, height) ||
        qd_render_size_kept(app, width, height) != kept_size::no)
        return false;
    auto& kept = shown.kept;
    // There is room for one, so the former spare goes even if the new job cannot start.
    kept.drop();
    kept.job = qd_paint_job::start(*face, width, height, look_of(app, *face), soon);
    if (!kept.job) return false;
    kept.face = face;
    kept.width = width;
    kept.height = height;
    kept.magnify = magnified(app, *face);
    // Lets keep_picture spare it while the window stays in the other orientation.
    kept.painted_ahead = true;
    return true;
}

kept_size qd_render_size_kept(const qdq_app& app, int width, int height) {
    const auto& kept = app.view.shown.kept;
    const qd_face* face = face_for(app, width, height);
    if (!face || !kept.shows(*face, width, height, magnified(app, *face))) return kept_size::no;
    // A picture without a job, such as one that was on the screen, is ready at once.
    return kept.job && !kept.job->done() ? kept_size::in_work : kept_size::ready;
}
