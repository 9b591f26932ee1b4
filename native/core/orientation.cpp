/*
 * Tells landscape from portrait by comparing width with height, and shows a wanted orientation by
 * asking for a render size that is the design size of the matching face. The lock is only a stored
 * letter; it has an effect when the locked face is asked for. A partner skin is looked for in
 * folders beside the open skin's own.
 */
#include "core/orientation.h"

#include "base/files.h"
#include "base/text.h"
#include "core/app.h"
#include "core/catalog.h"
#include "core/face_size.h"
#include "face/preflight.h"
#include "face/queries.h"

// A square face counts as landscape, and so does a square live picture below.
char qd_orientation_of(const qd_face& face) { return face.width >= face.height ? 'L' : 'P'; }

char qd_shown_orientation(const Presentation& view) {
    if (view.shown.face) return qd_orientation_of(*view.shown.face);
    const Picture& picture = view.shown.live_pixels;
    return picture.empty() ? 0 : picture.width < picture.height ? 'P' : 'L';
}

// Both faces are known to exist and to differ once qd_has_two_orientations agrees, so whichever is
// not the shown one must be the wanted one. Any letter but the shown face's gives the other face,
// so callers pass only 'L' or 'P'. The pointer is borrowed from the view.
qd_face* face_in(const qdq_app& app, char orientation) {
    if (!orientation || !qd_has_two_orientations(app)) return nullptr;
    const auto& shown = app.view.shown;
    return (qd_orientation_of(*shown.face) == orientation ? shown.face : shown.other_face).get();
}

bool qd_has_two_orientations(const qdq_app& app) {
    const auto& shown = app.view.shown;
    return shown.face && shown.other_face &&
           qd_orientation_of(*shown.face) != qd_orientation_of(*shown.other_face);
}

char qd_standard_orientation(const qdq_app& app) {
    const qd_face* first = app.view.shown.first_face;
    return first ? qd_orientation_of(*first) : 0;
}

void qd_set_orientation_lock(qdq_app& app, char orientation) {
    // With 0 stored, qd_show_locked_face returns false and changes nothing.
    app.view.chosen.orientation_lock = orientation == 'L' || orientation == 'P' ? orientation : 0;
}

bool qd_show_orientation(qdq_app& app, char orientation) {
    const qd_face* face =
        orientation == 'L' || orientation == 'P' ? face_in(app, orientation) : nullptr;
    return face && qd_set_render_size(app, qd_face_design_width(face), qd_face_design_height(face));
}

bool qd_show_locked_face(qdq_app& app) {
    return qd_show_orientation(app, app.view.chosen.orientation_lock);
}

std::optional<std::string> qd_paired_orientation(const qdq_app& app, const std::string& skin_path) {
    const std::string& name = app.skin.kml.model;
    if (!is_model_name(name)) return std::nullopt;
    const std::string folder = folder_of(skin_path);
    // The parent of the skin's folder: "skins/a/a.kml" lies in "skins/a/", and without its last
    // slash that leads to "skins/".
    const std::string beside =
        folder.empty() ? "../" : folder_of(folder.substr(0, folder.size() - 1));
    const auto shown = qd_shown_orientation(app.view) == 'P' ? kml_orientation::vertical
                                                             : kml_orientation::horizontal;
    // The first candidate that passes wins, so the plain name goes before the suffixed ones. A
    // file that fails the preflight, is for another model or has the shown orientation is passed
    // over.
    for (const char* suffix : {"", "-landscape", "-portrait", "-adaptive"}) {
        const std::string path = beside + name + suffix + "/" + name + ".kml";
        std::string message;
        if (!file_exists(path)) continue;
        const auto info = qd_skin_preflight(path, message);
        if (info && equal_ignoring_case(info->model, name) && info->orientation != shown)
            return path;
    }
    return std::nullopt;
}
