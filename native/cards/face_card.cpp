/*
 * Makes the artwork of the card in the calculator's slot, keeps it with the app, and draws it,
 * hit-tests it and cuts painted pixels to its outline. Painting and cutting both fetch the cached
 * artwork and hand it to one helper, which turns the card's place from pixels of the live picture
 * into pixels of the canvas. The slot's revision decides when the artwork is made anew.
 */
#include "cards/face_card.h"

#include "cards/picture/card.h"
#include "cards/slot.h"
#include "cards/slot_picture.h"
#include "core/app.h"
#include "core/calculator.h"
#include "paint/pixel_math.h"
#include "paint/raster.h"

namespace {

constexpr int largest_side = 16384;

// In straight colour.
bool paint_in_holder(qdq_app& app, const qd_card_vector& card, const Canvas& canvas,
                     const qd_rect& face, const qd_rect& band) {
    const CardPlace* place = qd_card_place(app);
    const Picture& shown = app.view.shown.live_pixels;
    if (!place || shown.empty() || canvas.empty() || canvas.width > largest_side ||
        canvas.height > largest_side)
        return false;
    // Window pixels for one pixel of the live picture: a face 600 wide over a picture of 300 gives
    // 2. If the band starts 40 to the right of the face, picture x 50 falls on canvas x 60.
    const double scale_x = double(face.w) / shown.width, scale_y = double(face.h) / shown.height;
    const double left = band.x - face.x, top = band.y - face.y;

    qd_card_polygon window = place->geometry.clip;
    for (qd_point& point : window.points)
        point = {point.x * scale_x - left, point.y * scale_y - top};
    const auto centre = [&](const qd_rect& key) { return (key.x + key.w / 2.0) * scale_x - left; };
    CardHolder holder;
    holder.handheld = qd_active_model(app) != "97";
    holder.window = window.points.empty() ? nullptr : &window;
    holder.key_a = centre(place->keys.front());
    holder.key_e = centre(place->keys.back());
    return qd_card_vector_inserted_in_holder(card, canvas, holder);
}

}  // namespace

FaceCard& qd_face_card(qdq_app& app, const FindCardArtwork& find) {
    FaceCard& card = app.attached.get<FaceCard>();
    const CardSlot& slot = qd_card_slot(app);
    const card_band* band = qd_card_band(app);
    if (!band || card.revision == slot.revision) return card;
    // The reset also turns a new card back to its picture side. A call without `find` stores the
    // revision too, so the first call after a change settles whether a collection's artwork is
    // used.
    card = {};
    card.revision = slot.revision;
    auto found = find && !band->labelled && !band->id.empty() ? find(*band) : std::nullopt;
    card.artwork = found ? std::move(*found) : qd_card_vector_slot(*band, qd_card_band_hp65(app));
    card.artwork.source_hp65 = band->hp65_source;
    card.artwork.scale_percent = app.skin.kml.card_scale;
    return card;
}

bool qd_face_card_turn(qdq_app& app, int x, int y) {
    const CardPlace* place = qd_card_place(app);
    if (!place || !qd_card_rect_overlap(place->geometry.card_rect, {x, y, 1, 1})) return false;
    const auto& opening = place->geometry.clip.points;
    if (!opening.empty()) {
        // The opening is drawn into a single pixel at that point, and an alpha below 128, less
        // than half cover, counts as a miss.
        Picture point(1, 1);
        qd_path_polygon_alpha(point, {opening}, x, y, 1, 1);
        if (point.pixels[0] >> 24 < 128) return false;
    }
    FaceCard& card = qd_face_card(app);
    card.text_side = !card.text_side;
    return true;
}

bool qd_face_card_paint(qdq_app& app, const Canvas& canvas, const qd_rect& face,
                        const qd_rect& band) {
    if (!paint_in_holder(app, qd_face_card(app).artwork, canvas, face, band)) return false;
    // The helper paints in straight colour, but the caller gets premultiplied pixels.
    for (int y = 0; y < canvas.height; ++y)
        for (int x = 0; x < canvas.width; ++x) canvas.row(y)[x] = premultiplied(canvas.row(y)[x]);
    return true;
}

bool qd_face_card_cut(qdq_app& app, const Canvas& canvas, const qd_rect& face,
                      const qd_rect& band) {
    if (canvas.empty()) return false;
    Picture outline(canvas.width, canvas.height);
    // A copy, so that the cached artwork keeps the skin's scale.
    qd_card_vector card = qd_face_card(app).artwork;
    card.scale_percent = 100;  // its texts fill the band, however small the skin shows the picture
    if (!paint_in_holder(app, card, outline, face, band)) return false;
    for (size_t i = 0; i < outline.pixels.size(); ++i)
        canvas.pixels[i] = scale_pixel(canvas.pixels[i], outline.pixels[i] >> 24);
    return true;
}
