// The fonts of a face: opening, checking and measuring.
#pragma once

#include <optional>
#include <string>

#include "face/face.h"

struct qd_font_fault {
    std::string message;
    int line = 0;  // of the face file
};

// Opens the fonts that the face names: files beside it, or those that the program brings along.
// What is wrong with the first that cannot be used, or lacks a character of the face's texts.
std::optional<qd_font_fault> qd_face_open_fonts(qd_face& face);

// The advance width of a text in the regular font, in design units; 0 when it cannot be measured.
double qd_face_text_width(const qd_face& face, const std::string& text, double size);
