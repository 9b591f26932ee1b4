// The outlines of drawing items, in pixels of the drawing.
#pragma once

#include "paint/glyphs.h"
#include "paint/raster.h"

// Of a rectangle, an ellipse or a path.
Outline shape_outline(const qd_raster_item& item);
// Of the line around a rectangle or an ellipse.
Outline stroke_outline(const qd_raster_item& item);
Outline line_outline(const qd_raster_item& item);
// The points, scaled and then moved.
Outline placed_outline(std::span<const qd_path_point> points, double x, double y, double scale_x,
                       double scale_y);
Outline text_outline(const qd_raster_item& item, const Font& font);
