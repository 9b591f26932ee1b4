/*
 * Copies the geometry and colours of a laid-out face into a skin record. apply_kml() first settles
 * which controls exist: fill() creates them in an empty skin, and matches() compares them with
 * those of a skin already filled. Only then does it write positions, so the later lookups can
 * count on finding their button, annunciator or switch. Segment colours and the default positions
 * of switches are set by fill() alone and survive later layouts.
 */
#include "face/transfer.h"

#include <algorithm>

#include "face/segment_colours.h"

namespace {

kml_rect_t skin_rect(const qd_rect& rect) { return {rect.x, rect.y, rect.w, rect.h}; }

kml_rgb_t skin_colour(uint32_t colour) {
    // The top byte is dropped: 0xFF336699 becomes 51, 102, 153.
    return {static_cast<int>(colour >> 16 & 0xFF), static_cast<int>(colour >> 8 & 0xFF),
            static_cast<int>(colour & 0xFF)};
}

template <typename Record>
void move_to(Record& record, const qd_rect& rect) {
    record.offset = {rect.x, rect.y};
    record.size = {rect.w, rect.h};
}

// Gives the first button with this number, or end(). Adding buttons may invalidate the result.
auto find_button(kml_t& kml, int code) {
    return std::find_if(kml.buttons.begin(), kml.buttons.end(),
                        [&](const kml_button_t& button) { return button.number == code; });
}

template <typename Slots>
bool is_present(const Slots& slots, int number) {
    // A number outside the slots counts as absent, so it is never used as an index.
    return number >= 0 && static_cast<size_t>(number) < slots.size() &&
           slots[static_cast<size_t>(number)].has_value();
}

template <typename Slots, typename Record>
bool create(Slots& slots, int number, const Record& record) {
    if (number < 0 || static_cast<size_t>(number) >= slots.size()) return false;
    // An occupied slot is refused, so two annunciators or two switches with the same id make
    // fill() fail.
    if (slots[static_cast<size_t>(number)]) return false;
    slots[static_cast<size_t>(number)] = record;
    return true;
}

bool matches(kml_t& kml, const qd_face_layout& layout) {
    const auto all = [](const auto& list, auto test) {
        return std::all_of(list.begin(), list.end(), test);
    };
    for (size_t i = 0; i < layout.segments.size(); i++) {
        if (kml.segments[i].has_value() != (layout.segments[i] != nullptr)) return false;
    }
    // Equal counts and a button for each key leave no button over, as long as the key codes are
    // distinct. Annunciators and switches are tested one way only: the skin may have more than the
    // layout shows.
    return kml.buttons.size() == layout.keys.size() &&
           all(layout.keys,
               [&](const auto& key) { return find_button(kml, key.code) != kml.buttons.end(); }) &&
           all(layout.annunciators,
               [&](const auto& one) { return is_present(kml.annunciators, one.id); }) &&
           all(layout.switches, [&](const auto& one) { return is_present(kml.switches, one.id); });
}

bool fill(kml_t& kml, const qd_face_layout& layout) {
    for (const qd_layout_key& key : layout.keys) {
        kml_button_t button;
        button.number = key.code;
        kml.buttons.push_back(button);
    }
    for (size_t i = 0; i < layout.segments.size(); i++) {
        if (layout.segments[i]) {
            // The colour goes by the segment's index: the first gets 0xFF0000, that is 255, 0, 0.
            kml.segments[i].emplace().color = skin_colour(qd_segment_colours[i]);
        }
    }
    for (const qd_layout_annunciator& annunciator : layout.annunciators) {
        if (!create(kml.annunciators, annunciator.id, kml_annunciator_t{})) return false;
    }
    for (const qd_layout_switch& control : layout.switches) {
        kml_switch_t record;
        record.default_position = control.default_position;
        for (int i = 0; i < control.positions; i++) {
            record.positions[static_cast<size_t>(i)].emplace();
        }
        if (!create(kml.switches, control.id, record)) return false;
    }
    return true;
}

void transfer_digits(kml_t& kml, const qd_face_layout& layout) {
    const qd_rect& cell = layout.digit_cell;
    const qd_rect& display = layout.display_rect;
    kml.digit_count = layout.digit_count;
    kml.digit_size = {cell.w, cell.h};
    // Digits are placed relative to the display: a cell at x 130 in a display at x 100 gets offset
    // 30.
    kml.digit_offset = {cell.x - display.x, cell.y - display.y};
    // A pitch of 0 or less sets the digits side by side, one cell width apart.
    kml.digit_pitch = layout.digit_pitch > 0 ? layout.digit_pitch : cell.w;
    kml.digit_span = layout.digit_span;
    kml.sign_segment = layout.sign_segment;
    kml.segments_offset = kml_xy_t{};
    kml.segments_size = kml_wh_t{4 * cell.w, 4 * cell.h};
}

void transfer_paper(kml_t& kml, const qd_face_layout& layout) {
    // Clearing first keeps the paper and the button of an earlier layout from surviving one that
    // has none.
    kml.paper.reset();
    if (layout.paper) kml.paper = skin_rect(*layout.paper);
    kml.paper_after_print = layout.paper_after_print;
    kml.paper_button.reset();
    kml.paper_button_index = 0;
    if (!layout.paper_button) return;
    kml.paper_button = skin_rect(*layout.paper_button);
    if (layout.paper_button_key) {
        // Looked up by code, because the skin's buttons may stand in another order than the
        // layout's keys.
        const auto button = find_button(kml, layout.keys[*layout.paper_button_key].code);
        if (button != kml.buttons.end()) {
            // Counted from 1, with 0 for no button: the third button is stored as 3.
            kml.paper_button_index = static_cast<int>(button - kml.buttons.begin()) + 1;
        }
    }
}

}  // namespace

bool apply_kml(kml_t& kml, const qd_face_layout& layout) {
    // A face without keys leaves no button behind, only its display.
    const bool filled = !kml.buttons.empty() || (layout.keys.empty() && kml.lcd_size.w > 0);
    // matches() changes nothing, so a skin that does not fit the layout is left as it was.
    if (!(filled ? matches(kml, layout) : fill(kml, layout))) return false;

    kml.lcd_colors[0] = kml.lcd_colors[1] = skin_colour(layout.display_glass);
    kml.lcd_colors[2] = skin_colour(layout.display_ink);
    kml.lcd_offset = {layout.display_rect.x, layout.display_rect.y};
    // For a face without keys, a positive width here is what marks the skin as filled at the next
    // call.
    kml.lcd_size = {layout.display_rect.w, layout.display_rect.h};
    for (const qd_layout_key& key : layout.keys) {
        // Cannot be end(): matches() has found a button for each key, or fill() has just added
        // one.
        kml_button_t& button = *find_button(kml, key.code);
        move_to(button, key.rect);
        button.redraw = skin_rect(key.cover);
    }
    transfer_paper(kml, layout);
    transfer_digits(kml, layout);
    for (const qd_layout_annunciator& annunciator : layout.annunciators) {
        move_to(*kml.annunciators[static_cast<size_t>(annunciator.id)], annunciator.rect);
    }
    for (const qd_layout_switch& control : layout.switches) {
        kml_switch_t& record = *kml.switches[static_cast<size_t>(control.id)];
        move_to(record, control.rect);
        for (size_t i = 0; i < control.labels.size(); i++) {
            // A label that this layout lacks must not keep its old rectangle.
            record.labels[i].reset();
            if (control.labels[i]) record.labels[i] = skin_rect(*control.labels[i]);
        }
    }
    // A square face counts as horizontal.
    kml.orientation =
        layout.width < layout.height ? kml_orientation::vertical : kml_orientation::horizontal;
    return true;
}
