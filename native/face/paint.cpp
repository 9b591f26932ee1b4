/*
 * Paints the items of a layout into a canvas, and measures where the text of an annunciator leaves
 * ink. The painters of a whole face share paint_shown and differ in the shown_state they pass,
 * which picks the key art and switch items to draw. Annunciators are no part of that pass:
 * paint_annunciator draws them onto canvases of their own, and the ink measurement uses it on a
 * scratch picture. Blending works on premultiplied pixels, so make_straight comes last, once per
 * canvas.
 */
#include "face/paint.h"

#include <algorithm>
#include <cmath>

namespace {

// What the face shows: keys are at rest and switches in their default positions, but for these.
struct shown_state {
    std::optional<int> pressed_key;
    // Counts from 1 as in the items; 0 stands for no switch.
    int switch_index = 0;
    int switch_position = 0;
};

bool is_shown(const qd_face_layout& layout, const qd_layout_item& item, const shown_state& state) {
    // An empty pressed_key equals no code, so all keys are then drawn at rest.
    if (item.key_art) return item.key_state == (state.pressed_key == item.key_code ? 1 : 0);
    if (item.switch_index == 0) return true;
    const auto slot = static_cast<size_t>(item.switch_index - 1);
    // A switch other than the chosen one shows its default position, and items of its other
    // positions are skipped.
    return item.switch_position == (item.switch_index == state.switch_index
                                        ? state.switch_position
                                        : layout.switches[slot].default_position);
}

uint32_t premultiplied(uint32_t colour) {
    const uint32_t alpha = colour >> 24;
    const auto channel = [&](int shift) {
        // Adding 127 rounds to the nearest value: 0x80FF0000 has red (255 * 128 + 127) / 255 = 128
        // and becomes 0x80800000.
        return (((colour >> shift & 0xFF) * alpha + 127) / 255) << shift;
    };
    return alpha << 24 | channel(16) | channel(8) | channel(0);
}

// Items are painted in layout order, so later ones cover earlier ones. After false the canvas may
// be half painted and still premultiplied; its content is of no use then.
bool paint_shown(const qd_face& face, const qd_face_layout& layout, const Canvas& canvas,
                 const shown_state& state, const std::atomic<bool>* stop = nullptr) {
    if (canvas.empty()) return false;
    const size_t count = static_cast<size_t>(canvas.width) * static_cast<size_t>(canvas.height);
    // Fills width * height pixels in one run, so the canvas must have no gaps between its rows.
    std::fill_n(canvas.pixels, count, premultiplied(layout.background));
    for (const qd_layout_item& item : layout.items) {
        // Looked at between items, and handed to raster_item as well, so that one large item need
        // not delay the end.
        if (stop && *stop) return false;
        if (!is_shown(layout, item, state)) continue;
        if (!raster_item(canvas, item, face.fonts, stop)) return false;
    }
    make_straight(canvas);
    return true;
}

// Texts are centred in their rectangles, so that these can grow without moving them.
bool paint_annunciator(const qd_face& face, const qd_face_layout& layout,
                       const qd_layout_annunciator& annunciator, const Canvas& canvas) {
    qd_raster_item item;
    item.kind = QD_ITEM_TEXT;
    // Dividing by 2.0 keeps the half pixel of an odd width.
    item.x = annunciator.rect.x + annunciator.rect.w / 2.0;
    item.y = annunciator.rect.y + annunciator.rect.h / 2.0;
    item.text = annunciator.text;
    item.text_size = annunciator.text_size;
    item.text_yscale = annunciator.yscale;
    item.weight = annunciator.weight;
    item.align = QD_ALIGN_CENTER;
    // The ink's own alpha is ignored; annunciators are painted opaque.
    item.fill = layout.display_ink | 0xFF000000;
    return raster_item(canvas, item, face.fonts);
}

}  // namespace

bool qd_face_paint_stoppable(const qd_face& face, const qd_face_layout& layout,
                             const Canvas& canvas, const std::atomic<bool>* stop) {
    return paint_shown(face, layout, canvas, {}, stop);
}

bool qd_face_paint(const qd_face& face, const qd_face_layout& layout, const Canvas& canvas) {
    return paint_shown(face, layout, canvas, {});
}

bool qd_face_paint_key(const qd_face& face, const qd_face_layout& layout, int code,
                       const Canvas& canvas) {
    return paint_shown(face, layout, canvas, {code, 0, 0});
}

bool qd_face_paint_switch(const qd_face& face, const qd_face_layout& layout, size_t slot,
                          int position, const Canvas& canvas) {
    // `slot` counts from 0, the items' switch_index from 1.
    return paint_shown(face, layout, canvas, {std::nullopt, static_cast<int>(slot) + 1, position});
}

bool qd_face_paint_annunciators(const qd_face& face, const qd_face_layout& layout,
                                const Canvas& display) {
    for (const qd_layout_annunciator& annunciator : layout.annunciators) {
        if (!paint_annunciator(face, layout, annunciator, display)) return false;
    }
    // After the last text, for a text blended onto pixels that are straight already would get
    // wrong edges.
    make_straight(display);
    return true;
}

bool qd_face_paint_annunciator(const qd_face& face, const qd_face_layout& layout, size_t index,
                               const Canvas& canvas) {
    if (index >= layout.annunciators.size()) return false;
    const qd_layout_annunciator& annunciator = layout.annunciators[index];
    // The copy has the same pixels and just another origin, which puts the annunciator's corner at
    // the canvas's corner. Converting `canvas` below therefore converts what was painted through
    // `part`.
    Canvas part = canvas;
    part.origin_x = annunciator.rect.x;
    part.origin_y = annunciator.rect.y;
    if (!paint_annunciator(face, layout, annunciator, part)) return false;
    make_straight(canvas);
    return true;
}

void qd_face_paint_segment_chart(const qd_face_layout& layout, const Canvas& chart,
                                 std::span<const uint32_t, qd_segment_count> colours) {
    for (size_t i = 0; i < layout.segments.size(); i++) {
        if (!layout.segments[i]) continue;
        // The design window is stretched over the whole chart: 120 pixels for 60 units scale by 2.
        // Colours go by the segment's index, so a missing segment leaves its colour unused, and
        // each is made opaque.
        qd_path_polygon_solid(chart, *layout.segments[i], layout.digit_design_offset.x,
                              layout.digit_design_offset.y,
                              chart.width / layout.digit_design_size.x,
                              chart.height / layout.digit_design_size.y, colours[i] | 0xFF000000);
    }
}

std::optional<qd_rect> qd_face_annunciator_ink_around(const qd_face& face,
                                                      const qd_face_layout& layout, size_t index) {
    if (index >= layout.annunciators.size()) return std::nullopt;
    const qd_layout_annunciator& annunciator = layout.annunciators[index];
    const FontRef& own = face.fonts[static_cast<size_t>(annunciator.weight)];
    // A weight without a font of its own falls back to the first font.
    const double advance =
        qd_raster_text_width(own ? own : face.fonts[0], annunciator.text, annunciator.text_size);
    if (advance < 0) return std::nullopt;

    // Around the text's centre, and wide enough for glyphs that lean out of their advance.
    const double size = annunciator.text_size;
    // An advance of 30 at size 12 gives ceil(15 + 12) + 1 = 28, hence a picture 57 wide. If the
    // picture were too small, ink would be cut off and the box come out too small.
    const int half_w = static_cast<int>(std::ceil(advance / 2 + size)) + 1;
    const int half_h =
        static_cast<int>(std::ceil(size * std::max(annunciator.yscale, 1.0) * 2)) + 1;
    const int x = annunciator.rect.x + annunciator.rect.w / 2 - half_w;
    const int y = annunciator.rect.y + annunciator.rect.h / 2 - half_h;
    Picture picture(2 * half_w + 1, 2 * half_h + 1);
    // With its origin at x, y the scratch canvas takes display coordinates; adding x and y to the
    // inked box below leads back to them.
    if (!paint_annunciator(face, layout, annunciator, Canvas(picture, x, y))) return std::nullopt;
    const PixelBox ink = inked_box(picture);
    if (ink.width == 0) return qd_rect{};
    return qd_rect{x + ink.x, y + ink.y, ink.width, ink.height};
}

std::optional<qd_rect> qd_face_annunciator_ink(const qd_face& face, const qd_face_layout& layout,
                                               size_t index) {
    auto ink = qd_face_annunciator_ink_around(face, layout, index);
    if (!ink || layout.display_rect.empty()) return std::nullopt;
    // Ink from -3 with a width of 10 becomes 0 to 7. The size is taken from the clipped corner, so
    // it shrinks with it, and ink wholly outside gives an empty box.
    const int left = std::max(ink->x, 0);
    const int top = std::max(ink->y, 0);
    const int w = std::min(ink->right(), layout.display_rect.w) - left;
    const int h = std::min(ink->bottom(), layout.display_rect.h) - top;
    return w > 0 && h > 0 ? qd_rect{left, top, w, h} : qd_rect{};
}
