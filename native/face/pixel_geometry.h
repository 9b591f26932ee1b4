// Where the drawings of a laid-out face lie, and which key a drawing belongs to.
#pragma once

#include <optional>
#include <span>

#include "face/layout.h"
#include "paint/segment_coverage.h"

// In pixels; of a text only the point that it is drawn at.
qd_extent item_extent(const qd_layout_item& item);

// The item as it lies in `to` when it lay in `from`. Texts, strokes and corners keep their shape.
qd_layout_item fit_item(const qd_layout_item& item, const qd_rect& from, const qd_rect& to);

// The area of all keys; there must be one.
qd_rect keyboard(const qd_face_layout& layout);

constexpr int qd_no_key = -1;
constexpr int qd_whole_keyboard = 96;  // a small legend within `area` that no single key claims

// The index of the key that a drawing decorates, or one of the two above.
int item_key(const qd_face_layout& layout, const qd_rect& area, const qd_layout_item& item);

// The same for items[index], where texts that are scaled together also belong together.
int legend_key(const qd_face_layout& layout, const qd_rect& area, size_t index);

// Widens the annunciators' boxes until they hold their texts, whose ink boxes are given in the same
// order and coordinates; empty where nothing is inked.
void hold_annunciator_ink(qd_face_layout& layout, std::span<const qd_rect> ink);

// How the segments cover the digit cell, with segment a as bit 0. Nothing for a cell or a face
// without segments.
std::optional<qd_segment_coverage> polygon_coverage(const qd_face_layout& layout);
