/*
 * Prepares the pictures needed to slide a printhead along a face: the head by itself, and the
 * strip it sweeps painted without it. The head's items are drawn first, then taken out of a copy
 * of the layout before the face is painted again. Paper without a usable printhead still yields
 * its slot, but a failed painting yields nothing at all.
 */
#include "face/printer_art.h"

#include "face/paint.h"

std::optional<qd_paper_art> qd_face_prepare_printer(const qd_face& face,
                                                    const qd_face_layout& layout) {
    if (!layout.paper) return std::nullopt;
    qd_paper_art art{*layout.paper, layout.paper_after_print, std::nullopt};
    if (!layout.printhead) return art;

    qd_printhead_art moving{*layout.printhead, {}, {}};
    const qd_rect &rest = moving.place.rect, &sweep = moving.place.sweep;
    if (rest.empty() || sweep.empty()) return art;
    const auto first = layout.items.begin() + static_cast<ptrdiff_t>(moving.place.first_item);
    const auto end = layout.items.begin() + static_cast<ptrdiff_t>(moving.place.end_item);

    moving.head = Picture(rest.w, rest.h);
    // The offset is the corner of the rest area, so the items keep their layout coordinates.
    const Canvas head(moving.head, rest.x, rest.y);
    for (auto item = first; item != end; ++item)
        if (!raster_item(head, *item, face.fonts)) return std::nullopt;
    make_straight(head);

    // first and end still point into the caller's layout, so they are turned into offsets before
    // they are used on the copy.
    qd_face_layout without = layout;
    without.items.erase(without.items.begin() + (first - layout.items.begin()),
                        without.items.begin() + (end - layout.items.begin()));
    moving.bare = Picture(sweep.w, sweep.h);
    if (!qd_face_paint(face, without, Canvas(moving.bare, sweep.x, sweep.y))) return std::nullopt;
    art.printhead = std::move(moving);
    return art;
}
