// Texts fitted into boxes with a font that the caller measures: sizes from the largest down, line
// breaks between words, and "…" where even the smallest size is too large.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct TextMetrics {
    double advance = 0;
    double ink_left = 0, ink_right = 0;
    double ascent = 0, descent = 0;
    double line_spacing = 0;
};
// None when the text cannot be measured, which ends the fit.
using MeasureText = std::function<std::optional<TextMetrics>(const std::string& text, int size)>;

enum class TextAlign { left, centre, right };

struct TextBox {
    double x = 0, y = 0, width = 0, height = 0;
};

struct qd_card_text_line {
    std::string text;
    double pen_x = 0, baseline = 0;
    TextBox ink;
    TextBox line;          // the box's width, the line's height
    bool shifted = false;  // of the label for the key after f
};

struct qd_card_text_layout {
    int size = 0;
    bool ellipsized = false;
    std::vector<qd_card_text_line> lines;
};

struct TextFit {
    TextBox box;
    int max_size = 128, min_size = 8;  // within 1 to 128
    int max_lines = 8;                 // within 1 to 8
    TextAlign align = TextAlign::left;
};

std::optional<qd_card_text_layout> qd_card_text_fit(std::string_view text, const TextFit& fit,
                                                    const MeasureText& measure);
// A label can hold another one for the key after f: behind "; f:", or on a line that begins with
// "f:".
struct LabelParts {
    std::string plain, shifted;
};
LabelParts qd_card_label_parts(std::string_view label);
// A part behind "; f:", or on a line that begins with "f:", goes first, on lines of its own.
std::optional<qd_card_text_layout> qd_card_text_fit_shifted(std::string_view text,
                                                            const TextFit& fit,
                                                            const MeasureText& measure);

struct qd_card_heading_layout {
    qd_card_text_layout body;  // empty where it found no room
    qd_card_text_layout heading;
};
// One line at the right of the box, and the body in the room that it leaves.
std::optional<qd_card_heading_layout> qd_card_text_heading(std::string_view body,
                                                           std::string_view heading,
                                                           const TextFit& fit,
                                                           const MeasureText& measure);
