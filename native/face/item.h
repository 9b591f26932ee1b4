// The artwork of a face: its drawing statements in file order, in design units.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "face/shapes.h"
#include "paint/raster.h"

// What a drawing is a part of, for the passes that change legends or move the display's frame.
enum class qd_item_tag {
    none,
    frame,
    panel,
    legend,
    display_frame,
    overlay_up,
    overlay_down,
    key_legend,
    wordmark,
    key_front
};

// Keeps a control or drawing in its shape when the face is stretched: it is scaled uniformly about
// this point.
struct qd_stretch_anchor {
    double x = 0, y = 0;
    double compact_x = 0, compact_y = 0;  // the same point in the Compact view
    bool compact_x_only = false;          // there, x is taken less the x move of the Compact group
};

// A point's anchor on each axis on its own; an axis without one stretches with the face.
struct qd_point_anchor {
    std::optional<double> x, y;
};

// The path points from `first_point` up to `end_point` keep their distance to the anchor.
struct qd_path_anchor {
    qd_point_anchor anchor;
    size_t first_point = 0, end_point = 0;
};

struct qd_face_item {
    qd_item_kind kind = QD_ITEM_RECT;
    uint32_t line = 0;  // of the file
    // Of a line, w and h lead to its other end; a text is aligned at x and centred on y.
    double x = 0, y = 0, w = 0, h = 0;
    double radius = 0, stroke_width = 0;
    uint32_t fill = 0, fill2 = 0, stroke = 0;  // ARGB; fill2 is the gradient's other end
    bool gradient = false, gradient_horizontal = false;
    qd_texture texture;

    std::string text;
    double text_size = 0, text_yscale = 1;
    qd_align align = QD_ALIGN_LEFT;
    qd_weight weight = QD_WEIGHT_REGULAR;

    std::vector<qd_path_point> points;
    std::vector<qd_path_anchor> path_anchors;

    int switch_index = 0;  // slot + 1 of the switch that shows this in `switch_position`
    int switch_position = 0;
    bool key_art = false;  // shown while key `key_code` is in `key_state`: 1 is pressed
    int key_code = 0;      // also the key that a key-legend or key-front drawing follows
    int key_state = 0;

    qd_item_tag tag = qd_item_tag::none;
    int group = 0;
    std::optional<qd_stretch_anchor> anchor;
    std::optional<qd_point> uniform;  // always scaled uniformly about this point
    std::optional<std::array<qd_point_anchor, 2>> line_anchors;  // of a line's two ends
};
