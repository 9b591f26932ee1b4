/*
 * Draws small pictures into a folder, writes KML skins that refer to them, and checks both what
 * qd_load_png_skin composes and what qd_skin_preflight accepts or refuses. Loading takes a kml_t
 * that was read before, together with the path of its file, and completes sizes and orientation in
 * it; the preflight needs the path alone. The fixture writes its pictures anew before each test,
 * so a test may replace one without changing the others.
 */
#include "face/png_skin.h"

#include "face/preflight.h"
#include "face_fixture.h"
#include "paint/png.h"

namespace {

constexpr uint32_t blue = 0xFF0000FF, red = 0xFFFF0000, green = 0xFF00FF00;

void write_picture(const std::string& name, int width, int height, uint32_t colour) {
    std::ofstream(face_folder() + name, std::ios::binary)
        << png_encode(Picture(width, height, colour));
}

// A display with one drawn segment, a key with a picture, and a switch.
std::string skin_text(const std::string& more = "", const std::string& image = "body.png") {
    // The added text follows complete blocks, so it has to bring complete blocks of its own.
    return "global model \"35\" image \"" + image +
           "\" end\n"
           "lcd offset 10 10 size 40 20 color 0 255 255 255 color 1 0 0 0\n"
           " digits 2 size 10 20 offset 0 0 end segment 'a' rect offset 1 1 size 8 3 end end\n"
           "button 7 image \"key.png\" offset 10 60 end\n"
           "button 9 size 20 0 offset 10 60 end\n"
           "switch 0 offset 40 60 size 20 10 default 1\n"
           " position 0 image \"knob.png\" end position 1 image \"knob2.png\" end end\n" +
           more;
}

class PngSkin : public testing::Test {
protected:
    void SetUp() override {
        write_picture("body.png", 60, 100, blue);
        write_picture("key.png", 20, 24, red);
        write_picture("knob.png", 20, 10, green);
        write_picture("knob2.png", 20, 10, red);
        write_picture("broad.png", 100, 60, blue);
        // Neither this nor the next is a PNG, but 32 bytes and 100 bytes are refused with
        // different messages.
        std::ofstream(face_folder() + "short.png") << std::string(32, 'x');
        std::ofstream(face_folder() + "text.png") << std::string(100, 'x');
    }
    std::string write(const std::string& text) const {
        const std::string path = face_folder() + "skin.kml";
        std::ofstream(path) << text;
        return path;
    }
};

uint32_t pixel(const Picture& picture, int x, int y) { return PictureView(picture).row(y)[x]; }

TEST_F(PngSkin, LaysItsPicturesTogether) {
    const std::string path = write(skin_text());
    std::string message;
    auto kml = read_kml_file(path, message);
    ASSERT_TRUE(kml) << message;
    // Changes kml too: button 7 names no size and gets that of its picture, and a body 60 wide and
    // 100 high makes the skin vertical.
    const auto skin = qd_load_png_skin(*kml, path, message);
    ASSERT_TRUE(skin) << message;
    EXPECT_EQ(pixel(skin->canvas, 5, 5), blue);
    EXPECT_EQ(pixel(skin->canvas, 15, 65), red) << "the key";
    EXPECT_EQ(kml->buttons[0].size, (kml_wh_t{20, 24})) << "as large as its picture";
    // The switch has default 1, so the canvas shows knob2.png, while the green knob of position 0
    // is kept in switch_pictures.
    EXPECT_EQ(pixel(skin->canvas, 45, 65), red) << "the switch in its first position";
    EXPECT_EQ(pixel(skin->switch_pictures[0][0], 5, 5), green);
    EXPECT_NE(pixel(skin->pressed_buttons[0], 5, 5), red) << "a pressed key is darker";
    EXPECT_EQ(skin->annunciators.width, 40);
    EXPECT_EQ(kml->orientation, kml_orientation::vertical);

    const auto info = qd_skin_preflight(path, message);
    ASSERT_TRUE(info) << message;
    EXPECT_EQ(info->width, 60);
    EXPECT_EQ(info->height, 100);
    EXPECT_EQ(info->orientation, kml_orientation::vertical);
}

TEST_F(PngSkin, MovesKnobsAndKeysBeforeWhatLiesBehindThem) {
    Picture round(20, 24, red);  // with clear corners
    // 0 is fully transparent, so whatever lies behind the key has to show in this corner.
    round.pixels.front() = 0;
    std::ofstream(face_folder() + "key.png", std::ios::binary) << png_encode(round);
    const std::string path =
        write(skin_text("switch 1 offset 0 80 size 40 10 default 0\n"
                        " position 0 image \"knob.png\" end\n"
                        " position 1 image \"knob.png\" offset 20 0 end end\n"));
    std::string message;
    auto kml = read_kml_file(path, message);
    ASSERT_TRUE(kml) << message;
    const auto skin = qd_load_png_skin(*kml, path, message);
    ASSERT_TRUE(skin) << message;
    const Picture& pressed = skin->pressed_buttons[0];
    EXPECT_EQ(pixel(pressed, 0, 0), blue);
    // This pixel is red in the key's own picture. It is blue only if the key has moved and is
    // drawn over the bare body, not over a canvas that already shows the key unpressed.
    EXPECT_EQ(pixel(pressed, 0, 1), blue) << "behind the corner";
    EXPECT_EQ(pixel(pressed, 9, 9), 0xFFE00000) << "a darker red";
    EXPECT_EQ(pixel(skin->canvas, 5, 85), green);
    // In position 1 the knob stands 20 to the right, so the place it left must show the body and
    // not the knob of position 0.
    EXPECT_EQ(pixel(skin->switch_pictures[1][1], 5, 5), blue);
    EXPECT_EQ(pixel(skin->switch_pictures[1][1], 25, 5), green);
}

TEST_F(PngSkin, FindsPicturesThatWindowsNamed) {
    write_picture("gr\xFCn.png", 60, 100, green);
    std::string message;
    // The file's name has the single byte FC. It is found by that byte and by the UTF-8 form of
    // the letter, and body.png is found in spite of the capitals.
    for (const char* name : {"gr\xFCn.png", "gr\u00FCn.png", "Body.PNG"})
        EXPECT_TRUE(qd_skin_preflight(write(skin_text("", name)), message)) << message;
}

TEST_F(PngSkin, ShowsTheBackgroundOfAPictureThatHasMore) {
    // The background takes 60 of the picture's 100 columns. The pressed look of button 8 is cut at
    // x 70, beyond the canvas but within the file, so the whole picture has to be at hand while
    // loading.
    const std::string path =
        write(skin_text("global hardware \"x\" end background size 60 60 end\n"
                        "button 8 size 10 10 offset 0 40 down 70 0 end\n",
                        "broad.png"));
    std::string message;
    auto kml = read_kml_file(path, message);
    ASSERT_TRUE(kml) << message;
    const auto skin = qd_load_png_skin(*kml, path, message);
    ASSERT_TRUE(skin) << message;
    EXPECT_EQ(skin->canvas.width, 60);
    EXPECT_EQ(pixel(skin->pressed_buttons[2], 0, 0), blue) << "from beside the background";
}

TEST_F(PngSkin, RefusalsSayWhatIsWrong) {
    std::string dark = skin_text();
    // Cuts out the outline of segment a and leaves the end that closes the display, so the text
    // still parses.
    dark.erase(dark.find(" segment 'a'"),
               std::string(" segment 'a' rect offset 1 1 size 8 3 end").size());
    // The paper reaches to x 50 + 20 = 70 on a canvas 60 wide. The atlas key.png is 20 by 24,
    // which does not suit digits of 10 by 20.
    const struct {
        std::string text;
        const char* reason;
    } cases[] = {
        {dark, "The skin's display has no segments. Add a picture of them, or their outlines."},
        {skin_text("", "a/b.png"),
         "a/b.png: Skin image paths and control characters are not allowed."},
        {skin_text("", ".."), "..: Skin image must have a plain filename."},
        {skin_text("", "gone.png"), "gone.png: A referenced skin image is missing."},
        {skin_text("", "short.png"), "short.png: Skin image is unreadable or exceeds 8 MiB."},
        {skin_text("", "text.png"),
         "text.png: Invalid PNG header or image dimensions exceed 4096."},
        {skin_text("paper offset 50 50 size 20 20 end\n"),
         "Paper rectangle is outside the skin canvas."},
        {skin_text("annunciators image \"gone.png\" end\n"),
         "gone.png: A referenced skin image is missing."},
        {skin_text("lcd segments alpha image \"key.png\" size 10 20 offset 0 0 end end\n"),
         "Alpha segment atlas does not match the display geometry."},
        {skin_text("scancode 65 press 7 end\n"), "Unsupported KML command 'press' in scancode 65."},
        {skin_text("button 8 ondown press 7 end end\n"),
         "Unsupported KML hook 'ondown' in button 8."},
    };
    for (const auto& refused : cases) {
        std::string message;
        EXPECT_FALSE(qd_skin_preflight(write(refused.text), message));
        EXPECT_EQ(message, refused.reason);
    }
}

// The loader does not rely on anyone having checked the skin before.
TEST_F(PngSkin, LoadsNothingFromOutsideItsFolder) {
    for (const char* name : {"../body.png", "/etc/passwd", "gone.png", "text.png"}) {
        // Only the image is set, and no preflight runs first, so the loader itself has to refuse.
        kml_t kml;
        kml.image = name;
        std::string message;
        EXPECT_FALSE(qd_load_png_skin(kml, face_folder() + "skin.kml", message)) << name;
        EXPECT_FALSE(message.empty());
    }
}

TEST_F(PngSkin, ManyPicturesTogetherAreTooLarge) {
    // A side of 4096 is still allowed, so the total of decoded bytes must be what refuses this
    // skin.
    write_picture("large.png", 4096, 600, 0);  // 59 MB of the 64 MiB
    std::string message;
    EXPECT_FALSE(qd_skin_preflight(write(skin_text("", "large.png")), message));
    EXPECT_EQ(message, "Skin exceeds the 64 MiB decoded-image budget.");
}

TEST(Composite, BlendsStraightColours) {
    // An alpha of 80 is 128 of 255. In the third case red gets 255 * 128 / 255 = 128, or 80, and
    // blue the other 127, or 7F. Over a clear pixel the colour below does not count, so the fourth
    // keeps its full red and its alpha.
    const struct {
        uint32_t above, below, result;
    } cases[] = {
        {0x00FFFFFF, 0x00123456, 0},
        {0xFF102030, 0x80FFFFFF, 0xFF102030},
        {0x80FF0000, 0xFF0000FF, 0xFF80007F},
        {0x80FF0000, 0x00FFFFFF, 0x80FF0000},
    };
    for (const auto& c : cases) {
        Picture below(1, 1, c.below);
        composite(below, Picture(1, 1, c.above), 0, 0);
        EXPECT_EQ(below.pixels[0], c.result);
    }
    Picture canvas(4, 4);
    // The picture covers x from -2 to 1 and is cut at the left and lower edges, so x 2 stays
    // clear.
    composite(canvas, Picture(4, 4, red), -2, 3);
    EXPECT_EQ(pixel(canvas, 1, 3), red);
    EXPECT_EQ(pixel(canvas, 2, 3), 0u);
}

}  // namespace
