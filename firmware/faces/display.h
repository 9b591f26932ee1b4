// The display of a face: its window, the segments of its digits and its annunciators.
#pragma once

#include "lettering.h"

struct DisplayKind {
    bool led = false;  // red digits; otherwise dark ones, with annunciators below
    bool letters = false;
    int cells = 0;
};

void draw_display(FaceFile&, const DisplayKind&, double x, double y, double width, double height);
