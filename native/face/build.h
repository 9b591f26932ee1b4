// A face made ready for a window: laid out and painted at one size, with all that the display needs
// to draw digits into the picture. A build is a value, swapped whole for the next one.
#pragma once

#include <array>
#include <functional>
#include <optional>
#include <vector>

#include "face/face.h"
#include "face/guise.h"
#include "face/key_labels.h"
#include "face/kml.h"
#include "face/layout.h"
#include "paint/picture.h"
#include "paint/segment_coverage.h"

struct qd_build_options {
    bool magnify = false;
    bool dm_style = false;  // a dot matrix in place of the digits
    bool model_10 = false;  // digits of half the size
    // Changes the keys after the face is laid out: the place for a keyboard overlay. Its refusal
    // fails the build.
    std::function<bool(const qd_face&, qd_face_layout&)> overlay;
    std::optional<qd_face_guise> guise;
    std::vector<qd_key_label> labels;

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
