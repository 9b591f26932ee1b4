/*
 * Gives the window the magnetic card in the calculator's slot: its handling, its texts and its
 * picture on the face. Most calls check for a calculator or a card and pass on to the core, with
 * false, 0 or nothing as the answer when it is missing. To draw the band, the window takes places
 * and texts from qdq_band_info_get, the picture from qdq_band_picture and fitted lines from
 * qdq_card_text_runs, and finishes its lettering with qdq_band_text_finish.
 */
#include "bridge/cards.h"

#include <algorithm>

#include "bridge/card_catalog.h"
#include "cards/card_file.h"
#include "cards/face_card.h"
#include "cards/picture/canvas.h"
#include "cards/picture/text_fit.h"
#include "cards/reader.h"
#include "cards/slot.h"
#include "core/app.h"
#include "paint/embedded_fonts.h"
#include "paint/glyphs.h"

namespace {

// The core and the bridge have rectangle types of their own; these two convert without scaling.
qdq_rect from(const qd_rect& rect) { return {rect.x, rect.y, rect.w, rect.h}; }
qd_rect to(const qdq_rect& rect) { return {rect.x, rect.y, rect.width, rect.height}; }

}  // namespace

// A card counts as present when the core has a band for it, which is also the test of the drawing
// functions below.
bool qdq_card_present(const qdq_app* app) { return app && qd_card_band(*app); }
bool qdq_card_unsaved(const qdq_app* app) { return app && qd_card_is_unsaved(*app); }
bool qdq_card_insert(qdq_app* app, const std::string& path) {
    return app && qd_card_insert(*app, path);
}
bool qdq_card_insert_blank(qdq_app* app) { return app && qd_card_insert_blank(*app); }
bool qdq_card_blank_clears_program(const qdq_app* app) {
    return app && qd_card_blank_clears_program(*app);
}
bool qdq_card_can_record(const qdq_app* app) { return app && qd_card_can_record(*app); }
bool qdq_card_remove(qdq_app* app) { return app && qd_card_remove(*app); }
bool qdq_card_record(qdq_app* app) { return app && qd_card_record(*app); }
bool qdq_card_save(qdq_app* app, const std::string& path) {
    return app && qd_card_save(*app, path);
}

std::optional<qdq_card_texts> qdq_card_texts_get(const qdq_app* app) {
    const card_band* band = app ? qd_card_band(*app) : nullptr;
    if (!band) return std::nullopt;
    // A label may have three lines on an HP-65 card and two on others.
    return qdq_card_texts{band->title, band->labels, qd_card_band_hp65(*app) ? 3 : 2};
}
std::optional<std::string> qdq_card_inserted_title(const qdq_app* app) {
    // Asks the slot and not the band, because the card that is shown can be another than the one
    // inserted.
    if (!app || !qd_card_slot(*app).inserted.side) return std::nullopt;
    return qd_card_slot(*app).inserted.title;
}
bool qdq_card_is_second_side(const qdq_app* app) {
    // The slot keeps ownership; the pointer is only looked at here and is null without a side.
    const crc_card* side = app ? qd_card_slot(*app).side.get() : nullptr;
    return side && qd_card_is_second_side(*side);
}
bool qdq_card_label(qdq_app* app, const std::string& title, const qdq_card_labels& labels) {
    return app && qd_card_label(*app, title, labels);
}

unsigned qdq_band_revision(const qdq_app* app) {
    // One is added because 0 means no card: a card at revision 0 reports 1.
    return qdq_card_present(app) ? qd_card_slot(*app).revision + 1 : 0;
}

std::optional<qdq_band_info> qdq_band_info_get(qdq_app* app, const qdq_card_catalog* catalog) {
    const card_band* band = app ? qd_card_band(*app) : nullptr;
    // Card and place are looked up in turn, and either one missing ends in nothing.
    const CardPlace* place = band ? qd_card_place(*app) : nullptr;
    if (!place) return std::nullopt;
    const qd_card_geometry& geometry = place->geometry;
    qdq_band_info info;
    info.band = from(geometry.card_rect);
    info.title_place = from(geometry.band_rect);
    // The target has room for five, so the geometry must not have more label places than that.
    std::ranges::transform(geometry.label_rects, info.label_places.begin(), from);
    // A null catalog is fine here: the lookup that artwork_in makes then finds no picture.
    info.text_side = qd_face_card(*app, artwork_in(catalog)).text_side;
    info.title = band->title;
    info.tag = band->name;
    info.labels = band->labels;
    return info;
}
bool qdq_band_click(qdq_app* app, int x, int y) {
    return qdq_card_present(app) && qd_face_card_turn(*app, x, y);
}
// The canvas has the size of the band alone, while face tells where the whole calculator lies in
// the same window coordinates.
bool qdq_band_picture(qdq_app* app, const qdq_rect& face, const qdq_rect& band, uint32_t* pixels) {
    return qdq_card_present(app) &&
           qd_face_card_paint(*app, {pixels, band.width, band.height}, to(face), to(band));
}
// Has to follow the lettering, since it cuts the pixels already in the buffer; text painted later
// would not be trimmed.
bool qdq_band_text_finish(qdq_app* app, const qdq_rect& face, const qdq_rect& band,
                          uint32_t* pixels) {
    return qdq_card_present(app) &&
           qd_face_card_cut(*app, {pixels, band.width, band.height}, to(face), to(band));
}

qdq_card_runs qdq_card_text_runs(const std::string& text, int size, const qdq_rect& place,
                                 const qdq_measure_text& measure) {
    TextFit fit;
    // Keeps one pixel free on each side: a place of 60 by 20 at (10, 5) gives a box of 58 by 18 at
    // (11, 6).
    fit.box = {place.x + 1.0, place.y + 1.0, place.width - 2.0, place.height - 2.0};
    // An upper bound for the fit, itself held between 8 and 128: a wish of 200 becomes 128, and 4
    // becomes 8.
    fit.max_size = std::clamp(size, 8, 128);
    fit.align = TextAlign::centre;
    // The window measures because it also paints the text. Its values are handed over by position,
    // so their order must match the fields of TextMetrics.
    const auto layout = qd_card_text_fit_shifted(
        text, fit, [&](const std::string& part, int pixels) -> std::optional<TextMetrics> {
            const qdq_text_metrics m = measure(part, pixels);
            return TextMetrics{m.advance, m.ink_left, m.ink_right,
                               m.ascent,  m.descent,  m.line_spacing};
        });
    qdq_card_runs fitted;
    // Without a layout the size is 0 and there are no runs.
    if (!layout) return fitted;
    // The size to paint with is the one the layout settled on, not the one asked for. Lines marked
    // as shifted become the gold runs.
    fitted.size = layout->size;
    for (const auto& line : layout->lines)
        fitted.runs.push_back({line.text, line.pen_x, line.baseline, line.shifted});
    return fitted;
}

std::array<std::string_view, 2> qdq_card_fonts() {
    const LetteringFonts& fonts = qd_lettering_fonts();
    // These are views without ownership, in a fixed order: the text font, then the one for signs.
    return {fonts.text->bytes(), fonts.signs->bytes()};
}
uint32_t qdq_card_stock_color() { return card_colour::dark; }
uint32_t qdq_card_gold_color() { return card_colour::gold; }
