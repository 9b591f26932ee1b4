// Statements on the display: its glass, digit cells or dots, segments and annunciators.
#include <cmath>

#include "face/reader/statements.h"
#include "face/reader/values.h"

namespace face_file {
namespace {

// The rest of a segment or hole line, in coordinates of the digit cell.
qd_ring ring(fields f, const char* wrong) {
    // Starts at word 2, behind the keyword and the segment letter. Reading f[i + 1] relies on an
    // even word count, which the in_pairs rule of the vocabulary ensures: 8 words give 3 points,
    // 122 give 60.
    qd_ring points;
    for (size_t i = 2; i < f.size(); i += 2)
        points.push_back(
            {need(number(f[i], -512, 512), wrong), need(number(f[i + 1], -512, 512), wrong)});
    return points;
}

}  // namespace

// Takes 7, 9 or 11 words, as its row in the vocabulary allows: the last two forms add magnifier
// limits. The display is filled in locally and stored in the face at the end, so a refused line
// leaves none behind.
void read_display(reader& r, fields f) {
    constexpr auto wrong =
        "Declare one display with a valid rectangle, glass color, and ink color.";
    need(!r.face->display, wrong);
    qd_face_display display;
    display.area = need(box4(f.subspan(1), 8), wrong);
    display.glass = need(color(*r.face, f[5]), wrong);
    display.ink = need(color(*r.face, f[6]), wrong);
    // Nine words give only top and bottom, and left and right keep the display's own edges. Eleven
    // words replace those edges as well.
    if (f.size() >= 9) {
        constexpr auto heights = "Enter valid top and bottom magnifier limits.";
        qd_magnifier_limits limits{display.area.x, 0, display.area.right(), 0};
        limits.top = need(number(f[7], 0, farthest), heights);
        limits.bottom = need(number(f[8], 1, farthest), heights);
        if (f.size() == 11) {
            constexpr auto sides = "Enter valid top, bottom, left, and right magnifier limits.";
            limits.left = need(number(f[9], 0, farthest), sides);
            limits.right = need(number(f[10], 1, farthest), sides);
        }
        display.magnifier = limits;
    }
    // Group and anchor are the reader's current state, so statements ahead of this one decide
    // them.
    display.group = r.group;
    display.anchor = r.anchor;
    r.face->display = display;
}

void read_digits(reader& r, fields f) {
    constexpr auto wrong =
        "Give the display one digit block with a valid count, origin, and cell size.";
    need(!r.face->digits, wrong);
    // Like the display, the block is completed before it is stored, and a second one is refused.
    qd_digit_block block;
    block.count = need(whole(f[1], 1, 15), wrong);
    block.x = need(coordinate(f[2]), wrong);
    block.y = need(coordinate(f[3]), wrong);
    block.cell_w = need(number(f[4], 2, 512), wrong);
    block.cell_h = need(number(f[5], 2, 512), wrong);
    r.face->digits = block;
}

void read_matrix(reader& r, fields f) {
    constexpr auto wrong =
        "Declare one matrix after the display, with valid whole numbers for columns and rows.";
    // The area is divided below, so the display has to be there first. The check must stay ahead
    // of the reference to it.
    need(r.face->display && !r.face->matrix, wrong);
    const int columns = need(whole(f[1], 1, 1024), wrong);
    const int rows = need(whole(f[2], 1, 1024), wrong);
    const qd_box& area = r.face->display->area;
    // Dots must fill the area without a remainder: a width of 264 with 132 columns gives 2 units a
    // dot, while 265 would leave 1 over and is refused.
    need(std::fmod(area.w, columns) == 0 && std::fmod(area.h, rows) == 0 && area.w >= columns &&
             area.h >= rows,
         "The display width must divide evenly by the column count, and its height by the row "
         "count.");
    r.face->matrix = qd_dot_matrix{columns, rows};
}

// Stores the outline as the first ring of the letter's polygon. An empty polygon means the letter
// is still free.
void read_segment(reader& r, fields f) {
    const int letter = need(segment_letter(f[1]), "Use a segment ID from a through q.");
    qd_polygon& segment = r.face->segments[static_cast<size_t>(letter)];
    need(segment.empty(), "Use a unique segment ID and stay within the point limit.");
    segment.push_back(
        ring(f, "Enter segment coordinates within the digit cell coordinate limits."));
}

// Appends one more ring to the polygon that read_segment began, so ring 0 stays the outline and
// the holes come after it.
void read_hole(reader& r, fields f) {
    const int letter =
        need(segment_letter(f[1]), "Use an existing segment ID from a through q for this hole.");
    qd_polygon& segment = r.face->segments[static_cast<size_t>(letter)];
    // The 1 is the outline and the 4 the holes, so a fifth hole is refused.
    need(!segment.empty() && segment.size() < 1 + 4,
         "Declare the segment before its holes and stay within the hole and point limits.");
    segment.push_back(ring(f, "Enter hole coordinates within the digit cell coordinate limits."));
}

void read_sign(reader& r, fields f) {
    const auto letter = segment_letter(f[1]);
    // The test of letter must precede its use as an index, for it is empty when the word is not a
    // segment letter.
    need(r.face->sign_segment == 0 && letter && f[1].text != "g" &&
             !r.face->segments[static_cast<size_t>(*letter)].empty(),
         "sign LETTER (once, a segment other than g, after its segment line)");
    // Stored one higher than the index, because 0 means that no sign segment was chosen. Index 0
    // is kept as 1.
    r.face->sign_segment = *letter + 1;
}

void read_annunciator(reader& r, fields f) {
    constexpr auto wrong = "annunciator N X Y W H SIZE [bold|medium|book] [yscale FACTOR] \"TEXT\"";
    auto& all = r.face->annunciators;
    // The table row leaves the length open, so the upper limit is set here: 11 words hold a
    // weight, a height scale and the label.
    need(all.size() < 64 && f.size() <= 11, wrong);
    qd_face_annunciator one;
    one.id = need(whole(f[1], 0, 64), wrong);
    one.area = need(box4(f.subspan(2)), wrong);
    one.size = need(number(f[6], 1, 256), wrong);

    // The label is the last word, and its row makes sure that it is quoted. The optional words lie
    // between index 7 and it.
    const size_t last = f.size() - 1;
    size_t next = 7;
    // A word that is no weight is not an error yet. It stays at next and has to be yscale below.
    if (const auto given = next < last ? weight(f[next]) : std::nullopt) {
        one.weight = *given;
        ++next;
    }
    if (next < last) {
        // The factor must be the word right before the label. With all options, yscale is at 8,
        // the factor at 9 and the label at 10, so 8 + 2 equals last.
        need(f[next].text == "yscale" && next + 2 == last, wrong);
        one.yscale = need(number(f[next + 1], 0.25, 4),
                          "Enter an annunciator height scale between 0.25 and 4.");
    }
    for (const auto& other : all)
        need(other.id != one.id, "An annunciator already uses this ID. Choose a different ID.");
    one.text = f[last].text;
    need(!one.text.empty() && one.text.size() <= 32,
         "Give the annunciator a label between 1 and 32 UTF-8 bytes long.");
    one.group = r.group;
    all.push_back(std::move(one));
}

}  // namespace face_file
