/*
 * Lays an overlay's card and legends into a face's layout as additional items. Card first collects
 * the rectangles of the keys that the overlay names, then measures the free room, adds the card
 * with its holes, and adds the legends last so that they come after the card in the list.
 * usual_room_ ties the steps together: it begins as an upper limit, becomes the smallest gap
 * found, and then sets both the card's margins and the size of the legends above keys. If no key
 * matches, the layout stays untouched.
 */
#include "display/overlay.h"

#include <algorithm>
#include <cmath>

#include "face/pixel_geometry.h"
#include "paint/embedded_fonts.h"

namespace {

using Place = KeyboardOverlay::Place;

constexpr uint32_t light_ink = 0xFFF4F2EC, dark_ink = 0xFF1D1E21;
constexpr double capital_height = 0.72;  // of a text's size

bool has_text(const FontRef& font, const std::string& text) {
    return font && font_has_text(*font, text);
}

// The face's own bold font, so that the legends look like its own; else one that has the signs.
FontRef font_for(const std::string& text, const qd_face& face) {
    // The first font with all of the text's characters wins, so one legend is never mixed from two
    // fonts. Null means that none has them, which qd_overlay_fonts_cover reports to the user.
    for (const FontRef& font :
         {face.fonts[QD_WEIGHT_BOLD], face.fonts[QD_WEIGHT_MEDIUM], qd_bold_font_for(text),
          face.fonts[QD_WEIGHT_REGULAR], qd_card_font_heros()})
        if (has_text(font, text)) return font;
    return nullptr;
}

bool is_dark(uint32_t colour) {
    // Weighs red, green and blue 3 : 6 : 1 and compares the mean with 128. 0x2A3A4A gives 126 +
    // 348 + 74 = 548, below 1280, and so is dark.
    return 3 * (colour >> 16 & 0xFF) + 6 * (colour >> 8 & 0xFF) + (colour & 0xFF) < 10 * 128;
}

// A rounded rectangle, the other way round for a hole.
void add_box(std::vector<qd_path_point>& path, double x, double y, double w, double h,
             double radius, bool hole) {
    // Half a side at most, or the corners of a small box would overlap.
    radius = std::min({radius, w / 2, h / 2});
    const double bend = radius * 0.4477;  // from the corner to a circle's control point
    const double right = x + w, bottom = y + h;
    std::vector<qd_path_point> box = {
        {QD_PATH_MOVE, x + radius, y, 0, 0, 0, 0},
        {QD_PATH_LINE, right - radius, y, 0, 0, 0, 0},
        {QD_PATH_CUBIC, right, y + radius, right - bend, y, right, y + bend},
        {QD_PATH_LINE, right, bottom - radius, 0, 0, 0, 0},
        {QD_PATH_CUBIC, right - radius, bottom, right, bottom - bend, right - bend, bottom},
        {QD_PATH_LINE, x + radius, bottom, 0, 0, 0, 0},
        {QD_PATH_CUBIC, x, bottom - radius, x + bend, bottom, x, bottom - bend},
        {QD_PATH_LINE, x, y + radius, 0, 0, 0, 0},
        {QD_PATH_CUBIC, x + radius, y, x, y + bend, x + bend, y},
    };
    // The shape is symmetric, so mirroring changes only its direction; the windings of card and
    // hole then cancel each other inside the hole.
    if (hole) {  // mirrored, and so turned round
        for (qd_path_point& point : box) {
            point.x = x + right - point.x;
            point.c1x = x + right - point.c1x;
            point.c2x = x + right - point.c2x;
        }
    }
    path.insert(path.end(), box.begin(), box.end());
}

// One overlay on one layout.
class Card {
public:
    Card(const KeyboardOverlay& overlay, const qd_face& face, qd_face_layout& layout)
        : overlay_(overlay), face_(face), layout_(layout), unit_(layout.overlay_scale) {}

    // The order matters: measure_gaps needs labelled_, and add_card and add_legend need the room
    // that it finds. Legends for codes that the face lacks are skipped.
    bool lay() {
        for (const auto& legend : overlay_.legends)
            if (const auto key = key_of(legend.code)) labelled_.push_back(layout_.keys[*key].rect);
        if (labelled_.empty()) return false;
        measure_gaps();
        add_card();
        for (const auto& legend : overlay_.legends)
            if (const auto key = key_of(legend.code)) add_legend(legend, *key);
        layout_.overlay_applied = true;
        return true;
    }

private:
    // The first key with that code; keys without an area do not count, as there is nothing to
    // label.
    std::optional<size_t> key_of(int code) const {
        for (size_t n = 0; n < layout_.keys.size(); ++n)
            if (layout_.keys[n].code == code && !layout_.keys[n].rect.empty()) return n;
        return std::nullopt;
    }

    // The room above a key, up to the next one.
    double room_above(const qd_rect& key) const {
        // Starts from usual_room_ as the limit, so the result depends on whether measure_gaps is
        // done. Only keys that share some column with this one and end above it reduce the room.
        double room = usual_room_;
        for (const qd_layout_key& other : layout_.keys) {
            const qd_rect& rect = other.rect;
            if (rect.right() <= key.x || rect.x >= key.right() || rect.bottom() > key.y) continue;
            room = std::min<double>(room, key.y - rect.bottom());
        }
        return room;
    }

    // Between the card's first row and a key above it, whose shadow the card leaves alone where
    // that takes little.
    static double room_below(const qd_layout_key& other, double top) {
        // With keys 10 apart, a shadow of 3 leaves 7; a shadow of 6 would leave 4, so the card
        // takes 6 and covers some of it.
        return std::max(top - other.extent().bottom(), (top - other.rect.bottom()) * 0.6);
    }

    void measure_gaps() {
        constexpr double largest_room = 24;  // in units of the overlay
        // Set before the loop, because room_above reads it.
        usual_room_ = largest_room * unit_;
        double smallest = usual_room_, top = layout_.height;
        for (const qd_rect& key : labelled_) {
            smallest = std::min(smallest, room_above(key));
            top = std::min<double>(top, key.y);
        }
        // The card runs across the whole row, so every key that ends above its first row limits
        // the room, even one that is not right above a labelled key.
        for (const qd_layout_key& other : layout_.keys)
            if (!other.rect.empty() && other.rect.bottom() <= top)
                smallest = std::min(smallest, room_below(other, top));
        // From here on all legends above keys share the tightest room, and so have the same height
        // limit.
        usual_room_ = smallest;
    }

    // Around the labelled keys, with holes for all keys that it would cover.
    void add_card() {
        double left = 1e9, top = 1e9, right = 0, bottom = 0;
        for (const qd_rect& key : labelled_) {
            left = std::min<double>(left, key.x);
            top = std::min<double>(top, key.y);
            right = std::max<double>(right, key.right());
            bottom = std::max<double>(bottom, key.bottom());
        }
        // The card is as wide as the rows that it labels.
        for (const qd_layout_key& key : layout_.keys) {
            const double centre = key.rect.y + key.rect.h / 2.0;
            // Only the width grows here. top and bottom stay as the labelled keys set them, so a
            // wide key in another row has no effect.
            if (centre < top || centre > bottom) continue;
            left = std::min<double>(left, key.rect.x);
            right = std::max<double>(right, key.rect.right());
        }
        const double margin = std::max(usual_room_ * 0.5, 2 * unit_), rim = 1.2 * unit_;
        left = std::max(left - margin, 0.0);
        // The full room rather than the margin, so that legends above the first row still lie on
        // the card.
        top = std::max(top - usual_room_, 0.0);
        right = std::min<double>(right + margin, layout_.width);
        bottom = std::min<double>(bottom + margin, layout_.height);

        auto path = std::make_shared<std::vector<qd_path_point>>();
        add_box(*path, left, top, right - left, bottom - top, 4 * unit_, false);
        for (const qd_layout_key& key : layout_.keys) {
            // A key that the card only touches keeps its shadow.
            const bool inside = key.rect.y >= top && key.rect.bottom() <= bottom;
            // A key within the card gets a rounded hole close around it. One that sticks out gets
            // a square hole around its whole extent, cut off at the card's edge.
            const qd_rect& hole = inside ? key.rect : key.extent();
            if (hole.bottom() <= top || hole.y >= bottom) continue;
            double x = std::max(hole.x - rim, left);
            if (!inside && x - left < margin) x = left;  // no sliver beside it
            const double y = std::max(hole.y - rim, top);
            const double w = std::min(hole.right() + rim, right) - x;
            const double h = std::min(hole.bottom() + rim, bottom) - y;
            if (w > 0 && h > 0) add_box(*path, x, y, w, h, inside ? 6 * unit_ : 0, true);
        }
        qd_layout_item card;
        card.kind = QD_ITEM_PATH;
        card.tag = qd_item_tag::overlay_up;
        card.points = *path;
        layout_.path_points.push_back(path);
        // Its edge catches the light, and it throws a small shadow.
        card.fill = 0x60000000;
        card.path_offset_y = 1.2 * unit_;
        // Three copies of one outline, from the bottom up: the shadow 1.2 units lower, the edge in
        // place, and the card half a unit lower, which leaves a thin line of the edge along the
        // top.
        layout_.items.push_back(card);
        card.fill = is_dark(overlay_.card) ? 0xFF8A929A : 0xFFFFFFFF;
        card.path_offset_y = 0;
        layout_.items.push_back(card);
        card.fill = overlay_.card;
        card.path_offset_y = 0.5 * unit_;
        layout_.items.push_back(card);
    }

    // Takes the key's own legend away; where it stood, and in what colour.
    struct OldLegend {
        double y = 0;
        uint32_t colour = 0;
    };
    // Clears the colours of the matching items and returns the middle of their heights with the
    // last visible colour. Nothing comes back when no item had a visible fill, as with a second
    // legend for the same place, whose items are already cleared.
    std::optional<OldLegend> remove_legend(size_t key, bool front) {
        const auto belongs = [&](const qd_layout_item& item) {
            if (item.kind != QD_ITEM_TEXT && item.tag != qd_item_tag::key_legend) return false;
            if ((item.tag == qd_item_tag::key_front) != front) return false;
            // Items of key art carry their key's code; for others item_key finds the key.
            if (item.key_art) return item.key_code == layout_.keys[key].code;
            return item_key(layout_, {}, item) == static_cast<int>(key);
        };
        double top = 1e9, bottom = 0;
        OldLegend old;
        for (qd_layout_item& item : layout_.items) {
            // The overlay's own items are texts too, and would be erased along with the key's
            // legend.
            if (item.tag == qd_item_tag::overlay_up || !belongs(item)) continue;
            top = std::min(top, item.y);
            bottom = std::max(bottom, item.y);
            if (item.fill >> 24) old.colour = item.fill;
            item.fill = item.fill2 = item.stroke = 0;  // the printhead's items are found by number
        }
        if (!old.colour) return std::nullopt;
        old.y = (top + bottom) / 2;
        return old;
    }

    void add_legend(const KeyboardOverlay::Legend& legend, size_t index) {
        const qd_rect& key = layout_.keys[index].rect;
        qd_layout_item text;
        text.kind = QD_ITEM_TEXT;
        text.tag = qd_item_tag::overlay_up;
        text.align = QD_ALIGN_CENTER;
        text.text = legend.text;
        text.font = font_for(legend.text, face_);
        text.x = key.x + key.w / 2.0;
        double height = 0, width = key.w * 0.84;
        if (legend.place == Place::above) {
            const double room = room_above(key);
            height = std::min(room * 0.62, 11 * unit_);
            width = key.w + room * 0.5;
            text.y = key.y - room / 2;
            text.fill = is_dark(overlay_.card) ? light_ink : dark_ink;
        } else {
            const bool front = legend.place == Place::front;
            const auto old = remove_legend(index, front);
            // On a key of 60 x 40 a legend "on" it gets min(12, 12) = 12, and one on its front
            // min(6.4, 12) = 6.4. This is the height of capitals; 12 makes a text size of 16.7.
            height = std::min(key.h * (front ? 0.16 : 0.3), key.w * 0.2);
            // Takes the place of the old legend where there was one, so that it lines up with the
            // keys around it.
            text.y = front ? key.bottom() - key.h * 0.17 : old ? old->y : key.y + key.h * 0.47;
            text.fill = old ? old->colour : light_ink;
        }
        if (legend.colour) text.fill = *legend.colour;
        text.text_size = height / capital_height;
        const double wide = qd_raster_text_width(text.font, text.text, text.text_size);
        // Shrinks a long text to fit but never enlarges a short one: 63 wide with room for 50.4
        // scales the size by 0.8.
        if (wide > width) text.text_size *= width / wide;
        layout_.items.push_back(std::move(text));
        layout_.keys[index].overlaid = true;
    }

    const KeyboardOverlay& overlay_;
    const qd_face& face_;
    qd_face_layout& layout_;
    double unit_;
    std::vector<qd_rect> labelled_;
    double usual_room_ = 0;
};

}  // namespace

bool qd_overlay_fonts_cover(const KeyboardOverlay& overlay, const qd_face& face,
                            std::string& message) {
    // Uses the same search as add_legend, so what passes here gets a font when it is laid on the
    // same face.
    for (const auto& legend : overlay.legends) {
        if (font_for(legend.text, face)) continue;
        message = "No font has all characters of the overlay's legend \"" + legend.text + "\".";
        return false;
    }
    return true;
}

bool qd_overlay_apply(const KeyboardOverlay& overlay, const qd_face& face, qd_face_layout& layout) {
    return Card(overlay, face, layout).lay();
}
