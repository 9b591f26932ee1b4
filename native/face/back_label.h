// The label on a calculator's back, as a picture for a window of its own. The HP-41's is drawn
// here; the others are artwork, in a wide and a tall variant each.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "paint/picture.h"
#include "paint/raster.h"

struct qd_back_art_shape {
    uint8_t colour_index = 0;
    bool even_odd = false;
    uint32_t ops_end = 0, xy_end = 0;  // where the next shape's data begins
};

// Paths in the form of qd_path_fill, in 1/64 units.
struct qd_back_art {
    std::string name;  // for example "16c" or "16c-portrait"
    double bbox_x0 = 0, bbox_y0 = 0, bbox_x1 = 0, bbox_y1 = 0;
    std::vector<uint32_t> colours;
    std::vector<qd_back_art_shape> shapes;
    std::vector<uint8_t> ops;
    std::vector<int16_t> xy;
};

// The artwork that there is. A calculator without artwork has no back label.
std::vector<qd_back_art>& qd_back_art_labels();

// Which label belongs to a calculator: the model, or for some its edition.
std::string qd_back_diagram_id(std::string_view model, std::string_view title);
bool qd_back_diagram_available(std::string_view id);
// The tall variant, if it is asked for and exists.
std::string qd_back_diagram_orient(std::string_view id, bool portrait);
bool qd_back_diagram_reflowable(std::string_view id);

struct qd_back_size {
    int width = 0, height = 0;
    bool operator==(const qd_back_size&) const = default;
};
std::optional<qd_back_size> qd_back_diagram_size(std::string_view id);

// A part of the label at 1/64 to 16 times its design size. Nothing for another scale, an unknown
// label, or a side outside 1 to 16384.
std::optional<Picture> qd_back_diagram_render_view(std::string_view id, double x, double y,
                                                   int width, int height, double scale);
std::optional<Picture> qd_back_diagram_render(std::string_view id);
