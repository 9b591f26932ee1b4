// The fonts of a face: opening, checking and measuring.
#pragma once

#include <string>

#include "face/face.h"

// Opens the font files that the face names. False with the reason when one cannot be read or used,
// or lacks a character of the face's texts.
bool qd_face_fonts_valid(qd_face& face, std::string& message);

// The advance width of a text in the regular font, in design units; 0 when it cannot be measured.
double qd_face_text_width(const qd_face& face, const std::string& text, double size);
