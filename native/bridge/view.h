// How the calculator's face is shown.
#pragma once

#include <optional>

#include "bridge/size.h"

struct qdq_app;

// Orientations are 'L' landscape and 'P' portrait; 0 is none.
bool qdq_has_two_orientations(const qdq_app*);
char qdq_shown_orientation(const qdq_app*);
// The design size of the face for the other orientation.
std::optional<qdq_size> qdq_alt_design_size(const qdq_app*);
// Paints the face of that orientation at its own size; false when there is none.
bool qdq_show_orientation(qdq_app*, char orientation);
// A locked face stays, whatever shape the window takes.
char qdq_orientation_lock(const qdq_app*);
void qdq_set_orientation_lock(qdq_app*, char orientation);

bool qdq_magnify(const qdq_app*);  // the display
void qdq_set_magnify(qdq_app*, bool on);
bool qdq_has_compact(const qdq_app*);
bool qdq_compact(const qdq_app*);
void qdq_set_compact(qdq_app*, bool on);

// The host keys, written on the keys that they press.
bool qdq_keymap_labels_available(const qdq_app*);
bool qdq_keymap_labels(const qdq_app*);
void qdq_set_keymap_labels(qdq_app*, bool on);

// Whether a window keeps the face's proportions. Control switches the setting for as long as it is
// held; only adaptive faces have the choice.
bool qdq_keep_proportions(bool adaptive, bool setting, bool control_held);

struct qdq_window_shape {
    int width = 0, height = 0;                  // of the whole window
    int chrome_width = 0, chrome_height = 0;    // what it has around the face
    int design_width = 0, design_height = 0;    // of the face
    int minimum_width = 0, minimum_height = 0;  // of the whole window
};
enum class qdq_edge {
    left = 1,
    right,
    top,
    top_left,
    top_right,
    bottom,
    bottom_left,
    bottom_right
};
// Gives the window the face's proportions while an edge is dragged. False when nothing was changed.
bool qdq_aspect_fit(qdq_window_shape& window, qdq_edge dragged);
