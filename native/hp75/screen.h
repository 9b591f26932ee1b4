// The HP-75's screen: a grid of characters, painted cell by cell. It shows the rows of a terminal,
// hints for the keys, and the machine's own line, or that line alone.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "face/shapes.h"
#include "hp75/screen_fonts.h"
#include "hp75/terminal.h"
#include "paint/picture.h"

struct hp75_screen_cell {
    uint8_t code = ' ';
    hp75_sign sign = hp75_sign::screen;
    enum Ink : uint8_t { terminal, hint, line } ink = terminal;
    bool inverse = false;
    bool underlined = false;
    bool operator==(const hp75_screen_cell&) const = default;
};
using hp75_screen_cells = std::vector<hp75_screen_cell>;  // row after row

// Rows of cells, as long as the screen is wide.
void hp75_add_terminal(hp75_screen_cells&, int columns, int rows, const hp75_terminal*,
                       bool cursor_lit);
void hp75_add_hint(hp75_screen_cells&, int columns, const std::string& text);
struct hp75_screen_line {
    std::string text;  // in the LCD's characters; bit 7: underlined
    int cursor = -1;
    bool inserts = false;
};
void hp75_add_line(hp75_screen_cells&, int columns, const hp75_screen_line&, bool cursor_lit);

class hp75_screen {
public:
    struct Layout {
        qd_rect box;
        int columns = 0, rows = 0;
        int font = 0;  // of hp75_screen_fonts()
        uint32_t background = 0xFF191A1E, foreground = 0xFFE7DCC2;
        uint32_t line_background = 0;  // 0: the face's own glass
        uint32_t line_foreground = 0xFF000000;
        bool operator==(const Layout&) const = default;
    };

    const Layout& layout() const { return layout_; }
    // The parts of the picture that look different from now on.
    std::vector<qd_rect> show(const Layout&, hp75_screen_cells);
    void paint(const Canvas& picture, const qd_rect& part);

private:
    struct Colours {
        uint32_t paper, ink;
    };
    qd_rect place(int column, int row) const;
    Colours colours_of(const hp75_screen_cell&) const;
    const std::vector<uint8_t>& drawn(const hp75_screen_cell&, int width, int height);

    Layout layout_;
    hp75_screen_cells cells_;
    std::unordered_map<uint64_t, std::vector<uint8_t>> drawn_;  // characters, by what and how large
};
