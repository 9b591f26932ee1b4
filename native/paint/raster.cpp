/*
 * Paints items onto a premultiplied canvas, one over the other. raster_item gets an outline for
 * the item's kind, pairs it with an Ink and passes both to fill, which walks the covered rows with
 * a Scan and blends each pixel by its coverage. The stop flag is read before an item and again on
 * every scanned row, so a long item can be given up halfway. qd_raster_paint lays the background
 * first and runs the items in order without such a flag.
 */
#include "paint/raster.h"

#include <algorithm>

#include "paint/ink.h"
#include "paint/item_outline.h"
#include "paint/scan.h"

namespace {

// Relaxed order is enough, because the flag hands over no other data.
bool stopped(const std::atomic<bool>* stop) {
    return stop && stop->load(std::memory_order_relaxed);
}

// The ink must be premultiplied, so that the sum stays within each channel. Opaque white at
// coverage 128 becomes 0x80808080; over opaque black that adds 0x7f000000 and gives 0xff808080.
void blend(uint32_t& pixel, uint32_t ink, uint32_t coverage) {
    if (coverage != 255) ink = scale_pixel(ink, coverage);
    uint32_t alpha = ink >> 24;
    pixel = alpha == 255 ? ink : ink + scale_pixel(pixel, 255 - alpha);
}

bool fill(const Canvas& canvas, const Outline& outline, FillRule rule, Ink ink,
          const std::atomic<bool>* stop) {
    Scan scan(outline, rule, clip_of(canvas));
    std::vector<uint32_t> colours;
    uint32_t plain = ink.colour();
    while (scan.next()) {
        if (stopped(stop)) return false;
        int count = scan.count();
        const uint8_t* coverage = scan.coverage();
        uint32_t* row = canvas.row(scan.y() - canvas.origin_y) + (scan.left() - canvas.origin_x);
        if (!ink.plain()) {
            colours.resize(size_t(count));
            ink.row(scan.left(), scan.y(), count, colours.data());
        }
        for (int i = 0; i < count;) {
            if (coverage[i] == 0) {
                ++i;
                continue;
            }
            // Neighbours of equal coverage are handled as one run, so the solid inside of a shape
            // can be filled or copied without blending.
            int end = i + 1;
            while (end < count && coverage[end] == coverage[i]) ++end;
            if (ink.plain()) {
                if (coverage[i] == 255 && plain >> 24 == 255)
                    std::fill(row + i, row + end, plain);
                else
                    for (int k = i; k < end; ++k) blend(row[k], plain, coverage[i]);
            } else if (coverage[i] == 255 && ink.opaque()) {
                std::copy(&colours[size_t(i)], colours.data() + end, row + i);
            } else {
                for (int k = i; k < end; ++k) blend(row[k], colours[size_t(k)], coverage[i]);
            }
            i = end;
        }
    }
    return true;
}

bool clear(const Canvas& canvas, const Outline& outline, const std::atomic<bool>* stop) {
    Scan scan(outline, FillRule::non_zero, clip_of(canvas));
    while (scan.next()) {
        if (stopped(stop)) return false;
        uint32_t* row = canvas.row(scan.y() - canvas.origin_y) + (scan.left() - canvas.origin_x);
        for (int i = 0; i < scan.count(); ++i)
            row[i] = scale_pixel(row[i], 255U - scan.coverage()[i]);
    }
    return true;
}

bool visible(uint32_t colour) { return colour >> 24 != 0; }

}  // namespace

bool raster_item(const Canvas& canvas, const qd_raster_item& item, const RasterFonts& fonts,
                 const std::atomic<bool>* stop) {
    if (stopped(stop)) return false;
    if (item.kind == QD_ITEM_TEXT) {
        FontRef font = item.font;
        // The item's own font wins, then that of its weight, then the regular one.
        if (!font && item.weight >= 0 && item.weight < 4) font = fonts[size_t(item.weight)];
        if (!font) font = fonts[QD_WEIGHT_REGULAR];
        if (!font) return false;
        // Tested after the font, so even invisible text fails without one.
        if (!visible(item.fill)) return true;
        return fill(canvas, text_outline(item, *font), FillRule::non_zero, Ink(item.fill), stop);
    }
    if (item.kind == QD_ITEM_LINE)
        return !visible(item.fill) ||
               fill(canvas, line_outline(item), FillRule::non_zero, Ink(item.fill), stop);

    Outline outline = shape_outline(item);
    // This colour has alpha 0 and would count as invisible below, so it has to be caught first.
    if (item.kind == QD_ITEM_PATH && item.fill == qd_letterbox) return clear(canvas, outline, stop);
    // A gradient is painted if either of its ends shows.
    bool filled = visible(item.fill) || (item.gradient && visible(item.fill2));
    if (filled && !fill(canvas, outline, FillRule::non_zero, Ink(item, outline.box()), stop))
        return false;
    // The stroke comes after the fill and so covers its inner half; paths have none.
    bool outlined = item.kind != QD_ITEM_PATH && item.stroke_width > 0 && visible(item.stroke);
    return !outlined ||
           fill(canvas, stroke_outline(item), FillRule::non_zero, Ink(item.stroke), stop);
}

bool qd_raster_paint(const Canvas& canvas, const RasterFonts& fonts,
                     std::span<const qd_raster_item> items, uint32_t background) {
    if (canvas.empty()) return false;
    std::fill_n(canvas.pixels, size_t(canvas.width) * size_t(canvas.height),
                background | 0xff000000);
    // The first item that fails ends the painting, and what came before it stays on the canvas.
    for (const qd_raster_item& item : items)
        if (!raster_item(canvas, item, fonts)) return false;
    return true;
}
