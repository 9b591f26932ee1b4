/*
 * Turns a stream of bytes into a screen of text, with a cursor, escape sequences and lines that
 * scroll out of view. Bytes enter through put, which prints them, obeys them or collects them as
 * parts of a sequence, depending on the state in now. The text lies in a buffer of lines, of which
 * the screen shows those from now.top on. text_ and continued_ describe the same lines and must be
 * shifted together. Lines joined by continued_ form a logical line, which inserting and deleting
 * characters treat as one.
 */
#include "hp75/terminal.h"

#include <algorithm>
#include <type_traits>

namespace {

constexpr uint8_t space = ' ', backspace = 8, line_feed_code = 10, carriage_return = 13, esc = 27;
constexpr int standard_rows = 24, scroll_back = 24, most_lines = 90;
constexpr uint32_t block_version = 1;
// The version and the 16 fields of each_field, four bytes each, so 68 bytes come before the text.
constexpr size_t block_words = 17;

// 24 rows give 48 lines, and so do 20; the largest screen, 66 rows, gives 90, which is most_lines.
int lines_for(int rows) { return std::max(rows, standard_rows) + scroll_back; }

bool fits_screen(int columns, int rows) {
    return columns >= 1 && columns <= hp75_terminal::most_columns && rows >= 1 &&
           rows <= hp75_terminal::most_rows;
}

bool prints(uint8_t c, bool eight_bit) {
    constexpr uint8_t graphic = 0x1C;
    if ((c >= space && c < 0x7F) || c == 0xFF || c == graphic) return true;
    // The two modes differ only in 0x80 to 0x9F, which print with eight bits and are dropped
    // otherwise: 0x85 & 0x60 is 0.
    return eight_bit ? c >= 0x7F : c & 0x60;
}

}  // namespace

hp75_terminal::hp75_terminal(int columns, int rows) {
    set_screen(std::clamp(columns, 1, most_columns), std::clamp(rows, 1, most_rows));
}

// The sizes must be set before clear, which allocates the buffer by them. The text is lost, unlike
// in resize.
void hp75_terminal::set_screen(int columns, int rows) {
    now.columns = columns;
    now.rows = rows;
    now.lines = lines_for(rows);
    clear();
}

// The size stays, and so do the modes that reset_modes ends. Only here does control_shown go back
// to false while the terminal runs.
void hp75_terminal::clear() {
    text_.assign(static_cast<size_t>(now.lines * now.columns), space);
    continued_.assign(static_cast<size_t>(now.lines), 0);
    now.top = now.cursor_column = now.cursor_row = now.escape = 0;
    now.cursor_shown = true;
    now.insert_cursor = now.wrap_pending = now.control_shown = false;
    ++changes;
}

void hp75_terminal::reset_modes() {
    now.insert_mode = now.display_functions = now.eight_bit = now.alternate = false;
}

// --- Lines of the buffer

int hp75_terminal::last_of_logical(int line) const {
    while (line + 1 < now.lines && continued_[static_cast<size_t>(line)]) ++line;
    return line;
}

bool hp75_terminal::is_blank(int number) {
    const uint8_t* at = line(number);
    return std::all_of(at, at + now.columns, [](uint8_t c) { return c == space; });
}

// The flag goes even if only a part is blanked, since a line with a blank end no longer runs into
// the next.
void hp75_terminal::blank(int number, int from_column) {
    std::fill(line(number) + from_column, line(number) + now.columns, space);
    continued_[static_cast<size_t>(number)] = 0;
}

// The last line of the buffer is lost.
void hp75_terminal::insert_line(int before) {
    // For a moment the buffer is one line too long; the resize then cuts off the last one.
    text_.insert(text_.begin() + before * now.columns, static_cast<size_t>(now.columns), space);
    text_.resize(static_cast<size_t>(now.lines * now.columns));
    continued_.insert(continued_.begin() + before, 0);
    continued_.pop_back();
}

// Blank ones come in at the end.
void hp75_terminal::delete_lines(int first, int count) {
    // The flag of the line before the first deleted one stays as it was, so a caller that removes
    // the end of a logical line has to clear it.
    text_.erase(text_.begin() + first * now.columns, text_.begin() + (first + count) * now.columns);
    text_.resize(static_cast<size_t>(now.lines * now.columns), space);
    continued_.erase(continued_.begin() + first, continued_.begin() + first + count);
    continued_.resize(static_cast<size_t>(now.lines));
}

// --- The cursor

// Below the last row the view moves on, or else the whole buffer moves up.
void hp75_terminal::next_row() {
    if (now.cursor_row + 1 < now.rows) {
        ++now.cursor_row;
        return;
    }
    if (now.top + now.rows < now.lines)
        ++now.top;
    else
        delete_lines(0);
    // Old text can be here when the view had been moved up by ESC T and now comes down again.
    blank(cursor_line());
}

// From the first column it goes to the end of the row above, and in the top left corner it stays.
void hp75_terminal::left() {
    if (now.cursor_column > 0) {
        --now.cursor_column;
    } else if (now.cursor_row > 0) {
        --now.cursor_row;
        now.cursor_column = now.columns - 1;
    }
}

void hp75_terminal::right() {
    if (++now.cursor_column < now.columns) return;
    now.cursor_column = 0;
    // From the end of the last row the cursor goes to the first one; nothing scrolls.
    now.cursor_row = (now.cursor_row + 1) % now.rows;
}

void hp75_terminal::line_feed() {
    // A full line has already moved the cursor down, so the line feed behind it must not do so
    // again. In 80 columns, 80 characters with CR and LF take one row and leave no empty one.
    if (!now.wrap_pending) next_row();
    // The sender has ended the line above, so it does not go on here even if it was filled.
    if (cursor_line() > 0) continued_[static_cast<size_t>(cursor_line() - 1)] = 0;
    now.wrap_pending = false;
}

void hp75_terminal::address_cursor(uint8_t row) {
    now.escape = 0;
    // Column and row count from 0 without an offset. If either is outside the screen, the cursor
    // stays where it was.
    if (now.escape_column >= now.columns || row >= now.rows) return;
    now.cursor_column = now.escape_column;
    now.cursor_row = row;
}

// --- Printing

void hp75_terminal::print(uint8_t c) { now.insert_mode ? insert(c) : overwrite(c); }

void hp75_terminal::overwrite(uint8_t c) {
    line(cursor_line())[now.cursor_column] = c;
    now.wrap_pending = ++now.cursor_column == now.columns;
    if (!now.wrap_pending) return;
    // This has to come before next_row, which changes the cursor's line and can move the whole
    // buffer up.
    continued_[static_cast<size_t>(cursor_line())] = 1;
    now.cursor_column = 0;
    next_row();
}

// Makes sure that the logical line has a free place at its end, and that the line where the cursor
// lands is on the screen. All of them can move up for it. False: the buffer is too short.
bool hp75_terminal::make_room(int& at, int& last, int& landing) {
    // A new line is needed if the last column is taken, as its character would be pushed out, or
    // if the cursor would land behind the logical line.
    const bool grows = line(last)[now.columns - 1] != space || landing > last;
    if (grows && last + 1 == now.lines) {
        // Giving up the first line would destroy the one with the cursor, so the character is
        // dropped instead.
        if (at == 0) return false;
        // The text moves up by one line, and the view goes with it unless it is already at the end
        // of the buffer.
        if (now.top + now.rows < now.lines) now.top = std::max(now.top - 1, 0);
        delete_lines(0);
        --at;
        --last;
        --landing;
        // With the cursor in the first row, its line can now be above the view, which has to go
        // back to it.
        now.top = std::min(now.top, landing);
    }
    const int below = now.top + now.rows;
    // Scrolls by one row if the cursor would land below the screen, or to show the line that is
    // added there. The first condition keeps the cursor's row from leaving at the top.
    if (landing > now.top &&
        (landing == below || (grows && last + 1 == below && below < now.lines)))
        ++now.top;
    if (!grows) return true;
    continued_[static_cast<size_t>(last)] = 1;
    insert_line(++last);
    return true;
}

void hp75_terminal::insert(uint8_t c) {
    now.wrap_pending = false;
    const bool at_end = now.cursor_column == now.columns - 1;
    int at = cursor_line(), last = last_of_logical(at), landing = at + at_end;
    if (!make_room(at, last, landing)) return;
    // Only now can the pointer be taken: make_room may change the line's number and move the text
    // in memory.
    uint8_t* place = line(at) + now.cursor_column;
    // The last place is blank after make_room, so nothing is lost when all behind the cursor moves
    // on by one, across the ends of lines too.
    std::copy_backward(place, line(last) + now.columns - 1, line(last) + now.columns);
    *place = c;
    now.cursor_column = (now.cursor_column + 1) % now.columns;
    // The view may have moved, so the row is worked out from the line of the buffer.
    now.cursor_row = landing - now.top;
}

void hp75_terminal::delete_character() {
    const int at = cursor_line();
    int last = last_of_logical(at);
    uint8_t *place = line(at) + now.cursor_column, *end = line(last) + now.columns;
    // Characters come back from the following lines of the logical line, not only from the
    // cursor's own.
    std::copy(place + 1, end, place);
    end[-1] = space;
    // Lines that have become empty at the end are taken out, and the text below moves up. The
    // cursor's own line stays even if it is blank.
    for (; last > at && is_blank(last); --last) {
        delete_lines(last);
        continued_[static_cast<size_t>(last - 1)] = 0;
    }
}

void hp75_terminal::clear_logical_line() {
    // The end must be found first, because blank clears the flag that leads to it.
    const int at = cursor_line(), last = last_of_logical(at);
    blank(at, now.cursor_column);
    delete_lines(at + 1, last - at);
}

void hp75_terminal::clear_screen_below() {
    blank(cursor_line(), now.cursor_column);
    // Lines of the buffer below the screen keep their text.
    for (int row = now.cursor_row + 1; row < now.rows; ++row) blank(now.top + row);
}

// --- Characters that come in

void hp75_terminal::escape_sequence(uint8_t c) {
    // After a sequence the cursor no longer counts as just wrapped, so a line feed moves it down
    // again.
    now.wrap_pending = false;
    // Sequences end with this character unless a case sets another state, as the cursor's address
    // does.
    now.escape = 0;
    switch (c) {
        case '%':
            now.escape = 2;
            return;
        case '/':
        case '=':
            now.alternate = c == '=';
            return;
        case '<':
        case '>':
            now.cursor_shown = c == '>';
            return;
        case 'A':
            now.cursor_row = std::max(now.cursor_row - 1, 0);
            return;
        case 'B':
            now.cursor_row = std::min(now.cursor_row + 1, now.rows - 1);
            return;
        case 'C':
            return right();
        case 'D':
            return left();
        case 'E':
            return clear();
        case 'h':
            // This one also shows the beginning of the buffer, while H stays within the present
            // view.
            now.top = 0;
            [[fallthrough]];
        case 'H':
            now.cursor_column = now.cursor_row = 0;
            return;
        case 'J':
            return clear_screen_below();
        case 'K':
            return clear_logical_line();
        case 'L':
            return insert_line(cursor_line());
        case 'M':
            return delete_lines(cursor_line());
        case 'N':
        case 'R':
            // N and R switch both the mode and the cursor's shape; Q changes the shape alone, and
            // characters still overwrite.
            now.insert_mode = now.insert_cursor = c == 'N';
            return;
        case 'Q':
            now.insert_cursor = true;
            return;
        case 'O':
        case 'P':
            return delete_character();
        case 'S':
            // The cursor keeps its row on the screen, so it comes to stand on another line of the
            // buffer.
            now.top = std::min(now.top + 1, now.lines - now.rows);
            return;
        case 'T':
            now.top = std::max(now.top - 1, 0);
            return;
        case 'Y':
        case 'Z':
            now.display_functions = c == 'Y';
            return;
        case '[':
            return set_screen(80, standard_rows);
        case ']':
            return set_screen(40, 20);
        case 'e':
            reset_modes();
            return set_screen(80, standard_rows);
        case 'j':
        case 'k':
            now.eight_bit = c == 'j';
            return;
        default:
            return;
    }
}

void hp75_terminal::put(uint8_t c) {
    // In this mode control characters are printed and not obeyed, line feeds and sequences
    // included. Only ESC Z still works and ends it, and both of its characters are printed too.
    if (now.display_functions) {
        if (c == 0) return;
        if (!(c & 0x60)) now.control_shown = true;
        if (now.escape == 1 && c == 'Z') now.display_functions = false;
        print(c);
        now.escape = c == esc;
    } else if (now.escape == 1) {
        escape_sequence(c);
    } else if (now.escape == 2) {
        now.escape_column = c;
        now.escape = 3;
    } else if (now.escape == 3) {
        address_cursor(c);
    } else if (c == backspace) {
        left();
        now.wrap_pending = false;
    } else if (c == carriage_return) {
        // wrap_pending stays set here, because line_feed needs it for the CR and LF behind a full
        // line.
        now.cursor_column = 0;
    } else if (c == line_feed_code) {
        line_feed();
    } else if (c == esc) {
        now.escape = 1;
    } else if (prints(c, now.eight_bit)) {
        print(c);
    } else {
        // A character without effect does not count as a change.
        return;
    }
    ++changes;
}

// --- Other sizes, and saved states

void hp75_terminal::resize(int columns, int rows) {
    if (!fits_screen(columns, rows) || (columns == now.columns && rows == now.rows)) return;
    // The old lines are copied from here once the members have their new sizes.
    const hp75_terminal old = *this;
    now.columns = columns;
    now.rows = rows;
    now.lines = lines_for(rows);
    now.top = std::min(old.now.top, now.lines - rows);
    text_.assign(static_cast<size_t>(now.lines * columns), space);
    continued_.assign(static_cast<size_t>(now.lines), 0);
    // If the view cannot begin as far down as before, the oldest lines are left out. From 20 rows
    // with top 28 to 24 rows, top becomes 24 and first is 4, so the same text stays in the first
    // row. Lines below the old view are not kept.
    const int first = old.now.top - now.top, count = now.top + std::min(rows, old.now.rows);
    const int width = std::min(columns, old.now.columns);
    for (int n = 0; n < count; ++n) {
        const auto from = old.text_.begin() + (first + n) * old.now.columns;
        std::copy(from, from + width, line(n));
        // With another width the rows are cut or padded, and the old joins no longer hold.
        if (columns == old.now.columns)
            continued_[static_cast<size_t>(n)] = old.continued_[static_cast<size_t>(first + n)];
    }
    now.cursor_column = std::min(now.cursor_column, columns - 1);
    now.cursor_row = std::min(now.cursor_row, rows - 1);
    now.wrap_pending = false;
    now.escape = 0;
    ++changes;
}

namespace {

// The fields of a saved block, in its order.
template <class State, class Visit>
void each_field(State& s, Visit visit) {
    // save and load both go through this list, so their order cannot differ. A change here also
    // changes block_words and the meaning of saved blocks.
    visit(s.columns);
    visit(s.rows);
    visit(s.top);
    visit(s.lines);
    visit(s.cursor_column);
    visit(s.cursor_row);
    visit(s.cursor_shown);
    visit(s.insert_cursor);
    visit(s.wrap_pending);
    visit(s.escape);
    visit(s.escape_column);
    visit(s.insert_mode);
    visit(s.display_functions);
    visit(s.control_shown);
    visit(s.eight_bit);
    visit(s.alternate);
}

}  // namespace

std::vector<uint8_t> hp75_terminal::save() const {
    std::vector<uint8_t> block;
    // The lowest byte comes first, and a bool takes four bytes as well.
    const auto word = [&](auto value) {
        for (int n = 0; n < 4; ++n)
            block.push_back(static_cast<uint8_t>(static_cast<uint32_t>(value) >> 8 * n));
    };
    word(block_version);
    each_field(now, word);
    block.insert(block.end(), text_.begin(), text_.end());
    block.insert(block.end(), continued_.begin(), continued_.end());
    return block;
}

bool hp75_terminal::load(std::span<const uint8_t> block) {
    // Enough for the version and all fields, so word needs no check of its own.
    if (block.size() < 4 * block_words) return false;
    size_t at = 0;
    const auto word = [&] {
        uint32_t value = 0;
        for (int n = 0; n < 4; ++n) value |= static_cast<uint32_t>(block[at++]) << 8 * n;
        return value;
    };
    if (word() != block_version) return false;
    // Fields are read into a copy, which replaces now only after all checks.
    auto read = now;
    bool too_large = false;
    each_field(read, [&](auto& field) {
        using type = std::remove_reference_t<decltype(field)>;
        const uint32_t value = word();
        // Larger values could turn negative as an int and pass the upper limits below.
        if (!std::is_same_v<type, bool> && value > 0xFFFF) too_large = true;
        field = static_cast<type>(value);
    });
    // Each line has its characters and one flag: 48 lines of 80 columns take 3888 bytes.
    const auto size = static_cast<size_t>(read.lines) * static_cast<size_t>(read.columns + 1);
    if (too_large || !fits_screen(read.columns, read.rows) || read.lines < read.rows ||
        read.lines > most_lines || read.top > read.lines - read.rows ||
        read.cursor_column >= read.columns || read.cursor_row >= read.rows || read.escape > 3 ||
        read.escape_column > 0xFF || block.size() != at + size)
        return false;
    now = read;
    const auto text = block.subspan(at, static_cast<size_t>(read.lines * read.columns));
    text_.assign(text.begin(), text.end());
    const auto flags = block.subspan(at + text.size());
    continued_.assign(flags.begin(), flags.end());
    ++changes;
    return true;
}
