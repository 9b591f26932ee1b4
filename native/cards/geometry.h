// Where a card lies on the face: above the keys A to E, or in the HP-97's card holder. All in
// pixels of the live picture.
#pragma once

#include <array>
#include <optional>
#include <string_view>

#include "cards/picture/holder.h"
#include "face/shapes.h"

struct kml_t;
struct qd_face;
struct qd_face_layout;
struct qdq_app;

using CardKeys = std::array<qd_rect, 5>;  // A to E

struct qd_card_geometry {
    qd_rect card_rect;                   // what is seen of the card
    qd_rect band_rect;                   // the strip along its upper edge
    std::array<qd_rect, 5> label_rects;  // below it, one a key
    int band_left = 0;                   // what the skin keeps free at the band's ends
    int band_right = 0, band_right_alt = 0, band_extra = 0;
    qd_card_polygon clip;  // what the face leaves open; no points: all
};

// From the keys alone, from a face's drawings, and from the rectangle that a skin gives.
std::optional<qd_card_geometry> qd_card_geometry_make(std::string_view model, int width, int height,
                                                      const CardKeys& keys);
std::optional<qd_card_geometry> qd_card_geometry_make_face(std::string_view model,
                                                           const qd_face& face,
                                                           const qd_face_layout& layout,
                                                           const CardKeys& keys);
std::optional<qd_card_geometry> qd_card_geometry_make_skin(std::string_view model, int width,
                                                           int height, const kml_t& skin,
                                                           const CardKeys& keys);

bool qd_card_rect_overlap(const qd_rect& a, const qd_rect& b);

// Of the open calculator as its face is laid out now; worked out once a layout. Nothing when a card
// would cover a key or a switch.
struct CardPlace {
    qd_card_geometry geometry;
    CardKeys keys;
};
const CardPlace* qd_card_place(qdq_app& app);
