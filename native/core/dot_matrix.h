// The dots that some skins show in place of the calculator's digits.
#pragma once

#include "display/dot_matrix.h"

struct qdq_app;

struct DotMatrix {
    DmDisplay display;
    int layout_serial = 0;  // that it was made for
    bool repaint = false;
};

// What is shown above the display's own line, where there is room for two.
void dots_set_views(qdq_app&, int views);
// A key that only the skin has, and not the calculator, turns to the next view. False for others.
bool dots_view_key(qdq_app&, int key);

// As a layer of the live picture.
std::vector<qd_rect> dots_changed(qdq_app&);
void dots_paint(qdq_app&, const qd_rect& part);
