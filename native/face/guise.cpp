/*
 * Rebuilds the item list of a laid-out face so that it shows the keys of another model. The other
 * face is laid out at the same scale, its keys are matched to the shown ones by code, and its
 * artwork is fitted from each key's rectangle to that of its counterpart. Shown artwork gives way
 * where there is a counterpart, and the rest of the face stays. With lettered keys, letters go
 * over the top row and the legends below the keys are squeezed between the rows. The title comes
 * last because its place depends on the legends already in the new list.
 */
#include "face/guise.h"

#include <algorithm>
#include <cmath>

#include "face/guise_title.h"
#include "face/pixel_geometry.h"
#include "face/queries.h"

namespace {

constexpr int letter_key_codes = 10;  // the keys of a model with lettered keys count from there

// Artwork of the other model, and where it goes.
struct borrowed_art {
    // Not owned: it points to the face held by the guise, which has to outlive this object.
    const qd_face* face = nullptr;
    qd_face_layout layout;
    std::vector<int> key_of;    // by key of the shown face, the other model's key
    std::vector<int> place_of;  // by item, the shown face's key, all of its keyboard, or none
    std::vector<bool> beneath;  // by item: a legend that stands below its key
    qd_rect keyboard_area;
};

// With the legends above its first row of keys, as far up as the second row is below it.
qd_rect with_legends_above(const qd_face_layout& layout, qd_rect area) {
    // With a first row from y 100 to 130 and a second row starting at 150, the gap is 20 and the
    // area's top moves from 100 to 80. If no key starts below the first row, second stays at the
    // area's bottom.
    int first_bottom = area.bottom(), second = area.bottom();
    for (const qd_layout_key& key : layout.keys)
        if (key.extent().y >= area.y) first_bottom = std::min(first_bottom, key.extent().bottom());
    for (const qd_layout_key& key : layout.keys)
        if (key.extent().y >= first_bottom) second = std::min(second, key.extent().y);
    const int gap = second - first_bottom;
    return {area.x, area.y - gap, area.w, area.h + gap};
}

std::vector<int> keys_of_items(const qd_face_layout& layout, const qd_rect& area) {
    std::vector<int> keys;
    // The result runs parallel to layout.items: entry i belongs to item i, which the callers rely
    // on when they index both.
    for (size_t i = 0; i < layout.items.size(); ++i) keys.push_back(legend_key(layout, area, i));
    return keys;
}

std::optional<qd_face_layout> lay_out(const qd_face& face, double scale) {
    const int width = qd_face_design_width(&face), height = qd_face_design_height(&face);
    const int w = static_cast<int>(std::lround(width * scale));
    const int h = static_cast<int>(std::lround(height * scale));
    // A picture below the smallest side is replaced by one of the design size. The differing scale
    // does no harm to the result, because take_over fits the artwork from rectangle to rectangle.
    if (std::min(w, h) < qd_smallest_side) return qd_face_resolve(face, width, height);
    return qd_face_resolve(face, w, h);
}

int corresponding_key(const qd_face_layout& other, int code) {
    int found = qd_no_key;
    // Keys with an empty rectangle are passed over, since later code divides by the width and
    // height of the key found here. If several keys share the code, the last one counts.
    for (size_t i = 0; i < other.keys.size(); ++i)
        if (other.keys[i].code == code && !other.keys[i].rect.empty()) found = static_cast<int>(i);
    return found;
}

// The key that a small drawing stands below, if any.
int key_above(const qd_face_layout& layout, const qd_layout_item& item) {
    if (item.kind != QD_ITEM_TEXT && !(item.kind == QD_ITEM_PATH && item.uniform)) return qd_no_key;
    if (item.tag == qd_item_tag::frame || item.key_art) return qd_no_key;
    qd_extent extent = item_extent(item);
    if (item.kind == QD_ITEM_TEXT) {
        // item_extent leaves out the height of a text, so half the text size is added on both
        // sides of its line.
        extent.top -= item.text_size / 2;
        extent.bottom += item.text_size / 2;
    }
    const double centre = (extent.left + extent.right) / 2;
    int found = qd_no_key;
    double nearest = 0;
    for (size_t i = 0; i < layout.keys.size(); ++i) {
        const qd_rect& key = layout.keys[i].rect;
        // Zero while the drawing's centre lies within the key's width, otherwise the distance to
        // the nearer side.
        const double aside = std::max({key.x - centre, centre - key.right(), 0.0});
        const double below = extent.top - key.bottom();
        // For a key of 40 by 40 pixels, the centre may lie up to 20 pixels outside its sides, the
        // top from 2 pixels inside the key to 10 below it, and the height may be at most 14.
        if (aside > key.w / 2.0 || below < -2 || below > 0.25 * key.h ||
            extent.bottom - extent.top > 0.35 * key.h)
            continue;
        // The smallest sum of both distances wins, and on a tie the earlier key stays.
        if (found != qd_no_key && below + aside >= nearest) continue;
        found = static_cast<int>(i);
        nearest = below + aside;
    }
    return found;
}

// An exponent is a text of its own, and goes where the one before it goes.
bool raised(const std::vector<qd_layout_item>& items, size_t i) {
    const auto is_text = [&](size_t n) {
        return items[n].kind == QD_ITEM_TEXT && items[n].align == QD_ALIGN_LEFT;
    };
    // The text must be smaller than its predecessor, higher up and further right, and both must be
    // left-aligned. The first item has no predecessor.
    return i > 0 && is_text(i) && is_text(i - 1) && items[i].text_size < items[i - 1].text_size &&
           items[i].y < items[i - 1].y && items[i].x > items[i - 1].x;
}

std::optional<borrowed_art> borrow(const qd_face& face, bool lettered,
                                   const qd_face_layout& shown) {
    auto layout = lay_out(face, shown.xform.scale);
    if (!layout || layout->keys.empty()) return std::nullopt;
    borrowed_art art{&face, std::move(*layout), {}, {}, {}, {}};
    art.keyboard_area = keyboard(art.layout);

    // The reverse of key_of: from a key of the other model to the shown key that it replaces, or
    // qd_no_key.
    std::vector<int> place_of_key(art.layout.keys.size(), qd_no_key);
    std::optional<qd_rect> area;
    for (size_t i = 0; i < shown.keys.size(); ++i) {
        // With lettered keys, shown code 11 looks for 21 in the other model, so a lettered row
        // with codes from 11 to 20 finds no partner among shown codes from 11 up.
        const int code = shown.keys[i].code + (lettered ? letter_key_codes : 0);
        const int key = corresponding_key(art.layout, code);
        art.key_of.push_back(key);
        if (key == qd_no_key) continue;
        place_of_key[static_cast<size_t>(key)] = static_cast<int>(i);
        const qd_rect& one = art.layout.keys[static_cast<size_t>(key)].extent();
        const qd_rect& all = area.value_or(one);
        const int left = std::min(all.x, one.x), top = std::min(all.y, one.y);
        area = qd_rect{left, top, std::max(all.right(), one.right()) - left,
                       std::max(all.bottom(), one.bottom()) - top};
    }
    // Narrowed to the matched keys, so that artwork for the whole keyboard is fitted without the
    // lettered row.
    if (lettered && area) art.keyboard_area = *area;

    const qd_rect legends =
        lettered ? art.keyboard_area : with_legends_above(art.layout, art.keyboard_area);
    for (int& key : art.place_of = keys_of_items(art.layout, legends))
        if (key >= 0 && key != qd_whole_keyboard) key = place_of_key[static_cast<size_t>(key)];
    art.beneath.resize(art.place_of.size());
    for (size_t i = 0; lettered && i < art.place_of.size(); ++i) {
        // Artwork that already belongs to a single key keeps its place; what is left may be a
        // legend standing below one.
        if (art.place_of[i] >= 0 && art.place_of[i] != qd_whole_keyboard) continue;
        if (raised(art.layout.items, i)) {
            // The item before was settled in the previous round, so its place and its beneath flag
            // are final and can be copied.
            art.place_of[i] = art.place_of[i - 1];
            art.beneath[i] = art.beneath[i - 1];
            continue;
        }
        const int key = key_above(art.layout, art.layout.items[i]);
        if (key == qd_no_key) continue;
        art.place_of[i] = place_of_key[static_cast<size_t>(key)];
        // Set only when there is a shown key, because qd_face_apply_guise uses the place of such
        // an item as a key index without a further test.
        art.beneath[i] = art.place_of[i] != qd_no_key;
    }
    return art;
}

// One item of the other model as it lies on the shown face, which keeps its path points.
qd_layout_item take_over(const borrowed_art& art, size_t index, const qd_rect& whole,
                         qd_face_layout& shown) {
    const qd_layout_item& item = art.layout.items[index];
    const int place = art.place_of[index];
    qd_layout_item taken;
    if (place == qd_whole_keyboard) {
        taken = fit_item(item, art.keyboard_area, whole);
    } else {
        // The caller has sorted out qd_no_key, so the place is a valid index here, and key_of has
        // a partner for it.
        const auto key = static_cast<size_t>(place);
        taken = fit_item(item, art.layout.keys[static_cast<size_t>(art.key_of[key])].rect,
                         shown.keys[key].rect);
        taken.key_code = shown.keys[key].code;
    }
    taken.switch_index = 0;
    // The font is settled now from the other face, since the shown face may have a different font
    // for the same weight.
    if (item.kind == QD_ITEM_TEXT && !item.font)
        taken.font = qd_face_font_data(art.face, item.weight);
    if (item.kind == QD_ITEM_PATH) {
        // The other layout ends with the call that borrowed it, so the points are copied into
        // storage that the shown layout holds. Moving the shared pointer leaves the vector where
        // it is, and taken.points stays valid.
        auto points =
            std::make_shared<std::vector<qd_path_point>>(item.points.begin(), item.points.end());
        taken.points = *points;
        shown.path_points.push_back(std::move(points));
    }
    return taken;
}

// Letters over the top row, written as the other model writes them below its own keys.
void add_letters(const std::string& letters, const borrowed_art& art,
                 const std::vector<int>& key_of_item, const qd_face_layout& shown,
                 std::vector<qd_layout_item>& items) {
    constexpr int first_letter_key = 11;
    const int sample_key = corresponding_key(art.layout, first_letter_key);
    const qd_layout_item* sample = nullptr;
    // The first text below the first lettered key serves as the pattern for size, weight and
    // colour. Without one, no letters are written.
    for (const qd_layout_item& item : art.layout.items)
        if (!sample && item.kind == QD_ITEM_TEXT && sample_key != qd_no_key &&
            key_above(art.layout, item) == sample_key)
            sample = &item;
    if (!sample) return;

    // The top row is the one with the lowest tens in its key codes; the caller has made sure that
    // there is a key.
    int row = shown.keys.front().code / 10;
    for (const qd_layout_key& key : shown.keys) row = std::min(row, key.code / 10);
    const auto in_row = [&](size_t key) { return shown.keys[key].code / 10 == row; };
    std::optional<double> level;
    for (size_t i = 0; i < shown.items.size(); ++i) {
        const qd_layout_item& item = shown.items[i];
        const int key = key_of_item[i];
        if (item.kind != QD_ITEM_TEXT || key < 0 || key == qd_whole_keyboard) continue;
        const auto owner = static_cast<size_t>(key);
        // A text counts as above its key when its lower edge reaches at most one pixel into it.
        // The highest such text sets the line for all letters.
        if (in_row(owner) && item.y + item.text_size / 2 <= shown.keys[owner].rect.y + 1)
            level = std::min(level.value_or(item.y), item.y);
    }
    for (size_t i = 0; i < shown.keys.size(); ++i) {
        // The last digit of the code picks the letter: with "ABCDEF", code 13 gives 3 and thus
        // "C". A code ending in 0 or beyond the last letter gets none.
        const int number = shown.keys[i].code % 10;
        if (!in_row(i) || number < 1 || number > static_cast<int>(letters.size()) ||
            art.key_of[i] == qd_no_key)
            continue;
        const qd_rect& key = shown.keys[i].rect;
        const qd_rect& from = art.layout.keys[static_cast<size_t>(art.key_of[i])].rect;
        qd_layout_item letter = *sample;
        letter.text = letters.substr(static_cast<size_t>(number) - 1, 1);
        letter.font = qd_face_font_data(art.face, sample->weight);
        letter.align = QD_ALIGN_CENTER;
        letter.x = key.x + key.w / 2.0;
        // Where the top row has no texts above it, the letter goes halfway between the top of the
        // key's extent and the top of its rectangle.
        letter.y = level.value_or((shown.keys[i].extent().y + key.y) / 2.0);
        // The smaller ratio of the two key sizes keeps the letter in proportion in both
        // directions.
        letter.text_size *= std::min(double(key.h) / from.h, double(key.w) / from.w);
        items.push_back(letter);
    }
}

// Legends below a row of keys, moved closer together until they end before the next row.
void squeeze(const qd_face_layout& shown, const std::vector<std::pair<int, size_t>>& legends,
             std::vector<qd_layout_item>& items) {
    // Each round takes one run of equal rows, so the legends must arrive sorted by row.
    for (size_t first = 0, end; first < legends.size(); first = end) {
        const int row = legends[first].first;
        qd_extent all{0, 1e9, 0, -1e9};
        for (end = first; end < legends.size() && legends[end].first == row; ++end) {
            const qd_layout_item& item = items[legends[end].second];
            const qd_extent e = item_extent(item);
            const double half = item.kind == QD_ITEM_TEXT ? item.text_size / 2 : 0;
            all.top = std::min(all.top, e.top - half);
            all.bottom = std::max(all.bottom, e.bottom + half);
        }
        // The band reaches from the lowest edge of this row's keys to the next key below, or to
        // the bottom of the picture after the last row.
        double above = 0, below = shown.height;
        for (const qd_layout_key& key : shown.keys) {
            if (key.code / 10 == row) above = std::max<double>(above, key.rect.bottom());
        }
        for (const qd_layout_key& key : shown.keys)
            if (key.rect.y >= above) below = std::min<double>(below, key.rect.y);
        // For a band from 100 to 150 the margin is 6 and the room 38, so legends 50 high shrink by
        // 38 / 50 = 0.76.
        const double margin = 0.12 * (below - above);
        const double room = std::max(below - above - 2 * margin, 1.0),
                     height = all.bottom - all.top;
        if (height <= room && all.top >= above && all.bottom <= below) continue;
        // At most 1: legends that are low enough but lie outside the band are moved to its middle
        // without being enlarged.
        const double factor = std::min(room / std::max(height, 1.0), 1.0);
        const double from = (all.top + all.bottom) / 2, to = (above + below) / 2;
        for (size_t i = first; i < end; ++i) {
            qd_layout_item& item = items[legends[i].second];
            // Distances from the common centre shrink by the same factor as the sizes, for texts
            // and paths alike, so an exponent keeps its place relative to its base.
            item.y = to + (item.y - from) * factor;
            item.text_size *= factor;
            item.path_offset_y = to + (item.path_offset_y - from) * factor;
            item.path_scale_y *= factor;
        }
    }
}

}  // namespace

bool qd_face_apply_guise(const qd_face_guise& guise, qd_face_layout& layout) {
    if (layout.keys.empty()) return true;
    const qd_rect area = keyboard(layout);
    // Worked out before any change, and used for the original items to the end, since layout.items
    // is replaced only in the last step.
    const std::vector<int> key_of = keys_of_items(layout, with_legends_above(layout, area));
    std::optional<borrowed_art> art;
    if (guise.face && !(art = borrow(*guise.face, !guise.letters.empty(), layout))) return false;

    std::vector<qd_layout_item> items;
    const auto add_keys = [&] {
        // Legends beneath keys are held back here; they are added later, together with their row,
        // for squeeze.
        for (size_t i = 0; i < art->place_of.size(); ++i)
            if (art->place_of[i] != qd_no_key && !art->beneath[i])
                items.push_back(take_over(*art, i, area, layout));
    };
    const auto gives_way = [&](int key) {
        if (!art || key == qd_no_key) return false;
        // Artwork of the whole keyboard gives way as well, but a key without a counterpart keeps
        // its own.
        return key == qd_whole_keyboard || art->key_of[static_cast<size_t>(key)] != qd_no_key;
    };
    GuiseTitle title(layout, key_of);
    // Without borrowed artwork there is nothing to add, and add_keys must not run because it
    // dereferences art.
    bool keys_added = !art;
    for (size_t i = 0; i < layout.items.size(); ++i) {
        if (gives_way(key_of[i])) {
            // The new keys enter where the first replaced item stood, so the body items before it
            // stay before them in the list and those after it stay after them.
            if (!keys_added) add_keys();
            keys_added = true;
        } else if (!title.replaces(layout.items[i], key_of[i])) {
            items.push_back(layout.items[i]);
        }
    }
    if (!keys_added) add_keys();
    if (art && !guise.letters.empty()) {
        add_letters(guise.letters, *art, key_of, layout, items);
        std::vector<std::pair<int, size_t>> beneath;  // row and item
        for (size_t i = 0; i < art->place_of.size(); ++i) {
            if (!art->beneath[i]) continue;
            const auto key = static_cast<size_t>(art->place_of[i]);
            // The size before push_back is the index that the new item is about to get.
            beneath.emplace_back(layout.keys[key].code / 10, items.size());
            items.push_back(take_over(*art, i, area, layout));
        }
        std::sort(beneath.begin(), beneath.end());
        squeeze(layout, beneath, items);
    }
    title.add(guise.title, items);
    layout.items = std::move(items);
    return true;
}
