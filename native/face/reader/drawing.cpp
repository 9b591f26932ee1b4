// Rectangles, ellipses, lines and texts.
#include "face/reader/drawing.h"

#include "face/reader/statements.h"
#include "face/reader/values.h"

namespace face_file {

// The item is in the face before its statement has been read in full, and the callers fill it in
// through the reference. Adding another item may move the vector's storage, so the reference must
// not be kept beyond that.
qd_face_item& add_item(reader& r, qd_item_kind kind) {
    qd_face& face = *r.face;
    need(face.items.size() < 4096, "The face exceeds the maximum number of drawing statements.");
    qd_face_item& item = face.items.emplace_back();
    item.kind = kind;
    item.line = static_cast<uint32_t>(r.line);
    item.tag = r.tag;
    item.group = r.group;
    item.anchor = r.anchor;
    // Key legends and key fronts belong to the key declared last, so their drawings have to follow
    // that key's statement. With no key yet, key_code keeps its default.
    const bool follows_key = r.tag == qd_item_tag::key_legend || r.tag == qd_item_tag::key_front;
    if (follows_key && !face.keys.empty()) item.key_code = face.keys.back().code;
    return item;
}

qd_point uniform_point(fields f, size_t at) {
    constexpr auto wrong = "Enter two valid coordinates for the uniform-scaling anchor.";
    // Checked before subspan, which must not start beyond the end. With 8 words, an anchor at 6
    // fits and one at 7 does not.
    need(at + 2 <= f.size(), wrong);
    return need(point(f.subspan(at)), wrong);
}

// Reads two words without checking the length, so the caller must make sure of them; further words
// are ignored. An axis given as "-" stays empty, which differs from the empty result for a
// malformed pair. For example, "- 40" fixes only y.
std::optional<qd_point_anchor> parse_point_anchor(fields two) {
    qd_point_anchor anchor;
    for (const auto& [field, axis] : {std::pair{two[0], &anchor.x}, {two[1], &anchor.y}}) {
        if (field.quoted) return std::nullopt;
        if (field.text == "-") continue;
        *axis = coordinate(field);
        if (!*axis) return std::nullopt;
    }
    return anchor;
}

// Options may come in any order after the rectangle. Each branch moves at past the words it used,
// which is what ends the loop, and rules that concern several options wait until all are read.
void read_shape(reader& r, fields f) {
    constexpr auto unsupported = "This shape has an unsupported paint or geometry option.";
    qd_face_item& item = add_item(r, f[0].text == "rect" ? QD_ITEM_RECT : QD_ITEM_ELLIPSE);
    const qd_box box = need(box4(f.subspan(1)),
                            "Enter valid X and Y coordinates and a nonnegative width and height.");
    item.x = box.x;
    item.y = box.y;
    item.w = box.w;
    item.h = box.h;

    bool painted = false;
    for (size_t at = 5; at < f.size();) {
        const std::string_view option = f[at].text;
        // Counts the words behind the option, so a branch that asks for enough values can index
        // them without running off the line.
        const size_t values = f.size() - at - 1;
        if (option == "radius" && item.kind == QD_ITEM_RECT && values >= 1) {
            item.radius = need(number(f[at + 1], 0, farthest),
                               "Enter a nonnegative corner radius within the face format’s "
                               "limits.");
            at += 2;
        } else if (option == "fill" && values >= 1) {
            item.fill = need(color(*r.face, f[at + 1]),
                             "The fill color must be a defined palette name or a hex color.");
            // A fill after a gradient replaces it, as a later gradient replaces a fill.
            item.gradient = false;
            painted = true;
            at += 2;
        } else if (option == "gradient" && values >= 2) {
            constexpr auto wrong =
                "Each gradient stop needs a defined palette name or a hex color.";
            item.fill = need(color(*r.face, f[at + 1]), wrong);
            item.fill2 = need(color(*r.face, f[at + 2]), wrong);
            item.gradient = painted = true;
            at += 3;
            // The direction is optional and vertical when left out. In "rect 0 0 9 9 gradient A B
            // horizontal" at goes from 5 to 8, finds the direction there and ends at 9.
            item.gradient_horizontal = at < f.size() && f[at].text == "horizontal";
            if (at < f.size() && (item.gradient_horizontal || f[at].text == "vertical")) ++at;
        } else if (option == "stroke" && values >= 2) {
            constexpr auto wrong = "The stroke needs a defined color and a valid width.";
            item.stroke = need(color(*r.face, f[at + 1]), wrong);
            item.stroke_width = need(number(f[at + 2], 0, farthest), wrong);
            at += 3;
        } else if (option == "texture") {
            texture_clause(item.texture, f, at);
        } else if (option == "uniform" && values >= 2 && !item.uniform) {
            item.uniform = uniform_point(f, at + 1);
            at += 3;
        } else {
            fail(unsupported);
        }
    }
    const bool textured = item.texture.kind != QD_TEXTURE_NONE;
    // Tested after the loop, so the texture may stand before or after its paint.
    need(!textured || painted, "Texture needs a fill or gradient.");
    need(textured || item.fill || item.gradient || item.stroke,
         "Give the shape a fill, gradient, or stroke.");
}

void read_line(reader& r, fields f) {
    constexpr auto wrong =
        "A line needs two endpoints, a stroke width, and a color. A uniform-scaling anchor is "
        "optional.";
    qd_face_item& item = add_item(r, QD_ITEM_LINE);
    const qd_point from = need(point(f.subspan(1)), wrong), to = need(point(f.subspan(3)), wrong);
    item.x = from.x;
    item.y = from.y;
    // Width and height are signed distances to the second endpoint. From 10,20 to 4,50 they are -6
    // and 30, so code that needs edges has to sort them, as artwork_extent does.
    item.w = to.x - from.x;
    item.h = to.y - from.y;
    item.stroke_width = need(number(f[5], 0.01, 256), wrong);
    // A line keeps its color in fill; the stroke field holds only the width.
    item.fill = need(color(*r.face, f[6]), wrong);
    if (f.size() == 10) {
        need(f[7].text == "uniform", wrong);
        item.uniform = need(point(f.subspan(8)), wrong);
    } else if (f.size() == 12) {
        constexpr auto expected = "expected line X1 Y1 X2 Y2 WIDTH COLOUR anchors AX1 AY1 AX2 AY2";
        // Anchors for each end cannot be combined with a stretch anchor that the item took from
        // the reader.
        need(f[7].is("anchors") && !item.anchor, expected);
        item.line_anchors = {need(parse_point_anchor(f.subspan(8)), expected),
                             need(parse_point_anchor(f.subspan(10)), expected)};
    }
}

void read_text(reader& r, fields f) {
    constexpr auto wrong = "Text needs a valid position, size, color, alignment, and quoted label.";
    qd_face_item& item = add_item(r, QD_ITEM_TEXT);
    const qd_point anchor = need(point(f.subspan(1)), wrong);
    item.x = anchor.x;
    item.y = anchor.y;
    item.text_size = need(number(f[3], 1, 512), wrong);
    item.fill = need(color(*r.face, f[4]), wrong);
    const std::string_view align = f[5].text;
    need(align == "left" || align == "center" || align == "right",
         "Choose left, center, or right text alignment.");
    item.align = align == "left"     ? QD_ALIGN_LEFT
                 : align == "center" ? QD_ALIGN_CENTER
                                     : QD_ALIGN_RIGHT;

    // Leaves the label out, so that no optional setting can take it for a value. The row
    // guarantees that the last word is quoted.
    const fields settings = f.first(f.size() - 1);
    size_t at = 6;
    const auto next_is = [&](std::string_view word) {
        return at < settings.size() && settings[at].text == word;
    };
    // The weight is dereferenced only after the word has matched one of the three names.
    if (next_is("bold") || next_is("medium") || next_is("book")) item.weight = *weight(f[at++]);
    if (next_is("yscale")) {
        constexpr auto scale = "Enter a text height scale between 0.25 and 4.";
        need(at + 1 < settings.size(), scale);
        item.text_yscale = need(number(settings[at + 1], 0.25, 4), scale);
        at += 2;
    }
    if (next_is("uniform")) {
        item.uniform = uniform_point(settings, at + 1);
        at += 3;
    }
    // Settings are tried once each in a fixed order, so one that is unknown, repeated or out of
    // order is left over and caught here.
    need(at == settings.size(),
         "Put optional text settings in order: font weight, height scale, then uniform-scaling "
         "anchor.");
    item.text = f.back().text;
    need(!item.text.empty() && item.text.size() <= 256,
         "Enter text between 1 and 256 UTF-8 bytes long.");
}

}  // namespace face_file
