/*
 * Puts the computer's key names over the keys of a finished layout. A label is looked up for each
 * key, the legends of labelled keys are dimmed, and then shadow, box and text are appended to the
 * layout's items for each name. Dimming has to come first, since the added items are tagged as key
 * legends themselves and would be dimmed too. For the same reason a second run on one layout would
 * fade the labels of the first.
 */
#include "face/key_labels.h"

#include <algorithm>

#include "face/pixel_geometry.h"

namespace {

constexpr uint32_t dimmed = 80;  // alpha of an opaque legend under a label

// The first label with this code and a name wins; one with an empty name counts as none. The
// result points into `labels`, which must not change while it is in use.
const qd_key_label* label_of(const std::vector<qd_key_label>& labels, int code) {
    const auto found = std::find_if(labels.begin(), labels.end(), [&](const qd_key_label& label) {
        return label.code == code && !label.name.empty();
    });
    return found == labels.end() ? nullptr : &*found;
}

// Keys without height are skipped, and one very tall key hardly matters. Of an even number the
// upper middle one is taken: 10, 12, 14 and 30 give 14. Without keys it is 0.
int median_height(const std::vector<qd_layout_key>& keys) {
    std::vector<int> heights;
    for (const qd_layout_key& key : keys)
        if (key.rect.h > 0) heights.push_back(key.rect.h);
    std::sort(heights.begin(), heights.end());
    return heights.empty() ? 0 : heights[heights.size() / 2];
}

bool is_legend(const qd_layout_item& item) {
    // Tested first, because a frame or wordmark may itself be a text or a uniform path.
    if (item.tag == qd_item_tag::frame || item.tag == qd_item_tag::wordmark) return false;
    return item.kind == QD_ITEM_TEXT || (item.kind == QD_ITEM_PATH && item.uniform) ||
           item.tag == qd_item_tag::key_legend;
}

uint32_t dim(uint32_t colour) {
    // Scales the alpha with rounding and keeps the colour: 255 becomes 80, 128 becomes 40, and a
    // fully transparent colour stays so.
    return (colour & 0xFFFFFF) | ((colour >> 24) * dimmed + 127) / 255 << 24;
}

// The names side by side, each in a box, in the middle of the key.
struct label_row {
    std::vector<std::string> names;
    std::vector<double> widths;  // of the boxes
    double size = 0, gap = 0;    // of the text, and between boxes

    double width() const {
        // Needs at least one name, as size() - 1 would wrap around for none; arrange sees to that.
        double sum = gap * static_cast<double>(names.size() - 1);
        for (const double w : widths) sum += w;
        return sum;
    }
};

label_row arrange(const qd_key_label& label, const qd_rect& key, int usual_height) {
    label_row row;
    row.names = {label.name};
    if (!label.second.empty()) row.names.push_back(label.second);
    // Tries both names first, and drops the second if the text would get too small.
    for (;; row.names.pop_back()) {
        // The smallest limit wins: a key of 40 by 30 among keys 30 high gives 10.8 from 16.8, 18.6
        // and 10.8. The usual height lets a flat key have text as large as its neighbours if it
        // fits.
        row.size = std::min({0.42 * key.w, 0.62 * key.h, 0.36 * std::max(key.h, usual_height)});
        row.gap = 0.3 * row.size;
        row.widths.clear();
        for (const std::string& name : row.names)
            row.widths.push_back(
                std::max(1.5 * row.size,
                         qd_raster_text_width(qd_card_font_heros(), name, row.size) + 2 * row.gap));
        // Text, gaps and boxes shrink by one factor, so the row keeps its proportions and fills
        // the room exactly.
        if (const double room = 0.92 * key.w, width = row.width(); width > room) {
            row.size *= room / width;
            row.gap *= room / width;
            for (double& w : row.widths) w *= room / width;
        }
        // Two names that could not be read are worth less than one.
        const double readable = 0.24 * std::min(key.h, std::max(usual_height, 1));
        // On that 40 by 30 key the limit is 7.2. Two names 60 wide have 36.8 of room, shrink to
        // about 6.6, and the second is dropped. A single name is accepted at whatever size, which
        // ends the loop.
        if (row.names.size() == 1 || row.size >= readable) return row;
    }
}

void add_row(const label_row& row, const qd_rect& key, qd_face_layout& layout) {
    const double height = 1.5 * row.size;
    const double middle = key.y + key.h / 2.0;
    double left = key.x + (key.w - row.width()) / 2;
    for (size_t i = 0; i < row.names.size(); ++i) {
        qd_layout_item box;
        box.kind = QD_ITEM_RECT;
        box.tag = qd_item_tag::key_legend;
        box.x = left;
        box.w = row.widths[i];
        box.h = height;
        box.radius = 0.22 * height;

        // Copied before the box gets its stroke, so the shadow has no outline; it lies at least
        // one pixel lower to stay visible on small keys.
        qd_layout_item shadow = box;
        shadow.y = middle - height / 2 + std::max(0.08 * height, 1.0);
        shadow.fill = 0x70000000;
        box.y = middle - height / 2;
        box.fill = 0xFFFFFFFE;
        box.stroke = 0xFF101010;
        box.stroke_width = std::max(0.07 * height, 1.0);

        qd_layout_item text;
        text.kind = QD_ITEM_TEXT;
        text.tag = qd_item_tag::key_legend;
        text.x = left + box.w / 2;
        text.y = middle;
        text.text = row.names[i];
        text.text_size = row.size;
        text.align = QD_ALIGN_CENTER;
        text.weight = QD_WEIGHT_BOLD;
        text.font = qd_card_font_heros();
        text.fill = 0xFF101010;

        // Later items lie over earlier ones, so the order has to be shadow, box, text.
        layout.items.insert(layout.items.end(), {shadow, box, text});
        left += box.w + row.gap;
    }
}

}  // namespace

void qd_face_apply_keymap(const std::vector<qd_key_label>& labels, qd_face_layout& layout) {
    std::vector<const qd_key_label*> of_key;
    // Keys off the face get a null entry too, which keeps the indices the same as in
    // `layout.keys`.
    for (const qd_layout_key& key : layout.keys)
        of_key.push_back(key.rect.empty() ? nullptr : label_of(labels, key.code));

    for (qd_layout_item& item : layout.items) {
        if (!is_legend(item)) continue;
        const int key = item_key(layout, {}, item);
        // Both special values have to be ruled out before `key` is used as an index.
        if (key == qd_no_key || key == qd_whole_keyboard || !of_key[static_cast<size_t>(key)])
            continue;
        item.fill = dim(item.fill);
        item.fill2 = dim(item.fill2);
        item.stroke = dim(item.stroke);
    }

    const int usual_height = median_height(layout.keys);
    const auto add = [&](const qd_key_label& label, const qd_rect& key) {
        add_row(arrange(label, key, usual_height), key, layout);
    };
    for (size_t i = 0; i < of_key.size(); ++i)
        if (of_key[i]) add(*of_key[i], layout.keys[i].rect);
    const auto button_key = layout.paper_button_key;
    // If the paper button is also a key that has a label, a second label would lie on top of it.
    if (layout.paper_button && !layout.paper_button->empty() &&
        !(button_key && of_key[*button_key]))
        if (const auto* label = label_of(labels, qd_paper_button_code))
            add(*label, *layout.paper_button);
}
