// Other ways to fill a face's display: larger digits, half-size digits, a dot matrix.
#pragma once

#include <optional>
#include <span>

#include "face/layout.h"

// Where a row of glyphs lies once it fills its region: the first glyph's corner, how much wider and
// taller it is, and the distance to the next.
struct qd_magnified_row {
    double x = 0, y = 0;
    double scale_x = 1, scale_y = 1;
    double pitch = 0;
};

// `annunciators` are rectangles from the region's corner, which the row keeps clear of. Nothing
// when the row could hardly grow.
std::optional<qd_magnified_row> qd_face_magnify_layout(const qd_rect& region, const qd_rect& glyph,
                                                       int digit_count,
                                                       std::span<const qd_rect> annunciators,
                                                       double pitch);

// Enlarges the digits until they fill the display or the face's magnifier limits.
void magnify_digits(const qd_face& face, qd_face_layout& layout);

// Halves the cell; gives the distance from the first to the last one, 0 for a single one.
int qd_hp10_compact_digits(qd_rect& cell, int digit_count);

// 84 x 16 dots at the left, and the annunciators in three rows beside them.
void qd_face_layout_dm_display(const qd_face& face, qd_face_layout& layout, bool magnify);
// As many dots over the whole display, as far as the annunciators leave room; these stay.
void qd_face_layout_dm_line(qd_face_layout& layout);
