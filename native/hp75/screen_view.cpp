/*
 * Gathers what the calculator's display is to show and gives it to an hp75_screen. At each call
 * hp75_screen_changed() builds the layout and the cells anew from the skin, the settings and the
 * machine, and hp75_screen_paint() then draws what that call left in the view. The chosen size,
 * the hints, the cursor's time and the start of a wide line stay in an Hp75View attached to the
 * app, while the font is a setting. hp75_blink() moves the time on, and the cursor's phase is
 * worked out from it.
 */
#include "hp75/screen_view.h"

#include <algorithm>
#include <cmath>

#include "core/app.h"
#include "core/settings.h"
#include "display/pixel_boxes.h"
#include "hp75/capricorn.h"
#include "hp75/keyboard.h"
#include "hp75/loop.h"

namespace {

constexpr int lcd_columns = 32, wide = 80;

struct Hp75View {
    hp75_screen_size chosen;  // 0 x 0: the standard
    bool hints = false;
    double time = 0;     // for the cursor
    int line_start = 0;  // of what a wide line shows
    hp75_screen screen;
};

constexpr double blink_time = 0.5;  // the cursor is lit, and then dark, for so long
// At 0.7 s the remainder is 0.7, so the cursor is dark; at 1.2 s it is 0.2, and the cursor is lit
// again.
bool cursor_lit(const Hp75View& view) { return std::fmod(view.time, 2 * blink_time) < blink_time; }

int lcd_font() { return static_cast<int>(hp75_screen_fonts().size()) - 1; }

// What the function keys do, as the face has it, in one row or two.
std::vector<std::string> hints(const qdq_app& app, int columns) {
    std::vector<std::string> texts;
    // The number rises only for codes that are kept, so 131 is F4 and 136 is F5; eleven labels
    // come out, up to F11. A key that the skin lacks or leaves unnamed shows its number alone.
    for (int code = 128, number = 1; code <= 142; ++code) {
        if (code >= 132 && code <= 135) continue;  // the arrows
        const int key = hp75_key_of(code);
        const auto& keys = app.skin.keys.keys();
        const auto found = std::ranges::find(keys, key, &keymap_key::code);
        const std::string name = found == keys.end() ? std::string() : found->name;
        texts.push_back("F" + std::to_string(number++) + (name.empty() ? "" : " " + name));
    }
    const auto join = [&](size_t first, size_t last) {
        std::string row;
        for (size_t n = first; n < last; ++n) row += (n > first ? "  " : "") + texts[n];
        return row;
    };
    std::string all = join(0, texts.size());
    // Even without names the eleven labels and their gaps take 24 + 20 = 44 characters, so 40
    // columns need two rows. These get five and six labels and are not measured again.
    if (static_cast<int>(all.size()) <= columns) return {all};
    return {join(0, texts.size() / 2), join(texts.size() / 2, texts.size())};
}

// Annunciators stand above or below the characters.
qd_rect glass_of(const qdq_app& app) {
    const auto& layout = app.view.shown.build.layout;
    const kml_t& skin = app.skin.kml;
    qd_rect box{skin.lcd_offset.x, skin.lcd_offset.y, skin.lcd_size.w, skin.lcd_size.h};
    if (!layout.matrix_box.empty()) box = layout.matrix_box;
    int top = box.y, bottom = box.bottom();
    for (const auto& one : layout.annunciators) {
        // Annunciators are placed relative to the display's rectangle, the box is not: the origin
        // has to be added before the two are compared.
        const int above = layout.display_rect.y + one.rect.y, below = above + one.rect.h;
        // Compares the middles, both doubled to stay in whole numbers. In a box from 100 to 160,
        // an annunciator from 100 to 110 gives 210 < 260 and moves the top to 110; one from 150 to
        // 160 gives 310 and moves the bottom to 150.
        if (above + below < 2 * box.y + box.h)
            top = std::max(top, below);
        else
            bottom = std::min(bottom, above);
    }
    // Where the annunciators leave no room between them, the whole box stays.
    if (bottom > top) box = {box.x, top, box.w, bottom - top};
    return box;
}

// Characters of the LCD are not much higher than they are wide, and do not touch its frame.
qd_rect lcd_place(const qd_rect& box) {
    const int margin = box.w / 100, width = box.w - 2 * margin;
    // A cell is twice as high as it is wide, and its width is rounded down first. A box of 660 by
    // 100 has a margin of 6 and a width of 648, so 648 / 32 = 20 gives a height of 40, centred 30
    // below the top.
    const int height = std::min(box.h - 2 * margin, width / lcd_columns * 2);
    return {box.x + margin, box.y + (box.h - height) / 2, width, height};
}

// Below 80 columns, without a ROM or in deep sleep, the LCD's own characters are shown. Otherwise
// the start found last time goes in and the new one is kept, so a long line scrolls on from where
// it stood.
hp75_screen_line line_of(Hp75View& view, const hp75_machine& m, int columns) {
    const hp75_display shown = hp75_get_display(m);
    hp75_screen_line line{{shown.lcd.begin(), shown.lcd.end()}, shown.cursor, shown.insert_cursor};
    if (columns < wide || !m.memory.rom_loaded || m.deep_sleep) return line;
    const hp75_wide_line all = hp75_get_wide_line(m, view.line_start);
    view.line_start = all.start;
    return {all.text, all.cursor, shown.insert_cursor};
}

// The terminal has the rows that the others leave, whatever a state was saved with.
void fit_terminal(hp75_machine& m, int columns, int rows) {
    // The loop is rebuilt only when the video interface is new; a change of size keeps the
    // interface and its place on the loop.
    if (!m.video) {
        m.video.emplace(columns, rows);
        hp75_rebuild_loop(m);
    } else if (m.video->columns() != columns || m.video->rows() != rows) {
        m.video->resize(columns, rows);
    }
}

}  // namespace

bool hp75_has_large_screen(const qdq_app& app) {
    return capricorn_machine(*app.machine.sim) && app.skin.kml.terminal_cols > 0;
}

hp75_screen_size hp75_standard_size(const qdq_app& app) {
    return {app.skin.kml.terminal_cols, app.skin.kml.terminal_rows};
}

hp75_screen_size hp75_size(const qdq_app& app) {
    const auto& chosen = app.attached.get<Hp75View>().chosen;
    return chosen.columns ? chosen : hp75_standard_size(app);
}

bool hp75_set_size(qdq_app& app, hp75_screen_size size) {
    if (!hp75_has_large_screen(app)) return false;
    // The skin's own size is stored as 0 x 0 like any size that is not positive, so hp75_size()
    // goes on asking the skin. It need not be in the list; other sizes must be.
    const bool standard = size.columns <= 0 || size.rows <= 0 || size == hp75_standard_size(app);
    if (!standard && std::ranges::find(hp75_screen_sizes, size) == hp75_screen_sizes.end())
        return false;
    app.attached.get<Hp75View>().chosen = standard ? hp75_screen_size{} : size;
    return true;
}

bool hp75_key_hints(const qdq_app& app) { return app.attached.get<Hp75View>().hints; }
void hp75_set_key_hints(qdq_app& app, bool shown) { app.attached.get<Hp75View>().hints = shown; }

void hp75_set_font(int font) {
    if (font >= 0 && font <= lcd_font()) settings().hp75_font = font;
}

std::vector<qd_rect> hp75_screen_changed(qdq_app& app) {
    hp75_machine* m = capricorn_machine(*app.machine.sim);
    if (!m) return {};
    auto& view = app.attached.get<Hp75View>();
    const bool large = hp75_has_large_screen(app), lit = cursor_lit(view);
    const auto [columns, rows] = large ? hp75_size(app) : hp75_screen_size{lcd_columns, 1};
    const qd_rect glass = glass_of(app);
    // The font setting counts only for a large screen. A plain LCD keeps to the last font of the
    // list, whatever the user chose.
    hp75_screen::Layout layout{.box = large ? glass : lcd_place(glass),
                               .columns = columns,
                               .rows = rows,
                               .font = large ? settings().hp75_font : lcd_font()};
    if (const auto& ink = app.skin.kml.lcd_colors[2])
        layout.line_foreground =
            static_cast<uint32_t>(ink->red << 16 | ink->green << 8 | ink->blue) | 0xFF000000;
    hp75_screen_cells cells;
    if (!large && m->video) {  // a state may bring one along
        m->video.reset();
        hp75_rebuild_loop(*m);
    }
    if (large) {
        const auto texts = view.hints ? hints(app, columns) : std::vector<std::string>();
        // One row is kept for the calculator's line: of 25 rows, two rows of hints leave 22 to the
        // terminal.
        const int left = rows - static_cast<int>(texts.size()) - 1;
        // Has to come before the cells are added, since it makes the video interface whose
        // terminal the next line reads.
        fit_terminal(*m, columns, left);
        hp75_add_terminal(cells, columns, left, &m->video->terminal, lit);
        for (const auto& text : texts) hp75_add_hint(cells, columns, text);
    }
    hp75_add_line(cells, columns, line_of(view, *m, columns), lit);
    return view.screen.show(layout, std::move(cells));
}

void hp75_screen_paint(qdq_app& app, const qd_rect& part) {
    if (capricorn_machine(*app.machine.sim))
        app.attached.get<Hp75View>().screen.paint(app.view.shown.live_pixels, part);
}

// While the machine is stopped the time stands still, and the cursor stays lit or dark as it was.
void hp75_blink(qdq_app& app, double seconds) {
    if (app.machine.sim->running && capricorn_machine(*app.machine.sim))
        app.attached.get<Hp75View>().time += seconds;
}

// Only when the cursor is about to change: a resting window looks every 0.2 s.
bool hp75_blinks(const qdq_app& app) {
    const hp75_machine* m = capricorn_machine(*app.machine.sim);
    if (!m || !app.machine.sim->running || !m->memory.rom_loaded || m->deep_sleep) return false;
    constexpr double longest_rest = 0.25;
    // Time left to the next change: at 1.3 s it is 0.2 and counts as near, at 1.1 s it is 0.4 and
    // does not. The limit is a little longer than the 0.2 s between two looks, so that no change
    // falls between them. On the LCD there must also be a cursor to blink.
    const double left = blink_time - std::fmod(app.attached.get<Hp75View>().time, blink_time);
    return left < longest_rest && (hp75_has_large_screen(app) || hp75_get_display(*m).cursor >= 0);
}
