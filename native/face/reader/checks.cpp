// What makes a face whole: checked after its last line.
#include "face/fonts.h"
#include "face/reader/reader.h"
#include "face/reader/values.h"

namespace face_file {
namespace {

// A face read as artwork may lack display and keys. Any other needs a display with digits or a
// matrix, and with digits at least one key too; a matrix face passes without keys.
void check_display_kind(const reader& r) {
    const qd_face& face = *r.face;
    if (!r.artwork)
        need(face.display && (face.digits || face.matrix) && (face.matrix || !face.keys.empty()),
             "A face needs a display with a digit block or matrix, and at least one key.");
    need(!face.digits || !face.matrix,
         "Choose either a dot matrix or a digit block for the display.");
    for (const qd_face_annunciator& one : face.annunciators) {
        // The numbering depends on the kind of display, which is known only after the last line.
        // Number 0 fits a digit face but no matrix face; 64 gets past this test only with a
        // matrix.
        if (face.matrix)
            need(one.id >= 1,
                 "the annunciators of a dot matrix face are numbered as a KML's are, from 1");
        else
            need(one.id <= 63, "annunciator N X Y W H SIZE \"TEXT\": N is 0..63");
    }
}

void check_inside(const qd_face& face) {
    const qd_box canvas = canvas_of(face);
    for (const qd_face_key& key : face.keys) {
        need(contains(canvas, key.hit), "Keep the key hit area inside the face.");
        need(!key.cover || contains(canvas, *key.cover),
             "Keep the key’s redraw area inside the face.");
    }
    need(!face.display || contains(canvas, face.display->area),
         "Keep the display inside the face.");
}

// The display has to lie within the limits, and may fill them exactly: 50 to 450 fits limits of 50
// to 450. A magnifier excludes annunciators altogether.
void check_magnifier(const qd_face& face) {
    if (!face.display || !face.display->magnifier) return;
    const qd_magnifier_limits& limits = *face.display->magnifier;
    const qd_box& display = face.display->area;
    need(display.x >= limits.left && display.right() <= limits.right && display.y >= limits.top &&
             display.bottom() <= limits.bottom && limits.right <= face.width &&
             limits.bottom <= face.height && face.annunciators.empty(),
         "Magnifier limits must contain the display. Remove any annunciators before adding "
         "magnifier limits.");
}

void check_digits(const qd_face& face) {
    if (!face.digits) return;
    const qd_digit_block& digits = *face.digits;
    // The cells stand side by side in one row, so 12 cells of width 30 need 360 units across and
    // the height of one cell.
    need(face.display &&
             contains(face.display->area,
                      qd_box{digits.x, digits.y, digits.count * digits.cell_w, digits.cell_h}),
         "Fit all digit cells inside the display. Move the digit block or enlarge the display.");
}

// The font rule for artwork, where a regular font may be missing. It is then an error to declare
// another weight alone, or to have anything that needs lettering.
void check_artwork_fonts(const qd_face& face) {
    // Annunciators carry text of their own, so they call for a font just as text items do.
    bool texts = !face.annunciators.empty();
    for (const qd_face_item& item : face.items) texts |= item.kind == QD_ITEM_TEXT;
    if (!face.font_paths[QD_WEIGHT_REGULAR].empty()) {
        need(texts || face.display || !face.keys.empty(), "A calculator face needs a display.");
        return;
    }
    for (const std::string& path : face.font_paths)
        need(path.empty(),
             "Declare a regular font stored beside the face, or use outlined lettering.");
    need(!texts, "Text requires a font beside the face. Declare one, or use outlined lettering.");
}

}  // namespace

// Runs the checks in turn, and the first broken rule ends the reading. The size comes first
// because the tests against the canvas depend on it. This does more than check:
// check_switch_labels fills in the labels of the switches, and the fonts are opened here, so a
// face is not complete until this has returned.
void check_face(reader& r) {
    need(r.size_seen, "Declare the face format version and canvas size.");
    const qd_face& face = *r.face;
    check_display_kind(r);
    // Artwork is let off here and gets its own, looser rule from check_artwork_fonts below.
    need(r.artwork || !face.font_paths[QD_WEIGHT_REGULAR].empty(),
         "Declare a regular font stored beside the face.");
    check_inside(face);
    check_compact_view(r);
    check_magnifier(face);
    need(!face.paper || contains(canvas_of(face), face.paper->area),
         "Keep the printer paper area inside the face.");
    check_printhead(r);
    need(!face.paper_button || contains(canvas_of(face), face.paper_button->area),
         "Keep the printer’s clear button inside the face.");
    check_switch_labels(r);
    check_digits(face);
    if (r.artwork) check_artwork_fonts(face);
    // A font fault brings its own line, so the message need not point to the end of the file.
    if (const auto fault = qd_face_open_fonts(*r.face)) fail(fault->message, fault->line);
    check_key_artwork(r);
}

}  // namespace face_file
