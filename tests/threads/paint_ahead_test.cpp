// A face painted ahead on a thread of its own, while the window's thread paints the same face.
#include "face/paint_ahead.h"

#include "../face/face_fixture.h"
#include "face/paint.h"

FontRef qd_card_font_heros() { return open_font_file(face_folder() + "DejaVuSans.ttf"); }

namespace {

// Uses digits, a segment, a gradient with a texture, and text, so that a difference in the
// painting of any of them shows in the pixels.
const std::string textured_face =
    "face 1\n"
    "size 200 200\n"
    "font regular \"DejaVuSans.ttf\"\n"
    "display 10 10 100 40 #9ca58c #101410\n"
    "digits 2 10 10 20 40\n"
    "segment a 0 0 10 0 10 10\n"
    "rect 0 0 200 200 gradient #404040 #202020 texture grain 5 4 7\n"
    "key 1 10 100 80 40\n"
    "text 50 120 14 #ff8040 center \"SIN\"\n";

qd_build_options dressed() {
    qd_build_options options;
    options.magnify = true;
    options.labels = {{1, "S", "F2"}};
    return options;
}

// Lays out and paints on the calling thread, with the same options as the jobs, so that the
// pictures can be compared.
Picture painted(const qd_face& face, int width, int height) {
    const auto layout = build_layout(face, width, height, dressed());
    Picture picture(width, height);
    EXPECT_TRUE(layout && qd_face_paint(face, *layout, picture));
    return picture;
}

TEST(PaintAhead, GivesThePictureThatPaintingGives) {
    const auto face = load_face_text(textured_face);
    for (const bool soon : {false, true}) {
        auto job = qd_paint_job::start(*face, 500, 400, dressed(), soon);
        ASSERT_TRUE(job);
        // Painted between start() and finish(), when the job may still be reading the same face.
        // Pictures that differ would mean that the two disturb each other.
        const Picture meanwhile = painted(*face, 500, 400);
        EXPECT_EQ(job->finish().pixels, meanwhile.pixels);
        EXPECT_TRUE(job->done());
    }
}

TEST(PaintAhead, EndsWhenNobodyWantsThePicture) {
    // Declared before the jobs, so the face outlives the threads that read it.
    const auto face = load_face_text(textured_face);
    for (int i = 0; i < 4; ++i) {
        // The job is dropped at the end of each turn without finish(), so its destructor has to
        // end the work. Every second turn paints something first, which gives the thread time to
        // get further.
        auto job = qd_paint_job::start(*face, 1000, 1000, dressed(), false);
        ASSERT_TRUE(job);
        if (i % 2) painted(*face, 100, 100);
    }
    auto job = qd_paint_job::start(*face, 20, 20, {}, false);
    // Such a size still gives a job. Only finish() tells, by an empty picture.
    EXPECT_TRUE(job->finish().empty()) << "a size that cannot be painted";
}

}  // namespace
