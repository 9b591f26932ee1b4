// The words of a skin, and the values that several of its sections share.
#include "face/kml_reader.h"

#include "base/text.h"
#include "face/host_keys.h"

// Scans only when no token is held, so repeated peeks see the same token. The reference points
// into ahead_ and is dead after the next take().
const kml_token& kml_reader::peek() {
    if (!ahead_) ahead_ = scanner_.next();
    return *ahead_;
}

kml_token kml_reader::take() {
    // The copy in taken_ gives fail() the line of the token last consumed, even when the next one
    // has already been scanned.
    taken_ = peek();
    ahead_.reset();
    return taken_;
}

kml_token kml_reader::take(kml_token_kind kind) {
    // The kind is tested before anything is consumed, so syntax_error() reports the line of the
    // offending token.
    if (peek().kind != kind) syntax_error();
    return take();
}

bool kml_reader::sees(std::string_view keyword) {
    return peek().kind == kml_token_kind::keyword && peek().text == keyword;
}

bool kml_reader::accept(std::string_view keyword) {
    if (!sees(keyword)) return false;
    take();
    return true;
}

void kml_reader::expect(std::string_view keyword) {
    if (!accept(keyword)) syntax_error();
}

int kml_reader::in_range(int value, int low, int high) {
    if (value < low || value > high) {
        fail(format_text("value %d out of range [%d, %d]", value, low, high));
    }
    return value;
}

std::string kml_reader::explain(const kml_fault& fault) const {
    const std::string line =
        printable(trim(cut_at_character(as_utf8(scanner_.line_text(fault.line)), 499)));
    return format_text("%d: %s", fault.line, fault.message.c_str()) +
           (line.empty() ? "" : "\n" + line);
}

bool kml_reader::image(std::string& out) {
    // False means that nothing was consumed and another statement may be tried. Once the keyword
    // is taken, a missing string is a fault instead.
    if (!accept("image") && !accept("bitmap")) return false;
    out = text();
    return true;
}

bool kml_reader::offset(kml_xy_t& out, std::string_view keyword) {
    if (!accept(keyword)) return false;
    out.x = integer(-32768, 32768);
    out.y = integer(-32768, 32768);
    return true;
}

bool kml_reader::size(kml_wh_t& out) {
    if (!accept("size")) return false;
    out.w = integer(0, 4096);
    out.h = integer(0, 4096);
    return true;
}

kml_rgb_t kml_reader::color() {
    kml_rgb_t rgb;
    // Separate statements fix the reading order as red, green, blue.
    rgb.red = integer(0, 255);
    rgb.green = integer(0, 255);
    rgb.blue = integer(0, 255);
    return rgb;
}

int kml_reader::segment_letter() {
    // Both ends count: 'a' gives 0 and 'q' gives 16, while a capital letter is out of range.
    return in_range(take(kml_token_kind::character).value, 'a', 'q') - 'a';
}

int kml_reader::scancode() {
    if (peek().kind == kml_token_kind::text) return get_scancode_from_name(take().text);
    return integer();
}
