/*
 * Gives out what a calculator has printed, as pixels, text, cells, raw dots or files, and works
 * the printer's mode switch. Nearly everything comes from the one roll in app->paper;
 * qd_paper_characters supplies what is needed to read its lines as characters. To draw with a
 * font, a caller asks qdq_paper_font_draw and then hands its function to qdq_paper_font_use.
 */
#include "bridge/paper.h"

#include <algorithm>

#include "core/app.h"
#include "engine/tables.h"

int qdq_paper_lines(const qdq_app* app) { return app ? app->paper.roll.count() : 0; }
unsigned qdq_paper_revision(const qdq_app* app) { return app ? qd_paper_revision(*app) : 0; }
uint64_t qdq_paper_printed(const qdq_app* app) { return app ? app->paper.roll.printed() : 0; }
void qdq_paper_clear(qdq_app* app) {
    if (app) qd_paper_clear(*app);
}
int qdq_paper_roll_pixels(int lines, int width) { return paper_roll_pixels(lines, width); }
int qdq_paper_line_pixels(int width) { return paper_line_pixels(width); }

void qdq_paper_render(const qdq_app* app, int width, int top, int height, uint32_t* pixels,
                      bool blue) {
    // Stands in for the roll when there is no calculator, so that the caller's pixels go through
    // the same drawing.
    static const Paper blank;
    paper_render(app ? app->paper.roll : blank, top, Canvas(pixels, width, height),
                 blue ? paper_blue : paper_black);
}
std::optional<std::string> qdq_paper_text(qdq_app* app) {
    if (!app) return std::nullopt;
    return qd_paper_characters(*app).text(app->paper.roll);
}
bool qdq_paper_keep(qdq_app* app, const std::string& path) {
    // The last argument is the direction: true keeps the paper in the file, false takes it from
    // there.
    return app && qd_paper_file(*app, path, true);
}
bool qdq_paper_take(qdq_app* app, const std::string& path) {
    return app && qd_paper_file(*app, path, false);
}
bool qdq_paper_save_png(const qdq_app* app, const std::string& path, bool blue) {
    return app && qd_paper_save_png(*app, path, blue);
}
bool qdq_paper_save_pbm(const qdq_app* app, const std::string& path) {
    return app && qd_paper_save(*app, path);
}

const uint8_t* qdq_paper_tape(const qdq_app* app) {
    // An empty roll must not give null, which means no calculator. The line is static because the
    // pointer outlives the call. It is one line only, so ask qdq_paper_lines how far to read.
    static const paper_line blank{};
    if (!app) return nullptr;
    const auto& lines = app->paper.roll.lines();
    return lines.empty() ? blank.data() : lines.front().data();
}
std::optional<std::vector<qdq_paper_cell>> qdq_paper_cells(qdq_app* app, int line) {
    // Lines count from 0: with 5 held, 4 is the last and 5 gives nothing. The test has to come
    // before the roll is indexed.
    if (!app || line < 0 || line >= app->paper.roll.count()) return std::nullopt;
    const auto cells =
        qd_paper_characters(*app).cells(app->paper.roll.lines()[static_cast<size_t>(line)]);
    if (!cells) return std::nullopt;
    std::vector<qdq_paper_cell> converted;
    for (const paper_cell& cell : *cells)
        converted.push_back({cell.column, cell.index, cell.character});
    return converted;
}

bool qdq_paper_font_applies(const qdq_app* app) {
    return app && qd_paper_text_kind_of(*app->machine.sim) != 0;
}
bool qdq_paper_font_optional(const qdq_app* app) {
    return app && app->machine.sim->platform == platform_coconut;
}
bool qdq_paper_font_draw(const qdq_app* app, bool paper_font, bool paper_font_41) {
    if (!qdq_paper_font_applies(app)) return false;
    // An HP-41 goes by its own setting alone. With paper_font true and paper_font_41 false it
    // keeps its dots, while another calculator to which fonts apply uses the font.
    return qdq_paper_font_optional(app) ? paper_font_41 : paper_font;
}
void qdq_paper_font_use(qdq_app* app, qdq_paper_band band) {
    if (!app) return;
    // Stays empty when band is null; passing that on brings back the dots. Otherwise the lambda
    // keeps the bare app pointer, which band needs, so it must not be called once the app is gone.
    paper_band draw;
    if (band)
        draw = [app, band](unsigned first, int lines, int scale, uint8_t* ink) {
            return band(app, first, lines, scale, ink);
        };
    qd_set_paper_band(*app, std::move(draw));
}
void qdq_set_paper_blue(qdq_app* app, bool blue) {
    if (app) qd_set_paper_blue(*app, blue);
}

std::optional<qdq_face_paper_view> qdq_face_paper(const qdq_app* app) {
    const auto view = app ? app->paper.on_face.view(app->paper.roll) : std::nullopt;
    if (!view) return std::nullopt;
    const qd_rect& slot = view->slot;
    return qdq_face_paper_view{slot.x, slot.y, slot.w, slot.h, view->rows, view->first};
}

std::optional<qdq_print_mode> qdq_printer_mode(qdq_app* app) {
    // Here -1 asks for the mode without setting one, and a negative answer means that there is no
    // such printer. The other values must count as qdq_print_mode does, from manual as 0.
    const int mode = app ? qd_printer_mode(*app, -1) : -1;
    return mode < 0 ? std::nullopt : std::optional(qdq_print_mode(mode));
}
void qdq_set_printer_mode(qdq_app* app, qdq_print_mode mode) {
    if (app) qd_printer_mode(*app, int(mode));
}
