// The outlines of drawing items, in pixels of the drawing.
#pragma once

#include "paint/glyphs.h"
#include "paint/raster.h"

// Of a rectangle, an ellipse or a path.
Outline shape_outline(const qd_raster_item& item);
// Of the line around a rectangle or an ellipse.
Outline stroke_outline(const qd_raster_item& item);
Outline line_outline(const qd_raster_item& item);
Outline text_outline(const qd_raster_item& item, const Font& font);
