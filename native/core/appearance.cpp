/*
 * Reads and changes the choices about the face that are kept in the calculator's view, then has
 * view_rebuild paint it with them. Magnifying has one slot for each orientation, picked by the
 * orientation that is shown. The compact form and the overlay are tried first and put back when
 * view_rebuild refuses them; the other setters ignore its answer.
 */
#include "core/appearance.h"

#include <algorithm>
#include <utility>

#include "core/app.h"
#include "core/face_size.h"
#include "core/host_keys.h"
#include "core/orientation.h"
#include "display/overlay.h"
#include "face/queries.h"

namespace {
constexpr size_t most_labels = 96;

void switch_compact(qdq_app& app, bool on) {
    qd_face_set_compact(app.view.shown.face.get(), on);
    qd_face_set_compact(app.view.shown.other_face.get(), on);
}

// Goes through the key's bindings in order, passing over host keys without a cap and a cap equal
// to the first. Caps "", "A", "A", "B", "C" give the name "A" and the second "B"; "C" is not
// looked at.
qd_key_label label_for(const qdq_app& app, int code) {
    qd_key_label label{code, {}, {}};
    for (const int host_key : qd_key_bindings(app, code)) {
        const std::string cap = qd_keymap_host_cap(host_key);
        if (cap.empty() || cap == label.name) continue;
        if (label.name.empty()) {
            label.name = cap;
        } else {
            label.second = cap;
            break;
        }
    }
    return label;
}
}  // namespace

bool qd_magnify(const qdq_app& app) {
    return app.view.chosen.magnify[magnify_slot(qd_shown_orientation(app.view))];
}

void qd_set_magnify(qdq_app& app, bool on) {
    app.view.chosen.magnify[magnify_slot(qd_shown_orientation(app.view))] = on;
    view_rebuild(app);
}

// The letter is tested first, so that magnify_slot is asked for L or P alone; any other letter
// reads as off.
bool qd_magnify_orientation(const qdq_app& app, char orientation) {
    return (orientation == 'L' || orientation == 'P') &&
           app.view.chosen.magnify[magnify_slot(orientation)];
}

// The orientation on show goes through qd_set_magnify, as it has to be painted again. The other
// one is just stored.
void qd_set_magnify_orientation(qdq_app& app, char orientation, bool on) {
    if (orientation == qd_shown_orientation(app.view))
        qd_set_magnify(app, on);
    else if (orientation == 'L' || orientation == 'P')
        app.view.chosen.magnify[magnify_slot(orientation)] = on;
}

bool qd_has_compact(const qdq_app& app) {
    const auto& shown = app.view.shown;
    return shown.face && shown.face->crop && (!shown.other_face || shown.other_face->crop);
}

bool qd_compact(const qdq_app& app) { return app.view.shown.face && app.view.shown.face->compact; }

// On failure both faces are switched back, but what was dropped from kept is not restored here.
void qd_set_compact(qdq_app& app, bool on) {
    if (!qd_has_compact(app) || qd_compact(app) == on) return;
    app.view.shown.kept.drop();
    switch_compact(app, on);
    if (!view_rebuild(app)) switch_compact(app, !on);
}

bool qd_has_keymap_labels(const qdq_app& app) {
    return app.view.shown.face && app.view.shown.labels_available;
}

bool qd_keymap_labels(const qdq_app& app) { return app.view.host_keys_shown; }

void qd_set_keymap_labels(qdq_app& app, bool on) {
    if (!qd_has_keymap_labels(app) || app.view.host_keys_shown == on) return;
    app.view.host_keys_shown = on;
    view_rebuild(app);
}

void qd_keymap_labels_refresh(qdq_app& app) {
    if (app.view.host_keys_shown) view_rebuild(app);
}

std::vector<qd_key_label> host_key_labels(const qdq_app& app) {
    std::vector<qd_key_label> labels;
    std::vector<int> codes;
    for (const kml_button_t& button : app.skin.kml.buttons)
        if (!button.is_virtual) codes.push_back(button.number);
    // The paper button gets a label even if the skin has no such button, and not twice if it has.
    if (std::find(codes.begin(), codes.end(), qd_paper_button_code) == codes.end())
        codes.push_back(qd_paper_button_code);
    for (const int code : codes) {
        // Counts labels, not buttons: a key without a host key takes no room.
        if (labels.size() == most_labels) break;
        if (auto label = label_for(app, code); !label.name.empty())
            labels.push_back(std::move(label));
    }
    return labels;
}

bool qd_set_overlay(qdq_app& app, std::shared_ptr<const KeyboardOverlay> overlay,
                    std::string& message) {
    message.clear();
    const auto& shown = app.view.shown;
    if (!shown.face) {
        message = "Overlays need an adaptive skin.";
        return false;
    }
    for (const auto* face : {shown.face.get(), shown.other_face.get()})
        if (overlay && face && !qd_overlay_fonts_cover(*overlay, *face, message)) return false;
    // After the swap the parameter holds the former overlay, so the same swap below brings it
    // back.
    std::swap(app.view.chosen.overlay, overlay);
    if (view_rebuild(app)) return true;
    std::swap(app.view.chosen.overlay, overlay);
    message = "This skin's faceplate cannot take an overlay.";
    return false;
}
