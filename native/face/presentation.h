// What a window shows of a face, from opening its skin to the picture of a pressed key.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "face/build.h"
#include "face/kept_picture.h"
#include "face/png_skin.h"

// What a window shows of a face: its faces, the installed build, and pictures made from it.
struct qd_face_presentation {
    std::unique_ptr<qd_face> face;        // shown; none for a skin made of pictures
    std::unique_ptr<qd_face> other_face;  // for the other orientation
    const qd_face* first_face = nullptr;  // of the two, the one that the skin names first

    qd_face_build build;
    Picture live_pixels;    // the face with the display drawn into it
    int layout_serial = 0;  // a new number for every installed build
    bool repaint = false;

    std::string adaptive_base;  // the folder above the face's own, where other models' faces lie
    bool labels_available = false;  // host-key labels may be drawn on this face

    std::vector<std::optional<size_t>> key_of_button;  // only keys that look different when pressed
    std::map<size_t, Picture> press_pictures;          // by button, painted when first asked for

    qd_kept_picture kept;  // dropped before anything about the faces changes
};

// Shows a build of `presentation.face` in place of the previous one. The skin must have taken its
// layout before (apply_kml).
void install(qd_face_presentation& presentation, const kml_t& kml, qd_face_build build);

// Opens the face that a skin names, at its own size, and gives the skin its layout. `small` builds
// it at most 320 pixels large, for a first quick picture.
std::optional<qd_face_presentation> qd_face_open(kml_t& kml, const std::string& path,
                                                 std::string& message, bool small = false);

// Shows a skin made of pictures. It takes them over, except for those that the display is made
// from.
void install(qd_face_presentation& presentation, const kml_t& kml, qd_png_skin& skin);

// The pressed key, of the size of its redraw area; null for a button that does not change.
const Picture* qd_face_press_art(qd_face_presentation& presentation, size_t button);

// The display's segments in a digit cell of another size.
std::optional<qd_segment_coverage> qd_face_segment_coverage(
    const qd_face_presentation& presentation, int width, int height);

// Draws one annunciator of a dot-matrix display into the live picture.
bool qd_face_matrix_annunciator(qd_face_presentation& presentation, int number, uint32_t colour);
