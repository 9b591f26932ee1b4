// Parts that depend on others: the printhead on its paper, labels on their switches, and artwork on
// its key.
#include <algorithm>

#include "base/text.h"
#include "face/reader/drawing.h"
#include "face/reader/reader.h"
#include "face/reader/values.h"

namespace face_file {
namespace {

// Tells whether the Compact view shifts parts against each other, by a removed band or by a group
// with an offset. A group that is only hidden does not count.
bool compact_view_moves(const qd_face& face) {
    return face.band_x.line || face.band_y.line ||
           std::any_of(face.groups.begin(), face.groups.end(), [](const qd_compact_group& group) {
               return group.move.x != 0 || group.move.y != 0;
           });
}

// The cover, widened by the travel, must stay on the canvas: a cover 40 wide at 100 with a travel
// of 200 needs the space from 100 to 340. The anchor must lie in the cover and stay within the
// paper's width from one end of the travel to the other. The ink ends below the paper's lower
// edge, but still within the cover.
bool printhead_fits(const qd_face& face, const qd_face_printhead& head) {
    const qd_box &cover = head.cover, &paper = face.paper->area;
    const qd_point& at = head.anchor;
    qd_box swept = cover;
    swept.w += head.travel;
    return cover.w >= 2 && cover.h >= 2 && contains(canvas_of(face), swept) &&
           contains(cover, qd_extent{at.x, at.y, at.x, at.y}) && at.x >= paper.x &&
           at.x + head.travel <= paper.right() && head.ink_bottom > paper.bottom() &&
           head.ink_bottom <= cover.bottom();
}

// Accepts only plain rectangles and ellipses that are tied to no switch or key and share the
// anchor of the head, so that stretching treats them alike. They must keep one unit clear of the
// cover's edge: a cover of 40 by 20 at 0, 0 leaves 1, 1 to 39, 19.
bool belongs_to(const qd_face_printhead& head, const qd_face_item& item) {
    constexpr double margin = 1;
    const qd_box inner{head.cover.x + margin, head.cover.y + margin, head.cover.w - 2 * margin,
                       head.cover.h - 2 * margin};
    return (item.kind == QD_ITEM_RECT || item.kind == QD_ITEM_ELLIPSE) && !item.switch_index &&
           !item.key_art && !item.uniform && item.anchor && item.anchor->x == head.anchor.x &&
           item.anchor->y == head.anchor.y &&
           contains(inner, qd_box{item.x, item.y, item.w, item.h});
}

}  // namespace

void check_printhead(const reader& r) {
    const qd_face& face = *r.face;
    if (!face.printhead) return;
    // The order inside this condition matters: printhead_fits reads the paper without a test, so
    // face.paper has to be tested before it.
    need(!r.printhead_open && face.paper && !(face.crop && compact_view_moves(face)) &&
             printhead_fits(face, *face.printhead),
         "printhead requires a closed group, a cover inside the face, and paper above the ink");
    // The range is half open: end_item is the first item after the head.
    for (size_t i = face.printhead->first_item; i < face.printhead->end_item; ++i)
        need(belongs_to(*face.printhead, face.items[i]),
             "printhead needs static shapes within the cover that share its stretch-anchor");
}

// Hands the labels gathered by the reader to their switches. This waits for the end of the file,
// so a label may stand above the switch it names.
void check_switch_labels(reader& r) {
    qd_face& face = *r.face;
    for (const declared_label& one : r.labels) {
        const auto slot = find_switch(face, one.switch_id);
        need(slot.has_value(), "This label points to a switch that does not exist.");
        qd_face_switch& owner = face.switches[*slot];
        // read_switchlabel lets positions 0 to 3 through for any switch, so position 2 of a switch
        // with two positions is caught only here.
        need(one.position < owner.positions,
             "This label points to a position the switch does not have.");
        auto& place = owner.labels[static_cast<size_t>(one.position)];
        need(!place, "This switch position already has a label.");
        place = one.label;

        const qd_box& area = one.label.area;
        // The owner is tested by itself to give its own message; the loop over all switches below
        // meets it again without harm.
        need(!overlap(area, owner.hit), "Keep the label’s hit area clear of the switch.");
        for (const qd_face_key& key : face.keys)
            need(!overlap(area, key.hit), "Keep the label’s hit area clear of the key.");
        for (const qd_face_switch& other : face.switches)
            need(!overlap(area, other.hit), "Keep the label’s hit area clear of the other switch.");
    }
    // The second index starts after the first, so each pair is compared once and no label with
    // itself.
    for (size_t i = 0; i < r.labels.size(); ++i)
        for (size_t j = i + 1; j < r.labels.size(); ++j)
            need(!overlap(r.labels[i].label.area, r.labels[j].label.area),
                 "Give each switch label a separate hit area.");
}

// Expects artwork of a key to name a declared key that has a cover, since both are used here
// without a test. A path without points has no extent to compare and is passed over.
void check_key_artwork(const reader& r) {
    for (const qd_face_item& item : r.face->items) {
        if (!item.key_art || (item.kind == QD_ITEM_PATH && item.points.empty())) continue;
        const qd_face_key& key = *find_key(*r.face, item.key_code);
        qd_extent extent = artwork_extent(*r.face, item);
        // Artwork of key state 1 is judged where the key's travel takes it. With its lower edge at
        // 95 and a travel of 10 down it reaches 105, and fails a cover that ends at 100.
        if (item.key_state == 1) {
            extent.left += key.travel.x;
            extent.right += key.travel.x;
            extent.top += key.travel.y;
            extent.bottom += key.travel.y;
        }
        if (contains(*key.cover, extent)) continue;
        fail(format_text("This artwork belongs to key %d and must stay inside the key’s redraw "
                         "area. Enlarge the redraw area. Artwork bounds (%.0f, %.0f) to "
                         "(%.0f, %.0f). Key area (%.0f, %.0f) to (%.0f, %.0f).",
                         key.code, extent.left, extent.top, extent.right, extent.bottom,
                         key.cover->x, key.cover->y, key.cover->right(), key.cover->bottom()),
             static_cast<int>(item.line));
    }
}

}  // namespace face_file
