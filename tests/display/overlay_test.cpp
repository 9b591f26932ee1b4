/*
 * Checks the way of a keyboard overlay from its XML to the pixels of a face. The first test reads
 * overlays from strings and compares the messages for bad ones. The second writes a library index
 * into a temporary folder and shows which file names it accepts and when a missing file is
 * noticed. The last one applies an overlay while a small face is built, through the overlay
 * callback of the build options, and looks at single pixels and colour counts of the result.
 */
#include "display/overlay.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "face/build.h"
#include "paint/font.h"

namespace {

TEST(OverlayFile, SaysWhatIsWrong) {
    const std::pair<const char*, const char*> cases[] = {
        {"<skin/>", "This file is not a keyboard overlay."},
        {"<overlay/>", "The overlay has no legends."},
        {"<overlay card='red'/>", "The colour of the overlay's card is written like #2a3a4a."},
        {"<overlay><key code='x' text='A'/></overlay>",
         "A key of the overlay has no code between -255 and 255."},
        {"<overlay><key code='11'/></overlay>",
         "Key 11 of the overlay: its text must have 1 to 40 bytes."},
        {"<overlay><key code='11' text='A' place='below'/></overlay>",
         "Key 11 of the overlay: its place is \"above\", \"on\" or \"front\"."},
        {"<overlay><key code='11' text='A' colour='#12345+'/></overlay>",
         "Key 11 of the overlay: its colour is written like #ffcc00."},
    };
    // Each text has one fault, so the message shows which check caught it. In '#12345+' the length
    // is right and only the last character is no hexadecimal digit.
    for (const auto& [text, message] : cases) {
        std::string error;
        EXPECT_FALSE(qd_overlay_read(text, error)) << text;
        EXPECT_EQ(error, message);
    }
}

TEST(OverlayLibrary, StaysInItsFolder) {
    const std::string folder = testing::TempDir() + "overlays/";
    std::filesystem::create_directories(folder + "41");
    std::ofstream(folder + "41/clock.qvl") << "<overlay><key code='11' text='ALARM'/></overlay>";
    // Rewrites the index with a single entry for the given file and reads it again. Names in the
    // index are relative to the folder of the index.
    const auto read = [&](const std::string& file, std::string& error) {
        std::ofstream(folder + "overlays.xml")
            << "<overlays><overlay name='Clock' group='Time' models='41cx 41C' file='" << file
            << "'/></overlays>";
        return qd_overlay_library_read(folder + "overlays.xml", error);
    };
    std::string error;
    const auto library = read("41/clock.qvl", error);
    ASSERT_TRUE(library) << error;
    // Models are compared without regard to case and as whole words: "41C" in the list fits "41c",
    // but "41" is only the beginning of one.
    EXPECT_TRUE(library->entries[0].fits("41c"));
    EXPECT_FALSE(library->entries[0].fits("41"));
    EXPECT_EQ(library->groups, std::vector<std::string>{"Time"});
    EXPECT_TRUE(qd_overlay_load(*library, 0, error)) << error;
    // There is one entry, so index 1 is just past the end and has to give an error.
    EXPECT_FALSE(qd_overlay_load(*library, 1, error));

    // One bad name makes reading the index fail, before a file of the overlay is opened. Besides
    // absolute paths and "..", this covers an empty name, empty parts as in "41//clock.qvl" and
    // "41/", a drive letter and a leading "./".
    for (const char* file : {"", "/etc/passwd", "../clock.qvl", "41/../../clock.qvl",
                             "41//clock.qvl", "41/", "c:\\clock.qvl", "./clock.qvl"})
        EXPECT_FALSE(read(file, error)) << file;
    // A well-formed name of a file that does not exist is no fault of the index. It shows up on
    // loading, with the file's name before the message.
    const auto missing = read("41/gone.qvl", error);
    ASSERT_TRUE(missing);
    EXPECT_FALSE(qd_overlay_load(*missing, 0, error));
    EXPECT_EQ(error, "41/gone.qvl: The file cannot be read.");
}

// Two keys above each other, one of them with a legend.
std::unique_ptr<qd_face> face_with_keys() {
    auto face = std::make_unique<qd_face>();
    face->width = face->height = 200;
    face->fonts[QD_WEIGHT_REGULAR] = qd_card_font_heros();
    face->background = 0xFF000000;
    face->display = qd_face_display{{10, 10, 100, 40}, 0xFFFFFFFF, 0xFF000000, {}, {}, 0};
    face->digits = qd_digit_block{1, 10, 10, 40, 30};
    face->segments[0] = {{{5, 5}, {30, 5}, {30, 20}}};
    for (const auto& [code, y] : {std::pair{11, 80.0}, std::pair{21, 150.0}}) {
        qd_face_key key;
        key.code = code;
        key.hit = {50, y, 100, 40};
        // The cover is two pixels larger than the key on each side: y from 78 to 122 for key 11
        // and from 148 to 192 for key 21.
        key.cover = qd_box{48, y - 2, 104, 44};
        face->keys.push_back(key);
    }
    qd_face_item legend;
    legend.kind = QD_ITEM_TEXT;
    legend.text = "STO";
    legend.text_size = 20;
    // (100, 100) is the centre of key 11, whose hit box is 100 x 40 at (50, 80). That position is
    // what ties the legend to the key; key 21 has none.
    legend.x = 100;
    legend.y = 100;
    legend.align = QD_ALIGN_CENTER;
    legend.fill = 0xFFFF0000;
    face->items.push_back(legend);
    return face;
}

TEST(Overlay, LiesAroundTheKeys) {
    const auto face = face_with_keys();
    KeyboardOverlay overlay;
    overlay.card = 0xFF0000FF;
    overlay.legends = {{11, "X", KeyboardOverlay::Place::on, {}}, {21, "ABC", {}, 0xFF00FF00}};
    qd_build_options options;
    // The callback holds the overlay by reference, so a change of overlay.legends further down
    // takes effect in the next build with the same options.
    options.overlay = [&](const qd_face& under, qd_face_layout& layout) {
        return qd_overlay_apply(overlay, under, layout);
    };
    const auto build = build_face(*face, 200, 200, options);
    ASSERT_TRUE(build);
    const auto pixel = [&](int x, int y) {
        return build->face_pixels.pixels[static_cast<size_t>(y * 200 + x)];
    };
    // y = 135 lies between the covers of the two keys. (60, 100) is on key 11, to the left of its
    // letter, and (20, 100) is beside the keys.
    EXPECT_EQ(pixel(60, 135), 0xFF0000FF) << "the card between the keys";
    EXPECT_EQ(pixel(60, 100), 0xFF000000) << "and not on them";
    EXPECT_EQ(pixel(20, 100), 0xFF000000) << "nor far away";
    int red = 0, green = 0;
    for (const uint32_t one : build->face_pixels.pixels) {
        // Only pixels of the pure colour count, not the blended ones at the edges of letters.
        red += one == 0xFFFF0000;
        green += one == 0xFF00FF00;
    }
    EXPECT_GT(red, 5) << "the new legend in the old one's colour";
    // The X names no colour and takes the red of "STO". The upper limit is there to notice three
    // old letters that were not removed.
    EXPECT_LT(red, 60) << "in its place";
    EXPECT_GT(green, 20);
    EXPECT_TRUE(build->layout.keys[0].overlaid);

    // An overlay that matches no key makes qd_overlay_apply fail, and with it the whole build.
    overlay.legends = {{99, "X", {}, {}}};
    EXPECT_FALSE(build_face(*face, 200, 200, options)) << "none of its keys is here";
    // Two characters that the face's font does not have: the check must fail and say something.
    overlay.legends = {{11, "☎\U0001F9EE", {}, {}}};
    std::string message;
    EXPECT_FALSE(qd_overlay_fonts_cover(overlay, *face, message));
    EXPECT_NE(message, "");
}

}  // namespace
