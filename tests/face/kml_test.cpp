/*
 * Reads KML skins from text and files and checks the fields of the resulting kml_t, the refusals
 * and the way back to text. The reader returns an optional and fills in a message when it refuses.
 * read() is for text that must be accepted and refusal() for text that must not, and both fail the
 * test otherwise. One large skin serves the test of the fields and that of rescaling.
 */
#include "face/kml.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "face/host_keys.h"

namespace {

kml_t read(const std::string& text) {
    std::string message;
    auto kml = read_kml_text(text, message);
    EXPECT_TRUE(kml) << message << "\nin: " << text;
    // An empty kml_t after a refusal lets the caller go on, with the failure already recorded.
    return kml.value_or(kml_t{});
}

std::string refusal(const std::string& text) {
    std::string message;
    EXPECT_FALSE(read_kml_text(text, message)) << text;
    return message;
}

// Every ifpressed needs an end of its own, and the last end closes the scancode. A depth of 1
// gives "scancode 1 ifpressed 1 press 1 end end".
std::string nested(int depth) {
    std::string text = "scancode 1 ";
    for (int i = 0; i < depth; i++) text += "ifpressed 1 ";
    text += "press 1 ";
    for (int i = 0; i < depth; i++) text += "end ";
    return text + "end";
}

// Numbers come in decimal, in hex as 0x32 and in octal as @17 or 010. A plain # starts a comment,
// but lines with #@ carry settings that are read.
constexpr char skin[] = R"(# A skin with a bit of everything
GLOBAL
  title "Test" model "15c" label "T"   # comments end a line
  image "back.png"  image credit "A. Person"
  orientation "horizontal"
  color 1 1 2 3
end
paper offset 10 20 size 30 40 end
card offset 0 0 size 100 50 cardclip 1 2 3 4
#@cardscale 50
end
Lcd
  size 200 0x32 offset @17 010
  digits 11 size 10 20 offset 1 2 end
  segment 'a' scaled color 255 0 0 offset 5 6 size 7 8 end
  segment 'b' line offset 1 2 size 3 4 end
  character 'A' segment 'a' 'b' 'g' end
  character default segment 'g' end
  annunciators annunciator 2 size 5 6 offset -3 4 end end
end
switch 1 size 40 10 default 1
  position 0 offset 1 1 end
  position 1 flag 3
#@switchlabel 5 6 7 8
  end
end
button 24 type 5 size 30 20 offset 100 200 down 2 3 virtual
  onup release 24 end
  ondown ifflag 2 press 24 else setflag 2 map "KP_5" 24 end end
end
button 24 nohold end
scancode "Return" press 36 end
scancode 65 press 1 release 1 end
)";

TEST(Kml, AWholeSkin) {
    const kml_t kml = read(skin);
    EXPECT_EQ(kml.title, "Test");
    EXPECT_EQ(kml.image, "back.png");
    EXPECT_EQ(kml.image_credit, "A. Person");
    EXPECT_EQ(kml.orientation, kml_orientation::horizontal);
    EXPECT_EQ(kml.colors[1], (kml_rgb_t{1, 2, 3}));
    EXPECT_EQ(kml.paper, (kml_rect_t{10, 20, 30, 40}));
    EXPECT_EQ(kml.card_scale, 50);
    EXPECT_EQ(kml.card_clip, (std::array<int, 4>{1, 2, 3, 4}));

    EXPECT_EQ(kml.lcd_size, (kml_wh_t{200, 50}));
    // Octal both times: @17 is 8 + 7 = 15 and 010 is 8.
    EXPECT_EQ(kml.lcd_offset, (kml_xy_t{15, 8}));
    EXPECT_EQ(kml.digit_count, 11);
    EXPECT_EQ(kml.segments_image, "back.png") << "scaled segments are cut from the background";
    EXPECT_EQ(kml.segments_size, (kml_wh_t{7, 8}));
    EXPECT_EQ(kml.segments[1]->kind, kml_segment_kind::line);
    // One bit for each segment, counted from a: a, b and g are 1 + 2 + 0x40 = 0x43.
    EXPECT_EQ(kml.character_mask['A'], 0x43u);
    EXPECT_EQ(kml.default_character_mask, 0x40u);
    EXPECT_EQ(kml.annunciators[2]->offset, (kml_xy_t{-3, 4}));

    EXPECT_EQ(kml.switches[1]->default_position, 1);
    EXPECT_EQ(kml.switches[1]->positions[1]->flag, 3);
    EXPECT_EQ(kml.switches[1]->labels[1], (kml_rect_t{5, 6, 7, 8}));

    ASSERT_EQ(kml.buttons.size(), 2u) << "a repeated number makes another button";
    const kml_button_t& button = kml.buttons[0];
    EXPECT_EQ(button.number, 24);
    EXPECT_TRUE(button.is_virtual);
    ASSERT_EQ(button.ondown.size(), 1u);
    EXPECT_EQ(button.ondown[0].kind, kml_command_kind::ifflag);
    ASSERT_EQ(button.ondown[0].else_list.size(), 2u);
    // map keeps the host key's code in arg, here that of the character 5, and the number 24 in
    // arg2.
    EXPECT_EQ(button.ondown[0].else_list[1].arg, '5');
    EXPECT_EQ(button.ondown[0].else_list[1].arg2, 24);
    ASSERT_EQ(kml.scancodes.size(), 2u);
    EXPECT_EQ(kml.scancodes[0].scancode, 13);
    EXPECT_EQ(kml.scancodes[1].commands.size(), 2u);
}

TEST(Kml, RefusesFaultsWithTheirLine) {
    const struct {
        std::string text;
        std::string message;
    } cases[] = {
        {"", "1: syntax error"},
        {"global\n\nbutton 1 end end", "3: syntax error\nbutton 1 end end"},
        {"global lcdx end", "1: unknown keyword\nglobal lcdx end"},
        {"global debug -0 end", "1: invalid character\nglobal debug -0 end"},
        {"global title \"open\nend", "1: invalid character\nglobal title \"open"},
        {"global debug 2147483648 end", "1: integer out of range\nglobal debug 2147483648 end"},
        {"global color 2 0 0 0 end", "1: value 2 out of range [0, 1]\nglobal color 2 0 0 0 end"},
        {"global face \"a\" face \"b\"\nface \"c\" end", "2: more than two faces\nface \"c\" end"},
        {"global orientation \"up\" end",
         "1: orientation must be horizontal or vertical\nglobal orientation \"up\" end"},
        {"lcd offset 32768 0 offset\n32769 0 end",
         "2: value 32769 out of range [-32768, 32768]\n32769 0 end"},
        {"paper offset 4000 0\nsize 97 10 end",
         "2: value 4097 out of range [1, 4096]\nsize 97 10 end"},
        {"paper offset 0 0 size 9 9 end\npaper offset 0 0 size 9 9 end",
         "2: duplicate skin rectangle\npaper offset 0 0 size 9 9 end"},
        {"paper offset 0 0 size 9 9\n#@cardscale 5\nend",
         "3: cardscale requires a card rectangle\nend"},
        {"button 1\n#@cardscale 5\nend", "2: syntax error\n#@cardscale 5"},
        {"switch 0 position 1 flag 1 end\nposition 1 flag 1 end end",
         "2: duplicate KML definition\nposition 1 flag 1 end end"},
        {"lcd segment 'a' scaled color 1 1 1 end end",
         "1: scaled segment needs offset and size\nlcd segment 'a' scaled color 1 1 1 end end"},
        {"lcd segments sign 'r' end end",
         "1: value 114 out of range [97, 113]\nlcd segments sign 'r' end end"},
        {"button 1 outin 1 2 end", "1: OUTIN not supported\nbutton 1 outin 1 2 end"},
        {"button 1 \x1b[2J end", "1: invalid character\nbutton 1 ?[2J end"},
    };
    for (const auto& fault : cases) EXPECT_EQ(refusal(fault.text), fault.message);
    EXPECT_EQ(read(nested(64)).scancodes.size(), 1u);
    // The first 39 characters are the message up to its line break; the long source line after it
    // is left out.
    EXPECT_EQ(refusal(nested(65)).substr(0, 39), "1: conditions nested more than 64 deep\n");
}

TEST(Kml, RefusesFilesThatCannotBeRead) {
    const std::string path = std::filesystem::temp_directory_path() / "qdq_kml_test.kml";
    const std::string text = "global title \"x\" end\n";
    const auto written = [&](size_t size) {
        // The temporary stream closes at the end of the statement, so the whole file is written
        // before it is read. Spaces fill it up to size bytes, and size must not be less than the
        // text's length, or the subtraction wraps round.
        std::ofstream(path) << text << std::string(size - text.size(), ' ');
        std::string message;
        const bool read = read_kml_file(path, message).has_value();
        // Holds when exactly one is true: success, or a message that starts with the path. rfind
        // from position 0 tests the start alone.
        EXPECT_NE(read, message.rfind(path + ": ", 0) == 0) << message;
        return read;
    };
    EXPECT_TRUE(written(1 << 20));
    EXPECT_FALSE(written((1 << 20) + 1));
    std::filesystem::remove(path);
    std::string message;
    EXPECT_FALSE(read_kml_file(path, message));
    EXPECT_NE(message, "");
}

TEST(Kml, ReadsWhatWindowsWrote) {
    const std::string path = std::filesystem::temp_directory_path() / "qdq_kml_windows.kml";
    // Mixes encodings in one file: a byte order mark and a UTF-8 name next to single Windows
    // bytes, where F6 is an o with umlaut, 96 an en dash and 80 the euro sign. The closing 1A is
    // the old DOS end-of-file mark and must not cause a refusal.
    std::ofstream(path) << "\uFEFF# \xA9 1999 J\xFCrgen\r\nglobal title \"K\xF6ln \x96 \x80\"\r\n"
                           "author \"J\u00FCrgen\" end\r\n\x1A";
    std::string message;
    const auto kml = read_kml_file(path, message);
    ASSERT_TRUE(kml) << message;
    EXPECT_EQ(kml->title, "K\u00F6ln \u2013 \u20AC");
    EXPECT_EQ(kml->author, "J\u00FCrgen");
    EXPECT_EQ(refusal("global \xFC end"), "1: invalid character\nglobal \u00FC end");
    std::filesystem::remove(path);
}

TEST(Kml, RescalesWhatLiesOnThePicture) {
    kml_t kml = read(skin);
    rescale_kml_file(kml, 2);
    EXPECT_EQ(kml.paper, (kml_rect_t{20, 40, 60, 80}));
    EXPECT_EQ(kml.buttons[0].offset, (kml_xy_t{200, 400}));
    EXPECT_EQ(kml.buttons[0].down, (kml_xy_t{4, 6}));
    // The card does not lie on the picture, so its rectangle keeps its numbers.
    EXPECT_EQ(kml.card, (kml_rect_t{0, 0, 100, 50}));
}

TEST(Kml, PrintsCommandsThatReadBack) {
    // Printing and reading again must keep the tree: two commands under ifflag, and a release
    // inside the ifpressed of its else branch.
    const std::string printed =
        print_kml(read("global title \"x\" end scancode 7 ifflag 2 map 3 4 "
                       "press 5 else ifpressed 6 release 1 end end end"));
    const kml_t kml = read(printed);
    ASSERT_EQ(kml.scancodes.size(), 1u);
    const kml_command_t& command = kml.scancodes[0].commands.at(0);
    EXPECT_EQ(command.then_list.size(), 2u);
    EXPECT_EQ(command.else_list.at(0).then_list.at(0).kind, kml_command_kind::release);
}

TEST(HostKeys, Names) {
    // A name that is not known gives 0. Case matters, as tab shows, and the function keys end at
    // F12.
    const struct {
        const char* name;
        int code;
    } cases[] = {{"a", 'a'},    {"F12", 4108},    {"F13", 0}, {"F0", 0},
                 {"KP_5", '5'}, {"KP_Enter", 13}, {"tab", 0}, {"Tab", 9}};
    for (const auto& key : cases) EXPECT_EQ(get_scancode_from_name(key.name), key.code) << key.name;
}

}  // namespace
