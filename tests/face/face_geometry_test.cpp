/*
 * Checks the arithmetic that places a face in a window: the transform of the whole picture, the
 * transforms of single controls, the key a text belongs to, and the boxes and masks of the
 * display. The inputs are bare faces and layouts built by hand, except for the compact view, which
 * is parsed from face text. A transform takes a design point x to x * scale_x + offset_x, and the
 * tests compare such mapped points, not raw offsets.
 */
#include "face/geometry.h"

#include "face/pixel_geometry.h"
#include "face/queries.h"
#include "face_fixture.h"

namespace {

qd_face canvas(double width, double height, double aspect_min, double aspect_max) {
    qd_face face;
    face.width = width;
    face.height = height;
    face.aspect_min = aspect_min;
    face.aspect_max = aspect_max;
    return face;
}

// Two keys side by side, the second with a cover.
qd_face_layout two_keys() {
    // Key 0 has no cover. The cover of key 1 reaches 5 units past its hit area on each side, so x
    // 55 to 60 is on the cover but not on the key.
    qd_face_layout layout;
    layout.keys.resize(2);
    layout.keys[0].rect = {10, 100, 40, 40};
    layout.keys[1].rect = {60, 100, 40, 40};
    layout.keys[1].cover = {55, 95, 50, 50};
    return layout;
}

qd_layout_item text_at(double x, double y, double size) {
    qd_layout_item item;
    item.kind = QD_ITEM_TEXT;
    item.x = x;
    item.y = y;
    item.text_size = size;
    return item;
}

}  // namespace

// The limits bound the ratio of the two scales. At 400x100 with a most of 2, the height gives
// scale 1, the width would allow 4, and x stops at 2. A ratio of 1.005 (201x200) still counts as
// unstretched, 1.01 (202x200) does not.
TEST(FaceGeometry, AFaceStretchesAsFarAsItsAspectAllows) {
    const struct {
        double least, most, width, height, scale_x, scale_y;
        bool stretched;
    } cases[] = {
        {1, 1, 400, 100, 1, 1, false},     {1, 1, 100, 400, 1, 1, false},
        {0.5, 2, 400, 100, 2, 1, true},    {0.5, 2, 100, 300, 1, 2, true},
        {0.5, 2, 200, 200, 2, 2, false},   {0.5, 2, 201, 200, 2.01, 2, false},
        {0.5, 2, 202, 200, 2.02, 2, true},
    };
    for (const auto& c : cases) {
        qd_face face = canvas(100, 100, c.least, c.most);
        const qd_face_xform xform = resolve_xform(face, c.width, c.height);
        EXPECT_DOUBLE_EQ(xform.scale_x, c.scale_x) << c.width << "x" << c.height;
        EXPECT_DOUBLE_EQ(xform.scale_y, c.scale_y) << c.width << "x" << c.height;
        EXPECT_EQ(xform.stretched, c.stretched) << c.width << "x" << c.height;
        // Centred.
        EXPECT_DOUBLE_EQ(50 * xform.scale_x + xform.offset_x, c.width / 2);
        EXPECT_DOUBLE_EQ(50 * xform.scale_y + xform.offset_y, c.height / 2);
    }
    qd_face face = canvas(100, 100, 0.5, 2);
    // An exact face has no such tolerance. Without it, a window with the ratio of the source size
    // is unstretched: 202 / 200 equals 303 / 300.
    face.stretch_exact = true;
    EXPECT_TRUE(resolve_xform(face, 201, 200).stretched);
    face.stretch_exact = false;
    qd_face_set_source_size(&face, 303, 300);
    EXPECT_FALSE(resolve_xform(face, 202, 200).stretched) << "as its source was rounded";
}

TEST(FaceGeometry, TheCompactViewClosesItsBands) {
    const auto face = load_face_text(small_face +
                                     "compact 0 0 180 200\n"
                                     "compact-collapse x 110 30\n"
                                     "compact-group side\n"
                                     "key 3 145 100 20 20\n"
                                     "compact-move side 10 0\n");
    qd_face_set_compact(face.get(), true);
    // The crop of 180 loses a band of 30, which leaves 150, so a window 300 wide gives scale 2.
    const qd_face_xform whole = resolve_xform(*face, 300, 400);
    EXPECT_EQ(whole.scale_x, 2);
    const auto left = [&](int group, double x) {
        const auto xform = control_xform(*face, whole, group, std::nullopt, x, 100);
        return x * xform.scale_x + xform.offset_x;
    };
    EXPECT_EQ(left(0, 60), 120);
    EXPECT_EQ(left(0, 145), (145 - 30) * 2);
    // A point behind the band moves left by its 30, and group 1 adds its own move of 10, giving
    // 125 * 2 = 250.
    EXPECT_EQ(left(1, 145), (145 + 10 - 30) * 2);
}

TEST(FaceGeometry, AnAnchoredControlKeepsItsShape) {
    const qd_face face = canvas(100, 100, 0, 9);
    const qd_face_xform whole = resolve_xform(face, 400, 100);
    const qd_stretch_anchor anchor{50, 50, 50, 50, false};
    // The face is scaled by 4 across and 1 down, and the control by the smaller of the two. The
    // anchor lands at 50 * 4 = 200, so the offset is 150 and 40 maps to 190.
    const qd_face_xform xform = control_xform(face, whole, 0, anchor, 40, 40);
    EXPECT_EQ(xform.scale_x, 1);
    EXPECT_EQ(50 * xform.scale_x + xform.offset_x, 200) << "its anchor moves with the face";
    EXPECT_EQ(40 * xform.scale_x + xform.offset_x, 190);
}

TEST(FaceGeometry, LegendsBelongToTheKeyThatHoldsThem) {
    qd_face_layout layout = two_keys();
    const qd_rect area{0, 80, 120, 80};
    // The union takes the cover where a key has one: x 10 to 105, y 95 to 145.
    EXPECT_EQ(keyboard(layout), (qd_rect{10, 95, 95, 50}));
    EXPECT_EQ(item_key(layout, area, text_at(30, 120, 20)), 0);
    EXPECT_EQ(item_key(layout, area, text_at(57, 120, 20)), 1) << "on its cover";
    // This lies in the area but on no key, as key 0 starts at y 100.
    EXPECT_EQ(item_key(layout, area, text_at(30, 95, 10)), qd_whole_keyboard);
    EXPECT_EQ(item_key(layout, area, text_at(30, 95, 16)), qd_no_key) << "too tall for a legend";
    EXPECT_EQ(item_key(layout, area, text_at(30, 20, 10)), qd_no_key);

    qd_layout_switch slide;
    slide.id = 3;
    slide.rect = slide.area = {0, 84, 20, 6};
    slide.labels[1] = qd_rect{25, 80, 20, 16};
    layout.switches.push_back(slide);
    EXPECT_EQ(item_key(layout, area, text_at(30, 90, 8)), qd_no_key) << "a switch's label";

    // One of two texts that are scaled together lies on a key.
    layout.items = {text_at(30, 20, 10), text_at(30, 120, 10)};
    EXPECT_EQ(legend_key(layout, area, 0), qd_no_key);
    layout.items[0].text_uniform = layout.items[1].text_uniform = qd_point{30, 100};
    EXPECT_EQ(legend_key(layout, area, 0), 0);
}

TEST(FaceGeometry, ItemsMoveFromOneAreaToAnother) {
    const qd_rect from{10, 10, 20, 20}, to{100, 0, 40, 20};
    // The target is twice as wide and equally high: x is 100 + (20 - 10) * 2, y is 0 + (20 - 10) *
    // 1.
    const qd_layout_item text = fit_item(text_at(20, 20, 8), from, to);
    EXPECT_EQ(text.x, 120);
    EXPECT_EQ(text.y, 10);
    EXPECT_EQ(text.text_size, 8) << "the smaller factor";

    const qd_path_point points[] = {{QD_PATH_MOVE, 0, 0, 0, 0, 0, 0},
                                    {QD_PATH_QUAD, 10, 0, 5, 20, 0, 0}};
    qd_layout_item path;
    path.kind = QD_ITEM_PATH;
    path.points = points;
    path.path_offset_x = path.path_offset_y = 10;
    // The extent includes the control point at y 10 + 20 = 30, though the curve itself rises only
    // half as far.
    EXPECT_EQ(item_extent(path), (qd_extent{10, 10, 20, 30}));
    EXPECT_EQ(item_extent(fit_item(path, from, to)), (qd_extent{100, 0, 120, 20}));
}

TEST(FaceGeometry, AnnunciatorBoxesGrowWithTheirInk) {
    qd_face_layout layout;
    layout.annunciators.resize(2);
    layout.annunciators[0].rect = {20, 10, 10, 6};
    layout.annunciators[1].rect = {60, 10, 10, 6};
    const qd_rect ink[] = {{14, 10, 10, 8}, {}};
    // A box grows evenly about its centre, (25, 13) for the first. Its ink starts 11 to the left
    // and ends 5 below, which gives 22 by 10. The second box has no ink and keeps its width, but
    // takes the same height.
    hold_annunciator_ink(layout, ink);
    EXPECT_EQ(layout.annunciators[0].rect, (qd_rect{14, 8, 22, 10}));
    EXPECT_EQ(layout.annunciators[1].rect, (qd_rect{60, 8, 10, 10}));
}

TEST(FaceGeometry, SegmentsCoverTheirPartOfTheCell) {
    const qd_polygon left{{{0, 0}, {5, 0}, {5, 10}, {0, 10}}};
    const qd_polygon right{{{5, 0}, {10, 0}, {10, 10}, {5, 10}}};
    qd_face_layout layout;
    layout.digit_cell = {7, 9, 20, 20};
    layout.digit_design_size = {10, 10};
    EXPECT_FALSE(polygon_coverage(layout));
    layout.segments[1] = &left;
    layout.segments[4] = &right;
    const auto coverage = polygon_coverage(layout);
    ASSERT_TRUE(coverage);
    std::vector<uint8_t> mask;
    // Bit 4 selects the right half. A design unit is 2 pixels here, so the halves meet at column
    // 10: entry 5 of the top row is outside the segment and 15 inside.
    qd_segment_coverage_mask(*coverage, 1 << 4, mask);
    ASSERT_EQ(mask.size(), 400u);
    EXPECT_EQ(mask[5], 0);
    EXPECT_EQ(mask[15], 255);
    EXPECT_EQ(mask[399], 255);
}
