// Statements on the Compact view: its crop, and what it moves, hides or takes out.
#include "base/text.h"
#include "face/reader/statements.h"
#include "face/reader/values.h"

namespace face_file {
namespace {

// 0 when there is no such group.
int find_group(const qd_face& face, std::string_view name) {
    // Group 0 is the default without a name, so the search skips it and its number is free to mean
    // not found.
    for (size_t i = 1; i < face.groups.size(); ++i)
        if (face.groups[i].name == name) return static_cast<int>(i);
    return 0;
}

// Letters are compared by range and not through the locale, so accented ones are refused
// everywhere. A name has 1 to 31 characters.
bool is_group_name(std::string_view name) {
    constexpr std::string_view others = "-_0123456789";
    for (const char c : name) {
        const bool letter = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
        if (!letter && others.find(c) == others.npos) return false;
    }
    return !name.empty() && name.size() <= 31;
}

// The name comes straight from the file and has not passed is_group_name, so it may be of any
// length and is cut before it goes into the message.
[[noreturn]] void fail_naming(const char* format, std::string_view group) {
    fail(format_text(format, std::string(cut_at_character(group, 256)).c_str()));
}

}  // namespace

void read_compact(reader& r, fields f) {
    constexpr auto wrong = "Give the Compact view one valid crop rectangle.";
    need(!r.face->crop, wrong);
    const qd_box crop = need(box4(f.subspan(1), 16), wrong);
    // The canvas is consulted at once and not at the end, so the size has to stand above this
    // statement.
    need(contains(canvas_of(*r.face), crop), "Keep the Compact crop inside the face.");
    r.face->crop = crop;
}

// Chooses the group that later statements take from r.group. A new name creates a group, a known
// one opens it again, and none returns to group 0.
void read_compact_group(reader& r, fields f) {
    auto& groups = r.face->groups;
    const std::string_view name = f[1].text;
    if (name == "none") {
        r.group = 0;
        return;
    }
    need(is_group_name(name),
         "Use a shorter Compact group name with letters, digits, hyphens, or underscores.");
    r.group = find_group(*r.face, name);
    if (r.group) return;
    // Group 0 is counted as well, so a size of 64 still admits one more, which makes 64 named
    // groups.
    need(groups.size() <= 64, "This face exceeds the maximum number of Compact groups.");
    // The size before the push is the index of the entry about to be added, so these two lines
    // must keep their order.
    r.group = static_cast<int>(groups.size());
    groups.push_back({std::string(name), {}, false, 0});
}

// One reader serves both instructions, and the field count tells them apart: four fields hold an
// offset, otherwise the group is hidden. The line doubles as the mark of a used group, so a group
// is hidden or moved once, never both.
void read_compact_hide_or_move(reader& r, fields f) {
    const int which = find_group(*r.face, f[1].text);
    if (!which)
        fail_naming("Declare a Compact group named '%s' before applying this instruction.",
                    f[1].text);
    qd_compact_group& group = r.face->groups[static_cast<size_t>(which)];
    if (group.line)
        fail_naming("The Compact group '%s' already has a hide or move instruction.", f[1].text);
    if (f.size() == 4)
        group.move = need(point(f.subspan(2)),
                          "Choose a Compact group and give it a valid horizontal and vertical "
                          "offset.");
    else
        group.hidden = true;
    group.line = r.line;
}

void read_compact_collapse(reader& r, fields f) {
    constexpr auto wrong =
        "Give each Compact axis at most one removed band, with a valid start and length.";
    need(f[1].text == "x" || f[1].text == "y", wrong);
    qd_compact_band& band = f[1].text == "x" ? r.face->band_x : r.face->band_y;
    // A line of zero means that this axis has no band yet. Whether the band fits the crop is left
    // to check_band, as the crop may be declared further down.
    need(band.line == 0, wrong);
    band.start = need(number(f[2], 0, farthest), wrong);
    band.length = need(number(f[3], 0.01, farthest), wrong);
    band.line = r.line;
}

}  // namespace face_file
