/*
 * Feeds face texts to the reader and checks what it stores, what it refuses, and the exact message
 * and line it gives. Most refusals append lines to small_face, which has eight, so the first added
 * line is the ninth. Some faults are found as a line is read, others only once the whole face is
 * known, and the tests keep the two apart. Files that need a real place on disk, such as broken
 * fonts, go into face_folder(), which the tests of one process share, so a name written by one
 * test is visible to those after it.
 */
#include "../enter_locale.h"
#include "face/queries.h"
#include "face_fixture.h"

namespace {

// Loads a text that must fail and returns the message without the path in front, for example "9: A
// path must begin with a Move to segment.". The checks are EXPECT, because ASSERT can only be used
// in functions that return void.
std::string refusal(const std::string& text) {
    std::string message;
    EXPECT_FALSE(qd_face_load_bytes(face_folder() + "test.face", text, message)) << text;
    const std::string place = face_folder() + "test.face:";
    EXPECT_EQ(message.substr(0, place.size()), place);
    // A message shorter than the path would make substr throw, so the start is capped at its
    // length and the result is then empty.
    return message.substr(std::min(place.size(), message.size()));
}

// Zero or a negative count gives an empty string.
std::string repeated(const std::string& part, int times) {
    std::string all;
    while (times-- > 0) all += part;
    return all;
}

}  // namespace

TEST(FaceReader, LoadsACalculator) {
    // The stream is a temporary, so the file is flushed and closed at the end of this statement,
    // before the load below opens it.
    std::ofstream(face_folder() + "12c.face") << example_face();
    std::string message;
    // Only the folder of the first path matters here: the test never writes a 12c.kml.
    const auto face = qd_face_load_beside(face_folder() + "12c.kml", "12c.face", message);
    ASSERT_TRUE(face) << message;
    EXPECT_EQ(face->width, 348);
    EXPECT_EQ(face->keys.size(), 18u);
    EXPECT_EQ(face->digits->count, 11);
    // Six digits mean an opaque colour, so the alpha byte FF is put in front of 101410.
    EXPECT_EQ(face->display->ink, 0xFF101410);
    // Segments are stored by letter from a, so 6 is g, and front() is its outline.
    EXPECT_EQ(face->segments[6].front().size(), 6u);
    EXPECT_EQ(face->items.back().text, "+");
    EXPECT_TRUE(face->fonts[QD_WEIGHT_REGULAR]);

    EXPECT_FALSE(qd_face_load_beside(face_folder() + "12c.kml", "../12c.face", message));
    EXPECT_EQ(message, "The face must be a plain file name beside the KML.");
    // A file that can't be read has no line to name, so the message has the path alone.
    EXPECT_FALSE(qd_face_load(face_folder() + "none.face", message));
    EXPECT_EQ(message, face_folder() + "none.face: Cannot read face file");
}

TEST(FaceReader, TakesLinesApart) {
    // Comments, colours, CR LF, a quoted text with a word right behind it, and no last line end.
    const auto face = load_face_text(small_face +
                                     "#\r\n"
                                     "background #FF000080 # half a red\r\n"
                                     "text 50 180 10 #ff0000 center\tmedium \"a # b\"#\n"
                                     "rect\r1 2 3 4 fill #000001");
    // The file writes RGBA and memory holds ARGB, so the last byte, 80, moves to the front.
    EXPECT_EQ(face->background, 0x80FF0000);
    EXPECT_EQ(face->items[0].text, "a # b");
    EXPECT_EQ(face->items[0].fill, 0xFFFF0000);
    // The eight lines of small_face, then the comment, the background and the text make this the
    // twelfth line. The lone CR after "rect" separates words and does not start a line.
    EXPECT_EQ(face->items[1].line, 12u);

    // The byte B2 alone is not valid UTF-8, so the text is read as Windows-1252, where it is a
    // superscript two. The loaded text is UTF-8.
    EXPECT_EQ(load_face_text(small_face + "text 50 180 10 #ff0000 center \"x\xB2\"")->items[0].text,
              "x\u00B2")
        << "written on Windows";

    // A move takes three fields and the start of the line two. 42 moves make 2 + 42 * 3 = 128
    // fields, which still fit; 43 make 131, which do not.
    const auto path = [](int words) {
        return small_face + "path #000000" + repeated(" M 1 1", words);
    };
    EXPECT_EQ(load_face_text(path(42))->items[0].points.size(), 42u);
    EXPECT_EQ(refusal(path(43)),
              "9: Close any quoted text and check the number of fields on this line.");
}

// Every case is the ninth line and what follows it.
TEST(FaceReader, SaysWhatIsWrongWithALine) {
    // Several cases sit just past a limit. The switch at x 190 with width 20 ends at 210 on a face
    // of 200. The line along y 10 has width 1, so its stroke reaches up to 9.5 and leaves the
    // switch's area. Three columns do not divide a display width of 100.
    const struct {
        // Where a case has several lines, the earlier ones are valid and only set up the fault, so
        // the expected number is that of the last line, or of the line at fault.
        const char* lines;
        // Compared in full, so a change of wording in the reader has to be made here as well. An
        // unprintable character of a name, such as the escape in "a\x1b", appears as a question
        // mark.
        const char* message;
    } cases[] = {
        {"\"text\" 1", "9: Start the line with an unquoted statement type."},
        {"text 1 1 10 #000000 left \"open",
         "9: Close any quoted text and check the number of fields on this line."},
        {"Key 3 1 1 1 1", "9: Check the statement type and its required fields."},
        {"size 16 16", "9: Give the face one valid width and height."},
        {"aspect 1.2 2",
         "9: The minimum aspect ratio must be at most 1 and the maximum at least 1."},
        {"aspect 2",
         "9: Enter minimum and maximum aspect ratios, or enter free to allow unrestricted "
         "stretching."},
        {"color #a #000000", "9: Use a valid palette name and stay within the palette size limit."},
        {"color a #000000\ncolor b a", "10: Use six hex digits for RGB or eight for RGBA."},
        {"color a #000000\ncolor a #000001",
         "10: This palette name is already in use. Choose a unique name."},
        {"background #1234", "9: Choose a color from the face palette or enter a hex color."},
        {"font bold DejaVuSans.ttf", "9: Check the statement type and its required fields."},
        {"font bold \"../DejaVuSans.ttf\"",
         "9: Use the name of a font file stored beside the face."},
        {"font regular \"x.ttf\"", "9: The face already declares a font for this weight."},
        {"stretch-anchor 1 2 compact-x 3 4", "9: expected compact X Y after stretch-anchor X Y"},
        {"tag key", "9: Choose a supported artwork tag."},
        {"display 1 1 9 9 #000000 #ffffff",
         "9: Declare one display with a valid rectangle, glass color, and ink color."},
        {"matrix 3 4",
         "9: The display width must divide evenly by the column count, and its height by the row "
         "count."},
        {"segment r 0 0 1 0 1 1", "9: Use a segment ID from a through q."},
        {"segment a 0 0 1 0 1 1", "9: Use a unique segment ID and stay within the point limit."},
        {"segment b 0 0 1 0 1 513",
         "9: Enter segment coordinates within the digit cell coordinate limits."},
        {"hole b 0 0 1 0 1 1",
         "9: Declare the segment before its holes and stay within the hole and point limits."},
        {"segment g 0 0 1 0 1 1\nsign g",
         "10: sign LETTER (once, a segment other than g, after its segment line)"},
        {"annunciator 1 1 1 9 9 8 \"a\"\nannunciator 1 9 9 9 9 8 \"b\"",
         "10: An annunciator already uses this ID. Choose a different ID."},
        {"annunciator 1 1 1 9 9 8 thin \"a\"",
         "9: annunciator N X Y W H SIZE [bold|medium|book] [yscale FACTOR] \"TEXT\""},
        {"annunciator 1 1 1 9 9 8 bold yscale 5 \"a\"",
         "9: Enter an annunciator height scale between 0.25 and 4."},
        {"key 2 1 1 1 1", "9: A key already uses this code. Choose a different code."},
        {"key 3 1 1 1 1 cover 1 1 0 1",
         "9: A key needs a valid code and hit area. The redraw area and press travel are "
         "optional."},
        {"switch 0 150 10 20 10 2 2",
         "9: Enter a switch ID, hit area, position count and default position. The redraw area is "
         "optional."},
        {"switch 0 190 10 20 10 2 1", "9: Keep the switch and its redraw area inside the face."},
        {"switch 0 150 10 20 10 2 1 area 151 10 30 20",
         "9: The switch’s redraw area must contain its hit area. Enlarge the redraw area."},
        {"switchlabel 0 4 1 1 5 5",
         "9: A switch label needs a switch ID, a position and a valid label area."},
        {"when key 3 0 rect 1 1 1 1 fill #000000",
         "9: This artwork refers to a key. Declare the key before its artwork."},
        {"when key 1 2 rect 1 1 1 1 fill #000000",
         "9: Use state 0 for an unpressed key or 1 for a pressed key."},
        {"when key 2 0 rect 1 1 1 1 fill #000000",
         "9: Give the key a redraw area to hold its state-specific artwork."},
        {"when key 1 0 path+ M 1 1",
         "9: Key artwork must be a rectangle, ellipse, line, text, or path."},
        {"when key 1 0 path #000000 anchor 1 - M 10 100",
         "9: point anchors require unconditional artwork"},
        {"when 0 1 rect 1 1 1 1 fill #000000",
         "9: This artwork refers to a switch. Declare the switch before its artwork."},
        {"switch 0 150 10 20 10 2 1\nwhen 0 2 rect 150 10 1 1 fill #000000",
         "10: The switch does not have this position. Use one of the switch’s declared positions."},
        {"switch 0 150 10 20 10 2 1\nwhen 0 1 line 150 10 160 10 1 #000000",
         "10: This drawing is part of a switch state and must stay inside the switch’s redraw "
         "area. Enlarge the redraw area."},
        {"paper 1 1 7 8",
         "9: Give the printer one valid paper area, optionally followed by after-print."},
        {"paperbutton key 3",
         "9: paperbutton key CODE requires a declared key outside compact groups"},
        {"printhead 20 70 10 60 30 30 50 85\nprinthead end",
         "10: printhead AX AY X Y W H TRAVEL INK_BOTTOM ... printhead end (once)"},
        {"compact-group a\npaper 1 1 9 9",
         "10: End the Compact group before defining this object."},
        {"compact-group a.b",
         "9: Use a shorter Compact group name with letters, digits, hyphens, or underscores."},
        {"compact-group \"a\"", "9: Enter Compact options without quotation marks."},
        {"compact-hide a\x1b",
         "9: Declare a Compact group named 'a?' before applying this instruction."},
        {"compact-group a\ncompact-move a 1 2\ncompact-hide a",
         "11: The Compact group 'a' already has a hide or move instruction."},
        {"compact-shrink a", "9: Check the Compact instruction and its required fields."},
        {"rect 1 1 1 1", "9: Give the shape a fill, gradient, or stroke."},
        {"rect 1 1 1 1 stroke #000000 1 texture sheen 1 1 1",
         "9: Texture needs a fill or gradient."},
        {"ellipse 1 1 1 1 radius 2 fill #000000",
         "9: This shape has an unsupported paint or geometry option."},
        {"rect 1 1 1 1 gradient #000000 #ffffff diagonal",
         "9: This shape has an unsupported paint or geometry option."},
        {"rect 1 1 1 1 fill #000000 texture grain 5 3 1", "9: bad texture strength, scale or seed"},
        {"rect 1 1 1 1 fill #000000 texture brushed 180 5 3 1",
         "9: brushed texture angle must be an integer from 0 to 179"},
        {"rect 1 1 1 1 fill #000000 texture sheen 1 1 1 signed 9 light-grid 2 2 0011",
         "9: light-grid needs one hexadecimal byte per sample"},
        {"line 1 1 2 2 0 #000000",
         "9: A line needs two endpoints, a stroke width, and a color. A uniform-scaling anchor is "
         "optional."},
        {"stretch-anchor 1 1\nline 1 1 2 2 1 #000000 anchors - 1 - -",
         "10: expected line X1 Y1 X2 Y2 WIDTH COLOUR anchors AX1 AY1 AX2 AY2"},
        {"text 1 1 10 #000000 left regular \"a\"",
         "9: Put optional text settings in order: font weight, height scale, then uniform-scaling "
         "anchor."},
        {"text 1 1 10 #000000 left \"\"", "9: Enter text between 1 and 256 UTF-8 bytes long."},
        {"path #000000 L 1 1", "9: A path must begin with a Move to segment."},
        {"path #000000 M 1 1 Q 1 1 2",
         "9: Use Move to, Line to, Quadratic curve, or Cubic curve with its required points."},
        {"path #000000 anchor - - M 1 1", "9: expected anchor AX AY COMMANDS on a per-axis path"},
        {"path+ M 1 1", "9: A path continuation needs a preceding path."},
    };
    // Printing the lines on failure tells the cases apart, as many share a line number.
    for (const auto& c : cases) EXPECT_EQ(refusal(small_face + c.lines), c.message) << c.lines;
    EXPECT_EQ(refusal("size 16 16"),
              "1: Start the file with a face statement that specifies format version 1.");
    EXPECT_EQ(refusal("face 1\nsize 15 16"), "2: Give the face one valid width and height.");
    // The size must come before anything that is measured against it.
    EXPECT_EQ(refusal("face 1\nkey 1 1 1 1 1"),
              "2: Declare the face size immediately after the format version.");
    EXPECT_EQ(refusal(std::string("face 1\0", 7)),
              "0: invalid path, file too large or embedded NUL");
}

// These faults need more than one line to be seen, for example a compact band that cuts an object
// declared earlier, or a label for a switch that might still follow.
TEST(FaceReader, ChecksTheWholeFace) {
    // A missing number in the message stands for the last line.
    const struct {
        std::string lines;
        // The two printhead cases differ only in the last number of their printhead line. The
        // paper ends at y 10 + 30 = 40: an ink bottom of 45 lies below it and the check goes on to
        // the shapes, while 40 does not and is refused first.
        const char* message;
    } cases[] = {
        {"annunciator 64 1 1 9 9 8 \"a\"\n#",
         "10: annunciator N X Y W H SIZE \"TEXT\": N is 0..63"},
        {"key 3 161 1 40 40", "9: Keep the key hit area inside the face."},
        {"compact-group a", "9: Define a crop rectangle before using Compact instructions."},
        {"compact 0 0 100 200\ncompact-collapse x 60 37\n#",
         "10: Keep the removed band inside the Compact crop and leave at least 64 pixels."},
        {"compact 0 0 105 200\n#", "10: Keep this object inside the Compact crop (the display)."},
        {"compact 0 0 200 200\ncompact-collapse x 149 9\ncompact-collapse y 49 9\n#",
         "11: Move this object or adjust the Compact band so the removed area does not cross it "
         "(the display)."},
        {"compact 0 0 200 200\ncompact-group a\nkey 3 150 10 9 9\ncompact-hide a\n#",
         "12: Compact mode must keep this object visible (a key)."},
        {"switchlabel 0 1 150 10 9 9", "9: This label points to a switch that does not exist."},
        {"switch 0 150 10 20 10 2 1\nswitchlabel 0 1 99 139 9 9",
         "10: Keep the label’s hit area clear of the key."},
        {"paper 110 10 80 30\nprinthead 120 50 115 30 20 20 50 45\nrect 118 42 2 2 fill "
         "#000000\nprinthead end",
         "12: printhead needs static shapes within the cover that share its stretch-anchor"},
        {"paper 110 10 80 30\nprinthead 120 50 115 30 20 20 50 40\nrect 118 42 2 2 fill "
         "#000000\nprinthead end",
         "12: printhead requires a closed group, a cover inside the face, and paper above the ink"},
        {"font bold \"short.ttf\"", "9: cannot read font file: short.ttf"},
        {"font bold \"text.ttf\"", "9: font file is not a usable TrueType font"},
        {"text 1 1 10 #000000 left \"\xF0\x93\x80\x80\"",
         "9: The regular font lacks a character of the text \"\xF0\x93\x80\x80\"."},
        {"when key 1 0 rect 4 100 9 9 fill #000000\n#",
         "9: This artwork belongs to key 1 and must stay inside the key’s redraw area. Enlarge the "
         "redraw area. Artwork bounds (4, 100) to (13, 109). Key area (5, 95) to (55, 145)."},
    };
    // Eleven bytes are one short of the 12-byte header that starts a TrueType file, so this fails
    // as unreadable. The 22 bytes of text.ttf are enough to be read and fail as a font instead.
    // Both must exist before the loop runs.
    std::ofstream(face_folder() + "short.ttf") << "eleven byte";
    std::ofstream(face_folder() + "text.ttf") << "this is no font at all";
    for (const auto& c : cases) EXPECT_EQ(refusal(small_face + c.lines), c.message) << c.lines;

    EXPECT_EQ(refusal(""), "1: Declare the face format version and canvas size.");
    EXPECT_EQ(refusal("face 1\nsize 99 99"),
              "2: A face needs a display with a digit block or matrix, and at least one key.");

    std::string message;
    int line = -1;
    EXPECT_FALSE(qd_face_load_checked("a.face", small_face + "\nrect", message, line));
    EXPECT_EQ(line, 10);
    EXPECT_FALSE(qd_face_load_checked("a.face", "face 1\nsize 99 99", message, line));
    // A fault without a line of its own gives 0 here, whereas the message text names the last
    // line, as in the refusal of the same face above.
    EXPECT_EQ(line, 0);
}

TEST(FaceReader, AcceptsWhatJustFits) {
    // load_face_text itself expects success, so the result needs no further check. These are the
    // neighbours of refused cases: a key at 160 ends at 200 where 161 was too far, and a label at
    // (100, 140) only touches key 2 where (99, 139) overlapped it.
    load_face_text(small_face +
                   "key 3 160 160 40 40\n"  // ends on the canvas's edge
                   "switch 0 150 10 20 10 2 1\n"
                   "switchlabel 0 1 100 140 9 9\n"  // touches key 2
                   "compact 0 0 200 200\n"
                   "compact-collapse y 50 40\n"                    // touches the display
                   "when key 1 1 rect 5 100 50 50 fill #000000\n"  // the press moves it up by 5
                   "when key 1 0 text 30 120 20 #000000 center \"7\"\n");
    // 0.1 * 3 is a little more than 0.3.
    load_face_text(
        "face 1\nsize 99 99\nfont regular \"DejaVuSans.ttf\"\n"
        "display 0 0 9.3 9 #000000 #ffffff\ndigits 3 0 0 3.1 9\nkey 1 1 1 1 1");
    // A display of dots needs no key.
    load_face_text(
        "face 1\nsize 300 99\nfont regular \"DejaVuSans.ttf\"\n"
        "display 0 0 262 16 #000000 #ffffff\nmatrix 131 16");
}

// Most statements here change how later lines are read: an anchor or a tag stays in force until
// its "none", so the order of the lines is part of the test.
TEST(FaceReader, KeepsWhatWasSaid) {
    const auto face = load_face_text(
        small_face +
        "aspect free\n"
        "stretch-anchor 5 6 compact-x 7\n"
        "key 3 1 60 9 9\n"
        "stretch-controls\n"
        "key 4 11 60 9 9 cover 10 55 20 20 travel 3\n"
        "tag key-legend\n"
        "text 20 62 1 #000000 center bold yscale 2 \"4\"\n"
        "stretch-anchor none\n"
        "tag none\n"
        "path letterbox M 1 2 Q 3 4 5 6\n"
        "path+ anchor 9 - C 1 2 3 4 5 6\n"
        "path #ffffff00 M 1 2\n"
        "rect 1 1 9 9 fill #000000 texture brushed 90 1 2 3 phase item\n"
        "rect 1 1 9 9 fill #000000 texture sheen 1 2 3 signed 9 light-grid 2 2 0001ff80\n"
        "when key 4 1 line 12 70 20 70 1 #000000\n");
    EXPECT_EQ(face->aspect_min, 0);
    // An anchor was in force at key 3, but keys take it only after stretch-controls, which comes
    // one line later.
    EXPECT_FALSE(face->keys[2].anchor);
    // Without a travel a pressed key moves up by 5; key 4 sets its own 3.
    EXPECT_EQ(face->keys[2].travel.y, -5);
    ASSERT_TRUE(face->keys[3].anchor);
    EXPECT_EQ(face->keys[3].anchor->compact_x, 7);
    EXPECT_EQ(face->keys[3].travel.y, 3);
    // Set by the last line of the text, which draws for state 1 of key 4, long after the key was
    // declared.
    EXPECT_TRUE(face->keys[3].pressed_art);
    // The text at (20, 62) lies on key 4, whose cover spans x 10 to 30 and y 55 to 75.
    EXPECT_EQ(face->items[0].key_code, 4);
    EXPECT_EQ(face->items[0].weight, QD_WEIGHT_BOLD);

    const qd_face_item& path = face->items[1];
    EXPECT_EQ(path.fill, qd_letterbox);
    // The move and the curve of the path line and the cubic of the path+ line form one item, so
    // path+ adds points but no entry to items.
    ASSERT_EQ(path.points.size(), 3u);
    // A quadratic curve keeps its control point in c1, while a cubic fills c1 and c2; both end in
    // x and y.
    EXPECT_EQ(path.points[1].c1x, 3);
    EXPECT_EQ(path.points[2].c2y, 4);
    EXPECT_EQ(path.points[2].y, 6);
    // The anchor applies from point 2 on, the first one after the two of the path line. Its "-"
    // leaves the y axis without an anchor.
    EXPECT_EQ(path.path_anchors[0].first_point, 2u);
    EXPECT_FALSE(path.path_anchors[0].anchor.y);
    EXPECT_EQ(face->items[2].fill, qd_letterbox) << "the same as a number";

    // Sine and cosine are kept as integers with 4096 for 1, the sine with its sign turned: 90
    // degrees give -4096 and 0.
    EXPECT_EQ(face->items[3].texture.brush_sin, -4096);
    EXPECT_EQ(face->items[3].texture.brush_cos, 0);
    // Two by two samples take eight hexadecimal digits, one byte per sample.
    EXPECT_EQ(*face->items[4].texture.grid, (std::vector<uint8_t>{0, 1, 255, 128}));
    // The anchor was switched off before this line, so it can only have come from key 4.
    EXPECT_TRUE(face->items[5].anchor) << "key artwork takes its key's anchor";
}

// Each limit is passed by exactly one, and the line number shows that the entry one too many is
// the one refused.
TEST(FaceReader, HasLimits) {
    std::string keys, colours;
    for (int i = 3; i <= 97; ++i) keys += "key " + std::to_string(i) + " 1 60 9 9\n";
    for (int i = 0; i < 129; ++i) colours += "color c" + std::to_string(i) + " #000000\n";
    const std::string point = "path+ M 1 1\n";
    EXPECT_EQ(refusal(small_face + keys), "103: This face exceeds the maximum number of keys.");
    EXPECT_EQ(refusal(small_face + colours),
              "137: Use a valid palette name and stay within the palette size limit.");
    EXPECT_EQ(refusal(small_face + repeated("rect 1 1 1 1 fill #000000\n", 4097)),
              "4105: The face exceeds the maximum number of drawing statements.");
    const std::string full = small_face + "path #000000\n" + repeated(point, 65536);
    EXPECT_EQ(load_face_text(full)->items[0].points.size(), 65536u);
    EXPECT_EQ(refusal(full + point), "65546: This path exceeds the maximum number of points.");

    // Spaces pad the file to exactly 4 MiB, the largest size taken; they form a blank line and
    // change nothing else.
    const std::string filled = small_face + std::string((4 << 20) - small_face.size(), ' ');
    load_face_text(filled);
    EXPECT_EQ(refusal(filled + ' '), "0: invalid path, file too large or embedded NUL");
}

TEST(FaceReader, ReadsNumbersWhateverTheLocale) {
    // German writes the decimal sign as a comma, so a number parser that follows the locale would
    // stop at the point in 1.5 and accept 1,5.
    if (!enter_locale("de_DE")) GTEST_SKIP() << "there is no German locale";
    const auto face = load_face_text(small_face + "line 1.5 +2 0x10 4 0.25 #000000\n");
    const std::string comma = refusal(small_face + "line 1,5 2 3 4 1 #000000\n");
    // The locale belongs to the whole process. It is put back before the checks, once both texts
    // have been read under the German one.
    std::setlocale(LC_ALL, "C");
    EXPECT_EQ(face->items[0].x, 1.5);
    // A line stores its second end as a distance from the first: 0x10 is 16, and 16 - 1.5 = 14.5.
    // A plus sign and hexadecimal digits are accepted.
    EXPECT_EQ(face->items[0].w, 14.5);
    EXPECT_NE(comma.find("two endpoints"), comma.npos);
}

TEST(FaceReader, ReadsDrawingsThatAreNoCalculator) {
    std::string message;
    // The message is cleared before each load, so a check on it can't pass on words left by the
    // load before.
    const auto load = [&](const std::string& lines) {
        message.clear();
        return qd_face_load_artwork(face_folder() + "a.face", "face 1\nsize 99 99\n" + lines,
                                    message) != nullptr;
    };
    // Artwork needs neither display nor key.
    EXPECT_TRUE(load("rect 1 1 9 9 fill #000000")) << message;
    EXPECT_FALSE(load("text 1 1 9 #000000 left \"a\""));
    EXPECT_NE(message.find("Text requires a font beside the face."), message.npos);
    // A font alone draws nothing, and such a file is refused for lack of a display.
    EXPECT_FALSE(load("font regular \"DejaVuSans.ttf\""));
    EXPECT_NE(message.find("A calculator face needs a display."), message.npos);
}

TEST(FaceReader, FindsAnotherModelsFace) {
    bool missing = false;
    // The folder has no 15c-adaptive yet, so nothing is found and missing is set. No other test
    // may put a 15c.face there.
    EXPECT_FALSE(guise_load(face_folder(), "15c", "", &missing));
    EXPECT_TRUE(missing);
    std::filesystem::create_directory(face_folder() + "15c-adaptive");
    // The face is looked up as 15c-adaptive/15c plus the suffix. Format version 2 makes it fail
    // after it was found.
    std::ofstream(face_folder() + "15c-adaptive/15c-landscape.face") << "face 2";
    // Cleared by hand, so that the true of the first call isn't taken for a result of the second.
    missing = false;
    EXPECT_FALSE(guise_load(face_folder(), "15c", "-landscape", &missing));
    EXPECT_FALSE(missing) << "a face that is there but wrong is not missing";
}
