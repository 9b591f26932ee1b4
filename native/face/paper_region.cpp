/*
 * Checks that a skin's printer paper lies on its picture and, if asked, that it covers no control;
 * a skin without paper passes.
 */
#include "face/paper_region.h"

#include <algorithm>

namespace {

// Areas that merely touch do not count, nor does one without a size.
bool covers(const kml_rect_t& paper, const kml_xy_t& at, const kml_wh_t& size) {
    return size.w > 0 && size.h > 0 && at.x < paper.x + paper.width && paper.x < at.x + size.w &&
           at.y < paper.y + paper.height && paper.y < at.y + size.h;
}

}  // namespace

bool qd_paper_region_valid(const kml_t& kml, int width, int height, bool strict) {
    if (!kml.paper) return true;
    const kml_rect_t& paper = *kml.paper;
    // Subtracting avoids the overflow that x + width could have: at x 400 of 480, at most 80 may
    // follow.
    if (paper.width <= 0 || paper.height <= 0 || paper.x < 0 || paper.y < 0 ||
        paper.width > width - paper.x || paper.height > height - paper.y)
        return false;
    if (!strict) return true;
    return !covers(paper, kml.lcd_offset, kml.lcd_size) &&
           std::none_of(kml.buttons.begin(), kml.buttons.end(),
                        [&](const auto& one) { return covers(paper, one.offset, one.size); }) &&
           std::none_of(kml.switches.begin(), kml.switches.end(), [&](const auto& one) {
               // Entries without a switch are skipped.
               return one && covers(paper, one->offset, one->size);
           });
}
