/*
 * Resizes a window by computing one scale from the dragged side and applying it to both sides of
 * the face.
 */
#include "core/proportions.h"

#include <algorithm>
#include <cmath>

bool fit_to_design(WindowShape& window, int edge) {
    if (window.design_width <= 0 || window.design_height <= 0 || edge < 1 || edge > 8) return false;
    const double w = window.design_width, h = window.design_height;
    const double across = (window.width - window.chrome_width) / w;
    const double down = (window.height - window.chrome_height) / h;
    const bool sides = edge == 1 || edge == 2, top_or_bottom = edge == 3 || edge == 6;
    // With a face of 200 by 400 and 300 by 400 of room, a side edge gives 1.5, the top 1.0, and a
    // corner the larger.
    const double wanted = sides ? across : top_or_bottom ? down : std::max(across, down);
    // The minimum sizes outrank the drag, and 1 / w keeps the face at least one pixel wide.
    const double scale = std::max({wanted, (window.minimum_height - window.chrome_height) / h,
                                   (window.minimum_width - window.chrome_width) / w, 1 / w});
    window.width = window.chrome_width + static_cast<int>(std::lround(w * scale));
    window.height = window.chrome_height + static_cast<int>(std::lround(h * scale));
    return true;
}
