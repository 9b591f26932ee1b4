/*
 * Turns a skin made of pictures into the ones that a window needs. One loading pass draws the
 * overlay, the buttons and the default knobs of the switches onto a canvas cut from the skin's
 * image, and takes further pictures out of that canvas in between. The order of the steps
 * therefore decides what each cut shows. The pass also fills in sizes and the orientation in the
 * caller's kml, and ends by making the pressed keys and checking the paper.
 */
#include "face/png_skin.h"

#include <algorithm>

#include "face/paper_region.h"
#include "face/skin_pictures.h"

namespace {

// Colours are weighted by alpha and divided by the sum of the weights, as neither side is
// premultiplied. White at alpha 128 over opaque black gives e = 32640, f = 32385 and g = 65025, so
// the result is 0xFF808080.
uint32_t over(uint32_t source, uint32_t below) {
    const uint32_t alpha = source >> 24;
    if (alpha == 255) return source;
    const uint32_t e = alpha * 255, f = (255 - alpha) * (below >> 24), g = e + f;
    // Both pixels are fully transparent; going on would divide by zero.
    if (g == 0) return 0;
    uint32_t result = (g + 127) / 255 << 24;
    for (const int shift : {16, 8, 0})
        result |= ((source >> shift & 255) * e + (below >> shift & 255) * f + g / 2) / g << shift;
    return result;
}

// A part of a picture; what lies outside of it is transparent.
Picture cut_out(const PictureView& from, int x, int y, int w, int h) {
    Picture part(w, h);
    // A negative corner skips the rows and columns that have no source: with y = -3 copying starts
    // at row 3.
    for (int row = std::max(0, -y); row < h && y + row < from.height; ++row)
        for (int column = std::max(0, -x); column < w && x + column < from.width; ++column)
            Canvas(part).row(row)[column] = from.row(y + row)[x + column];
    return part;
}

// How far a pressed key moves.
int travel_of(int height) {
    constexpr int share = 24;
    // At least one pixel, so that low keys move too: a height of 48 gives 2, one of 20 gives 1.
    return std::max(height / share, 1);
}

void darken(Picture& picture) {
    // Each colour loses an eighth of itself, 255 becoming 224. The mask drops the bits that the
    // shift brings in from the neighbouring channel and leaves alpha alone.
    for (uint32_t& pixel : picture.pixels) pixel -= pixel >> 3 & 0x1F1F1F;
}

// The skin's own picture of the pressed key, or else the key a little lower and darker: what has a
// picture of its own moves before what lies behind it.
Picture press(const kml_button_t& button, const Picture& image, const Picture& canvas,
              Picture own_key, Picture behind) {
    const kml_wh_t& size = button.size;
    const kml_xy_t& own = button.down;
    if (size.w <= 0 || size.h <= 0) return {};
    // An offset of zero counts as none, and a rectangle not wholly within the skin's image is
    // passed over in favour of the moved key.
    if (own != kml_xy_t{} && own.x >= 0 && own.y >= 0 && own.x + size.w <= image.width &&
        own.y + size.h <= image.height)
        return cut_out(image, own.x, own.y, size.w, size.h);
    const int travel = travel_of(size.h);
    if (!behind.empty()) {
        darken(own_key);
        composite(behind, own_key, 0, travel);
        return behind;
    }
    Picture pressed = cut_out(canvas, button.offset.x, button.offset.y, size.w, size.h);
    // The copy is needed because rows move down within one picture: without it, row 2 * travel
    // would receive row 0 again, as row travel has been overwritten by then. The topmost rows stay
    // in place.
    const Picture raised = cut_out(pressed, 0, 0, size.w, size.h - travel);
    for (int y = travel; y < size.h; ++y)
        std::copy_n(PictureView(raised).row(y - travel), size.w, Canvas(pressed).row(y));
    darken(pressed);
    return pressed;
}

// From the switch's corner. Some skins count from their own.
kml_xy_t knob_place(const kml_switch_t& control, const kml_switch_position_t& position) {
    if (!position.offset) return {};
    const kml_xy_t own = *position.offset;
    const kml_xy_t from_skin{own.x - control.offset.x, own.y - control.offset.y};
    const bool inside = from_skin.x >= 0 && from_skin.y >= 0 && from_skin.x < control.size.w &&
                        from_skin.y < control.size.h;
    // Only an offset that cannot lie in the switch is taken as counted from the skin. For a switch
    // at (100, 40) of 30 by 10, (110, 40) becomes (10, 0), while (10, 0) stays.
    const bool too_far = own.x >= control.size.w || own.y >= control.size.h;
    return inside && too_far ? from_skin : own;
}

// Good for a single run(), which moves the finished skin out. It holds the caller's kml, path and
// message by reference, so they must outlive it.
class Loader {
public:
    Loader(kml_t& kml, const std::string& path, std::string& message)
        : kml_(kml), path_(path), message_(message) {}

    std::optional<qd_png_skin> run() {
        Picture image;
        if (!load(kml_.image, image)) return std::nullopt;
        const PngSize size = skin_canvas_size(kml_, {image.width, image.height});
        skin_.canvas = cut_out(image, 0, 0, size.width, size.height);
        if (kml_.orientation == kml_orientation::none)
            kml_.orientation =
                size.width < size.height ? kml_orientation::vertical : kml_orientation::horizontal;
        if (!overlay() || !buttons() || !display() || !switches()) return std::nullopt;
        for (size_t n = 0; n < kml_.buttons.size(); ++n) {
            const kml_button_t& button = kml_.buttons[n];
            // A key with a background was already counted in buttons(); the others are counted
            // here. One that finds no room gets an empty picture, which keeps the indexes in step
            // with the buttons and does not fail the skin.
            skin_.pressed_buttons.push_back(
                !behind_[n].empty() || room_for(button.size)
                    ? press(button, image, skin_.canvas, std::move(keys_[n]), std::move(behind_[n]))
                    : Picture());
        }
        if (!qd_paper_region_valid(kml_, size.width, size.height, true)) {
            message_ = "The skin's paper lies outside of it or covers its display or keys.";
            return std::nullopt;
        }
        return std::move(skin_);
    }

private:
    bool load(const std::string& name, Picture& into) {
        auto picture = load_skin_picture(path_, name, message_);
        if (picture) into = std::move(*picture);
        return picture.has_value();
    }

    bool room_for(const kml_wh_t& size) {
        // Four bytes a pixel, computed in 64 bits so that large sizes do not overflow an int.
        return budget_.add(4 * static_cast<uint64_t>(size.w) * static_cast<uint64_t>(size.h),
                           message_);
    }

    bool overlay() {
        Picture picture;
        if (kml_.overlay_image.empty()) return true;
        if (!load(kml_.overlay_image, picture)) return false;
        composite(skin_.canvas, picture, 0, 0);
        return true;
    }
    bool buttons() {
        for (kml_button_t& button : kml_.buttons) {
            Picture picture, behind;
            if (!button.image.empty()) {
                if (!load(button.image, picture)) return false;
                if (button.size.w == 0) button.size.w = picture.width;
                if (button.size.h == 0) button.size.h = picture.height;
                // Taken before the key is drawn, so that press() can move the key over it. It
                // includes the overlay and any earlier buttons that reach into it.
                if (room_for(button.size))
                    behind = cut_out(skin_.canvas, button.offset.x, button.offset.y, button.size.w,
                                     button.size.h);
                composite(skin_.canvas, picture, button.offset.x, button.offset.y);
            }
            // Pushed for keys without a picture too, as run() looks both lists up by button index.
            keys_.push_back(std::move(picture));
            behind_.push_back(std::move(behind));
            button.redraw = {button.offset.x, button.offset.y, button.size.w, button.size.h};
        }
        return true;
    }
    bool display() {
        if (kml_.matrix_cols <= 0) {
            const bool pictured = !kml_.segments_image.empty();
            if (!pictured && !draws_segments(kml_)) {
                message_ = no_segments;
                return false;
            }
            if (pictured && !load(kml_.segments_image, skin_.segment_atlas)) return false;
        }
        if (!kml_.annunciators_image.empty())
            return load(kml_.annunciators_image, skin_.annunciators);
        const kml_wh_t& size = kml_.lcd_size;
        if (std::min(size.w, size.h) < 1 || std::max(size.w, size.h) > png_max_side) {
            message_ = "Invalid annunciator dimensions.";
            return false;
        }
        // Cut with the overlay and the buttons on the canvas, but before any knob is drawn.
        skin_.annunciators =
            cut_out(skin_.canvas, kml_.lcd_offset.x, kml_.lcd_offset.y, size.w, size.h);
        return true;
    }
    // Each picture becomes one of the whole switch, as it is copied over it.
    bool switches() {
        for (size_t number = 0; number < kml_.switches.size(); ++number) {
            auto& control = kml_.switches[number];
            if (!control) continue;
            std::array<Picture, 4> knobs;
            std::array<kml_xy_t, 4> places;  // in the switch
            for (size_t i = 0; i < knobs.size(); ++i) {
                const auto& position = control->positions[i];
                if (!position || position->image.empty()) continue;
                if (!load(position->image, knobs[i])) return false;
                places[i] = knob_place(*control, *position);
                // The switch grows until each knob fits, so that its pictures can share one size.
                // This has to be finished before the second loop cuts them.
                control->size.w = std::max(control->size.w, places[i].x + knobs[i].width);
                control->size.h = std::max(control->size.h, places[i].y + knobs[i].height);
            }
            // The height times four stands for the four positions. Unlike a pressed key, a switch
            // without room fails the skin.
            if (!room_for({control->size.w, 4 * control->size.h})) return false;
            const kml_xy_t& at = control->offset;
            for (size_t i = 0; i < knobs.size(); ++i) {
                Picture& whole = skin_.switch_pictures[number][i];
                // Cut while the canvas still has no knob of this switch; a position without a
                // picture shows the bare canvas.
                whole = cut_out(skin_.canvas, at.x, at.y, control->size.w, control->size.h);
                composite(whole, knobs[i], places[i].x, places[i].y);
            }
            const auto first = static_cast<size_t>(control->default_position);
            // Drawn last, or the default knob would show under those of the other positions.
            composite(skin_.canvas, knobs[first], at.x + places[first].x, at.y + places[first].y);
        }
        return true;
    }

    kml_t& kml_;
    const std::string& path_;
    std::string& message_;
    qd_png_skin skin_;
    std::vector<Picture> keys_, behind_;  // by button, of those with pictures of their own
    skin_budget budget_;                  // of what is cut out of the pictures
};

}  // namespace

void composite(const Canvas& canvas, const PictureView& picture, int x, int y) {
    // Clips to the canvas: a picture 10 wide at x = -3 on a canvas 5 wide gives its columns 3 to
    // 7.
    const int left = std::max(0, -x), right = std::min(picture.width, canvas.width - x);
    for (int row = std::max(0, -y); row < picture.height && y + row < canvas.height; ++row)
        for (int column = left; column < right; ++column) {
            uint32_t& below = canvas.row(y + row)[x + column];
            below = over(picture.row(row)[column], below);
        }
}

std::optional<qd_png_skin> qd_load_png_skin(kml_t& kml, const std::string& path,
                                            std::string& message) {
    // After a failure kml may already hold sizes that were filled in from pictures.
    return Loader(kml, path, message).run();
}
