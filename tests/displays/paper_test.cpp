// What a program prints, on the face, as text and in files.
#include <set>

#include "base/files.h"
#include "faces.h"
#include "programs.h"

namespace {

// The HP-41's printer takes a byte of C; E0 ends a line.
std::string print(const std::string& text) {
    // The cast matters where char is signed: without it the byte 0xE0 would go into the source as
    // "ldi -32" instead of "ldi 224".
    std::string source;
    for (const char byte : text)
        source += "ldi " + std::to_string(static_cast<uint8_t>(byte)) + "\nselpf 9\ncon $007\n";
    return source;
}

TEST(Printing, IsSeenReadAndSaved) {
    const MiniCalculator mini;
    install_program(mini, model_definition("41cv", "<chip id='printer' type='nut_helios'/>"),
                    print("TOTAL\xE0 1,234.50\xE0") + "stay: goto stay\n");
    // As wide as the dots.
    mini.write("mini/mini.face",
               block_face(12, 7, fourteen_segments, "key 1 10 180 20 20\npaper 10 70 168 100\n"));
    const auto app = qdq_open(mini.path());
    ASSERT_TRUE(app) << qdq_open_error();

    // It creeps out a little a frame.
    std::set<double> places;
    // Counts the frames in which qdq_draw reports a change. The draw after the loop has to report
    // none, so the 120 frames, two seconds, must be enough for all the printing and sliding.
    int moved = 0;
    for (int frame = 0; frame < 120; ++frame) {
        const auto paper = qdq_face_paper(app.get());
        ASSERT_TRUE(paper);
        // Positions count only once a line has been printed, so where the empty paper lies does
        // not help to reach the ten.
        if (qdq_paper_lines(app.get())) places.insert(paper->first);
        qdq_tick(app.get(), 1 / 60.0);
        moved += qdq_draw(app.get());
    }
    EXPECT_GT(places.size(), 10u);
    EXPECT_GT(moved, 10);
    EXPECT_FALSE(qdq_draw(app.get())) << "it has come to rest";

    ASSERT_EQ(qdq_paper_lines(app.get()), 2);
    EXPECT_EQ(qdq_paper_text(app.get()), "TOTAL\n 1,234.50");

    const std::string picture = mini.root + "paper.png", bitmap = mini.root + "paper.pbm";
    ASSERT_TRUE(qdq_paper_save_png(app.get(), picture, false));
    ASSERT_TRUE(qdq_paper_save_pbm(app.get(), bitmap));
    const auto png = png_decode(read_whole(picture, 1 << 20).value());
    ASSERT_TRUE(png);
    ASSERT_EQ(png->width, 2 * 168) << "twice the size of the dots";
    ASSERT_EQ(png->height, 2 * 30);
    std::string dots = "P1\n168 30\n";
    // Rebuilds the bitmap from the picture, so the two files vouch for each other. Dot (3, 5) is
    // read at pixel (6, 10), the upper left of its four. In a P1 file 1 is black.
    for (int row = 0; row < 30; ++row) {
        for (int column = 0; column < 168; ++column)
            dots += PictureView(*png).row(2 * row)[2 * column] == 0xFF000000 ? "1 " : "0 ";
        dots += "\n";
    }
    EXPECT_EQ(read_whole(bitmap, 1 << 20), dots);
}

}  // namespace
