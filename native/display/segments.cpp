#include "display/segments.h"

#include <utility>

#include "display/pixel_boxes.h"

namespace {
constexpr uint32_t all_segments = 0x1FFFF;
constexpr uint64_t annunciator_bit = 1 << 17;
constexpr uint32_t minus_segment = 1 << 6;  // g

qd_rect at(const qd_rect& box, const qd_rect& origin) {
    return {box.x + origin.x, box.y + origin.y, box.w, box.h};
}

// Lays ink over `part` of the picture; alpha(x, y) counts from the corner of `place`.
template <class Alpha>
void ink(const Canvas& picture, const qd_rect& place, const qd_rect& part, uint32_t colour,
         Alpha alpha) {
    const qd_rect box = overlap(overlap(place, part), qd_rect{0, 0, picture.width, picture.height});
    for (int y = box.y; y < box.bottom(); ++y) {
        uint32_t* row = picture.row(y);
        for (int x = box.x; x < box.right(); ++x)
            if (const uint32_t a = alpha(x - place.x, y - place.y))
                row[x] = inked(row[x], colour, a);
    }
}
}  // namespace

SegmentDisplay::SegmentDisplay(const kml_t& skin, qd_segment_coverage cell, Picture annunciators)
    : cell_(std::move(cell)),
      annunciator_ink_(std::move(annunciators)),
      glass_{skin.lcd_offset.x, skin.lcd_offset.y, skin.lcd_size.w, skin.lcd_size.h} {
    if (const auto& colour = skin.lcd_colors[2])
        ink_ = static_cast<uint32_t>(colour->red << 16 | colour->green << 8 | colour->blue);
    if (skin.sign_segment) sign_ = 1u << (skin.sign_segment - 1);
    for (const auto& segment : cell_.segments)
        inked_ =
            around(inked_, {segment.box.x, segment.box.y, segment.box.width, segment.box.height});

    for (int i = 0; i < skin.digit_count; ++i) {
        const int x = skin.digit_span > 0 && skin.digit_count > 1
                          ? i * skin.digit_span / (skin.digit_count - 1)
                          : i * skin.digit_pitch;
        digits_.push_back({{glass_.x + skin.digit_offset.x + x, glass_.y + skin.digit_offset.y,
                            cell_.width, cell_.height},
                           0,
                           {}});
    }
    for (size_t n = 0; n < skin.annunciators.size(); ++n)
        if (const auto& a = skin.annunciators[n])
            annunciators_.push_back(
                {n, {glass_.x + a->offset.x, glass_.y + a->offset.y, a->size.w, a->size.h}});
}

uint32_t SegmentDisplay::lit_segments(size_t digit, uint64_t word) const {
    const auto lit = static_cast<uint32_t>(word) & all_segments;
    return digit == 0 && sign_ && lit == minus_segment ? sign_ : lit;
}

std::vector<qd_rect> SegmentDisplay::show(const segment_words& words) {
    std::vector<qd_rect> changed;
    for (size_t i = 0; i < digits_.size() && i < words.size(); ++i) {
        auto& digit = digits_[i];
        const uint32_t lit = lit_segments(i, words[i]);
        if (lit == digit.lit) continue;
        digit.lit = lit;
        qd_segment_coverage_mask(cell_, lit, digit.mask);
        changed.push_back(at(inked_, digit.place));
    }
    for (auto& annunciator : annunciators_) {
        const bool lit =
            annunciator.number < words.size() && (words[annunciator.number] & annunciator_bit);
        if (lit == annunciator.lit) continue;
        annunciator.lit = lit;
        changed.push_back(annunciator.place);
    }
    return changed;
}

void SegmentDisplay::paint(const Canvas& picture, const qd_rect& part) const {
    for (const auto& digit : digits_)
        if (digit.lit)
            ink(picture, digit.place, part, ink_, [&](int x, int y) -> uint32_t {
                return digit.mask[static_cast<size_t>(y * cell_.width + x)];
            });
    for (const auto& annunciator : annunciators_)
        if (annunciator.lit)
            ink(picture, glass_, overlap(annunciator.place, part), ink_, [&](int x, int y) {
                return x < annunciator_ink_.width && y < annunciator_ink_.height
                           ? annunciator_ink_
                                     .pixels[static_cast<size_t>(y) *
                                                 static_cast<size_t>(annunciator_ink_.width) +
                                             static_cast<size_t>(x)] >>
                                 24
                           : 0;
            });
}
