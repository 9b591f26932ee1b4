// What the display costs from its words to the pixels: a changed digit, an HP-41's font, a line of
// paper that creeps over the face.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <functional>

#include "display/face_paper.h"
#include "display/segments.h"
#include "engine/printer_font.h"
#include "paint/embedded_fonts.h"
#include "paint/raster.h"

namespace {

// The median of many runs, for the machine has other things to do.
void measure(const char* name, const std::function<void(int)>& work) {
    std::vector<double> times;
    // The number of the run goes to the work, which can alternate between two states by it. Of 201
    // times, index 100 is the median.
    for (int run = 0; run < 201; ++run) {
        const auto start = std::chrono::steady_clock::now();
        work(run);
        const std::chrono::duration<double, std::milli> time =
            std::chrono::steady_clock::now() - start;
        times.push_back(time.count());
    }
    std::sort(times.begin(), times.end());
    std::printf("%-52s %8.4f ms\n", name, times[times.size() / 2]);
}

// Seven bars, a point and a comma in a cell of 80 x 120 pixels, as on a face 1,000 pixels wide.
qd_segment_coverage cell() {
    constexpr int width = 80, height = 120;
    // x, y, width and height of each bar; the order decides its bit. The top bar is bit 0, then
    // clockwise to the upper left one at bit 5, the middle bar at 6, the point at 7 and the comma
    // at 8.
    const double bars[][4] = {{12, 4, 50, 9},   {62, 12, 9, 40}, {62, 64, 9, 40},
                              {12, 104, 50, 9}, {4, 64, 9, 40},  {4, 12, 9, 40},
                              {12, 54, 50, 9},  {70, 104, 9, 9}, {70, 113, 5, 7}};
    // One plane for each of the nine bars, stacked downwards, as a bar's coverage is kept apart
    // from the others'.
    Picture planes(width, height * 9);
    std::vector<uint32_t> bits;
    for (const auto& [x, y, w, h] : bars) {
        qd_raster_item bar;
        bar.kind = QD_ITEM_RECT;
        bar.x = x;
        // The bits collected so far are the number of this bar's plane: the third bar, at y 64,
        // goes to 64 + 2 * 120 = 304. The bit must therefore be added after the bar is placed.
        bar.y = y + height * static_cast<double>(bits.size());
        bar.w = w;
        bar.h = h;
        bar.radius = 3;
        bar.fill = 0xFF000000;
        raster_item(planes, bar, {});
        bits.push_back(1u << bits.size());
    }
    return *qd_segment_coverage_create_alpha(planes, width, height, bits);
}

}  // namespace

int main() {
    // Twelve digits of 80 pixels take 960 of the 1,000 in width, and the pitch equals the width of
    // a cell.
    kml_t skin;
    skin.lcd_size = {1000, 160};
    skin.digit_count = 12;
    skin.digit_pitch = 80;
    Picture live(1000, 2000, 0xFF9CA58C);
    SegmentDisplay display(skin, cell(), Picture(1000, 160));
    segment_words words{};
    // Odd runs show 0x7F, the seven bars of an 8; even runs show 0x06, the two bars on the right,
    // a 1. The word thus differs from the one before in each run, and only the parts that show()
    // returns are painted.
    const auto change = [&](int run) {
        words[5] = run % 2 ? 0x7F : 0x06;
        for (const qd_rect& part : display.show(words)) display.paint(live, part);
    };
    measure("a changed digit, 80 x 120 pixels", change);
    measure("all twelve digits", [&](int run) {
        words.fill(run % 2 ? 0x7F : 0x06);
        for (const qd_rect& part : display.show(words)) display.paint(live, part);
    });
    // Without an embedded font there is nothing to measure here. The font is set only now, so the
    // two measurements above are of segments.
    if (!qd_screen_fonts().empty()) {
        display.set_font(qd_screen_fonts().front().font);
        std::vector<display_place> text(12, {"A", 0});
        measure("a changed character in a font", [&](int run) {
            words[5] = run % 2 ? 0x7F : 0x06;
            text[5].character = run % 2 ? "B" : "C";
            for (const qd_rect& part : display.show(words, text)) display.paint(live, part);
        });
    }

    Paper paper;
    for (int n = 0; n < 30; ++n) {
        std::vector<uint8_t> line;
        // Ends before X, so a line has the 23 letters from A to W, their columns one behind the
        // other.
        for (char c = 'A'; c < 'X'; ++c)
            line.insert(line.end(), helios_chargen[static_cast<size_t>(c)].begin(),
                        helios_chargen[static_cast<size_t>(c)].end());
        paper.print(line);
    }
    FacePaper face;
    face.set_art(qd_paper_art{{200, 200, 500, 300}, false, std::nullopt});
    // Worked out once beforehand, so that only the painting on the face is timed.
    const paper_ink ink = ink_of_paper(paper, {}, 15, 15, {}, 1);
    measure("paper in a slot of 500 x 300 pixels",
            [&](int) { face.paint(paper, ink, 0xFF202020, live, face.area()); });
}
