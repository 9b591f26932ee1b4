// What programs write to the video interface, and the screen that follows from it.
#include "hp75/terminal.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "hp75/video.h"

namespace {

// Feeds bytes to the terminal and compares the screen that follows, written as text with a slash
// between rows. row() drops trailing blanks and screen() trailing empty rows, so an empty screen
// is an empty string. A table covers single sequences, and a random run checks the limits that the
// cursor and the lines must keep. Hp75Video then sends HP-IL frames to the device around the
// terminal, where earlier frames decide what becomes of a byte.
std::string row(const hp75_terminal& t, int number) {
    std::string text;
    for (int n = 0; n < t.now.columns; ++n) text += static_cast<char>(t.at(n, number));
    return text.substr(0, text.find_last_not_of(' ') + 1);
}

std::string screen(const hp75_terminal& t) {
    std::string text;
    for (int n = 0; n < t.now.rows; ++n) text += row(t, n) + "/";
    return text.substr(0, text.find_last_not_of('/') + 1);
}

void write(hp75_terminal& t, std::string_view text) {
    // char may be signed; the cast keeps bytes from 80h up positive.
    for (const char c : text) t.put(static_cast<uint8_t>(c));
}

// On a screen of five columns and three rows; ^ is ESC.
TEST(Hp75Terminal, ShowsWhatProgramsWrite) {
    // 304 characters make 60 lines of five and one of four. The first ! can use the last free
    // cell, and the second must go in without one.
    const std::string endless = std::string(304, 'x') + "^H^N!!";  // fills the buffer
    // The 60 steps have to stop at the last line. If they were all counted, 45 steps back would
    // not reach the top again.
    std::string scrolled = "ab";  // further down than there are lines, and up all of them
    for (int n = 0; n < 60; ++n) scrolled += "^S";
    for (int n = 0; n < 45; ++n) scrolled += "^T";
    // The views point into endless and scrolled, so those must be named strings that outlive the
    // table. After ^% comes the column, then the row: 4 and 2 are the last cell, where the x makes
    // the screen move up, while column 5 does not exist and the x lands at the top left.
    struct {
        std::string_view written, shown;
        int column, row;
    } cases[] = {
        {"ab\r\ncd", "ab/cd", 2, 1},
        {"abcde\r\nf", "abcde/f", 1, 1},  // the line that was full needs no other new one
        {"abcdef\r\ng", "abcde/f/g", 1, 2},
        {"1\r\n2\r\n3\r\n4", "2/3/4", 1, 2},
        {"abc\bX", "abX", 3, 0},
        {"^D", "", 0, 0},
        {"^%\x04\x02x", "/    x", 0, 2},  // and the screen moved up for the next line
        {"^%\x05\x01x", "x", 1, 0},
        {"abcde^H^PX", "Xcde", 1, 0},
        {"abcdefg^H^K", "", 0, 0},
        {"ab\r\ncd\r\nef^A^A^J", "ab", 2, 0},
        {"ab\r\ncd^H^L", "/ab/cd", 0, 0},
        {"ab\r\ncd^H^M", "cd", 0, 0},
        {"abc^H^NXY^RZ", "XYZbc", 3, 0},
        {"abcde^H^NX", "Xabcd/e", 1, 0},  // the line grows into the next one
        {"1\r\n2\r\nabcde^D^NX", "2/abcdX/e", 0, 2},
        {endless, "!!xxx/xxxxx/xxxxx", 2, 0},
        {scrolled, "ab", 2, 0},
        {"^Y\x01^Z\x02", "\x01\x1BZ", 3, 0},
        {"\x01\x02\x80", "", 0, 0},
        {"ab^E", "", 0, 0},
    };
    for (const auto& c : cases) {
        hp75_terminal t(5, 3);
        std::string text(c.written);
        std::ranges::replace(text, '^', '\x1B');
        write(t, text);
        EXPECT_EQ(screen(t), c.shown) << c.written;
        EXPECT_EQ(t.now.cursor_column, c.column) << c.written;
        EXPECT_EQ(t.now.cursor_row, c.row) << c.written;
    }
}

TEST(Hp75Terminal, KeepsTheLeftPartWhenItShrinks) {
    hp75_terminal t(80, 24);
    write(t, std::string(50, 'x') + "\r\nend");
    t.resize(40, 20);
    EXPECT_EQ(row(t, 0), std::string(40, 'x'));
    // The ten characters beyond column 40 are cut off. If they wrapped, "end" would be a row
    // further down.
    EXPECT_EQ(row(t, 1), "end");
    // 200 columns are too many, and the request leaves the 40 in place.
    t.resize(200, 20);
    EXPECT_EQ(t.now.columns, 40);
}

// Whatever is written, on whatever screen, the terminal stays whole, and its saved block is one.
TEST(Hp75Terminal, SurvivesAnything) {
    std::mt19937 random(75);
    // ESC is in here four times so that sequences come up often; about one byte in nine is
    // arbitrary instead.
    const std::string common = "ABCDEHJKLMNOPQRSTYZ[]ehjk%\x1B\x1B\x1B\x1B\r\n\b    xxxxxxxx";
    for (int run = 0; run < 60; ++run) {
        hp75_terminal t(static_cast<int>(1 + random() % 132), static_cast<int>(1 + random() % 66));
        for (int n = 0; n < 3000; ++n) {
            t.put(static_cast<uint8_t>(random() % 9 ? common[random() % common.size()] : random()));
            if (random() % 500 == 0)
                t.resize(static_cast<int>(1 + random() % 132), static_cast<int>(1 + random() % 66));
            ASSERT_LT(t.now.cursor_column, t.now.columns);
            ASSERT_GE(t.now.cursor_row, 0);
            ASSERT_LT(t.now.cursor_row, t.now.rows);
            // The rows on the screen must lie within the lines that the terminal holds.
            ASSERT_LE(t.now.top + t.now.rows, t.now.lines);
        }
        auto block = t.save();
        hp75_terminal other;
        ASSERT_TRUE(other.load(block));
        EXPECT_EQ(screen(other), screen(t));
        block.pop_back();
        EXPECT_FALSE(other.load(block));
    }
}

struct Hp75Video : testing::Test {
    hp75_video video{80, 24};

    // Each byte is sent back to the device to get the next one, as a frame goes round the loop.
    // Frames from 400h up are not data, and 540 ends an answer that came back whole.
    std::string ask(uint16_t question) {
        std::string answer;
        uint16_t frame = video.frame(question);
        for (; frame < 0x400; frame = video.frame(frame)) answer += static_cast<char>(frame);
        EXPECT_EQ(frame, 0x540);
        return answer;
    }
};

TEST_F(Hp75Video, TakesAnAddressAndAnswers) {
    EXPECT_EQ(video.frame(0x49A), 0x49A);
    // 581 offers address 1; the device takes it and passes on 582 for the next one. When 582 comes
    // it has an address already and lets the frame through unchanged.
    EXPECT_EQ(video.frame(0x581), 0x582);
    EXPECT_EQ(video.frame(0x582), 0x582) << "it has one";
    // This makes device 1 the talker, which the questions below are put to.
    video.frame(0x441);
    EXPECT_EQ(ask(0x562), "MC00701A\r\n");
    EXPECT_EQ(ask(0x563), "\x32");
    EXPECT_EQ(ask(0x561), std::string("\x80\0", 2));
    EXPECT_EQ(video.frame(0x562), 'M');
    EXPECT_EQ(video.frame('N'), 0x541) << "the byte was damaged on its way";
}

TEST_F(Hp75Video, PrintsWhatItIsSentAsAListener) {
    video.frame(0x581);
    // The device is not a listener until 421 arrives, so this letter is not printed.
    video.frame('a');
    video.frame(0x421);
    for (const char c : std::string("b\x1B]c")) video.frame(static_cast<uint16_t>(c));
    // ESC ] has cleared the b away and switched to 40 columns.
    EXPECT_EQ(row(video.terminal, 0), "c");
    EXPECT_EQ(video.terminal.now.columns, 40);

    hp75_video restored;
    ASSERT_TRUE(restored.load(video.save()));
    // This prints without another 421, so the saved block holds the role of listener as well as
    // the screen.
    restored.frame('d');
    EXPECT_EQ(row(restored.terminal, 0), "cd");
    restored.frame(0x414);
    EXPECT_EQ(restored.terminal.now.columns, 80);
    EXPECT_EQ(row(restored.terminal, 0), "");
}

}  // namespace
