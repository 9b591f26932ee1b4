/*
 * Collects what the HP-75 shows from its LCD cells and from the operating system's variables,
 * which it only peeks at. hp75_get_display() takes the 32 cells, the line of 96 and the positions
 * in it; hp75_get_wide_line() builds on that and joins the prompt to a longer stretch of the line.
 * Without a ROM or in deep sleep both leave the variables alone and give just the LCD, which is
 * blank or holds the ROM message.
 */
#include "hp75/display.h"

#include <algorithm>

#include "hp75/memory.h"

namespace {

// The operating system's variables.
constexpr uint16_t buffer = 0x82E6, cursor_pointer = 0x82E2, window_pointer = 0x82E4;
constexpr uint16_t cursor_shown = 0x82DC, cursor_inserts = 0x82DB;
constexpr uint16_t annunciator_byte = 0x834B, free_columns = 0x8450;
constexpr int line_length = 96, screen_columns = 80, lcd_columns = 32;

uint8_t at(const hp75_machine& m, uint16_t address) { return *hp75_peek(m, address); }
// The variable holds an address, and the result is an index into the line: 0x82F0 gives 10. It can
// be negative or beyond 95, so it must be checked or clamped before use.
int place(const hp75_machine& m, uint16_t pointer) { return hp75_peek_word(m, pointer) - buffer; }

}  // namespace

hp75_display hp75_get_display(const hp75_machine& m) {
    hp75_display shown;
    if (!m.memory.rom_loaded || m.deep_sleep) {
        shown.lcd.fill(' ');
        if (!m.memory.rom_loaded)
            std::ranges::copy(m.rom_message.substr(0, shown.lcd.size()), shown.lcd.begin());
        return shown;
    }
    for (size_t n = 0; n < shown.line.size(); ++n)
        shown.line[n] = at(m, static_cast<uint16_t>(buffer + n));
    const int window = place(m, window_pointer);
    // The last window that still fits begins at 96 - 32 = 64.
    shown.window = window >= 0 && window <= line_length - lcd_columns ? window : 0;
    std::copy_n(m.lcd.begin(), shown.lcd.size(), shown.lcd.begin());
    const int cursor = place(m, cursor_pointer) - shown.window;
    if (at(m, cursor_shown) && cursor >= 0 && cursor < lcd_columns) shown.cursor = cursor;
    shown.insert_cursor = at(m, cursor_shown) && at(m, cursor_inserts);
    shown.annunciators = at(m, annunciator_byte);
    shown.running = !m.light_sleep;
    return shown;
}

hp75_wide_line hp75_get_wide_line(const hp75_machine& m, int start) {
    const hp75_display shown = hp75_get_display(m);
    if (!m.memory.rom_loaded || m.deep_sleep)
        return {std::string(shown.lcd.begin(), shown.lcd.end()), -1, 0};
    const int free = at(m, free_columns);
    // With 72 free columns the prompt takes 8 and the limit is (72 - 2) / 2 = 35.
    int prompt = screen_columns - free, limit = 39;
    if (prompt > lcd_columns) {
        prompt = lcd_columns;
        limit = 23;
    } else if (prompt > 0) {
        limit = (free - 2) / 2;
    }
    prompt = std::max(prompt, 0);
    const int cursor = std::clamp(place(m, cursor_pointer), 0, line_length - 1);
    int end = line_length;
    if (cursor < limit) {
        start = 0;
        end = screen_columns - 1;
    } else if (cursor < start) {
        start = cursor;
    } else {
        // This puts the cursor in column 78: without a prompt, a cursor at 85 moves the start to
        // 7.
        if (start + 78 - prompt < cursor) start = prompt + cursor - 78;
        // At a start of 16 the end is 95; further on the line's own end limits the text.
        if (start <= 16) end = start + screen_columns - 1;
    }
    hp75_wide_line wide{std::string(shown.lcd.begin(), shown.lcd.begin() + prompt), -1, start};
    for (int n = start; n < std::min(end, line_length) && shown.line[static_cast<size_t>(n)]; ++n)
        wide.text += static_cast<char>(shown.line[static_cast<size_t>(n)]);
    if (at(m, cursor_shown)) wide.cursor = cursor - start + prompt;
    return wide;
}
