// What the window shows of an open calculator: its face at the size of the window, with the keys,
// switches and display as they are now.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "core/keymap.h"
#include "display/segments.h"
#include "face/build.h"
#include "face/kml.h"

struct qdq_app;

struct Skin {
    std::string path;
    kml_t kml;
    keymap keys;
};

// Made for one skin, and swapped whole with it.
struct Presentation {
    qd_face_presentation shown;
    SegmentDisplay display;
    std::vector<int> keys_down;     // pressed in the live picture, by key code
    std::array<int, 4> switches{};  // positions in the live picture, by switch number
};

// Opens the skin's face at its design size.
bool view_open(qdq_app& app, std::string& error);

// Paints the face in exactly this size, in the orientation that suits it.
bool qd_set_render_size(qdq_app& app, int width, int height);
// As large as the size allows, in the design's own proportions.
bool qd_set_render_size_fitted(qdq_app& app, int width, int height);

// Brings the live picture up to date; the part that changed, if any.
std::optional<qd_rect> qd_draw(qdq_app& app);
