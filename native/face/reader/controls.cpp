// Statements on what is pressed and moved: keys, switches and the labels beside switches.
#include "face/reader/statements.h"
#include "face/reader/values.h"

namespace face_file {

// The pointer leads into the vector of keys, so it must not be kept while more keys are added.
qd_face_key* find_key(qd_face& face, int code) {
    for (qd_face_key& key : face.keys)
        if (key.code == code) return &key;
    return nullptr;
}

// Returns the place in the list and not the ID, because switches may be declared in any order: if
// ID 2 comes first, its slot is 0.
std::optional<size_t> find_switch(const qd_face& face, int id) {
    for (size_t slot = 0; slot < face.switches.size(); ++slot)
        if (face.switches[slot].id == id) return slot;
    return std::nullopt;
}

// The field count, keyword included, selects the form: 6 for code and hit area, 11 with a cover,
// 13 with a vertical travel, 14 with both travels. A travel therefore cannot be given without a
// cover.
void read_key(reader& r, fields f) {
    constexpr auto wrong =
        "A key needs a valid code and hit area. The redraw area and press travel are optional.";
    need(r.face->keys.size() < 96, "This face exceeds the maximum number of keys.");
    qd_face_key key;
    key.code = need(key_code(f[1]), wrong);
    key.hit = need(box4(f.subspan(2), 1), wrong);
    if (f.size() >= 11) {
        need(f[6].text == "cover", wrong);
        key.cover = need(box4(f.subspan(7), 1), wrong);
    }
    if (f.size() >= 13) {
        need(f[11].text == "travel", wrong);
        // A single travel number is vertical, so the last field is the vertical one in both forms:
        // "travel 3" moves by 0, 3 and "travel 2 3" by 2, 3.
        if (f.size() == 14) key.travel.x = need(coordinate(f[12]), wrong);
        key.travel.y = need(coordinate(f.back()), wrong);
    }
    need(!find_key(*r.face, key.code), "A key already uses this code. Choose a different code.");
    // The key joins the group that is current at this line; a group opened later does not affect
    // it.
    key.group = r.group;
    key.anchor = r.control_anchor();
    r.face->keys.push_back(key);
}

void read_switch(reader& r, fields f) {
    constexpr auto wrong =
        "Enter a switch ID, hit area, position count and default position. The redraw area is "
        "optional.";
    need(r.face->switches.size() < 4, wrong);
    qd_face_switch one;
    one.id = need(whole(f[1], 0, 3), wrong);
    one.hit = need(box4(f.subspan(2), 2), wrong);
    one.positions = need(whole(f[6], 2, 4), wrong);
    // Positions count from 0, so a switch with three of them accepts 0 to 2 as its default. The
    // count has to be read first.
    one.default_position = need(whole(f[7], 0, one.positions - 1), wrong);
    // Without an area of its own the switch redraws just its hit area, which also meets the test
    // below that one contains the other.
    one.area = one.hit;
    if (f.size() == 13) {
        need(f[8].text == "area", wrong);
        one.area = need(box4(f.subspan(9)), wrong);
    }
    need(!find_switch(*r.face, one.id), "A switch already uses this ID. Choose a different ID.");
    const qd_box canvas = canvas_of(*r.face);
    need(contains(canvas, one.hit) && contains(canvas, one.area),
         "Keep the switch and its redraw area inside the face.");
    need(contains(one.area, one.hit),
         "The switch’s redraw area must contain its hit area. Enlarge the redraw area.");
    one.anchor = r.control_anchor();
    r.face->switches.push_back(one);
}

void read_switchlabel(reader& r, fields f) {
    constexpr auto wrong = "A switch label needs a switch ID, a position and a valid label area.";
    // The limit matches four switches with four positions each, the most that read_switch accepts.
    need(r.labels.size() < 16, "This face exceeds the maximum number of switch labels.");
    declared_label one;
    // Only the ranges can be tested here, since the switch may not have been read yet.
    one.switch_id = need(whole(f[1], 0, 3), wrong);
    one.position = need(whole(f[2], 0, 3), wrong);
    one.label.area = need(box4(f.subspan(3), 1), wrong);
    need(contains(canvas_of(*r.face), one.label.area), "Keep the switch label inside the face.");
    // The anchor is taken now, while the reader still holds the one that applies at this line.
    one.label.anchor = r.control_anchor();
    r.labels.push_back(one);
}

}  // namespace face_file
