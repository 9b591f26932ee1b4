// Statements on the canvas: its size, colours and fonts, and how it may be stretched.
#include <algorithm>
#include <limits>

#include "base/files.h"
#include "face/reader/statements.h"
#include "face/reader/values.h"

namespace face_file {

// Each side has 16 to 4096 units. size_seen refuses a second size and later tells check_face that
// there was one, so it is set only after both numbers have passed.
void read_size(reader& r, fields f) {
    constexpr auto wrong = "Give the face one valid width and height.";
    need(!r.size_seen, wrong);
    r.face->width = need(number(f[1], 16, 4096), wrong);
    r.face->height = need(number(f[2], 16, 4096), wrong);
    r.size_seen = true;
}

void read_overlay_scale(reader& r, fields f) {
    constexpr auto wrong = "bad or duplicate overlay scale";
    // Zero stands for a scale not yet declared, which works because accepted scales start at 0.1.
    need(r.face->overlay_scale == 0, wrong);
    r.face->overlay_scale = need(number(f[1], 0.1, 10), wrong);
}

void read_aspect(reader& r, fields f) {
    qd_face& face = *r.face;
    if (f.size() == 2 && f[1].text == "free") {
        // A minimum of zero with an infinite maximum sets no limit on the ratio.
        face.aspect_min = 0;
        face.aspect_max = std::numeric_limits<double>::infinity();
        return;
    }
    need(f.size() == 3,
         "Enter minimum and maximum aspect ratios, or enter free to allow unrestricted "
         "stretching.");
    constexpr auto wrong = "The minimum aspect ratio must be at most 1 and the maximum at least 1.";
    // The two ranges meet at 1, so the span that results contains 1: 0.8 with 1.5 passes, while a
    // minimum of 1.1 fails.
    face.aspect_min = need(number(f[1], 0.1, 1), wrong);
    face.aspect_max = need(number(f[2], 1, 10), wrong);
}

void read_color(reader& r, fields f) {
    auto& palette = r.face->palette;
    const std::string_view name = f[1].text;
    // The limit is tested before the entry is added, so the palette holds at most 128 colours. A
    // leading # is kept for hex colours and may not begin a name.
    need(palette.size() < 128 && name.size() <= 31 && !name.starts_with('#'),
         "Use a valid palette name and stay within the palette size limit.");
    for (const auto& entry : palette)
        need(entry.name != name, "This palette name is already in use. Choose a unique name.");
    const uint32_t colour = need(hex_color(f[2]), "Use six hex digits for RGB or eight for RGBA.");
    palette.push_back({std::string(name), colour});
}

void read_background(reader& r, fields f) {
    // The palette is consulted as it stands now, so a named colour has to be declared above this
    // statement.
    r.face->background =
        need(color(*r.face, f[1]), "Choose a color from the face palette or enter a hex color.");
}

void read_font(reader& r, fields f) {
    const qd_weight which = need(weight(f[1]), "font must be regular, bold, medium or book");
    std::string& path = r.face->font_paths[which];
    // An empty path marks a weight without a font, so a second declaration of the same weight
    // fails.
    need(path.empty(), "The face already declares a font for this weight.");
    const std::string_view name = f[2].text;
    // Separators, colons and double dots are refused, so the name cannot carry a path of its own.
    // The test for dots is plain: "a..b.ttf" fails too.
    need(!name.empty() && name.find("..") == name.npos && name.find_first_of("/\\:") == name.npos,
         "Use the name of a font file stored beside the face.");
    // The folder is cut off with its separator, so "skins/a.txt" gives "skins/". For a path
    // without a folder the search returns npos, which wraps to 0 when 1 is added, and the prefix
    // is empty.
    path = named_file(r.path.substr(0, r.path.find_last_of("/\\") + 1), std::string(name));
    r.face->font_lines[which] = r.line;
}

void read_stretch_rounding(reader& r, fields f) {
    need(f[1].is("exact") || f[1].is("natural"), "stretch-rounding natural or exact");
    r.face->stretch_exact = f[1].is("exact");
}

void read_stretch_controls(reader& r, fields) { r.stretch_controls = true; }

void read_stretch_anchor(reader& r, fields f) {
    constexpr auto wrong = "stretch-anchor X Y [compact-x X] or stretch-anchor none";
    // A quoted field is refused even if it holds a number, so text cannot pass for a coordinate.
    const auto plain = [](const token& field) {
        return field.quoted ? std::nullopt : coordinate(field);
    };
    // The short form takes only none, and clears the anchor that an earlier statement left in the
    // reader.
    if (f.size() == 2) {
        need(f[1].is("none"), wrong);
        r.anchor.reset();
        return;
    }
    qd_stretch_anchor anchor;
    // The Compact coordinates start out equal to the plain ones, so an anchor without a Compact
    // part is the same point in both views.
    anchor.x = anchor.compact_x = need(plain(f[1]), wrong);
    anchor.y = anchor.compact_y = need(plain(f[2]), wrong);
    if (f.size() > 3) {
        constexpr auto expected = "expected compact X Y after stretch-anchor X Y";
        // Five fields are the compact-x form, which replaces only the x; six are the compact form
        // with both. "10 20 compact-x 5" gives the Compact point 5, 20, because compact_y keeps
        // the plain y.
        anchor.compact_x_only = f.size() == 5 && f[3].is("compact-x");
        need(anchor.compact_x_only || (f.size() == 6 && f[3].is("compact")), expected);
        if (f.size() == 6) anchor.compact_y = need(plain(f[5]), expected);
        // The x stands in the same field in both forms, so one line reads it for either.
        anchor.compact_x =
            need(plain(f[4]), "expected a compact coordinate after stretch-anchor X Y");
    }
    r.anchor = anchor;
}

void read_tag(reader& r, fields f) {
    constexpr std::string_view tags[] = {
        "none",       "frame",        "panel",      "legend",   "display-frame",
        "overlay-up", "overlay-down", "key-legend", "wordmark", "key-front"};
    const auto* found = std::find(std::begin(tags), std::end(tags), f[1].text);
    need(found != std::end(tags), "Choose a supported artwork tag.");
    // The place in the list becomes the enum value, so the list has to keep the order of
    // qd_item_tag: "legend" gives 3. A name added to one must be added at the same place in the
    // other.
    r.tag = static_cast<qd_item_tag>(found - tags);
}

}  // namespace face_file
