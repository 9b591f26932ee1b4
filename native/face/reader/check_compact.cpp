// The Compact view must show every control whole, and cut through none.
#include "base/text.h"
#include "face/reader/reader.h"
#include "face/reader/values.h"

namespace face_file {
namespace {

constexpr double least_left = 64;  // of a side, when a band is taken out

// A line of zero marks a band that was not declared. Start and length are those of the crop's
// side. On a side from 100 to 400, a band at 150 of length 230 leaves 70 and passes; one of length
// 240 still ends inside, but leaves 60 and fails.
void check_band(const qd_compact_band& band, double start, double length) {
    if (!band.line) return;
    if (band.start < start || edge_exceeds(band.end(), start + length) ||
        length - band.length < least_left)
        fail(format_text("Keep the removed band inside the Compact crop and leave at least %d "
                         "pixels.",
                         static_cast<int>(least_left)),
             band.line);
}

enum class in_crop { needed, not_needed };

// Tests one object where its group puts it in the Compact view. It may not be hidden or cut by a
// removed band, whatever `crop` says; only objects marked as needed must also lie inside the crop.
// The crop has to exist, which check_compact_view makes sure of before the first call.
void compact_box(const reader& r, int group, const char* object, in_crop crop, qd_box box) {
    const qd_face& face = *r.face;
    const qd_compact_group& owner = face.groups[static_cast<size_t>(group)];
    // The blame goes to the group's hide or move instruction if it has one, otherwise to the
    // reader's current line.
    const int line = owner.line ? owner.line : r.line;
    if (owner.hidden)
        fail(format_text("Compact mode must keep this object visible (%s).", object), line);
    // The box is a copy, so the move shifts only what is tested here and not the declared object.
    box.x += owner.move.x;
    box.y += owner.move.y;
    if (crop == in_crop::needed && !contains(*face.crop, box))
        fail(format_text("Keep this object inside the Compact crop (%s).", object), line);

    const auto crossed = [&](const qd_compact_band& band, double start, double end) {
        // Touching is not crossing: a band from 200 to 250 spares a box that ends at 200 and one
        // that starts at 250.
        if (band.line && start < band.end() && band.start < end)
            fail(format_text("Move this object or adjust the Compact band so the removed area does "
                             "not cross it (%s).",
                             object),
                 band.line);
    };
    crossed(face.band_x, box.x, box.right());
    crossed(face.band_y, box.y, box.bottom());
}

void check_display(const reader& r, const qd_face_display& display) {
    compact_box(r, display.group, "the display", in_crop::needed, display.area);
}

}  // namespace

void check_compact_view(const reader& r) {
    const qd_face& face = *r.face;
    if (!face.crop) {
        // Group 0 is there without being declared, so a single group means that the file named
        // none.
        need(face.groups.size() == 1 && !face.band_x.line && !face.band_y.line,
             "Define a crop rectangle before using Compact instructions.");
        return;
    }
    check_band(face.band_x, face.crop->x, face.crop->w);
    check_band(face.band_y, face.crop->y, face.crop->h);

    if (face.display) check_display(r, *face.display);
    for (const qd_face_key& key : face.keys) {
        compact_box(r, key.group, "a key", in_crop::needed, key.hit);
        // A cover may reach beyond the crop, unlike the hit area, but a band may cut neither.
        if (key.cover) compact_box(r, key.group, "a key cover", in_crop::not_needed, *key.cover);
    }
    const int display_group = face.display ? face.display->group : 0;
    for (const qd_face_annunciator& one : face.annunciators) {
        // On a digit face the annunciators go where the display goes. They are tested with its
        // group below, so a group of their own is refused; on a matrix face each keeps its own.
        need(!face.digits || one.group == 0,
             "Put the annunciators in the same Compact group as the digit display.");
        compact_box(r, face.digits ? display_group : one.group, "an annunciator",
                    in_crop::not_needed, one.area);
    }
    if (face.display && face.display->magnifier) {
        const qd_magnifier_limits& m = *face.display->magnifier;
        // The limits are stored as four edges and become a box here, so that they can be moved and
        // tested like the rest.
        compact_box(r, display_group, "the magnified display", in_crop::not_needed,
                    {m.left, m.top, m.right - m.left, m.bottom - m.top});
    }
    // These objects carry no group and count as group 0. No instruction can hide or move that
    // group, because find_group returns 0 for a name it does not know, so only the bands can make
    // them fail.
    const auto fixed = [&](const char* object, const qd_box& box) {
        compact_box(r, 0, object, in_crop::not_needed, box);
    };
    if (face.paper) fixed("the paper", face.paper->area);
    if (face.paper_button) fixed("the paper button", face.paper_button->area);
    for (const qd_face_switch& one : face.switches) fixed("a switch area", one.area);
    for (const declared_label& one : r.labels) fixed("a switch label", one.label.area);
}

}  // namespace face_file
