/*
 * Works out where a card lies on a calculator's face, with its band and key labels, from one of
 * three sources: the spacing of the keys A to E, the shapes that a face draws, or a rectangle in
 * the skin. For a drawn face, the way from key to key gives an estimate, which the drawn holder
 * then corrects. The band and labels depend on the card's rectangle and have to be made again when
 * it changes. An empty result means that no card can be shown. The answer for the open calculator
 * is kept until its layout or model changes.
 */
#include "cards/geometry.h"

#include <algorithm>
#include <cmath>

#include "core/app.h"
#include "core/calculator.h"
#include "face/layout.h"
#include "face/queries.h"

namespace {

// Sizes in terms of the way from key to key: (base + way * factor) / divisor.
struct ModelSize {
    // The base is about half the divisor, so the integer division rounds to the nearest pixel. For
    // the 67 with 48 pixels from key to key, the length is (24 + 48 * 246) / 48 = 246 and the
    // height 45.
    std::string_view model;
    int base, length, height, left, divisor;
    double width_to_height;  // of what a card shows in the window of a pocket calculator
};
constexpr ModelSize sizes[] = {{"65", 27, 293, 51, 16, 54, 1.099725},
                               {"67", 24, 246, 45, 9, 48, 1.1094},
                               {"97", 19, 227, 37, 19, 39, 1.1094}};

// Null for a model outside the table. `from_keys` and the skin's way both stop there, so later
// code may use the entry unchecked.
const ModelSize* size_of(std::string_view model) {
    const auto found = std::ranges::find(sizes, model, &ModelSize::model);
    return found == std::end(sizes) ? nullptr : found;
}

constexpr int usual_minimum = 16, holder_minimum = 7;  // of the card's height

// A quarter of the way from A to E, rounded: keys that start at 10 and 203 give (193 + 2) / 4 =
// 48.
int pitch_of(const CardKeys& keys) { return (keys[4].x - keys[0].x + 2) / 4; }

bool regular(const CardKeys& keys, int width, int height, bool any_width) {
    for (const qd_rect& key : keys)
        if (key.empty() || key.x < 0 || key.y < 0 || key.right() > width || key.bottom() > height)
            return false;
    const int pitch = pitch_of(keys), key_width = keys[0].w;
    if (keys[4].x - keys[0].x < 30 || pitch > width / 4) return false;
    for (size_t i = 1; i < keys.size(); ++i) {
        const qd_rect &key = keys[i], &before = keys[i - 1];
        // Steps and sizes may differ by one pixel, the tops not at all, and neighbours must not
        // overlap.
        if (std::abs(key.x - before.x - pitch) > 1 || key.y != keys[0].y ||
            std::abs(key.w - key_width) > 1 || std::abs(key.h - keys[0].h) > 1 ||
            key.x < before.right())
            return false;
    }
    // Key widths of 58 to 85 percent of the way pass: 29 to 42 pixels for a way of 50. A 97 face
    // with an opening for the card is let off this test.
    return any_width || (58 * pitch <= 100 * key_width && 100 * key_width <= 85 * pitch);
}

// The band along the card's upper edge, and a label for each key below it.
bool add_parts(qd_card_geometry& geometry, const CardKeys& keys) {
    const qd_rect& card = geometry.card_rect;
    const int pitch = pitch_of(keys);
    // Three tenths of the height, rounded, so 45 gives 14. Cards of 12 to 21 pixels get a fixed 7,
    // where three tenths of 12 would leave 4.
    const int band = card.h >= 12 && card.h <= 21 ? 7 : (3 * card.h + 5) / 10;
    const int least = (61 * card.w + 999) / 1000;
    const int left = geometry.band_left < least ? least : geometry.band_left + 1;
    const int right = std::max(geometry.band_right, geometry.band_right_alt);
    geometry.band_rect = {card.x + left, card.y + 1, card.w - left - right - 2, band};
    if (geometry.band_rect.w <= 0 || card.h - band - 3 <= 0) return false;
    for (size_t i = 0; i < keys.size(); ++i) {
        // Doubled, so that half a pixel is not lost. For a key at 100 with width 31 it is 231; a
        // way of 48 allows a label of 46, which is cut to 45 so that 231 - 45 is even. The label
        // then covers 93 to 137, centred on the key.
        const int centre = 2 * keys[i].x + keys[i].w;  // twice
        // The card's edges limit the label as well: it stays centred on its key and a pixel clear
        // of both edges, so a key near an edge gets a narrower one.
        int width = std::min({pitch - 2, centre - 2 * card.x - 2, 2 * card.right() - 2 - centre});
        if ((centre - width) % 2) --width;
        qd_rect& label = geometry.label_rects[i];
        label = {(centre - width) / 2, card.y + band + 2, width, card.h - band - 3};
        if (width <= 7 || label.x < card.x || label.right() > card.right()) return false;
    }
    return true;
}

std::optional<qd_card_geometry> from_keys(std::string_view model, int width, int height,
                                          const CardKeys& keys, bool any_width) {
    const ModelSize* size = size_of(model);
    if (!size || width < 1 || height < 1 || width > 16384 || height > 16384 ||
        !regular(keys, width, height, any_width))
        return std::nullopt;
    const int pitch = pitch_of(keys);
    const auto scaled = [&](int factor) { return (size->base + pitch * factor) / size->divisor; };
    const int length = std::min(scaled(size->length), width), high = scaled(size->height);
    // The card starts a little to the left of key A, but is pushed back inside the picture's right
    // edge and then its left one. The length was cut to the picture's width first, so that both
    // can hold.
    const int x = std::max(std::min(width - length, keys[0].x - scaled(size->left)), 0);
    // Leaves a gap of at least one pixel above the keys. For the 67 with a way of 48 and keys at y
    // 100, the gap is 4 and the card lies from 51 up to 96.
    const int y = keys[0].y - std::max(scaled(4), 1) - high;
    qd_card_geometry geometry;
    geometry.card_rect = {x, y, length, high};
    if (high < usual_minimum || y < 0 || !add_parts(geometry, keys)) return std::nullopt;
    return geometry;
}

std::optional<uint32_t> opaque_colour(const qd_face& face, std::string_view name) {
    const auto colour = qd_face_colour(&face, name);
    return colour && *colour >> 24 == 0xFF ? colour : std::nullopt;
}

// What the face leaves open of a card: a path that is drawn in a colour of its own.
std::optional<qd_card_polygon> opening(const qd_face& face, const qd_face_layout& layout) {
    const auto colour = opaque_colour(face, "card_clip");
    if (!colour) return std::nullopt;
    for (const qd_layout_item& item : layout.items) {
        // Gradients, paths tied to a switch and key art are passed over even in the right colour.
        // The first path that also holds up below is taken.
        if (item.kind != QD_ITEM_PATH || item.fill != *colour || item.gradient ||
            item.switch_index || item.key_art || item.points.size() < 3 || item.points.size() > 32)
            continue;
        qd_card_polygon polygon;
        bool straight = true;
        for (const qd_path_point& point : item.points) {
            const qd_point at{point.x * item.path_scale_x + item.path_offset_x,
                              point.y * item.path_scale_y + item.path_offset_y};
            // The polygon is still empty at the first point, which must be a move. The others must
            // be lines, so a curve or a second outline rules the path out.
            straight = straight &&
                       point.op == (polygon.points.empty() ? QD_PATH_MOVE : QD_PATH_LINE) &&
                       at.x >= 0 && at.y >= 0 && at.x <= layout.width && at.y <= layout.height;
            polygon.points.push_back(at);
        }
        double area = 0;  // twice
        for (size_t i = 0; i < polygon.points.size(); ++i) {
            const qd_point &a = polygon.points[i],
                           &b = polygon.points[(i + 1) % polygon.points.size()];
            // The shoelace sum: 80 for a rectangle of 10 by 4. Its sign depends on the direction
            // of drawing, hence the absolute value below, and a path that encloses less than half
            // a pixel is dropped.
            area += a.x * b.y - b.x * a.y;
        }
        if (straight && std::abs(area) >= 1) return polygon;
    }
    return std::nullopt;
}

int rounded(double value) { return static_cast<int>(std::lround(value)); }

// How the faces draw the place of a card, by the colour that they name after it.
enum class Holder { none, stock, slot, window };

// Stock edges go to the nearest pixel, a window grows to whole pixels, and a slot shrinks to what
// lies inside its corner radius and stroke. From x 10.4 with width 20.3, a window spans 10 to 31,
// and a slot with radius 3 and a thinner stroke spans 14 to 27.
qd_rect edges_of(Holder holder, const qd_layout_item& item) {
    const auto between = [](double left, double top, double right, double bottom) {
        const auto x = static_cast<int>(left), y = static_cast<int>(top);
        return qd_rect{x, y, static_cast<int>(right) - x, static_cast<int>(bottom) - y};
    };
    const double right = item.x + item.w, bottom = item.y + item.h;
    if (holder == Holder::stock)
        return between(rounded(item.x), rounded(item.y), rounded(right), rounded(bottom));
    if (holder == Holder::window) return between(item.x, item.y, right + 0.999, bottom + 0.999);
    const double edge = std::max(item.radius, item.stroke_width);
    return between(std::ceil(item.x + edge), std::ceil(item.y + item.stroke_width),
                   std::floor(right - edge), std::floor(bottom - item.stroke_width));
}

// The largest rectangle in that colour.
std::optional<qd_rect> drawn_holder(Holder holder, const qd_face_layout& layout, uint32_t colour) {
    const qd_layout_item* largest = nullptr;
    for (const qd_layout_item& item : layout.items)
        if (item.kind == QD_ITEM_RECT && item.fill == colour &&
            (!largest || item.w * item.h > largest->w * largest->h))
            largest = &item;
    if (!largest) return std::nullopt;
    return edges_of(holder, *largest);
}

// Below everything that stands above the keys where the card lies.
int free_top(const qd_face_layout& layout, const qd_rect& card, int from, int key_top) {
    int top = from;
    const auto avoid = [&](const qd_rect& other) {
        // Things that reach below the keys' top edge, or lie beside the card, do not push it down.
        if (!other.empty() && other.bottom() <= key_top && other.x < card.right() &&
            card.x < other.right())
            top = std::max(top, other.bottom());
    };
    for (const auto& one : layout.switches) avoid(one.rect);
    avoid(layout.display_rect);
    return top;
}

}  // namespace

std::optional<qd_card_geometry> qd_card_geometry_make(std::string_view model, int width, int height,
                                                      const CardKeys& keys) {
    return from_keys(model, width, height, keys, false);
}

std::optional<qd_card_geometry> qd_card_geometry_make_face(std::string_view model,
                                                           const qd_face& face,
                                                           const qd_face_layout& layout,
                                                           const CardKeys& keys) {
    const bool desktop = model == "97";
    const auto clip = opening(face, layout);
    // On a 97 face with an opening the drawn holder is binding: without one that spans the keys
    // and ends above them there is no place. Elsewhere the drawing refines the estimate.
    const bool strict = desktop && clip;
    auto geometry = from_keys(model, layout.width, layout.height, keys, strict);
    if (!geometry) return std::nullopt;

    Holder holder = Holder::none;
    std::optional<uint32_t> colour;
    if (strict && (colour = opaque_colour(face, "card_stock")))
        holder = Holder::stock;
    else if ((colour = qd_face_colour(&face, desktop ? "card_slot" : "window")))
        holder = desktop ? Holder::slot : Holder::window;
    const auto drawn = colour ? drawn_holder(holder, layout, *colour) : std::nullopt;

    qd_rect& card = geometry->card_rect;
    const int key_top = keys[0].y;
    int top = card.y, bottom = card.bottom();
    int from = top;  // where the card may begin
    if (drawn) {
        const bool spans = drawn->x >= 0 && drawn->right() <= layout.width &&
                           drawn->x <= keys[0].x && drawn->right() >= keys[4].right();
        if (strict && (!spans || drawn->bottom() > key_top)) return std::nullopt;
        const bool meets = strict || (drawn->y < bottom && drawn->bottom() >= top);
        if (spans && meets && holder == Holder::window) {
            // One pixel, and one more for each full 300 of the window's width: 3 for 640.
            const int inset = drawn->w / 300 + 1;
            card.x = drawn->x + inset;
            card.w = drawn->w - 2 * inset;
            bottom = std::min(drawn->bottom() - inset, bottom);
            if (clip) geometry->clip = *clip;
            // Raises the top if the card would be too low for the model's ratio: with 192 from A
            // to E on the 67, 48 / 1.1094 asks for 43 pixels. What stands above the keys can still
            // push the top down again.
            top = std::min(top, bottom - rounded((keys[4].x - keys[0].x) * 0.25 /
                                                 size_of(model)->width_to_height));
        } else if (spans && meets) {
            card.x = drawn->x;
            card.w = drawn->w;
            bottom = drawn->bottom();
            top = drawn->y;
            if (clip) geometry->clip = *clip;
            // Set after the clip is copied, since the copy would overwrite it.
            geometry->clip.on_stock = holder == Holder::stock;
        }
        // The card starts one below `from` if its top lies higher: with a holder at 50 and the top
        // at 40, 49 leads back to 50. A switch that ends at 60 moves it to 61.
        from = top < drawn->y ? drawn->y - 1 : top;
    } else if (strict) {
        return std::nullopt;
    }
    from = free_top(layout, card, from, key_top);
    if (top < from) top = from + 1;
    card.y = top;
    card.h = bottom - top;
    const int least = desktop && drawn ? holder_minimum : usual_minimum;
    // The parts made in `from_keys` belong to the estimated rectangle, so they are made again for
    // the final one.
    if (card.h < least || !add_parts(*geometry, keys)) return std::nullopt;
    return geometry;
}

std::optional<qd_card_geometry> qd_card_geometry_make_skin(std::string_view model, int width,
                                                           int height, const kml_t& skin,
                                                           const CardKeys& keys) {
    if (!skin.card) return qd_card_geometry_make(model, width, height, keys);
    const kml_rect_t& place = *skin.card;
    qd_card_geometry geometry;
    geometry.card_rect = {place.x, place.y, place.width, place.height};
    const qd_rect& card = geometry.card_rect;
    // A skin's rectangle is taken as it stands, without the test for regular keys, but it must lie
    // inside the picture and end no lower than the top of key A.
    if (!size_of(model) || card.x < 0 || card.y < 0 || card.w <= 0 || card.h < usual_minimum ||
        card.right() > width || card.bottom() > std::min(height, keys[0].y))
        return std::nullopt;
    geometry.band_left = skin.card_clip[0];
    geometry.band_right = skin.card_clip[1];
    geometry.band_right_alt = skin.card_clip[2];
    geometry.band_extra = skin.card_clip[3];
    if (!add_parts(geometry, keys)) return std::nullopt;
    return geometry;
}

bool qd_card_rect_overlap(const qd_rect& a, const qd_rect& b) {
    // Rectangles that merely touch do not overlap: 0 to 10 and 10 to 20 share no pixel.
    return a.x < b.right() && b.x < a.right() && a.y < b.bottom() && b.y < a.bottom();
}

namespace {

// A failed search is kept too, as an empty place, so it is not repeated while layout and model
// stay the same.
struct KnownPlace {
    int layout = 0;
    std::string model;
    std::optional<CardPlace> place;
};

qd_rect rect_of(const kml_xy_t& offset, const kml_wh_t& size) {
    return {offset.x, offset.y, size.w, size.h};
}

std::optional<CardKeys> keys_below(const qdq_app& app) {
    CardKeys keys;
    constexpr const char* names[] = {"A", "B", "C", "D", "E"};
    for (size_t i = 0; i < keys.size(); ++i) {
        const auto code = qd_keymap(app).find(names[i]);
        const auto& buttons = app.skin.kml.buttons;
        const auto button = std::ranges::find(buttons, code.value_or(0), &kml_button_t::number);
        if (!code || button == buttons.end()) return std::nullopt;
        keys[i] = rect_of(button->offset, button->size);
    }
    return keys;
}

std::optional<CardPlace> find_place(const qdq_app& app, const std::string& model) {
    const auto keys = keys_below(app);
    if (!keys) return std::nullopt;
    const auto& shown = app.view.shown;
    const Picture& picture = shown.live_pixels;
    const auto geometry =
        shown.face
            ? qd_card_geometry_make_face(model, *shown.face, shown.build.layout, *keys)
            : qd_card_geometry_make_skin(model, picture.width, picture.height, app.skin.kml, *keys);
    if (!geometry) return std::nullopt;
    const auto covers = [&](const auto& control) {
        return qd_card_rect_overlap(geometry->card_rect, rect_of(control.offset, control.size));
    };
    const auto& switches = app.skin.kml.switches;
    if (std::ranges::any_of(app.skin.kml.buttons, covers) ||
        std::ranges::any_of(switches, [&](const auto& one) { return one && covers(*one); }))
        return std::nullopt;
    return CardPlace{*geometry, *keys};
}

}  // namespace

const CardPlace* qd_card_place(qdq_app& app) {
    KnownPlace& known = app.attached.get<KnownPlace>();
    const std::string model = qd_active_model(app);
    const int layout = app.view.shown.layout_serial;
    // A new layout or another model starts a new search. It overwrites the stored place, so a
    // pointer from an earlier call must not be kept across such a change.
    if (known.layout != layout || known.model != model)
        known = {layout, model, find_place(app, model)};
    return known.place ? &*known.place : nullptr;
}
