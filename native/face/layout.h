// A face at one pixel size: where each key, the display and every drawing lies in the picture.
// A layout refers to its face, which must outlive it.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "face/face.h"
#include "face/geometry.h"
#include "paint/raster.h"

constexpr int qd_smallest_side = 64;
constexpr int qd_largest_side = 8192;

// A drawing of the face in pixels, ready for the painter, and what it belongs to.
struct qd_layout_item : qd_raster_item {
    uint32_t line = 0;  // of the face file
    qd_item_tag tag = qd_item_tag::none;
    int switch_index = 0;  // slot + 1 of the switch that shows this in `switch_position`
    int switch_position = 0;
    bool key_art = false;  // shown while key `key_code` is in `key_state`
    int key_code = 0;
    int key_state = 0;
    bool uniform = false;                  // kept its shape, about one fixed point
    std::optional<qd_point> text_uniform;  // the point that a text's own statement gives
};

struct qd_layout_key {
    int code = 0;
    qd_rect rect;           // what a click hits
    qd_rect cover;          // what is painted again when it moves; empty for a key that does not
    bool overlaid = false;  // an overlay changed its artwork
    const qd_rect& extent() const { return cover.empty() ? rect : cover; }
};

struct qd_layout_annunciator {
    int id = 0;
    qd_rect rect;  // from the display's corner
    std::string text;
    double text_size = 0, yscale = 1;
    qd_weight weight = QD_WEIGHT_REGULAR;
};

struct qd_layout_switch {
    int id = 0;
    qd_rect rect;  // what a click hits
    qd_rect area;  // what is painted again when it moves
    int positions = 0, default_position = 0;
    std::array<std::optional<qd_rect>, 4> labels;  // by position
};

struct qd_layout_printhead {
    qd_rect rect;   // at rest
    qd_rect sweep;  // what printing paints again
    size_t first_item = 0, end_item = 0;
    int anchor_x = 0, travel = 0;
    double ink_bottom = 0, dot_pitch = 0;
};

struct qd_face_layout {
    int width = 0, height = 0;
    qd_face_xform xform;
    uint32_t background = 0xFF000000;

    std::vector<qd_layout_key> keys;
    std::vector<qd_layout_switch> switches;

    qd_rect display_rect;
    qd_rect magnifier_rect;  // what a magnified display may fill; empty without limits
    qd_rect matrix_box;      // of the dots, when they keep their shape in a stretched display
    uint32_t display_glass = 0, display_ink = 0;

    int digit_count = 0;
    qd_rect digit_cell;   // the first one
    int digit_span = 0;   // from the first cell to the last; 0: the cells abut
    int digit_pitch = 0;  // from cell to cell
    // The part of the design's digit cell that digit_cell shows.
    qd_point digit_design_size, digit_design_offset;
    std::array<const qd_polygon*, qd_segment_count> segments{};  // null: not declared
    int sign_segment = 0;                                        // 1 to 17, 0: none
    std::vector<qd_layout_annunciator> annunciators;

    std::optional<qd_rect> paper;
    bool paper_after_print = false;
    std::optional<qd_layout_printhead> printhead;
    std::optional<qd_rect> paper_button;
    std::optional<size_t> paper_button_key;

    std::vector<qd_layout_item> items;
    // Points that the layout moved, for the items that refer to them.
    std::vector<std::shared_ptr<const std::vector<qd_path_point>>> path_points;

    double overlay_scale = 1;  // pixels per unit of a keyboard overlay
    bool overlay_applied = false;

    // The Compact view.
    bool compact = false;
    qd_rect crop_rect;
};

// For a window's picture, 64 to 8192 pixels a side. Nothing when the display's digits do not fit.
std::optional<qd_face_layout> qd_face_resolve(const qd_face& face, int width, int height);

// For small pictures of a face, where the digits may be too small to show.
std::optional<qd_face_layout> qd_face_resolve_preview(const qd_face& face, double width,
                                                      double height);
