// Checking a skin that shows pictures: what it names exists, fits together and fits into memory.
#include <algorithm>

#include "face/paper_region.h"
#include "face/skin_pictures.h"

namespace {

constexpr int largest_cell = 512, most_columns = 1024, most_rows = 256, largest_side = 4096;

// Widening before the product keeps large sides from overflowing int.
uint64_t area(int w, int h) { return static_cast<uint64_t>(w) * static_cast<uint64_t>(h); }

bool within(int value, int most) { return value >= 1 && value <= most; }

// Goes through the skin's pictures and sizes, and charges the memory they will need to the
// caller's budget. A picture named twice is charged twice, and charges made before a failure
// remain. The object holds references only, so its arguments must outlive it.
class Check {
public:
    Check(const std::string& path, const kml_t& kml, skin_budget& budget, std::string& message)
        : path_(path), kml_(kml), budget_(budget), message_(message) {}

    std::optional<PngSize> run() {
        if (!display_size()) return std::nullopt;
        // picture() rather than named(), since a skin must have a background: an empty name is
        // refused here. Its pixels then cost 4 bytes each on top of what picture() charged.
        const auto background = picture(kml_.image);
        if (!background || !add(4 * area(background->width, background->height)))
            return std::nullopt;
        const PngSize canvas = skin_canvas_size(kml_, *background);
        // The paper must fit the part of the background that is shown, not the full picture.
        if (!qd_paper_region_valid(kml_, canvas.width, canvas.height, false)) {
            message_ = "Paper rectangle is outside the skin canvas.";
            return std::nullopt;
        }
        // The chain stops at the first failure, so no later check overwrites its message.
        const bool sound = named(kml_.overlay_image) && buttons() && segments() && annunciators() &&
                           display_memory() && switches();
        return sound ? std::optional(canvas) : std::nullopt;
    }

private:
    bool matrix() const { return kml_.matrix_cols > 0; }
    // Returns false so that a test can end in "|| fail(...)" and set the message only when it does
    // not hold.
    bool fail(const char* message) {
        message_ = message;
        return false;
    }
    bool add(uint64_t bytes) { return budget_.add(bytes, message_); }

    std::optional<PngSize> picture(const std::string& name) {
        const auto size = inspect_skin_picture(path_, name, message_);
        if (!size) return std::nullopt;
        // A picture of 1000 by 500 costs 24 * 500000 + 8 * 500 = 12,004,000 bytes, known from its
        // header alone.
        const uint64_t cost =
            24 * area(size->width, size->height) + 8 * static_cast<uint64_t>(size->height);
        return add(cost) ? size : std::nullopt;
    }
    bool named(const std::string& name) { return name.empty() || picture(name); }

    bool display_size() {
        if (!matrix())
            return (within(kml_.digit_size.w, largest_cell) &&
                    within(kml_.digit_size.h, largest_cell)) ||
                   fail("Invalid display digit dimensions.");
        // matrix() has already shown that there is at least one column, so only the upper limit is
        // left to test.
        return (kml_.matrix_cols <= most_columns && within(kml_.matrix_rows, most_rows) &&
                within(kml_.matrix_size.w, largest_side) &&
                within(kml_.matrix_size.h, largest_side)) ||
               fail("Invalid dot matrix display dimensions.");
    }
    bool buttons() {
        for (const kml_button_t& button : kml_.buttons)
            if (!named(button.image)) return false;
        return true;
    }
    bool segments() {
        if (matrix()) return true;
        // Without a picture, one outlined segment is enough, but alpha segments are refused
        // because they need their atlas.
        if (kml_.segments_image.empty())
            return (draws_segments(kml_) && !kml_.segments_alpha) || fail(no_segments);
        if (!kml_.segments_alpha) return picture(kml_.segments_image).has_value();
        const auto declared = std::ranges::count_if(
            kml_.segments, [](const auto& segment) { return segment.has_value(); });
        const auto atlas = picture(kml_.segments_image);
        if (!atlas) return false;
        const kml_wh_t cell = kml_.segments_size.value_or(kml_wh_t{});
        // The atlas stacks one cell for each declared segment, starting at the picture's corner: 7
        // segments of a 20 by 30 digit need exactly 20 by 210.
        return (declared > 0 && cell == kml_.digit_size &&
                kml_.segments_offset.value_or(kml_xy_t{}) == kml_xy_t{} && atlas->width == cell.w &&
                atlas->height == cell.h * declared) ||
               fail("Alpha segment atlas does not match the display geometry.");
    }
    bool annunciators() {
        if (!kml_.annunciators_image.empty()) return picture(kml_.annunciators_image).has_value();
        if (!within(kml_.lcd_size.w, largest_side) || !within(kml_.lcd_size.h, largest_side))
            return fail("Invalid annunciator dimensions.");
        // Without a picture, each display pixel costs 4 bytes: 400 by 100 adds 160,000.
        return add(4 * area(kml_.lcd_size.w, kml_.lcd_size.h));
    }
    bool display_memory() {
        if (matrix() && !add(4 * area(kml_.matrix_size.w, kml_.matrix_size.h))) return false;
        const uint64_t cell = area(kml_.digit_size.w, kml_.digit_size.h);
        // A cell of 20 by 30 adds 4 * 600 = 2400 bytes and then 17 * 600 + 128 = 10,328.
        return add(4 * cell) && add(17 * cell + 128);
    }
    bool switches() {
        // Testing control in the loop condition skips an absent switch before its positions are
        // touched.
        for (const auto& control : kml_.switches)
            for (size_t i = 0; control && i < control->positions.size(); ++i)
                if (const auto& position = control->positions[i];
                    position && !named(position->image))
                    return false;
        return true;
    }

    const std::string& path_;
    const kml_t& kml_;
    skin_budget& budget_;
    std::string& message_;
};

}  // namespace

bool skin_budget::add(uint64_t more, std::string& message) {
    // bytes stays at or below limit, so this subtraction cannot wrap, as bytes + more could. With
    // 60,000,000 used, 7,108,864 are left: 8,000,000 more are refused and bytes keeps its value.
    if (more > limit - bytes) {
        message = "Skin exceeds the 64 MiB decoded-image budget.";
        return false;
    }
    bytes += more;
    return true;
}

std::optional<PngSize> check_skin_pictures(const std::string& skin_path, const kml_t& kml,
                                           skin_budget& budget, std::string& message) {
    return Check(skin_path, kml, budget, message).run();
}
