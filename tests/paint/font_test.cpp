/*
 * Paints text through one small set of helpers and measures the ink that remains on a clear
 * picture. The parameterised tests run twice, once with a font file of the system and once with
 * the built-in font. Two plain tests open fonts by path and by bytes, to see that equal content
 * gives an equal font and that bad content gives the right fault. The last test damages sound
 * bytes and sends whatever still opens down the same painting path.
 */
#include "paint/font.h"

#include <gtest/gtest.h>

#include <random>

#include "base/files.h"
#include "paint/glyphs.h"
#include "paint/raster.h"

namespace {

const std::string truetype = "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf";

// A file that cannot be read comes back as an empty string, so a test that depends on the bytes
// asserts first that there are some.
std::string bytes_of(const std::string& path) { return read_whole(path, 4 << 20).value_or(""); }

PixelBox ink_of(const qd_raster_item& item, const FontRef& font) {
    Picture picture(400, 200);
    EXPECT_TRUE(raster_item(picture, item, {font}));
    return inked_box(picture);
}

// The anchor is the middle of the 400 by 200 picture in ink_of, so text may run to either side of
// it without being cut off.
qd_raster_item text(const char* words) {
    qd_raster_item item;
    item.kind = QD_ITEM_TEXT;
    item.x = 200;
    item.y = 100;
    item.text_size = 60;
    item.text = words;
    item.fill = 0xffffffff;
    return item;
}

}  // namespace

// One font with quadratic and one with cubic outlines.
class FontTest : public testing::TestWithParam<bool> {
protected:
    FontRef font_ = GetParam() ? open_font_file(truetype) : qd_card_font_heros();
};
INSTANTIATE_TEST_SUITE_P(Outlines, FontTest, testing::Bool());

TEST_P(FontTest, PlacesTextByAlignmentAndHeight) {
    ASSERT_TRUE(font_);
    qd_raster_item item = text("HIH");
    double width = qd_raster_text_width(font_, "HIH", 60);
    struct {
        qd_align align;
        double left;
    } cases[] = {
        {QD_ALIGN_LEFT, 200}, {QD_ALIGN_CENTER, 200 - width / 2}, {QD_ALIGN_RIGHT, 200 - width}};
    // HIH is symmetric, so the middle of its ink is also the middle of its measured width: 200 +
    // width / 2 for left, 200 for centre, 200 - width / 2 for right.
    for (auto [align, left] : cases) {
        item.align = align;
        PixelBox ink = ink_of(item, font_);
        EXPECT_NEAR(ink.x + ink.width / 2.0, left + width / 2, 1.5);
        EXPECT_NEAR(ink.y + ink.height / 2.0, 100, 1);
    }
    // The capitals are about 0.73 of the text size high, here 43.8 pixels. Stretching by 1.5 must
    // change the height by that factor.
    int height = ink_of(item, font_).height;
    EXPECT_NEAR(height, 0.73 * 60, 2);
    item.text_yscale = 1.5;
    EXPECT_NEAR(ink_of(item, font_).height, height * 1.5, 2);
    // With baseline set, y is where the letters stand and no longer the middle of their height.
    item.baseline = true;
    PixelBox ink = ink_of(item, font_);
    EXPECT_NEAR(ink.y + ink.height, 100, 1);
}

TEST_P(FontTest, KnowsWhatItCanWrite) {
    ASSERT_TRUE(font_);
    EXPECT_TRUE(font_has_text(*font_, "SIN \u221a \u00f7 \u00fc"));
    EXPECT_FALSE(font_has_text(*font_, "A\U0001f9ee"));
    // The last byte opens a two-byte UTF-8 sequence that never ends.
    EXPECT_FALSE(font_has_text(*font_, "broken \xc3"));
    // A and V are kerned: together they are at least 2 narrower than the sum of both.
    EXPECT_LT(qd_raster_text_width(font_, "AV", 100),
              qd_raster_text_width(font_, "A", 100) + qd_raster_text_width(font_, "V", 100) - 2);
    EXPECT_EQ(qd_raster_text_width(font_, "", 100), 0);
    EXPECT_EQ(qd_raster_text_width(nullptr, "A", 100), -1);
}

TEST(Font, OpensTheSameBytesOnce) {
    FontRef file = open_font_file(truetype);
    ASSERT_TRUE(file);
    EXPECT_EQ(open_font_file(truetype), file);
    EXPECT_EQ(open_font(bytes_of(truetype)), file);
    EXPECT_FALSE(open_font_file("/nowhere.ttf"));
}

TEST(Font, TellsWhatIsWrong) {
    std::string sound = bytes_of(truetype);
    ASSERT_FALSE(sound.empty());
    FontFault fault;
    EXPECT_FALSE(open_font("<html>no font</html>", &fault));
    EXPECT_EQ(fault, FontFault::not_a_font);
    // Half a file still begins like a font, so the fault differs from that of the HTML text.
    EXPECT_FALSE(open_font(sound.substr(0, sound.size() / 2), &fault));
    EXPECT_EQ(fault, FontFault::broken);
}

// Whatever a damaged font still lets through is painted; the sanitizers watch for reads outside it.
TEST_P(FontTest, DamagedFontsDoNoHarm) {
    std::string sound = GetParam() ? bytes_of("/usr/share/fonts/truetype/dejavu/DejaVuSansMono.ttf")
                                   : qd_card_font_heros()->bytes();
    ASSERT_FALSE(sound.empty());
    std::mt19937 random(41);
    int opened = 0;
    for (int round = 0; round < 150; ++round) {
        std::string damaged = sound;
        // Half of the damage hits the tables' heads, where the offsets are.
        for (int i = 0; i < 40; ++i) {
            // The table directory starts at byte 12 with 16 bytes for each table, and bytes 8 to
            // 11 of an entry hold the offset, high byte first. A draw of 3 gives entry 60 and an
            // offset read from bytes 68 to 71.
            size_t table = 12 + random() % 16 * 16;
            size_t offset = 0;
            for (size_t k = 8; k < 12; ++k) offset = offset << 8 | uint8_t(sound[table + k]);
            size_t at = i % 2 ? random() % sound.size() : offset + random() % 600;
            // An offset taken from the directory plus up to 599 may lie behind the end of the
            // file.
            if (at < damaged.size()) damaged[at] = char(random());
        }
        FontRef font = open_font(damaged);
        if (!font) continue;
        ++opened;
        Picture picture(300, 40);
        qd_raster_item item =
            text("ABCDEFGHIJKLMNOPQRSTUVWXYZ abcdefghijklmnopqrstuvwxyz \u00e4\u00e9\u00f1");
        item.x = 0;
        item.y = 20;
        item.text_size = 14;
        EXPECT_TRUE(raster_item(picture, item, {font}));
    }
    // If no damaged font opened, the loop would have painted nothing and proved nothing.
    EXPECT_GT(opened, 0);
}
