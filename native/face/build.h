// A face made ready for a window: laid out and painted at one size, with all that the display needs
// to draw digits into the picture. A build is a value, swapped whole for the next one.
#pragma once

#include <array>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "face/face.h"
#include "face/kml.h"
#include "face/layout.h"
#include "paint/picture.h"
#include "paint/segment_coverage.h"

struct qd_build_options {
    bool magnify = false;
    bool dm_style = false;  // a dot matrix in place of the digits
    bool model_10 = false;  // digits of half the size
    // Changes legends after the face is laid out: the place for a keyboard overlay. Its refusal
    // fails the build.
    std::function<bool(const qd_face&, qd_face_layout&)> overlay;

    static qd_build_options of(const kml_t& kml);
};

struct qd_face_build {
    qd_face_layout layout;
    Picture face_pixels;        // keys at rest, the display blank
    Picture annunciator_plane;  // all annunciators, over an empty display
    Picture segment_chart;      // a digit cell four times as large, each segment in its own colour
    std::vector<uint32_t> coverage_map;  // the segments at each pixel of the cell, a as bit 0
    std::optional<qd_segment_coverage> segment_coverage;
    // By switch number and position, of the size of the switch's `area`.
    std::array<std::array<Picture, 4>, 4> switch_pictures;
};

// The laid-out face with the display that the options ask for. `plain_cell` receives the digit cell
// as it was before.
std::optional<qd_face_layout> build_layout(const qd_face& face, int width, int height,
                                           const qd_build_options& options,
                                           qd_rect* plain_cell = nullptr);

// Nothing when the face cannot be shown at that size. A picture that was painted before for this
// layout saves painting the face again.
std::optional<qd_face_build> build_face(const qd_face& face, int width, int height,
                                        const qd_build_options& options, Picture painted = {});

// What a window shows of a face: its faces, the installed build, and pictures made from it.
struct qd_face_presentation {
    std::unique_ptr<qd_face> face;         // shown; none for a skin made of images
    std::unique_ptr<qd_face> other_face;   // for the other orientation
    const qd_face* loaded_face = nullptr;  // the one that was opened first

    qd_face_build build;
    Picture live_pixels;    // the face with the display drawn into it
    int layout_serial = 0;  // a new number for every installed build
    bool repaint = false;

    std::string adaptive_base;  // the folder above the face's own, where other models' faces lie
    bool labels_available = false;  // host-key labels may be drawn on this face

    std::vector<std::optional<size_t>> key_of_button;  // only keys that look different when pressed
    std::map<size_t, Picture> press_pictures;          // by button, painted when first asked for
};

// Shows a build of `presentation.face` in place of the previous one. The skin must have taken its
// layout before (apply_kml).
void install(qd_face_presentation& presentation, const kml_t& kml, qd_face_build build);

// Opens the face that a skin names, at its own size, and gives the skin its layout. `small` builds
// it at most 320 pixels large, for a first quick picture.
std::optional<qd_face_presentation> qd_face_open(kml_t& kml, const std::string& path,
                                                 std::string& message, bool small = false);

// The pressed key, of the size of its redraw area; null for a button that does not change.
const Picture* qd_face_press_art(qd_face_presentation& presentation, size_t button);

// The display's segments in a digit cell of another size.
std::optional<qd_segment_coverage> qd_face_segment_coverage(
    const qd_face_presentation& presentation, int width, int height);

// Draws one annunciator of a dot-matrix display into the live picture.
bool qd_face_matrix_annunciator(qd_face_presentation& presentation, int number, uint32_t colour);
