// Whether two faces have the same controls and the same display, so that one calculator can be
// shown on either.
#include <algorithm>

#include "face/queries.h"

namespace {

// Gives the key's code rather than its index, so faces that list their keys in another order still
// compare equal. A missing button and a button without a key both give nothing.
std::optional<int> button_key(const qd_face& face) {
    if (!face.paper_button || !face.paper_button->key) return std::nullopt;
    return face.keys[*face.paper_button->key].code;
}

// Whether every entry of a has one in b with the same value of a field, in whatever order.
template <class T>
bool all_found(const std::vector<T>& a, const std::vector<T>& b, int T::*field) {
    // Tests one direction only. difference() compares the sizes first, which makes it hold both
    // ways as long as values do not repeat.
    return std::all_of(a.begin(), a.end(), [&](const T& one) {
        return std::any_of(b.begin(), b.end(),
                           [&](const T& other) { return other.*field == one.*field; });
    });
}

bool same_segments(const qd_face& a, const qd_face& b) {
    // Only the presence of each segment counts; the polygons may differ in shape.
    return std::equal(a.segments.begin(), a.segments.end(), b.segments.begin(),
                      [](const auto& x, const auto& y) { return x.empty() == y.empty(); });
}

// The switch of `face` that has the same number and positions; null without one.
const qd_face_switch* same_switch(const qd_face& face, const qd_face_switch& one) {
    for (const qd_face_switch& other : face.switches)
        if (other.id == one.id)
            return other.positions == one.positions &&
                           other.default_position == one.default_position
                       ? &other
                       : nullptr;
    return nullptr;
}

// Gives the first difference as a string literal, or null for none. Sizes are compared before
// contents, and switches are matched before their labels are looked at.
const char* difference(const qd_face* first, const qd_face* second) {
    if (!first || !second) return "missing face";
    const qd_face &a = *first, &b = *second;
    if (a.keys.size() != b.keys.size()) return "the faces have different numbers of keys";
    if (a.annunciators.size() != b.annunciators.size())
        return "the faces have different numbers of annunciators";
    // A face without digits counts as one with 0 digits.
    if ((a.digits ? a.digits->count : 0) != (b.digits ? b.digits->count : 0))
        return "the faces have different digit counts";
    if (a.matrix != b.matrix) return "the faces have different dot matrices";
    if (a.paper.has_value() != b.paper.has_value()) return "one face has paper and the other not";
    if (a.paper_button.has_value() != b.paper_button.has_value())
        return "one face has a paper button and the other not";
    if (button_key(a) != button_key(b)) return "the faces have different paper button keys";
    if (!all_found(a.keys, b.keys, &qd_face_key::code)) return "the faces have different key codes";
    if (!all_found(a.annunciators, b.annunciators, &qd_face_annunciator::id))
        return "the faces have different annunciators";
    if (!same_segments(a, b)) return "the faces have different segments";
    if (a.sign_segment != b.sign_segment) return "the faces have different signs";
    if (a.switches.size() != b.switches.size())
        return "the faces have different numbers of switches";
    for (const qd_face_switch& one : a.switches)
        if (!same_switch(b, one)) return "the faces have different switches";
    for (const qd_face_switch& one : a.switches)
        for (size_t position = 0; position < one.labels.size(); ++position)
            if (one.labels[position].has_value() !=
                same_switch(b, one)->labels[position].has_value())
                return "one face has switch labels the other lacks";
    return nullptr;
}

}  // namespace

// The message is written only when a difference is found, and may be null. A null face makes the
// pair incompatible.
bool qd_face_compatible(const qd_face* a, const qd_face* b, std::string* message) {
    const char* found = difference(a, b);
    if (found && message) *message = found;
    return !found;
}
