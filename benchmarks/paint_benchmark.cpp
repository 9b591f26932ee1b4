// How long the painter takes for a whole face at twice the usual size, and for a changed digit.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <functional>

#include "paint/png.h"
#include "paint/raster.h"
#include "paint/resample.h"
#include "paint/segment_coverage.h"

namespace {

// The median of a few runs, for the machine has other things to do.
void measure(const char* name, const std::function<void()>& work, int runs = 15) {
    // One run outside the timing, so that what is set up only on first use does not count. With 15
    // timed runs the work is done 16 times.
    work();
    std::vector<double> times;
    for (int i = 0; i < runs; ++i) {
        auto start = std::chrono::steady_clock::now();
        work();
        std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
        times.push_back(time.count());
    }
    std::sort(times.begin(), times.end());
    std::printf("%-44s %8.3f ms\n", name, times[times.size() / 2]);
}

// Two equal colours make a plain area: the gradient is switched on only if top and bottom differ.
qd_raster_item rect(double x, double y, double w, double h, double radius, uint32_t top,
                    uint32_t bottom) {
    qd_raster_item item;
    item.kind = QD_ITEM_RECT;
    item.x = x;
    item.y = y;
    item.w = w;
    item.h = h;
    item.radius = radius;
    item.fill = top;
    item.fill2 = bottom;
    item.gradient = top != bottom;
    return item;
}

// The text is centred on x, so callers pass the middle of a key, x + 80 for one 160 wide, and not
// its left edge.
qd_raster_item text(double x, double y, double size, const char* words, uint32_t colour) {
    qd_raster_item item;
    item.kind = QD_ITEM_TEXT;
    item.x = x;
    item.y = y;
    item.text_size = size;
    item.text = words;
    item.fill = colour;
    item.align = QD_ALIGN_CENTER;
    return item;
}

// A body of moulded plastic, a metal frame, and forty keys with three legends each.
std::vector<qd_raster_item> face() {
    // The order matters, for later items lie over earlier ones: body, frame, display, then the
    // keys. Three items and five for each of the 40 keys make 203.
    std::vector<qd_raster_item> items;
    items.push_back(rect(0, 0, 1000, 2000, 60, 0xff302d2a, 0xff1c1a18));
    // back() is the rectangle just added, so the texture has to be set before the next item is
    // pushed.
    items.back().texture.kind = QD_TEXTURE_GRAIN;
    items.back().texture.strength = 8;
    items.back().texture.scale = 6;
    items.push_back(rect(30, 30, 940, 420, 20, 0xffc0c0c4, 0xff9a9a9e));
    items.back().texture.kind = QD_TEXTURE_BRUSHED;
    items.back().texture.strength = 11;
    items.push_back(rect(80, 90, 840, 240, 12, 0xff9ca58c, 0xff9ca58c));
    for (int row = 0; row < 8; ++row)
        for (int column = 0; column < 5; ++column) {
            // The last key starts at 780, 1780 and ends at 940, 1888; its lower legend at 1908 is
            // still within the picture of 1000 x 2000.
            double x = 60 + column * 180, y = 520 + row * 180;
            // A dark surround, pushed before the key so that it lies beneath. It stands out by 4
            // pixels above and at the sides and by 6 below: 118 - 4 - 108.
            items.push_back(rect(x - 4, y - 4, 168, 118, 18, 0xff080706, 0xff080706));
            items.push_back(rect(x, y, 160, 108, 15, 0xff5c564f, 0xff36312d));
            items.back().texture.kind = QD_TEXTURE_GRAIN;
            items.back().texture.strength = 8;
            items.back().texture.scale = 4;
            items.push_back(text(x + 80, y + 50, 44, "ENTER", 0xffffffff));
            items.push_back(text(x + 80, y - 24, 26, "SIN-1", 0xffe0b040));
            items.push_back(text(x + 80, y + 128, 26, "LSTx", 0xff60b0e0));
        }
    return items;
}

}  // namespace

int main(int count, char** arguments) {
    RasterFonts fonts{qd_card_font_heros()};
    std::vector<qd_raster_item> items = face();
    Picture picture(1000, 2000);
    measure("whole face, 1000 x 2000", [&] { qd_raster_paint(picture, fonts, items, 0); });
    // With an argument, the painted face is also written there as a PNG to look at. If the file
    // cannot be opened, the measurements go on without it.
    if (count > 1) {
        std::string bytes = png_encode(picture);
        if (std::FILE* file = std::fopen(arguments[1], "wb")) {
            std::fwrite(bytes.data(), 1, bytes.size(), file);
            std::fclose(file);
        }
    }

    // A bar with slanted ends, 80 pixels wide at the top, 40 at the bottom and 14 high.
    qd_polygon bar{{{10, 10}, {90, 10}, {80, 24}, {20, 24}}};
    std::vector<uint32_t> bits;
    Picture planes(100, 150 * 9);
    for (int i = 0; i < 9; ++i) {
        bits.push_back(1U << i);
        // The offset grows by 162 a bar: 150 for the next plane and 12 more within it. Bar 2 is
        // thus shifted by 24 pixels against bar 0, each seen in its own plane.
        qd_path_polygon_alpha(planes, bar, 0, -150.0 * i - 12.0 * i, 1, 1);
    }
    auto coverage = qd_segment_coverage_create_alpha(planes, 100, 150, bits);
    std::vector<uint8_t> mask;
    // 0x7f has bits 0 to 6 set, so seven of the nine bars make up the mask. The vector is kept
    // from run to run and need not be allocated again.
    measure("mask of a digit, 100 x 150", [&] { qd_segment_coverage_mask(*coverage, 0x7f, mask); });

    // The painted face is the source, and the results are thrown away; only the time is of
    // interest.
    measure("resample down, 1000 x 2000 to 400 x 800", [&] { resample(picture, 400, 800); });
    measure("resample up, 1000 x 2000 to 1500 x 3000", [&] { resample(picture, 1500, 3000); });
    // Encoded ahead of the measurement, so that only the decoding is timed.
    std::string bytes = png_encode(picture);
    measure("decode a PNG, 1000 x 2000", [&] { png_decode(bytes); });
}
