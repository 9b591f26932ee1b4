// Artwork that shows one state of a key or one position of a switch.
#include <algorithm>

#include "face/reader/drawing.h"
#include "face/reader/statements.h"
#include "face/reader/values.h"

namespace face_file {
namespace {

bool one_of(const token& field, std::initializer_list<std::string_view> words) {
    return std::any_of(words.begin(), words.end(), [&](auto word) { return field.is(word); });
}

// when key CODE STATE DRAWING...
void read_key_state(reader& r, fields f) {
    const auto code = key_code(f[2]);
    // An unreadable code and an undeclared key both leave key null and so get the same message.
    qd_face_key* key = code ? find_key(*r.face, *code) : nullptr;
    need(key, "This artwork refers to a key. Declare the key before its artwork.");
    const int state =
        need(whole(f[3], 0, 1), "Use state 0 for an unpressed key or 1 for a pressed key.");
    need(one_of(f[4], {"rect", "ellipse", "line", "text", "path"}),
         "Key artwork must be a rectangle, ellipse, line, text, or path.");
    need(key->cover.has_value(), "Give the key a redraw area to hold its state-specific artwork.");
    // The rest of the line is read as a statement of its own, and the code below relies on its
    // item being the last in the face. The word test above admits drawings only. key points into
    // the face and is used again afterwards, so this call must not invalidate it.
    statement(r, f.subspan(4));

    qd_face_item& item = r.face->items.back();
    need(!item.line_anchors && item.path_anchors.empty(),
         "point anchors require unconditional artwork");
    // An item in group 0 takes the group of its key. An item in group 2 whose key is in group 0 is
    // refused.
    need(item.group == 0 || item.group == key->group,
         "Put the key and its artwork in the same Compact group so they move together.");
    item.group = key->group;
    // The key's anchor replaces one that the drawing set; a key without an anchor leaves the
    // drawing's own in place.
    if (key->anchor) item.anchor = key->anchor;
    item.key_art = true;
    item.key_code = key->code;
    item.key_state = state;
    if (state == 1) key->pressed_art = true;
}

// when ID POSITION DRAWING...
void read_switch_position(reader& r, fields f) {
    const auto id = whole(f[1], 0, 3);
    const auto slot = id ? find_switch(*r.face, *id) : std::nullopt;
    need(slot.has_value(),
         "This artwork refers to a switch. Declare the switch before its artwork.");
    const qd_face_switch& owner = r.face->switches[*slot];
    // A switch with 3 positions accepts 0, 1 and 2.
    const int position =
        need(whole(f[2], 0, owner.positions - 1),
             "The switch does not have this position. Use one of the switch’s declared "
             "positions.");
    need(one_of(f[3], {"rect", "ellipse", "line"}),
         "This switch can show a rectangle, ellipse, or line. Use one of those drawing types.");
    statement(r, f.subspan(3));

    qd_face_item& item = r.face->items.back();
    need(!item.line_anchors, "line anchors require an unconditional line");
    // The extent is taken from the finished item, so this test has to follow statement().
    need(contains(owner.area, artwork_extent(*r.face, item)),
         "This drawing is part of a switch state and must stay inside the switch’s redraw area. "
         "Enlarge the redraw area.");
    // Stored one higher than the index: the switch in slot 0 becomes 1.
    item.switch_index = static_cast<int>(*slot) + 1;
    item.switch_position = position;
    if (owner.anchor) item.anchor = owner.anchor;
}

}  // namespace

void read_when(reader& r, fields f) {
    // Six fields ensure that the key, its state, the drawing word and one argument, f[2] to f[5],
    // are there to be indexed.
    if (f.size() >= 6 && f[1].text == "key")
        read_key_state(r, f);
    else
        read_switch_position(r, f);
}

}  // namespace face_file
