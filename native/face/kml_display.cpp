// What a skin says of its display: digits, segments, dots and annunciators.
#include "face/kml_reader.h"

// Reads the display section and the parts nested in it into kml_. display() chooses by the next
// keyword and passes control to a method for each larger part, which returns once its own part is
// read. The segment slots are shared by segments() and segment_outline(), and the annunciator
// slots by annunciators() and annunciator().
void kml_reader::display() {
    statements(0, [&] {
        if (accept("zoom")) {
            kml_.lcd_zoom = integer();
        } else if (accept("transparent")) {
            kml_.lcd_transparent = true;
        } else if (accept("digits")) {
            digits();
        } else if (accept("color")) {
            // The slot is read in a line of its own because it stands before the colour in the
            // text, and C++ does not fix the order in which arguments are evaluated.
            const int slot = integer(0, 15);
            declare(kml_.lcd_colors[slot], color());
        } else if (accept("segments")) {
            segments();
        } else if (accept("annunciators")) {
            annunciators();
        } else if (accept("annunciator")) {
            annunciator();
        } else if (accept("segment")) {
            segment_outline();
        } else if (accept("character")) {
            character();
        } else if (accept("matrix")) {
            matrix();
        } else {
            return size(kml_.lcd_size) || offset(kml_.lcd_offset);
        }
        return true;
    });
}

void kml_reader::digits() {
    kml_.digit_count = integer(1, 15);
    statements(1, [&] { return size(kml_.digit_size) || offset(kml_.digit_offset); });
}

void kml_reader::segments() {
    statements(0, [&] {
        kml_xy_t at;
        kml_wh_t extent;
        if (offset(at)) {
            kml_.segments_offset = at;
        } else if (size(extent)) {
            kml_.segments_size = extent;
        } else if (accept("alpha")) {
            kml_.segments_alpha = true;
        } else if (accept("sign")) {
            // Stored one higher than the letter's index, so 'a' gives 1, 'q' gives 17, and no
            // letter gives 0.
            kml_.sign_segment = segment_letter() + 1;
        } else if (accept("segment")) {
            kml_segment_t& segment = declare(kml_.segments[segment_letter()]);
            statements(1, [&] {
                expect("color");
                segment.color = color();
                return true;
            });
        } else {
            return image(kml_.segments_image);
        }
        return true;
    });
}

void kml_reader::segment_outline() {
    const int letter = take(kml_token_kind::character).value;
    // The scaled form leaves this at its zero value, and the test below compares it with scaled,
    // so scaled must remain the zero enumerator.
    kml_segment_kind kind{};
    if (accept("line")) {
        kind = kml_segment_kind::line;
    } else if (accept("rect")) {
        kind = kml_segment_kind::rect;
    } else {
        expect("scaled");
    }
    std::optional<kml_xy_t> at;
    std::optional<kml_wh_t> extent;
    std::optional<kml_rgb_t> ink;
    statements(0, [&] {
        // emplace() fills the optional, so it may run only when the keyword is there; the checks
        // for a missing offset or size rely on that.
        if (sees("offset")) return offset(at.emplace());
        if (sees("size")) return size(extent.emplace());
        if (!accept("color")) return false;
        ink = color();
        return true;
    });

    kml_segment_t& segment = declare(kml_.segments[in_range(letter, 'a', 'q') - 'a']);
    segment.kind = kind;
    if (kind == kml_segment_kind::scaled) {
        if (!ink) fail("scaled segment needs a color");
        if (!at || !extent) fail("scaled segment needs offset and size");
        segment.color = *ink;
        kml_.has_scaled_segment = true;
        // Kept for the segments as a whole and not in this segment, so the last scaled segment
        // read decides.
        kml_.segments_offset = at;
        kml_.segments_size = extent;
    } else {
        if (!at || !extent) fail("segment needs offset and size");
        segment.offset = *at;
        segment.size = *extent;
    }
}

void kml_reader::character() {
    std::optional<uint32_t>* target = &kml_.default_character_mask;
    if (!accept("default")) {
        const bool quoted = peek().kind == kml_token_kind::character;
        const int code = quoted ? take().value : integer();
        target = &kml_.character_mask[in_range(code, 0, 255)];
    }
    expect("segment");
    uint32_t mask = 0;
    statements(1, [&] {
        // One bit for each letter: 'a' and 'c' give 1 | 4 = 5, and naming a letter twice changes
        // nothing.
        mask |= 1u << segment_letter();
        return true;
    });
    *target = mask;
}

// A fixed row of numbers with no "end" of its own; the next "end" closes the display section.
void kml_reader::matrix() {
    kml_.matrix_cols = integer(1, 1024);
    kml_.matrix_rows = integer(1, 1024);
    expect("size");
    kml_.matrix_size.w = integer(1, 4096);
    kml_.matrix_size.h = integer(1, 4096);
}

void kml_reader::annunciators() {
    statements(1, [&] {
        // What is not an annunciator must be the picture they share.
        if (!accept("annunciator")) return image(kml_.annunciators_image);
        annunciator();
        return true;
    });
}

void kml_reader::annunciator() {
    const int number = integer(0, 15);
    kml_annunciator_t& entry = declare(kml_.annunciators[number]);
    statements(
        1, [&] { return size(entry.size) || offset(entry.offset) || offset(entry.down, "down"); });
}
