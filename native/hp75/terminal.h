// The terminal behind the HP-75's video interface: a screen of characters over a longer buffer,
// with escape sequences. A line that was filled to its end goes on in the next one.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

class hp75_terminal {
public:
    static constexpr int most_columns = 132, most_rows = 66;

    hp75_terminal() : hp75_terminal(80, 24) {}
    hp75_terminal(int columns, int rows);

    void put(uint8_t character);
    void resize(int columns, int rows);  // keeps what fits
    void clear();
    void reset_modes();

    struct {
        int columns = 0, rows = 0;
        int top = 0;  // the line of the buffer in the first row
        int lines = 0;
        int cursor_column = 0, cursor_row = 0;
        bool cursor_shown = true;
        bool insert_cursor = false;
        bool wrap_pending = false;  // the cursor has just gone to a new line by itself
        int escape = 0;             // 1 after ESC, 2 and 3 in the cursor's address
        int escape_column = 0;
        bool insert_mode = false;
        bool display_functions = false;  // control characters are shown
        bool control_shown = false;
        bool eight_bit = false;
        bool alternate = false;
    } now;
    unsigned changes = 0;

    uint8_t at(int column, int row) const {
        return text_[static_cast<size_t>((now.top + row) * now.columns + column)];
    }

    std::vector<uint8_t> save() const;
    bool load(std::span<const uint8_t> block);  // false, and nothing changed, when it is damaged

private:
    std::vector<uint8_t> text_;       // line after line
    std::vector<uint8_t> continued_;  // a line goes on in the next one

    uint8_t* line(int number) { return &text_[static_cast<size_t>(number * now.columns)]; }
    int cursor_line() const { return now.top + now.cursor_row; }
    int last_of_logical(int line) const;
    bool is_blank(int line);
    void blank(int line, int from_column = 0);
    void insert_line(int before);
    void delete_lines(int first, int count = 1);
    void set_screen(int columns, int rows);
    void next_row();
    void left();
    void right();
    void line_feed();
    void print(uint8_t character);
    void overwrite(uint8_t character);
    void insert(uint8_t character);
    bool make_room(int& line, int& last, int& landing);
    void delete_character();
    void clear_logical_line();
    void clear_screen_below();
    void escape_sequence(uint8_t character);
    void address_cursor(uint8_t row);
};
