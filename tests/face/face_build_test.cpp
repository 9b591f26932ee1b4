/*
 * Opens faces written as text and checks the layout, the pictures and the messages that come of
 * them. A face is first resolved to a layout of rectangles for one size, then built into pictures,
 * and the layout is also applied to the skin's buttons and display. Most numbers can be checked by
 * hand, since the usual face is 200 x 200 units and is opened at one pixel to a unit. Compact
 * views, magnified digits and dot matrix annunciators are variations of that same path.
 */
#include "face/presentation.h"

#include <algorithm>

#include "face/magnify.h"
#include "face/paint.h"
#include "face/segment_colours.h"
#include "face/transfer.h"
#include "face_fixture.h"

namespace {

// Two keys that touch, one with pressed artwork, a slide switch, and annunciators.
const std::string rich_face =
    "face 1\n"
    "size 200 200\n"
    "aspect free\n"
    "font regular \"DejaVuSans.ttf\"\n"
    "display 10 10 180 60 #9ca58c #101410\n"
    "digits 4 20 15 20 30\n"
    "segment a 2 2 16 2 16 6 2 6\n"
    "segment g 2 12 16 12 16 16 2 16\n"
    "annunciator 1 20 50 30 10 3 \"USER\"\n"
    "annunciator 2 130 50 30 10 3 \"RAD\"\n"
    "rect 10 10 180 60 fill #9ca58c\n"
    "key 11 20 100 40 40 cover 15 95 50 50 travel 3\n"
    "when key 11 0 rect 20 100 40 40 fill #ff0000\n"
    "when key 11 1 rect 20 100 40 40 fill #0000ff\n"
    "key 12 60 100 40 40\n"
    "switch 0 120 100 40 20 2 1\n"
    "when 0 0 rect 120 100 20 20 fill #00ff00\n"
    "when 0 1 rect 140 100 20 20 fill #00ff00\n";

// A skin that names a face with this text, opened.
struct OpenedSkin {
    // Declared before `shown`, because opening fills in its buttons and display from the face.
    kml_t kml;
    std::string message;
    // Empty when the face was refused, and `message` then says why.
    std::optional<qd_face_presentation> shown;

    explicit OpenedSkin(const std::string& face, const std::string& more = "") {
        // The stream is a temporary and closes at the end of this statement, so the text is on
        // disk before the face is opened. Skins share this one file name, and a later one
        // overwrites it.
        std::ofstream(face_folder() + "test.face") << face;
        auto read = read_kml_text("global model \"t\" face \"test.face\" end " + more, message);
        // A script that cannot be read throws here, so refusals under test have to come from
        // opening the face.
        kml = read.value();
        // The path of the skin matters: the face is looked for beside it, and messages begin with
        // it.
        shown = qd_face_open(kml, face_folder() + "t.kml", message);
    }
    // The order counts: the controls are taken over from the new layout before install() takes the
    // build away. If either of the first two steps fails, the presentation on show is left as it
    // was.
    bool resize(int width, int height) {
        auto build = build_face(*shown->face, width, height, qd_build_options::of(kml));
        if (!build || !apply_kml(kml, build->layout)) return false;
        install(*shown, kml, std::move(*build));
        return true;
    }
};

uint32_t pixel(const Picture& picture, int x, int y) {
    // Rows follow each other without gaps. An index past the end throws, but an x past the width
    // silently reads the next row.
    return picture.pixels.at(static_cast<size_t>(y * picture.width + x));
}

TEST(FaceLayout, KeysAtTwoSizes) {
    OpenedSkin skin(rich_face);
    ASSERT_TRUE(skin.shown) << skin.message;
    // Stays valid over the resize, since the skin's own list is filled anew and not replaced by
    // another object.
    const auto& buttons = skin.kml.buttons;
    ASSERT_EQ(buttons.size(), 2u);
    EXPECT_EQ(buttons[0].offset, (kml_xy_t{20, 100}));
    EXPECT_EQ(buttons[0].redraw, (kml_rect_t{14, 94, 52, 52})) << "the cover and a pixel around";
    const int serial = skin.shown->layout_serial;

    // The scales are 1.665 across and 1.355 down, uneven enough to show where rounding happens.
    ASSERT_TRUE(skin.resize(333, 271));
    EXPECT_NE(skin.shown->layout_serial, serial);
    ASSERT_EQ(buttons.size(), 2u);
    // 20 * 1.665 is 33.3, and 100 * 1.355 is 135.5.
    EXPECT_EQ(buttons[0].offset, (kml_xy_t{33, 136}));
    EXPECT_EQ(buttons[0].offset.x + buttons[0].size.w, buttons[1].offset.x) << "still touching";
    // Edges are rounded, not widths: 10 and 190 come to 17 and 316, which are 299 apart, while 180
    // * 1.665 alone would give 300.
    EXPECT_EQ(skin.kml.lcd_size, (kml_wh_t{299, 81}));
    // The smaller scale serves both directions: 20 x 30 becomes 27.1 x 40.65, and the fractions
    // are cut off.
    EXPECT_EQ(skin.kml.digit_size, (kml_wh_t{27, 40})) << "digits keep their shape";
    EXPECT_EQ(skin.kml.orientation, kml_orientation::horizontal);
}

TEST(FaceLayout, SizesThatCannotBeShown) {
    const auto face = load_face_text(rich_face);
    // 64 and 8192 are the limits for a side, and a side just past either is refused.
    EXPECT_TRUE(qd_face_resolve(*face, 64, 64));
    EXPECT_FALSE(qd_face_resolve(*face, 63, 100));
    EXPECT_FALSE(qd_face_resolve(*face, 100, 8193));
    // A preview may go below that limit, but a side has at least one pixel.
    const auto preview = qd_face_resolve_preview(*face, 0.5, 0.5);
    ASSERT_TRUE(preview);
    EXPECT_EQ(preview->width, 1);
}

TEST(FaceLayout, SmallAnnunciatorsGrowUntilTheyCanBeRead) {
    const auto roomy = load_face_text(rich_face);
    const auto layout = qd_face_resolve(*roomy, 200, 200);
    ASSERT_TRUE(layout);
    // The face asks for a size of 3.
    EXPECT_NEAR(layout->annunciators[0].text_size, 7, 0.001);

    // Not into each other: 10 units between them leave room for 8.
    std::string close = rich_face;
    // Moves the second annunciator to x 60, while the first ends at 50.
    close.replace(close.find("2 130 50"), 8, "2 60 50");
    const auto dense = load_face_text(close);
    const auto crowded = qd_face_resolve(*dense, 200, 200);
    ASSERT_TRUE(crowded);
    // The 30 units of width may become 38, and the text grows in the same proportion, from 3 to
    // 3.8.
    EXPECT_NEAR(crowded->annunciators[0].text_size, 3 * 38 / 30.0, 0.001);
    EXPECT_LE(crowded->annunciators[0].rect.right(), crowded->annunciators[1].rect.x);
}

// Nine cells of 19 units are exactly the 171 of the display, and their height is its 37. With
// nothing to spare, a single edge rounded the wrong way would put the row outside, so several
// hundred widths are tried.
TEST(FaceLayout, ARowWithASignFillsItsDisplayAtEverySize) {
    const auto face = load_face_text(
        "face 1\nsize 200 200\nfont regular \"DejaVuSans.ttf\"\n"
        "display 11 13 171 37 #ffffff #000000\ndigits 9 11 13 19 37\n"
        "segment a 4 0 9 0 9 30 4 30\nsegment h 4 30 9 30 9 36 4 36\nsign h\n"
        "key 1 10 150 40 40\n");
    ASSERT_TRUE(face->sign_segment);
    for (int width = 100; width < 900; ++width) {
        const auto layout = qd_face_resolve(*face, width, width);
        ASSERT_TRUE(layout) << width;
        // The cell is that of the first digit, and the span leads from there to the last one.
        EXPECT_LE(layout->digit_cell.right() + layout->digit_span, layout->display_rect.right());
        EXPECT_LE(layout->digit_cell.bottom(), layout->display_rect.bottom());
    }
}

TEST(FaceLayout, ShapesThatKeepTheirProportion) {
    const std::string shapes =
        "rect 100 150 10 10 fill #ffffff uniform 105 155\n"
        "line 20 190 60 190 2 #ffffff anchors 20 - 60 -\n"
        "path #ffffff anchor 100 - M 110 150 L 120 150\n";
    const auto face = load_face_text(rich_face + shapes);
    // Twice as wide and no taller, so a shape that kept its proportion is told from one that was
    // stretched.
    const auto layout = qd_face_resolve(*face, 400, 200);
    ASSERT_TRUE(layout);
    // The added shapes stand at the end of the face, and the items keep that order.
    const auto items = layout->items.end() - 3;
    // The centre 105 moves to 210, but the width stays 10, so the left edge is at 205.
    EXPECT_NEAR(items[0].x, 205, 1e-9);
    EXPECT_NEAR(items[0].w, 10, 1e-9);
    // Both ends are anchored across, so they move from 20 and 60 to 40 and 120.
    EXPECT_NEAR(items[1].x, 40, 1e-9);
    EXPECT_NEAR(items[1].w, 80, 1e-9);
    // The anchor goes from 100 to 200, and the point stays 10 beyond it. Points of a path are kept
    // unscaled, hence the factor.
    EXPECT_NEAR(items[2].points[0].x * items[2].path_scale_x, 210, 1e-9);
}

TEST(FaceLayout, TheCompactViewLeavesOutHiddenGroupsAndBands) {
    const std::string compact =
        "compact 0 0 200 200\n"
        "compact-collapse y 75 15\n"
        "compact-group logo\n"
        "rect 0 180 10 10 fill #ffffff\n"
        "compact-group none\n"
        "compact-hide logo\n";
    // The rectangle in the group "logo" is the one item that the compact view has to lose.
    const auto face = load_face_text(rich_face + compact);
    const auto whole = qd_face_resolve(*face, 200, 200);
    // The flag is read while resolving, so `whole` had to be made before it is set.
    face->compact = true;
    // 185 is the 200 units less the band of 15, so one unit is still one pixel.
    const auto cut = qd_face_resolve(*face, 200, 185);
    ASSERT_TRUE(whole && cut);
    EXPECT_EQ(cut->items.size() + 1, whole->items.size());
    // Keys at 100 lie below the band and move up by 15, while the display at 10 lies above it and
    // stays.
    EXPECT_EQ(cut->keys[0].rect.y, 85);
    EXPECT_EQ(cut->display_rect.y, 10);
}

// The first two shapes cross the band from 75 to 90 and must be shortened, not just moved. The
// third lies wholly inside and must vanish.
TEST(FaceLayout, TheCompactViewIsThePictureWithoutItsBands) {
    const std::string across =
        "rect 10 70 100 40 fill #00ff00\n"
        "path #0000ff M 120 60 L 140 60 L 140 199 L 120 199 L 120 60\n"
        "rect 150 78 20 6 fill #ffffff\n";
    const auto face = load_face_text(rich_face + across +
                                     "compact 0 0 200 200\n"
                                     "compact-collapse y 75 15\n");
    // Resolves anew with each call, so it follows the compact flag as it stands at that moment.
    const auto picture = [&](int height, std::optional<int> pressed) {
        const auto layout = qd_face_resolve(*face, 200, height);
        Picture all(200, height);
        EXPECT_TRUE(pressed ? qd_face_paint_key(*face, *layout, *pressed, all)
                            : qd_face_paint(*face, *layout, all));
        return all;
    };
    // No key stands for the face at rest. The second round paints pressed artwork, which has to be
    // cut in the same way.
    for (const std::optional<int> pressed :
         {std::optional<int>(), std::optional(face->keys[0].code)}) {
        face->compact = false;
        Picture whole = picture(200, pressed);
        // Takes out the rows 75 to 89, fifteen of 200 pixels, which leaves the picture that the
        // compact view must match.
        whole.pixels.erase(whole.pixels.begin() + 75 * 200, whole.pixels.begin() + 90 * 200);
        face->compact = true;
        EXPECT_EQ(picture(185, pressed).pixels, whole.pixels);
    }
}

TEST(FaceBuild, PressedKeysAndSwitchPositions) {
    OpenedSkin skin(rich_face);
    ASSERT_TRUE(skin.shown) << skin.message;
    const qd_face_build& build = skin.shown->build;
    EXPECT_EQ(pixel(build.face_pixels, 40, 120), 0xFFFF0000);
    // The switch has two positions and starts in position 1, so the place of position 0 shows
    // nothing but the black ground.
    EXPECT_EQ(pixel(build.face_pixels, 130, 110), 0xFF000000);
    EXPECT_EQ(pixel(build.face_pixels, 150, 110), 0xFF00FF00) << "the default position";
    // A switch picture starts at the switch's own corner, so 10, 10 here is 130, 110 on the face.
    EXPECT_EQ(pixel(build.switch_pictures[0][0], 10, 10), 0xFF00FF00);
    EXPECT_EQ(pixel(build.switch_pictures[0][0], 30, 10), 0xFF000000);

    // Takes the index of the button, not the key's code 11.
    const Picture* pressed = qd_face_press_art(*skin.shown, 0);
    ASSERT_TRUE(pressed);
    EXPECT_EQ(pressed->width, skin.kml.buttons[0].redraw.width);
    // The picture starts at the redraw corner 14, 94, so the key's top at 100 is row 6. With a
    // travel of 3 it begins in row 9, and row 7 shows the ground.
    EXPECT_EQ(pixel(*pressed, 26, 7), 0xFF000000) << "it moved three pixels down";
    EXPECT_EQ(pixel(*pressed, 26, 9), 0xFF0000FF);
    // The same address means that the picture was kept and not painted a second time.
    EXPECT_EQ(qd_face_press_art(*skin.shown, 0), pressed);
    EXPECT_FALSE(qd_face_press_art(*skin.shown, 1)) << "a key without artwork";
    // An index beyond the buttons gives nothing instead of being read.
    EXPECT_FALSE(qd_face_press_art(*skin.shown, 256));
}

TEST(FaceBuild, EverySegmentHasItsColourInTheChart) {
    OpenedSkin skin(rich_face);
    ASSERT_TRUE(skin.shown) << skin.message;
    const qd_face_build& build = skin.shown->build;
    // The chart has four pixels to a unit of the cell, and the cell is 20 wide.
    ASSERT_EQ(build.segment_chart.width, 80);
    // Colours tell the segments apart, so the edges must not be smoothed: a mixed colour would
    // belong to no segment.
    for (uint32_t colour : build.segment_chart.pixels) {
        ASSERT_TRUE(colour == 0 || colour == (0xFF000000 | qd_segment_colours[0]) ||
                    colour == (0xFF000000 | qd_segment_colours[6]));
    }
    EXPECT_EQ(pixel(build.segment_chart, 4 * 10, 4 * 4), 0xFFFF0000);
    // The map has one entry to a unit, with a bit for each segment, and g is bit 6.
    EXPECT_EQ(build.coverage_map[14 * 20 + 10], 1u << 6);

    std::vector<uint8_t> mask;
    // The 1 is the bit of segment a, so the place of g has to stay empty in the mask.
    qd_segment_coverage_mask(*build.segment_coverage, 1, mask);
    EXPECT_EQ(mask[4 * 20 + 10], 255);
    EXPECT_EQ(mask[14 * 20 + 10], 0);
}

TEST(FaceBuild, MagnifiedDigitsFillTheDisplay) {
    const auto face = load_face_text(rich_face);
    qd_build_options options;
    const auto plain = build_face(*face, 400, 400, options);
    options.magnify = true;
    const auto large = build_face(*face, 400, 400, options);
    ASSERT_TRUE(plain && large);
    // Compares scales and not cell heights, because the two builds may use design cells of
    // different size.
    const auto glyph_height = [](const qd_face_build& build) {
        return build.layout.digit_cell.h / build.layout.digit_design_size.y;
    };
    EXPECT_GT(glyph_height(*large), 1.1 * glyph_height(*plain));
    const qd_face_layout& layout = large->layout;
    EXPECT_GE(layout.digit_cell.x, layout.display_rect.x);
    EXPECT_LE(layout.digit_cell.right() + layout.digit_span, layout.display_rect.right());
    // Larger digits must not run into the annunciators, whose places are counted from the corner
    // of the display.
    for (const auto& annunciator : layout.annunciators) {
        EXPECT_LE(layout.digit_cell.bottom(), layout.display_rect.y + annunciator.rect.y);
    }
}

TEST(FaceBuild, SegmentsOutsideOfTheirCellAreNotMagnified) {
    // The cell is 2 units wide, but the segment reaches from 4 to 9, so there is no ink inside the
    // cell to measure.
    const auto face = load_face_text(
        "face 1\nsize 200 200\nfont regular \"DejaVuSans.ttf\"\n"
        "display 10 10 100 100 #ffffff #000000\ndigits 11 31 28 2 44\n"
        "segment a 4 0 9 0 9 40 4 40\nkey 1 10 150 40 40\n");
    qd_build_options options;
    options.magnify = true;
    EXPECT_TRUE(build_face(*face, 400, 400, options));
}

TEST(FaceBuild, RefusesAFaceThatTakesTooMuchMemory) {
    std::string large = small_face;
    // 4096 x 4096 pixels of four bytes are 64 MiB, so the face picture alone uses up the budget.
    large.replace(large.find("200 200"), 7, "4096 4096");
    const OpenedSkin skin(large);
    EXPECT_FALSE(skin.shown);
    EXPECT_EQ(skin.message, face_folder() + "t.kml: Skin exceeds the 64 MiB decoded-image budget.");
}

TEST(FaceBuild, AnnunciatorsThatTouchTheDigitsDoNotKeepThemSmall) {
    // The annunciator begins at 35, exactly where the digits end, 15 + 20.
    const qd_rect below[] = {{0, 35, 60, 10}};
    const auto row = qd_face_magnify_layout({0, 0, 200, 50}, {50, 15, 10, 20}, 4, below, 15);
    ASSERT_TRUE(row);
    // 20 * 1.6 is 32, which ends at 35 again if the row starts at 3.
    EXPECT_EQ(row->scale_y, 1.6);
    EXPECT_EQ(row->y + 20 * row->scale_y, 35) << "as near as before";
}

TEST(FaceBuild, HalfSizeDigitsEndWhereTheFullOnesDid) {
    qd_rect cell{0, 0, 9, 15};
    // Ten full cells of 9 end at 90. The half cell is 5 wide, so the last one has to start at 85.
    // The cell itself is changed in place.
    EXPECT_EQ(qd_hp10_compact_digits(cell, 10), 85);
    EXPECT_EQ(cell, (qd_rect{0, 3, 5, 8}));
}

TEST(FaceOpen, RefusalsSayWhatToChange) {
    // `more` is added to the script behind its global block, so a case can spoil either the face
    // or the skin.
    const struct {
        std::string face;
        std::string more;
        const char* reason;
    } cases[] = {
        {rich_face, "button 1 end", "must not also declare images, buttons, a display or paper"},
        {rich_face, "global face \"missing.face\" end", "Cannot read face file"},
        {rich_face, "global dmstyle end", "needs a face with 11 or 12 digits"},
        {"face 1\nsize 60 60\nfont regular \"DejaVuSans.ttf\"\ndisplay 0 0 40 20 #000000 #ffffff\n"
         "digits 1 0 0 10 10\nkey 1 0 30 10 10\n",
         "", "at least 64 units"},
    };
    for (const auto& refused : cases) {
        const OpenedSkin skin(refused.face, refused.more);
        EXPECT_FALSE(skin.shown);
        EXPECT_NE(skin.message.find(refused.reason), std::string::npos) << skin.message;
    }
}

TEST(FacePicture, AnnunciatorsOfADotMatrixArePaintedIntoIt) {
    const std::string digits = "digits 4 20 15 20 30\n";
    std::string dots = rich_face;
    // Cuts from the digits up to the first annunciator, so the segment lines go too.
    dots.replace(dots.find(digits), dots.find("annunciator 1") - dots.find(digits),
                 "matrix 90 15\n");
    OpenedSkin skin(dots);
    ASSERT_TRUE(skin.shown) << skin.message;
    // A copy, since the annunciator is painted into the picture itself.
    const Picture before = skin.shown->live_pixels;
    EXPECT_FALSE(qd_face_matrix_annunciator(*skin.shown, 3, 0xFFFF0000)) << "there is none";
    EXPECT_EQ(skin.shown->live_pixels.pixels, before.pixels);

    ASSERT_TRUE(qd_face_matrix_annunciator(*skin.shown, 1, 0xFFFF0000));
    const qd_rect place{20, 50, 30, 10};
    int inked = 0;
    for (int y = 0; y < before.height; ++y)
        for (int x = 0; x < before.width; ++x) {
            if (pixel(skin.shown->live_pixels, x, y) == pixel(before, x, y)) continue;
            ++inked;
            EXPECT_TRUE(x >= place.x && x < place.right() && y >= place.y && y < place.bottom());
            // The ground has 9c in its red channel, and mixing in pure red can only raise it.
            EXPECT_GE(pixel(skin.shown->live_pixels, x, y) >> 16 & 255, 0x9Cu) << "redder";
        }
    // Without this, a call that painted nothing would pass the loop.
    EXPECT_GT(inked, 10);
    OpenedSkin with_digits(rich_face);
    // A face with digits is refused, even though it has an annunciator 1.
    EXPECT_FALSE(qd_face_matrix_annunciator(*with_digits.shown, 1, 0xFFFF0000));
}

TEST(FacePicture, SegmentsCoverACellOfAnySize) {
    const OpenedSkin skin(rich_face);
    ASSERT_TRUE(skin.shown) << skin.message;
    EXPECT_FALSE(qd_face_segment_coverage(*skin.shown, 0, 60));
    // Twice the 20 x 30 of the face's cell, so places in the mask double in both directions.
    const auto coverage = qd_face_segment_coverage(*skin.shown, 40, 60);
    ASSERT_TRUE(coverage);
    ASSERT_EQ(coverage->segments.size(), 2u);
    EXPECT_EQ(coverage->segments[1].bit, 1u << ('g' - 'a'));
    std::vector<uint8_t> mask;
    qd_segment_coverage_mask(*coverage, coverage->segments[0].bit, mask);
    EXPECT_EQ(mask.at(8 * 40 + 20), 255) << "twice as far down as in the face's own cell";
    // The middle of segment g, 14 doubled, which the mask of segment a must leave out.
    EXPECT_EQ(mask.at(28 * 40 + 20), 0);
}

TEST(FaceOpen, ASkinTakesOnlyFacesWithItsOwnControls) {
    OpenedSkin skin(rich_face);
    ASSERT_TRUE(skin.shown) << skin.message;
    std::string other = rich_face;
    // The skin has taken over the keys 11 and 12, and this face offers 11 and 13. The number of
    // keys still agrees, so the codes have to be compared.
    other.replace(other.find("key 12 "), 7, "key 13 ");
    const auto face = load_face_text(other);
    const auto layout = qd_face_resolve(*face, 200, 200);
    EXPECT_FALSE(apply_kml(skin.kml, *layout));
}

}  // namespace
