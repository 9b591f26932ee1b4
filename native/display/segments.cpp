/*
 * Shows digits and annunciators by blending ink into a picture of the face. The constructor works
 * out where everything lies; show() then compares the new words with the stored state, rebuilds
 * the masks of changed digits and returns the areas to repaint. Painting only reads that state, so
 * show() has to come first. With a font, a character's shape replaces its main segments in the
 * mask, and painting needs no knowledge of it.
 */
#include "display/segments.h"

#include <utility>

#include "display/pixel_boxes.h"
#include "paint/raster.h"

namespace {
constexpr uint32_t all_segments = 0x1FFFF;
constexpr uint64_t annunciator_bit = 1 << 17;
constexpr uint32_t minus_segment = 1 << 6;   // g
constexpr uint32_t mark_segments = 0x1C000;  // beside the characters of displays with a font

qd_rect at(const qd_rect& box, const qd_rect& origin) {
    return {box.x + origin.x, box.y + origin.y, box.w, box.h};
}

qd_rect whole(const Canvas& picture) { return {0, 0, picture.width, picture.height}; }
}  // namespace

SegmentDisplay::SegmentDisplay(const kml_t& skin, qd_segment_coverage cell, Picture annunciators)
    : cell_(std::move(cell)),
      annunciator_art_(std::move(annunciators)),
      glass_{skin.lcd_offset.x, skin.lcd_offset.y, skin.lcd_size.w, skin.lcd_size.h} {
    if (const auto& colour = skin.lcd_colors[2])
        ink_ = static_cast<uint32_t>(colour->red << 16 | colour->green << 8 | colour->blue);
    // The skin counts segments from 1, with 0 for none: 7 gives bit 6.
    if (skin.sign_segment) sign_ = 1u << (skin.sign_segment - 1);
    for (const auto& segment : cell_.segments)
        inked_ =
            around(inked_, {segment.box.x, segment.box.y, segment.box.width, segment.box.height});

    for (int i = 0; i < skin.digit_count; ++i) {
        // Multiplying before dividing keeps rounding errors from adding up: with a span of 100 and
        // 12 digits, the second starts at 9 and the last at exactly 100.
        const int x = skin.digit_span > 0 && skin.digit_count > 1
                          ? i * skin.digit_span / (skin.digit_count - 1)
                          : i * skin.digit_pitch;
        digits_.push_back({{glass_.x + skin.digit_offset.x + x, glass_.y + skin.digit_offset.y,
                            cell_.width, cell_.height},
                           0,
                           {},
                           {}});
    }
    // Empty slots are skipped, but `n` is kept, as it names the word whose bit lights the
    // annunciator.
    for (size_t n = 0; n < skin.annunciators.size(); ++n)
        if (const auto& a = skin.annunciators[n])
            annunciators_.push_back(
                {n, {glass_.x + a->offset.x, glass_.y + a->offset.y, a->size.w, a->size.h}});
}

void SegmentDisplay::set_font(FontRef font) {
    font_ = std::move(font);
    drawn_characters_.clear();
    // Forgetting the state makes the next show() rebuild each digit that is not blank, even if its
    // word is the same.
    for (auto& digit : digits_) digit.lit = 0, digit.character.clear();
}

// As wide as the segments allow, and as tall as a capital of them. Empty for what the segments
// show better: signs that the font lacks, or that stand for a shape of segments.
const std::vector<uint8_t>& SegmentDisplay::drawn_character(const std::string& character) {
    // The empty entry made here also remembers that a character is left to the segments.
    // References into a map outlast later insertions, so the caller may hold the result.
    auto [found, fresh] = drawn_characters_.try_emplace(character);
    if (!fresh || character == " " || character == "~" || character == "{" || character == "}" ||
        !font_has_text(*font_, character))
        return found->second;
    qd_rect box;
    for (const auto& segment : cell_.segments)
        if (!(segment.bit & mark_segments))
            box =
                around(box, {segment.box.x, segment.box.y, segment.box.width, segment.box.height});
    constexpr double capital_height = 0.7;  // of the size, in nearly every font
    constexpr double tallest = 1.5;         // than its own shape, before it looks stretched
    qd_raster_item item;
    item.kind = QD_ITEM_TEXT;
    item.text = character;
    item.font = font_;
    item.align = QD_ALIGN_CENTER;
    item.x = box.x + box.w / 2.0;
    item.y = box.y + box.h / 2.0;
    // Sized by the width of a 0; the lower limit keeps a font without a usable width from dividing
    // by zero.
    item.text_size = box.w * 1.05 / std::max(qd_raster_text_width(font_, "0", 1), 0.1);
    item.text_yscale = std::min(box.h / (capital_height * item.text_size), tallest);
    // Shrinks a character that is too tall rather than squashing it. With a box of 20 by 20 and a
    // 0 of width 0.6, the size is 35 and the scale 0.82; the size becomes 28.6, whose capitals are
    // 20 high.
    if (item.text_yscale < 1) {
        item.text_size *= item.text_yscale;
        item.text_yscale = 1;
    }
    item.fill = 0xFF000000;
    Picture picture(cell_.width, cell_.height);
    raster_item(picture, item, {});
    found->second.reserve(picture.pixels.size());
    for (const uint32_t pixel : picture.pixels)
        found->second.push_back(static_cast<uint8_t>(pixel >> 24));
    return found->second;
}

// Only a lone minus in the first digit moves to the special segment; with other segments lit, g is
// part of a character.
uint32_t SegmentDisplay::lit_segments(size_t digit, uint64_t word) const {
    const auto lit = static_cast<uint32_t>(word) & all_segments;
    return digit == 0 && sign_ && lit == minus_segment ? sign_ : lit;
}

std::vector<qd_rect> SegmentDisplay::show(const segment_words& words,
                                          const std::vector<display_place>& characters) {
    std::vector<qd_rect> changed;
    for (size_t i = 0; i < digits_.size() && i < words.size(); ++i) {
        auto& digit = digits_[i];
        const uint32_t lit = lit_segments(i, words[i]);
        const std::string& character =
            font_ && i < characters.size() ? characters[i].character : std::string();
        if (lit == digit.lit && character == digit.character) continue;
        digit.lit = lit;
        digit.character = character;
        static const std::vector<uint8_t> none;
        const auto& drawn = font_ ? drawn_character(character) : none;
        // A drawn character leaves just the marks to the segments. Both masks have the size of a
        // cell, and the larger coverage wins where they meet.
        qd_segment_coverage_mask(cell_, drawn.empty() ? lit : lit & mark_segments, digit.mask);
        for (size_t n = 0; n < drawn.size(); ++n) digit.mask[n] = std::max(digit.mask[n], drawn[n]);
        changed.push_back(at(inked_, digit.place));
    }
    for (auto& annunciator : annunciators_) {
        // A word that was not passed counts as dark.
        const bool lit =
            annunciator.number < words.size() && (words[annunciator.number] & annunciator_bit);
        if (lit == annunciator.lit) continue;
        annunciator.lit = lit;
        changed.push_back(annunciator.place);
    }
    return changed;
}

// Blends with what is there, so the bare face must be restored first: black at alpha 128 turns
// white to 127, and a second time to 63.
void SegmentDisplay::paint(const Canvas& picture, const qd_rect& part) const {
    for (const auto& digit : digits_) {
        // Also skips digits whose mask has not been built yet.
        if (!digit.lit) continue;
        const qd_rect box = overlap(overlap(digit.place, part), whole(picture));
        for (int y = box.y; y < box.bottom(); ++y) {
            const uint8_t* mask = digit.mask.data() + ptrdiff_t{y - digit.place.y} * cell_.width;
            uint32_t* row = picture.row(y);
            for (int x = box.x; x < box.right(); ++x)
                if (const uint8_t alpha = mask[x - digit.place.x])
                    row[x] = inked(row[x], ink_, alpha);
        }
    }
    const qd_rect art{glass_.x, glass_.y, annunciator_art_.width, annunciator_art_.height};
    for (const auto& annunciator : annunciators_) {
        if (!annunciator.lit) continue;
        // The art's corner lies at that of the glass. Clipping to the art as well keeps reads
        // inside it when an annunciator reaches past its edge.
        const qd_rect box = overlap(overlap(overlap(annunciator.place, part), art), whole(picture));
        for (int y = box.y; y < box.bottom(); ++y) {
            const uint32_t* lit = PictureView(annunciator_art_).row(y - art.y);
            uint32_t* row = picture.row(y);
            for (int x = box.x; x < box.right(); ++x)
                if (const uint32_t pixel = lit[x - art.x]; pixel >> 24)
                    row[x] = inked(row[x], pixel, pixel >> 24);
        }
    }
}
