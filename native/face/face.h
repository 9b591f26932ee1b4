// A faceplate as its description file tells it, in design units of its canvas (y goes down).
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "face/item.h"
#include "face/shapes.h"

constexpr int qd_segment_count = 17;  // a to q

struct qd_face_colour_name {
    std::string name;
    uint32_t colour = 0;
};

struct qd_face_key {
    int code = 0;
    qd_box hit;
    std::optional<qd_box> cover;  // what is painted again when the key moves
    qd_point travel{0, -5};       // how its artwork moves when it is pressed
    std::optional<qd_stretch_anchor> anchor;
    int group = 0;
    bool pressed_art = false;
};

// How far a magnified display may grow.
struct qd_magnifier_limits {
    double left = 0, top = 0, right = 0, bottom = 0;
};

struct qd_face_display {
    qd_box area;
    uint32_t glass = 0, ink = 0;
    std::optional<qd_magnifier_limits> magnifier;
    std::optional<qd_stretch_anchor> anchor;
    int group = 0;
};

struct qd_digit_block {
    int count = 0;
    double x = 0, y = 0, cell_w = 0, cell_h = 0;
};

struct qd_dot_matrix {
    int columns = 0, rows = 0;
    bool operator==(const qd_dot_matrix&) const = default;
};

struct qd_face_annunciator {
    int id = 0;
    qd_box area;
    double size = 0, yscale = 1;
    std::string text;
    qd_weight weight = QD_WEIGHT_REGULAR;
    int group = 0;
};

// A name beside a switch that puts it into one position.
struct qd_switch_label {
    qd_box area;
    std::optional<qd_stretch_anchor> anchor;
};

struct qd_face_switch {
    int id = 0;
    int positions = 0, default_position = 0;
    qd_box hit;
    qd_box area;  // what is painted again when it moves
    std::optional<qd_stretch_anchor> anchor;
    std::array<std::optional<qd_switch_label>, 4> labels;  // by position
};

struct qd_face_paper {
    qd_box area;
    bool after_print = false;
};

struct qd_face_printhead {
    qd_point anchor;
    qd_box cover;
    double travel = 0, ink_bottom = 0;
    size_t first_item = 0, end_item = 0;
};

struct qd_paper_button {
    std::optional<size_t> key;  // index of the key that serves as the button
    qd_box area;
};

// Objects that the Compact view moves or hides together.
struct qd_compact_group {
    std::string name;
    qd_point move;
    bool hidden = false;
    int line = 0;  // of the instruction that hides or moves it; 0 without one
};

// A strip that the Compact view takes out of the crop; of length 0 without one.
struct qd_compact_band {
    double start = 0, length = 0;
    int line = 0;
    double end() const { return start + length; }
};

struct qd_face {
    double width = 0, height = 0;
    uint32_t background = 0xFF000000;
    std::vector<qd_face_colour_name> palette;
    std::array<std::string, 4> font_paths;  // by qd_weight, empty without a font of that weight
    std::array<int, 4> font_lines{};        // where the file names them
    RasterFonts fonts;
    std::vector<qd_face_item> items;
    double overlay_scale = 0;  // 0 when the face gives none

    // The ratio of horizontal to vertical scale that the face accepts; 0 to infinity when free.
    double aspect_min = 1, aspect_max = 1;
    bool stretch_exact = false;
    // Size of a picture made outside, whose own rounding is no stretch.
    int source_width = 0, source_height = 0;

    std::vector<qd_face_key> keys;
    std::vector<qd_face_switch> switches;  // a switch's place here is its slot

    std::optional<qd_face_display> display;
    std::optional<qd_digit_block> digits;
    std::optional<qd_dot_matrix> matrix;
    // Outlines in a digit cell; empty for a segment that the face does not have.
    std::array<qd_polygon, qd_segment_count> segments;
    int sign_segment = 0;  // 1 to 17 for a to q, 0 for none
    std::vector<qd_face_annunciator> annunciators;

    std::optional<qd_face_paper> paper;
    std::optional<qd_face_printhead> printhead;
    std::optional<qd_paper_button> paper_button;

    std::optional<qd_box> crop;  // of the Compact view; a face without one has no such view
    bool compact = false;        // the Compact view is shown; see qd_face_set_compact
    std::vector<qd_compact_group> groups{{}};  // group 0 is none: never moved or hidden
    qd_compact_band band_x, band_y;
};
