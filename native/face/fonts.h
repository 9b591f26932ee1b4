// The fonts of a face: reading, checking and measuring.
#pragma once

#include <string>
#include <string_view>

#include "face/face.h"

// Whether every font of the face can be used and has the glyphs of the face's texts.
bool qd_face_fonts_valid(const qd_face& face, std::string& message);

// The advance width of a text in the regular font, in design units; 0 when it cannot be measured.
double qd_face_text_width(const qd_face& face, std::string_view text, double size);
