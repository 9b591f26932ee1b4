// Painting a laid-out face: whole, or what changes in it. Pixels come out in straight colour.
// A canvas that is not the whole picture has its origin set to where it lies in the picture.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <span>

#include "face/layout.h"
#include "paint/picture.h"

// Keys at rest, switches in their default positions. False when a text cannot be drawn, or once
// `stop` is set.
bool qd_face_paint_stoppable(const qd_face& face, const qd_face_layout& layout,
                             const Canvas& canvas, const std::atomic<bool>* stop);
bool qd_face_paint(const qd_face& face, const qd_face_layout& layout, const Canvas& canvas);

// The same with one key pressed.
bool qd_face_paint_key(const qd_face& face, const qd_face_layout& layout, int code,
                       const Canvas& canvas);

// The same with one switch, given by its place in the layout, in another position.
bool qd_face_paint_switch(const qd_face& face, const qd_face_layout& layout, size_t slot,
                          int position, const Canvas& canvas);

// All annunciators in the display's ink, onto an empty canvas that lies over the display.
bool qd_face_paint_annunciators(const qd_face& face, const qd_face_layout& layout,
                                const Canvas& display);

// One of them alone, onto an empty canvas of its rectangle's size.
bool qd_face_paint_annunciator(const qd_face& face, const qd_face_layout& layout, size_t index,
                               const Canvas& canvas);

// The digit cell with every segment in a colour of its own, without blending, over the whole of an
// empty chart. Segments that the layout does not have are left out.
void qd_face_paint_segment_chart(const qd_face_layout& layout, const Canvas& chart,
                                 std::span<const uint32_t, qd_segment_count> colours);

// The box that an annunciator's text inks, from the display's corner: all of it, or the part within
// the display. Empty when nothing is inked; nothing when it cannot be drawn.
std::optional<qd_rect> qd_face_annunciator_ink_around(const qd_face& face,
                                                      const qd_face_layout& layout, size_t index);
std::optional<qd_rect> qd_face_annunciator_ink(const qd_face& face, const qd_face_layout& layout,
                                               size_t index);
