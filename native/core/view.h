// What the window shows of an open calculator: its face at the size of the window, with the keys,
// switches and display as they are now.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/guise.h"
#include "core/keymap.h"
#include "display/segments.h"
#include "face/kml.h"
#include "face/presentation.h"

struct KeyboardOverlay;
struct qdq_app;

struct Skin {
    std::string path;
    kml_t kml;
    keymap keys;
};

// What the user chose about the view. It stays when the skin changes.
struct ViewChoices {
    char orientation_lock = 0;      // 'L', 'P' or 0
    std::array<bool, 2> magnify{};  // the display, in landscape and in portrait
    std::shared_ptr<const KeyboardOverlay> overlay;
};

// Made for one skin, and swapped whole with it.
struct Presentation {
    ViewChoices chosen;
    qd_face_presentation shown;
    std::optional<qd_png_skin> pictures;  // of a skin without a face
    SegmentDisplay display;
    bool host_keys_shown = false;  // on the keys that they press
    Guise guise;
    std::vector<int> keys_down;     // pressed in the live picture, by key code, in order
    std::array<int, 4> switches{};  // positions in the live picture, by switch number
};

// Opens what the skin shows, at its own size, and completes the skin.
bool view_open(Skin& skin, Presentation& view, std::string& error);
bool view_open(qdq_app& app, std::string& error);

// Makes the display for the face or pictures that were installed last. False for pictures that it
// cannot be made from.
bool view_start_display(Skin& skin, Presentation& view);

// The digits and annunciators, as a layer of the live picture.
std::vector<qd_rect> digits_changed(qdq_app& app);
void digits_paint(qdq_app& app, const qd_rect& part);

// Brings the live picture up to date; the part that changed, if any.
std::optional<qd_rect> qd_draw(qdq_app& app);
