// The digit display of a skin made of pictures: its segments come from an atlas, or are lines and
// rectangles; its annunciators are cut out of a strip.
#pragma once

#include <optional>

#include "display/segments.h"
#include "face/kml.h"
#include "paint/picture.h"

// Gives the skin its digit pitch and span. `magnify` enlarges the digits until they fill the
// display. Nothing when the skin has no segments, or the atlas none of them.
std::optional<SegmentDisplay> qd_bitmap_display(kml_t& skin, const Picture& atlas,
                                                const Picture& annunciators, bool magnify);

// The display is a plain surface unless the skin says that its picture shines through.
void qd_bitmap_glass(const kml_t& skin, Picture& canvas);
