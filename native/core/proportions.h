// How a window keeps the proportions of the face in it.
#pragma once

struct WindowShape {
    int width = 0, height = 0;                  // of the whole window
    int chrome_width = 0, chrome_height = 0;    // what it has around the face
    int design_width = 0, design_height = 0;    // of the face
    int minimum_width = 0, minimum_height = 0;  // of the whole window
};

// Gives the window the face's proportions. The edge that is being dragged says which side leads: 1
// and 2 are the left and right edge, 3 and 6 the top and bottom, 4, 5, 7 and 8 the corners. False,
// with nothing changed, for any other edge and for a face without a size.
bool fit_to_design(WindowShape& window, int edge);
