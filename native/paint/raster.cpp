#include "paint/raster.h"

#include <algorithm>
#include <cmath>

#include "paint/glyphs.h"
#include "paint/scan.h"
#include "paint/texture_shade.h"

namespace {

uint32_t divide_by_255(uint32_t value) { return (value + 128 + ((value + 128) >> 8)) >> 8; }

// Two channels at a time: each of the four becomes channel * part / 255.
uint32_t scale_pixel(uint32_t pixel, uint32_t part) {
    uint32_t odd = (pixel >> 8 & 0xff00ff) * part + 0x800080;
    uint32_t even = (pixel & 0xff00ff) * part + 0x800080;
    odd = (odd + (odd >> 8 & 0xff00ff)) & 0xff00ff00;
    even = (even + (even >> 8 & 0xff00ff)) >> 8 & 0xff00ff;
    return odd | even;
}

uint32_t premultiplied(uint32_t colour) {
    uint32_t alpha = colour >> 24;
    return alpha == 255 ? colour : scale_pixel(colour | 0xff000000, alpha);
}

// The colour of a shape from pixel to pixel.
class Ink {
public:
    Ink(const qd_raster_item& item, uint32_t colour, const Outline::Box& box)
        : from_(colour), to_(colour), box_(box), shade_(item.texture, box) {
        gradient_ = item.gradient && item.fill2 != item.fill;
        horizontal_ = item.gradient_horizontal;
        if (gradient_) to_ = item.fill2;
    }
    explicit Ink(uint32_t colour)
        : from_(colour), to_(colour), box_{0, 0, 0, 0}, shade_(no_texture(), box_) {}

    bool plain() const { return !gradient_ && !shade_.active(); }
    bool opaque() const { return from_ >> 24 == 255 && to_ >> 24 == 255; }
    uint32_t colour() const { return premultiplied(from_); }

    // Premultiplied colours of `count` pixels from (x, y) on.
    void row(int x, int y, int count, uint32_t* out) {
        if (gradient_ && horizontal_) {
            for (int i = 0; i < count; ++i)
                out[i] = mix(x + i + 0.5 - box_.left, width(), x + i, y);
        } else if (gradient_) {
            uint32_t pattern[4];  // the finer steps repeat after four pixels
            for (int i = 0; i < 4; ++i) pattern[i] = mix(y + 0.5 - box_.top, height(), x + i, y);
            for (int i = 0; i < count; ++i) out[i] = pattern[i & 3];
        } else {
            std::fill_n(out, count, from_);
        }
        if (shade_.active()) {
            change_.resize(size_t(count));
            shade_.row(x, y, count, change_.data());
            for (int i = 0; i < count; ++i) out[i] = lightened(out[i], change_[size_t(i)]);
        }
        if (!opaque())
            for (int i = 0; i < count; ++i) out[i] = premultiplied(out[i]);
    }

private:
    static const qd_texture& no_texture() {
        static const qd_texture none;
        return none;
    }
    double width() const { return std::max(box_.right - box_.left, 1e-9); }
    double height() const { return std::max(box_.bottom - box_.top, 1e-9); }

    // Between the two ends. A dark gradient has few steps of colour; spreading each over a pattern
    // of pixels hides their edges.
    uint32_t mix(double at, double length, int x, int y) const {
        constexpr int order[4][4] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};
        int part = int(std::clamp(at / length, 0.0, 1.0) * 4096);
        int rounding = (order[y & 3][x & 3] * 2 + 1) * 128;
        uint32_t out = 0;
        for (int shift = 0; shift < 32; shift += 8) {
            int a = int(from_ >> shift & 255), b = int(to_ >> shift & 255);
            out |= uint32_t((a * 4096 + (b - a) * part + rounding) >> 12) << shift;
        }
        return out;
    }
    static uint32_t lightened(uint32_t colour, int change) {
        int r = std::clamp(int(colour >> 16 & 255) + change, 0, 255);
        int g = std::clamp(int(colour >> 8 & 255) + change, 0, 255);
        int b = std::clamp(int(colour & 255) + change, 0, 255);
        return (colour & 0xff000000) | uint32_t(r) << 16 | uint32_t(g) << 8 | uint32_t(b);
    }

    uint32_t from_, to_;
    bool gradient_ = false, horizontal_ = false;
    Outline::Box box_;
    TextureShade shade_;
    std::vector<int8_t> change_;
};

ScanClip clip_of(const Canvas& canvas) {
    return {canvas.origin_x, canvas.origin_y, canvas.origin_x + canvas.width,
            canvas.origin_y + canvas.height};
}

bool stopped(const std::atomic<bool>* stop) {
    return stop && stop->load(std::memory_order_relaxed);
}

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

// The band between the outlines half a stroke outside and half a stroke inside.
Outline stroke_band(const qd_raster_item& item) {
    double half = item.stroke_width / 2, w = item.w - 2 * half, h = item.h - 2 * half;
    bool hollow = w > 0 && h > 0;
    Outline band;
    if (item.kind == QD_ITEM_ELLIPSE) {
        band.ellipse(item.x - half, item.y - half, item.w + 2 * half, item.h + 2 * half);
        if (hollow) band.ellipse(item.x + half, item.y + half, w, h, true);
    } else {
        double radius = item.radius > 0 ? item.radius + half : 0;
        band.rect(item.x - half, item.y - half, item.w + 2 * half, item.h + 2 * half, radius);
        if (hollow) band.rect(item.x + half, item.y + half, w, h, item.radius - half, true);
    }
    return band;
}

Outline line_band(const qd_raster_item& item) {
    Outline band;
    double length = std::hypot(item.w, item.h);
    if (length <= 0) return band;
    double x = -item.h / length * item.stroke_width / 2,
           y = item.w / length * item.stroke_width / 2;
    band.move_to(item.x + x, item.y + y);
    band.line_to(item.x + item.w + x, item.y + item.h + y);
    band.line_to(item.x + item.w - x, item.y + item.h - y);
    band.line_to(item.x - x, item.y - y);
    return band;
}

void add_points(Outline& outline, std::span<const qd_path_point> points, double offset_x,
                double offset_y, double scale_x, double scale_y) {
    auto x = [&](double value) { return value * scale_x + offset_x; };
    auto y = [&](double value) { return value * scale_y + offset_y; };
    for (const qd_path_point& p : points) {
        switch (p.op) {
            case QD_PATH_MOVE:
                outline.move_to(x(p.x), y(p.y));
                break;
            case QD_PATH_LINE:
                outline.line_to(x(p.x), y(p.y));
                break;
            case QD_PATH_QUAD:
                outline.quad_to(x(p.c1x), y(p.c1y), x(p.x), y(p.y));
                break;
            case QD_PATH_CUBIC:
                outline.cubic_to(x(p.c1x), y(p.c1y), x(p.c2x), y(p.c2y), x(p.x), y(p.y));
                break;
            default:
                break;
        }
    }
}

Outline text_outline(const qd_raster_item& item, const Font& font) {
    std::vector<PlacedGlyph> glyphs;
    double width = font.place(item.text, &glyphs) * item.text_size;
    double height = item.text_size * (item.text_yscale > 0 ? item.text_yscale : 1);
    double x = item.x - (item.align == QD_ALIGN_CENTER  ? width / 2
                         : item.align == QD_ALIGN_RIGHT ? width
                                                        : 0);
    double y = item.baseline ? item.y : item.y + font.capital_height() * height / 2;
    Outline outline;
    for (const PlacedGlyph& placed : glyphs)
        add_points(outline, placed.glyph->outline, x + placed.x * item.text_size, y, item.text_size,
                   height);
    return outline;
}

bool visible(uint32_t colour) { return colour >> 24 != 0; }

}  // namespace

bool raster_item(const Canvas& canvas, const qd_raster_item& item, const RasterFonts& fonts,
                 const std::atomic<bool>* stop) {
    if (stopped(stop)) return false;
    if (item.kind == QD_ITEM_TEXT) {
        FontRef font = item.font;
        if (!font && item.weight >= 0 && item.weight < 4) font = fonts[size_t(item.weight)];
        if (!font) font = fonts[QD_WEIGHT_REGULAR];
        if (!font) return false;
        if (!visible(item.fill)) return true;
        return fill(canvas, text_outline(item, *font), FillRule::non_zero, Ink(item.fill), stop);
    }
    if (item.kind == QD_ITEM_LINE)
        return !visible(item.fill) ||
               fill(canvas, line_band(item), FillRule::non_zero, Ink(item.fill), stop);

    Outline outline;
    if (item.kind == QD_ITEM_PATH) {
        add_points(outline, item.points, item.path_offset_x, item.path_offset_y, item.path_scale_x,
                   item.path_scale_y);
        if (item.fill == qd_letterbox) return clear(canvas, outline, stop);
    } else if (item.kind == QD_ITEM_ELLIPSE) {
        outline.ellipse(item.x, item.y, item.w, item.h);
    } else if (item.kind == QD_ITEM_RECT) {
        outline.rect(item.x, item.y, item.w, item.h, item.radius);
    }
    bool filled = visible(item.fill) || (item.gradient && visible(item.fill2));
    if (filled &&
        !fill(canvas, outline, FillRule::non_zero, Ink(item, item.fill, outline.box()), stop))
        return false;
    bool outlined = item.kind != QD_ITEM_PATH && item.stroke_width > 0 && visible(item.stroke);
    return !outlined || fill(canvas, stroke_band(item), FillRule::non_zero, Ink(item.stroke), stop);
}

bool qd_raster_paint(const Canvas& canvas, const RasterFonts& fonts,
                     std::span<const qd_raster_item> items, uint32_t background) {
    if (canvas.empty()) return false;
    std::fill_n(canvas.pixels, size_t(canvas.width) * size_t(canvas.height),
                background | 0xff000000);
    for (const qd_raster_item& item : items)
        if (!raster_item(canvas, item, fonts)) return false;
    return true;
}

bool qd_path_fill(const Canvas& canvas, std::span<const uint8_t> ops, std::span<const int16_t> xy,
                  double scale, double offset_x, double offset_y, uint32_t colour, bool even_odd) {
    constexpr size_t pairs[] = {1, 1, 3, 0};
    Outline outline;
    size_t at = 0;
    for (uint8_t op : ops) {
        if (op > 3 || xy.size() - at < pairs[op] * 2) return false;
        qd_point p[3];
        for (size_t i = 0; i < pairs[op]; ++i, at += 2)
            p[i] = {xy[at] * scale / 64 + offset_x, xy[at + 1] * scale / 64 + offset_y};
        if (op == 0) outline.move_to(p[0].x, p[0].y);
        if (op == 1) outline.line_to(p[0].x, p[0].y);
        if (op == 2) outline.cubic_to(p[0].x, p[0].y, p[1].x, p[1].y, p[2].x, p[2].y);
        if (op == 3) outline.close();
    }
    if (canvas.empty()) return true;
    Scan scan(outline, even_odd ? FillRule::even_odd : FillRule::non_zero, clip_of(canvas));
    while (scan.next()) {
        uint32_t* row = canvas.row(scan.y() - canvas.origin_y) + (scan.left() - canvas.origin_x);
        for (int i = 0; i < scan.count(); ++i) {
            uint32_t part = scan.coverage()[i], mixed = 0xff000000;
            if (part == 0) continue;
            for (int shift = 0; shift < 24; shift += 8)
                mixed |= divide_by_255((row[i] >> shift & 255) * (255 - part) +
                                       (colour >> shift & 255) * part)
                         << shift;
            row[i] = part == 255 ? colour : mixed;
        }
    }
    return true;
}

void qd_path_polygon_alpha(const Canvas& mask, const qd_polygon& polygon, double from_x,
                           double from_y, double scale_x, double scale_y) {
    if (mask.empty()) return;
    Outline outline;
    outline.polygon(polygon, from_x, from_y, scale_x, scale_y);
    Scan scan(outline, FillRule::even_odd, clip_of(mask));
    while (scan.next()) {
        uint32_t* row = mask.row(scan.y() - mask.origin_y);
        std::fill_n(row, mask.width, 0U);
        for (int i = 0; i < scan.count(); ++i)
            row[scan.left() - mask.origin_x + i] = uint32_t{scan.coverage()[i]} << 24;
    }
}

void qd_path_polygon_solid(const Canvas& canvas, const qd_polygon& polygon, double from_x,
                           double from_y, double scale_x, double scale_y, uint32_t colour) {
    if (canvas.empty()) return;
    Outline outline;
    outline.polygon(polygon, from_x, from_y, scale_x, scale_y);
    Scan scan(outline, FillRule::even_odd, clip_of(canvas), false);
    while (scan.next()) {
        uint32_t* row = canvas.row(scan.y() - canvas.origin_y) + (scan.left() - canvas.origin_x);
        for (int i = 0; i < scan.count(); ++i)
            if (scan.coverage()[i]) row[i] = colour;
    }
}
