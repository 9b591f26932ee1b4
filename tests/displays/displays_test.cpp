// What each kind of display shows of a number and of letters: as a picture, and as text.
#include <filesystem>

#include "faces.h"
#include "programs.h"

namespace {

// A calculator in a folder of its own, opened through the same functions as the application uses.
// A test first writes its program and its face or skin, then calls open(), and then compares the
// display's text and its picture. Files written after open() come too late for what is already
// loaded.
class Displays : public testing::Test {
protected:
    // Only the skin is common to the tests. Those that need another one write to the same path
    // again before open().
    void SetUp() override { mini.write("mini/mini.kml", MiniCalculator::skin("mini")); }
    void open() {
        app = qdq_open(mini.path());
        // Throws, because an ASSERT in a helper would only leave the helper and the test would go
        // on without an app.
        if (!app) throw std::runtime_error(qdq_open_error());
        run();
    }
    void run() {
        // 20 ticks of 16 ms are about a third of a second for the program to settle. Drawing comes
        // last, so the pixels are those of the final state.
        for (int n = 0; n < 20; ++n) qdq_tick(app.get(), 0.016);
        qdq_draw(app.get());
    }
    // Runs between pressing and releasing, so that the program sees the key held down, and once
    // more afterwards, so that it sees it released before the next one.
    void press(const std::string& host_keys) {
        for (const char key : host_keys) {
            qdq_key(app.get(), key, key, true);
            run();
            qdq_key_release(app.get(), key);
            run();
        }
    }
    // The digits alone, at the face's own size.
    std::string digits(int count, int cell_width) const {
        // The display begins at (10, 10) with a margin of one block. The eighth row is for what
        // hangs below the digits, such as the tail of a comma.
        return drawn(app.get(), 10 + block, 10 + block, count * cell_width, 8);
    }
    // As much ink in another size, where segments do not end between pixels.
    void expect_same_ink_larger(int count, int cell_width) {
        // The digits with a block of margin on each side.
        const int width = (count * cell_width + 2) * block, height = 12 * block;
        const double before = ink(app.get(), 10, 10, width, height);
        // Not a whole number, so edges of segments fall inside pixels and the picture cannot be
        // compared block by block. The amount of ink can: it must grow with the area, by 1.7 * 1.7
        // = 2.89.
        constexpr double scale = 1.7;
        // The face is 10 pixels wider than the display on each side and 200 high, so both
        // directions are stretched alike.
        ASSERT_TRUE(qdq_fit_stretched(app.get(), static_cast<int>((width + 20) * scale),
                                      static_cast<int>(200 * scale)));
        run();
        const auto scaled = [&](int side) { return static_cast<int>(side * scale); };
        EXPECT_NEAR(ink(app.get(), scaled(10), scaled(10), scaled(width), scaled(height)) / before,
                    scale * scale, 0.1);
    }

    MiniCalculator mini;
    // Declared after mini, so it is destroyed first: the app is gone before the files it was
    // opened from.
    qdq_app_ref app;
};

// The first string holds the digits, the second says how they are shown: a 9 blanks a place and
// the 2 puts the point after it. So 9 1234567000 9 42 loses its three zeros, and the 9s that are
// left in the places of the signs become minus. Fourteen digits and the point make 15 places.
TEST_F(Displays, LedsOfTheClassics) {
    // Numbers are all that they show. The point has a place of its own.
    install_program(mini, model_definition("45"),
                    led_program("13 -> p", "91234567000942", "00020000999000"));
    mini.write("mini/mini.face", block_face(15, 6, seven_segments));
    open();
    EXPECT_EQ(qdq_display_text(app.get()), "-123.4567   -42");
    EXPECT_EQ(digits(15, 6), R"(
             ##    ##                ##    ##    ##                                  ##
         #     #     #        #  #  #     #        #                          #  #     #
         #     #     #        #  #  #     #        #                          #  #     #
 ##          ##    ##          ##    ##    ##                            ##    ##    ##
         #  #        #           #     #  #  #     #                             #  #
         #  #        #           #     #  #  #     #                             #  #
             ##    ##       #        ##    ##                                        ##

)");
    expect_same_ink_larger(15, 6);
}

// Here the 2 in the second string makes the 9 a minus, and the 1 adds a point to the digit 2 in
// its own place. Of the letters f is blank, e is E, a is r and c is o. Only 12 places are shown,
// so the two zeros at the end do not appear.
const std::string woodstock_line = led_program("p <- 13", "912345feaaca00", "20100000000000");
// Shared by two tests, one with drawn segments and one with an atlas: both have to give the same
// picture.
constexpr const char* woodstock_picture = R"(
             ##    ##          ##          ##
         #     #     #  #  #  #           #
         #     #     #  #  #  #           #
 ##          ##    ##    ##    ##          ##    ##    ##    ##    ##
         #  #        #     #     #        #     #     #     #  #  #
         #  #        #     #     #        #     #     #     #  #  #
             ## #  ##          ##          ##                ##

)";

TEST_F(Displays, LedsOfTheWoodstocks) {
    install_program(mini, model_definition("25"), woodstock_line);
    mini.write("mini/mini.face", block_face(12, 6, seven_segments));
    open();
    EXPECT_EQ(qdq_display_text(app.get()), "-12.345 Error   ");
    EXPECT_EQ(digits(12, 6), woodstock_picture);
    expect_same_ink_larger(12, 6);
}

// The same in pictures: an atlas with a colour for each segment.
TEST_F(Displays, SkinsOfPictures) {
    install_program(mini, model_definition("25"), woodstock_line);
    // Written out for blocks of 4 pixels, so that the digits lie where digits() looks for them:
    // 296 is (12 * 6 + 2) * 4, and a digit of 24 x 32 is a cell of 6 x 8 blocks. Other sizes would
    // have to change together.
    std::string skin =
        "global model \"mini\" image \"body.png\" end\n"
        "lcd offset 10 10 size 296 48 color 0 255 255 255 color 2 0 0 0\n"
        "digits 12 size 24 32 offset 4 4 end\n"
        "segments image \"segments.png\"\n";
    // One cell holds all segments, told apart by colour alone.
    Picture atlas(6 * block, 8 * block);
    for (const Bar& bar : seven_segments) {
        // a is 10, b is 20 and so on up to 70 for g. The number goes into the skin and into the
        // pixels; if they differed, the segment would not be found.
        const int red = 10 * (bar.segment - 'a' + 1);
        skin += std::string("segment '") + bar.segment + "' color " + std::to_string(red) +
                " 0 0 end\n";
        for (int y = bar.top * block; y < bar.bottom * block; ++y)
            std::fill_n(Canvas(atlas).row(y) + bar.left * block, (bar.right - bar.left) * block,
                        0xFF000000 | static_cast<uint32_t>(red) << 16);
    }
    // The first end closes the segments and the second the lcd section, both left open above.
    mini.write("mini/mini.kml", skin + "end\nend\n");
    mini.write("mini/body.png", png_encode(Picture(320, 200, 0xFF404040)));
    mini.write("mini/segments.png", png_encode(atlas));
    open();
    EXPECT_EQ(qdq_display_text(app.get()), "-12.345 Error   ");
    EXPECT_EQ(digits(12, 6), woodstock_picture);
}

TEST_F(Displays, LcdOfTheVoyagers) {
    std::string keys;
    // Key codes of the calculator with their legends. The keys pressed below reach them through
    // these: '_' works as CHS, '\r' as ENTER and '/' as ÷.
    constexpr std::pair<int, const char*> legends[] = {
        {47, "0"}, {37, "1"}, {38, "2"}, {39, "3"},   {27, "4"},
        {28, "5"}, {48, "."}, {10, "÷"}, {16, "CHS"}, {36, "ENTER"}};
    // Keys are 22 pixels wide and start 23 apart, in one row below the display; the text is
    // centred 11 pixels in.
    int x = 5;
    for (const auto& [code, legend] : legends) {
        keys += "key " + std::to_string(code) + at(x, 150) + " 22 30\ntext" + at(x + 11, 165) +
                " 7 #ffffff center \"" + legend + "\"\n";
        x += 23;
    }
    // Unlike the other tests this one runs a calculator that reacts to keys, so the number and the
    // error come from typing.
    std::filesystem::copy_file(RPN_FOLDER "rpn.qcf", mini.root + "mini/mini.qcf",
                               std::filesystem::copy_options::overwrite_existing);
    mini.write("mini/mini.face", block_face(11, 6, seven_segments, keys));
    open();
    press("1234.5_");
    EXPECT_EQ(qdq_display_text(app.get()), "-1,234.5     ");
    // The comma has no place of its own: it is the point of the 1 with a tail in the eighth row.
    // The 4 has the point alone.
    EXPECT_EQ(digits(11, 6), R"(
             ##    ##          ##
         #     #     #  #  #  #
         #     #     #  #  #  #
 ##          ##    ##    ##    ##
         #  #        #     #     #
         #  #        #     #     #
          #  ##    ##       #  ##
          #
)");
    // Ends the entry and divides by zero. Every place changes, so segments left over from the
    // number would show in the picture.
    press("\r0/");
    EXPECT_EQ(qdq_display_text(app.get()), "   Error 0 ");
    EXPECT_EQ(digits(11, 6), R"(
                   ##                                  ##
                  #                                   #  #
                  #                                   #  #
                   ##    ##    ##    ##    ##
                  #     #     #     #  #  #           #  #
                  #     #     #     #  #  #           #  #
                   ##                ##                ##

)");
    expect_same_ink_larger(11, 6);
}

// Fifteen characters in twelve places: the comma, the point and the colon share the place of the
// character before them.
const std::string hp41_line = " -1,234.5 MAX: ";

TEST_F(Displays, LcdOfTheHp41) {
    install_program(mini, model_definition("41cv"), hp41_program(hp41_line));
    // Cells are seven blocks wide here, one more than for the seven-segment digits.
    mini.write("mini/mini.face", block_face(12, 7, fourteen_segments));
    open();
    EXPECT_EQ(qdq_display_text(app.get()), hp41_line);
    EXPECT_EQ(digits(12, 7), R"(
                      ###    ###           ###                  ###
                  #      #      #  #   #  #             ## ##  #   #   # # #
                  #      #      #  #   #  #             ## ##  #   #   # #
        ###           ###    ###    ###    ###                  ###
                  #  #          #      #      #         #   #  #   #   # #
                  #  #          #      #      #         #   #  #   #   # #
                   #  ###    ###        #  ###                             #
                   #
)");
    expect_same_ink_larger(12, 7);
}

// A display whose dots fill 84 x 16 blocks; a comma reaches one row below.
TEST_F(Displays, DotsInPlaceOfDigits) {
    install_program(mini, model_definition("41cv"), hp41_program(hp41_line));
    // Replaces the skin from SetUp by one with dmstyle, which turns the same program's display
    // into dots.
    mini.write("mini/mini.kml", MiniCalculator::skin("mini", "dmstyle\n"));
    // Sized so that a dot is one block of 4 pixels: 344 is 84 columns and a margin on both sides,
    // 76 is 17 rows and the same margin. Digits 28 pixels apart are the seven columns of a
    // character. The one segment of this face leaves no mark in the picture.
    mini.write("mini/mini.face",
               "face 1\nsize 364 200\nfont regular \"DejaVuSans.ttf\"\n"
               "display 10 10 344 76 #ffffff #000000\nrect 10 10 344 76 fill #ffffff\n"
               "digits 12 10 10 28 40\nsegment a 0 0 10 0 10 10\nkey 1 10 150 20 20\n");
    open();
    EXPECT_EQ(qdq_display_text(app.get()), hp41_line);
    // One line of text is twice as tall as its characters, so rows come in equal pairs. The 17th
    // row holds only the tail of the comma.
    EXPECT_EQ(drawn(app.get(), 14, 14, 84, 17), R"(
                      ###   #####     #   #####         #   #   ###   #   #
                      ###   #####     #   #####         #   #   ###   #   #
               ##    #   #      #    ##   #             ## ##  #   #  #   #
               ##    #   #      #    ##   #             ## ##  #   #  #   ###
                #        #     #    # #   ####          # # #  #   #   # # ##
                #        #     #    # #   ####          # # #  #   #   # #
       #####    #      ##     ##   #  #       #         # # #  #   #    #
       #####    #      ##     ##   #  #       #         # # #  #   #    #
                #     #         #  #####      #         #   #  #####   # #
                #     #         #  #####      #         #   #  #####   # #
                #    #      #   #     #   #   #         #   #  #   #  #   #
                #    #      #   #     #   #   #         #   #  #   #  #   #
               ###   #####   ###      #    ###          #   #  #   #  #   ###
               ###   #####   ###      #    ###          #   #  #   #  #   ###
                   ##                   ##
                   ##                   ##
                   #
)");
}

}  // namespace
