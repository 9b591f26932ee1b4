// PNG files, resampling and the coverage of display segments.
#include <gtest/gtest.h>
#include <zlib.h>

#include <algorithm>
#include <random>

#include "paint/png.h"
#include "paint/raster.h"
#include "paint/resample.h"
#include "paint/segment_coverage.h"

namespace {

// The seed is fixed, so the same size and alpha give the same picture each time. The alpha bits
// are or'ed in: 0xff000000 makes each pixel opaque, 0 leaves the alpha random.
Picture noise(int width, int height, uint32_t alpha) {
    std::mt19937 random(15);
    Picture picture(width, height);
    for (uint32_t& pixel : picture.pixels) pixel = uint32_t(random()) | alpha;
    return picture;
}

// The same file with another width and height in a header whose check sum is right.
std::string with_size(std::string png, uint32_t width, uint32_t height) {
    // PNG stores its numbers with the high byte first: 4096 becomes the bytes 0, 0, 16, 0.
    auto put = [&](size_t at, uint32_t value) {
        for (size_t i = 0; i < 4; ++i) png[at + i] = char(value >> (24 - 8 * i));
    };
    put(16, width);
    put(20, height);
    // This must come last, as the sum covers the new sizes. It runs over 17 bytes from position
    // 12, the four of the chunk's type and the 13 of its data, and is stored right behind them at
    // 29.
    put(29, uint32_t(crc32(0, reinterpret_cast<const Bytef*>(png.data() + 12), 17)));
    return png;
}

}  // namespace

TEST(Png, WritesWhatItReads) {
    // With random alpha the colour of nearly clear pixels must survive as well, so nothing may be
    // premultiplied on the way through the file.
    for (uint32_t alpha : {0U, 0xff000000U}) {
        Picture picture = noise(37, 21, alpha);
        std::string png = png_encode(picture);
        // The signature takes 8 bytes and the header chunk 25, so 33 bytes are enough to learn the
        // size.
        auto size = png_inspect(png.substr(0, 33));
        ASSERT_TRUE(size);
        EXPECT_EQ(size->width, 37);
        EXPECT_EQ(size->height, 21);
        auto read = png_decode(png);
        ASSERT_TRUE(read);
        EXPECT_EQ(read->pixels, picture.pixels);
    }
}

TEST(Png, PassesOverText) {
    const std::string png = png_encode(noise(3, 3, 0));
    // The length is given because the literal contains zeros. It holds a chunk length of 2, the
    // type zTXt and the two bytes of data.
    const std::string_view text("\0\0\0\2zTXtA\0", 10);  // that is too short, with a sum of 0
    std::string with_text = png;
    // Position 33 is directly behind the header chunk. The four zeros take the place of the check
    // sum.
    with_text.insert(33, std::string(text) + std::string(4, '\0'));
    EXPECT_TRUE(png_decode(with_text));
    // This is the high byte of the chunk's length, which becomes 0x60000002. The reader must
    // compare it with the bytes that are left before it skips or reserves anything.
    with_text[33] = 0x60;  // it claims 1.5 GB
    EXPECT_FALSE(png_decode(with_text));
}

TEST(Png, RefusesWhatIsNotWholeOrTooLarge) {
    std::string png = png_encode(noise(37, 21, 0));
    // A side of 4096 is still accepted; one more is refused in either direction, and so is a side
    // of 0.
    EXPECT_TRUE(png_inspect(with_size(png, 4096, 4096)));
    for (auto [width, height] : {std::pair{4097U, 1U}, {1U, 4097U}, {0U, 5U}, {5U, 0U}, {~0U, ~0U}})
        EXPECT_FALSE(png_inspect(with_size(png, width, height))) << width << " x " << height;
    EXPECT_FALSE(png_decode(with_size(png, 37, 22)));  // a row short
    EXPECT_FALSE(png_inspect(png.substr(0, 32)));
    std::string other = png;
    other[20] ^= 1;  // without its check sum
    EXPECT_FALSE(png_inspect(other));
    // The cuts start with an empty string and fall into different chunks, and each must be
    // refused.
    for (size_t length = 0; length < png.size(); length += 97)
        EXPECT_FALSE(png_decode(png.substr(0, length)));
}

TEST(Resample, AveragesWithoutColourFromClearPixels) {
    Picture source(4, 2);
    source.pixels = {0xffff0000, 0x0000ff00, 0xff000000, 0xffffffff,  //
                     0xffff0000, 0x0000ff00, 0xffffffff, 0xff000000};
    // Each result pixel stands for a block of 2 by 2. The left block has two opaque red and two
    // clear green pixels: alpha is 510 / 4 = 127.5, rounded to 0x80, and the green has no weight
    // because its alpha is 0. The right block has two black and two white pixels, which make 0x80
    // in each colour.
    Picture small = resample(source, 2, 1);
    ASSERT_EQ(small.pixels.size(), 2U);
    EXPECT_EQ(small.pixels[0], 0x80ff0000U);
    EXPECT_EQ(small.pixels[1], 0xff808080U);
}

TEST(Resample, KeepsPlainColoursAndExactCopies) {
    Picture source = noise(23, 17, 0xff000000);
    EXPECT_EQ(resample(source, 23, 17).pixels, source.pixels);
    // These sizes shrink, enlarge or do one of each. A single half-clear colour must come out bit
    // for bit, so the weights may not lose anything by rounding.
    for (auto [width, height] : {std::pair{7, 90}, {90, 7}, {1, 1}, {101, 103}}) {
        Picture plain = resample(Picture(23, 17, 0xc0804020), width, height);
        EXPECT_EQ(plain.pixels, Picture(width, height, 0xc0804020).pixels) << width;
    }
}

TEST(Resample, HandsBackItsResultForTheSameFrame) {
    qd_resampler resampler;
    Picture source(8, 8, 0xff112233);
    ASSERT_TRUE(resampler.get(source.pixels.data(), 8, 8, 1, 4, 4));
    // The pixels change while the frame number stays 1, so the kept result is still the old
    // colour. Only the number 2 makes the resampler read again: whoever changes the pixels must
    // also change the number.
    std::fill(source.pixels.begin(), source.pixels.end(), 0xff445566);
    EXPECT_EQ(*resampler.get(source.pixels.data(), 8, 8, 1, 4, 4), 0xff112233U);
    EXPECT_EQ(*resampler.get(source.pixels.data(), 8, 8, 2, 4, 4), 0xff445566U);
    // A bad side is refused with a null result, both as the width wanted and as the height of the
    // source.
    for (int side : {0, -1, 16385}) {
        EXPECT_FALSE(resampler.get(source.pixels.data(), 8, 8, 2, side, 4));
        EXPECT_FALSE(resampler.get(source.pixels.data(), 8, side, 2, 4, 4));
    }
}

TEST(SegmentCoverage, FromOutlinesAndFromAChartAgree) {
    // The first bar covers 8 by 2 = 16 cells and the second 2 by 7 = 14. They share the 2 cells
    // from x 1 to 3 and y 2 to 3.
    const qd_polygon bars[] = {{{{1, 1}, {9, 1}, {9, 3}, {1, 3}}},
                               {{{1, 2}, {3, 2}, {3, 9}, {1, 9}}}};
    const uint32_t bits[] = {1, 64}, colours[] = {0xff0000, 0x00ff00};
    constexpr int side = 10;
    Picture planes(side, side * 2), chart(side * 4, side * 4);
    for (int i = 0; i < 2; ++i) {
        // Both planes lie one below the other in the same picture, so plane i begins i * 100
        // pixels in.
        Canvas plane(&planes.pixels[size_t(i * side * side)], side, side);
        qd_path_polygon_alpha(plane, bars[i], 0, 0, 1, 1);
        // In the chart the second bar paints over the first where they meet. Only the second is
        // whole there, which is why the masks are compared for its bit, 64, alone.
        qd_path_polygon_solid(chart, bars[i], 0, 0, 4, 4, 0xff000000 | colours[i]);
    }
    auto outlines = qd_segment_coverage_create_alpha(planes, side, side, bits);
    auto colour =
        qd_segment_coverage_create(chart, {0, 0, side * 4, side * 4}, side, side, colours, bits);
    ASSERT_TRUE(outlines && colour);
    std::vector<uint8_t> first, second, both;
    qd_segment_coverage_mask(*outlines, 64, first);
    qd_segment_coverage_mask(*colour, 64, second);
    EXPECT_EQ(first, second);
    qd_segment_coverage_mask(*outlines, ~0U, both);
    EXPECT_EQ(both[2 * side + 2], 255);  // where both lie, no more than full
    EXPECT_EQ(std::count(both.begin(), both.end(), 255), 16 + 14 - 2);
    // No segment has bit 2. The mask still gets its full size, with zeros.
    qd_segment_coverage_mask(*outlines, 2, both);
    EXPECT_EQ(both, std::vector<uint8_t>(side * side));
}

TEST(SegmentCoverage, ScalesAndRefuses) {
    Picture plane(8, 8, 0xff000000);
    const uint32_t bit[] = {1}, three[] = {1, 2, 4};
    std::vector<uint8_t> mask;
    auto coverage = qd_segment_coverage_create_alpha(plane, 3, 5, bit);
    ASSERT_TRUE(coverage);
    qd_segment_coverage_mask(*coverage, 1, mask);
    EXPECT_EQ(mask, std::vector<uint8_t>(15, 255));
    // Three bits need three planes of equal height, and 8 rows cannot be divided like that.
    EXPECT_FALSE(qd_segment_coverage_create_alpha(plane, 3, 5, three));
    EXPECT_FALSE(qd_segment_coverage_create_alpha(plane, 0, 5, bit));
    // A region that reaches outside the chart finds nothing there.
    auto outside =
        qd_segment_coverage_create(plane, {-4, -4, 8, 8}, 2, 2, std::vector<uint32_t>{0}, bit);
    ASSERT_TRUE(outside);
    qd_segment_coverage_mask(*outside, 1, mask);
    // The region runs from -4 to 4 both ways, so each of the 2 by 2 cells is 4 pixels wide. Only
    // the last one lies on the chart, whose black matches the colour 0 since alpha does not count.
    EXPECT_EQ(mask, (std::vector<uint8_t>{0, 0, 0, 255}));
}
