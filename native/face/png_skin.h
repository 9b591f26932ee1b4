// The pictures of a skin that has no face: what a window shows, and what its display is made from.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "face/kml.h"
#include "paint/picture.h"

struct qd_png_skin {
    Picture canvas;         // with the overlay and the buttons on it
    Picture segment_atlas;  // empty when the skin describes its segments itself
    Picture annunciators;
    std::array<std::array<Picture, 4>, 4> switch_pictures;  // by switch and position
    std::vector<Picture> pressed_buttons;                   // of the buttons' sizes
};

// Completes the skin's sizes and orientation. Nothing, with the reason for the user, when a picture
// cannot be loaded or the parts do not fit together.
std::optional<qd_png_skin> qd_load_png_skin(kml_t& kml, const std::string& path,
                                            std::string& message);

// Lays a picture over the canvas, both in straight colour; what lies outside is left out.
void composite(const Canvas& canvas, const PictureView& picture, int x, int y);
