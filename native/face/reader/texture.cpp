// texture KIND [ANGLE] STRENGTH SCALE SEED [extras] [phase item|shared]
#include "face/reader/drawing.h"
#include "face/reader/values.h"

namespace face_file {
namespace {

// Bhaskara's sine of p / 8100, where p is the product of the angle's distances in degrees from the
// two zeros around it; 4096 is 1.
int32_t sine(int32_t p) { return (4096 * 4 * p + (40500 - p) / 2) / (40500 - p); }

// Expects 0 to 179 degrees. The cosine is a sine measured between its zeros at -90 and 90, or at
// 90 and 270 with the sign turned. At 120 degrees p is 150 * 30 = 4500, which gives 2048, so
// brush_cos is -2048, minus one half.
void aim_brush(qd_texture& texture, int32_t angle) {
    texture.brush_sin = -sine(angle * (180 - angle));
    texture.brush_cos =
        angle <= 90 ? sine((90 - angle) * (90 + angle)) : -sine((270 - angle) * (angle - 90));
}

// Words taken one after the other; there is none behind the end of the line.
struct cursor {
    fields f;
    // Refers to the caller's index, so each word taken here also counts as read there.
    size_t& at;

    bool next_is(std::string_view word) const { return at < f.size() && f[at].text == word; }
    bool take(std::string_view word) {
        if (!next_is(word)) return false;
        ++at;
        return true;
    }
    uint32_t digits(uint32_t least, uint32_t most, const char* wrong) {
        need(at < f.size(), wrong);
        // Qualified because this member hides the function of the same name.
        return need(face_file::digits(f[at++], least, most), wrong);
    }
};

void read_grain(qd_texture& texture, cursor& c) {
    // The extras are optional. A word that is neither "adaptive" nor begins with a digit is left
    // for the caller, which may find its next option there.
    if (c.take("adaptive")) {
        texture.density = 6;
        texture.adaptive = 0xFFFFFFFF;
    } else if (c.at < c.f.size() && !c.f[c.at].text.empty() && c.f[c.at].text[0] >= '0' &&
               c.f[c.at].text[0] <= '9') {
        texture.density = c.digits(0, 12, "bad grain texture density");
    }
}

void read_light_grid(qd_texture& texture, cursor& c) {
    constexpr auto dimensions = "light-grid dimensions must be 2..256";
    // Covers the samples too, which are taken below without a check of their own.
    need(c.at + 3 <= c.f.size(), dimensions);
    texture.grid_w = c.digits(2, 256, dimensions);
    texture.grid_h = c.digits(2, 256, dimensions);
    const std::string_view samples = c.f[c.at++].text;
    // Two hexadecimal digits make a sample, so a 2 by 2 grid needs 8 characters.
    need(samples.size() == size_t{2} * texture.grid_w * texture.grid_h,
         "light-grid needs one hexadecimal byte per sample");
    // Comes before the conversion, for stoul throws on a pair without digits and accepts signs and
    // spaces.
    need(samples.find_first_not_of("0123456789abcdefABCDEF") == samples.npos,
         "invalid light-grid sample");
    std::vector<uint8_t> grid;
    for (size_t i = 0; i < samples.size(); i += 2)
        grid.push_back(
            static_cast<uint8_t>(std::stoul(std::string(samples.substr(i, 2)), nullptr, 16)));
    texture.grid = std::make_shared<const std::vector<uint8_t>>(std::move(grid));
}

void read_sheen(qd_texture& texture, cursor& c) {
    // The other extras are read only behind "signed", and in this order.
    if (!c.take("signed")) return;
    texture.signed_sheen = true;
    texture.signed_density = c.digits(0, 256, "signed sheen density must be 0..256");
    if (c.take("fade-height"))
        texture.fade_height = c.digits(1, 8192, "invalid signed sheen fade-height");
    if (c.take("light-grid")) read_light_grid(texture, c);
}

}  // namespace

void texture_clause(qd_texture& texture, fields f, size_t& at) {
    // Steps over the word "texture" before the first read.
    cursor c{f, ++at};
    need(texture.kind == QD_TEXTURE_NONE && at < f.size(), "expected one texture modifier");
    // Each take moves on only when it matches, so just the kind's own word is used up.
    texture.kind = c.take("sheen")     ? QD_TEXTURE_SHEEN
                   : c.take("brushed") ? QD_TEXTURE_BRUSHED
                   : c.take("grain")   ? QD_TEXTURE_GRAIN
                                       : QD_TEXTURE_NONE;
    need(texture.kind != QD_TEXTURE_NONE, "unknown texture kind");
    if (texture.kind == QD_TEXTURE_BRUSHED)
        aim_brush(texture, static_cast<int32_t>(c.digits(
                               0, 179, "brushed texture angle must be an integer from 0 to 179")));
    constexpr auto wrong = "bad texture strength, scale or seed";
    texture.strength = c.digits(0, 32, wrong);
    // Grain starts at a scale of 4, the other kinds at 1.
    texture.scale = c.digits(texture.kind == QD_TEXTURE_GRAIN ? 4 : 1, 32, wrong);
    texture.seed = c.digits(0, 0xFFFFFFFF, wrong);
    // Grain returns here, so a "phase" behind it is not taken and stays for the caller.
    if (texture.kind == QD_TEXTURE_GRAIN) return read_grain(texture, c);
    if (texture.kind == QD_TEXTURE_SHEEN) read_sheen(texture, c);
    if (!c.take("phase")) return;
    texture.phase_item = c.take("item");
    need(texture.phase_item || c.take("shared"), "texture phase must be item or shared");
}

}  // namespace face_file
