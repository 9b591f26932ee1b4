// The printer and its paper.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

struct qdq_app;

// The roll is 168 dots wide. A line is 10 dot rows high, and one blank line lies above the first.
int qdq_paper_lines(const qdq_app*);          // held, at most 1024
unsigned qdq_paper_revision(const qdq_app*);  // changes whenever the paper does
uint64_t qdq_paper_printed(const qdq_app*);   // lines ever
void qdq_paper_clear(qdq_app*);
int qdq_paper_roll_pixels(int lines, int width);
int qdq_paper_line_pixels(int width);

// A part of the roll in dots on white: width x height pixels, `top` pixels from the roll's start.
void qdq_paper_render(const qdq_app*, int width, int top, int height, uint32_t* pixels, bool blue);
// The whole paper, lines separated by line feeds; nothing when it cannot be read as text.
std::optional<std::string> qdq_paper_text(qdq_app*);
// As it is, to go on with: empty paper removes the file, and a file that is not there changes
// nothing.
bool qdq_paper_keep(qdq_app*, const std::string& path);
bool qdq_paper_take(qdq_app*, const std::string& path);
bool qdq_paper_save_png(const qdq_app*, const std::string& path, bool blue);
bool qdq_paper_save_pbm(const qdq_app*, const std::string& path);

// 168 bytes a line, bit 0 of a byte the topmost of its 8 dots. Null without a calculator; valid
// until the next line.
const uint8_t* qdq_paper_tape(const qdq_app*);
struct qdq_paper_cell {
    int column = 0;          // of its first dot; a cell is 5 dots wide
    int index = -1;          // in the printer's character set
    char32_t character = 0;  // 32 for an empty cell, 0 for dots that are no character of one code
};
// At most 24 cells; nothing for a line of graphics, or a printer whose characters are not known.
std::optional<std::vector<qdq_paper_cell>> qdq_paper_cells(qdq_app*, int line);

// The printer's characters can be drawn with a font in place of dots. An HP-41 has a setting of its
// own for it.
bool qdq_paper_font_applies(const qdq_app*);
bool qdq_paper_font_optional(const qdq_app*);
bool qdq_paper_font_draw(const qdq_app*, bool paper_font, bool paper_font_41);
// Draws whole lines for the face: the ink of (168 * scale) x (10 * lines * scale) pixels. None:
// dots.
using qdq_paper_band = bool (*)(qdq_app*, unsigned first_line, int lines, int scale, uint8_t* ink);
void qdq_paper_font_use(qdq_app*, qdq_paper_band);
void qdq_set_paper_blue(qdq_app*, bool blue);

struct qdq_face_paper_view {
    int x = 0, y = 0, width = 0, height = 0;  // of the slot in the picture
    int rows = 0;                             // of dots that show in it
    double first = 0;                         // the first of them, from the start of the roll
};
// Nothing while the face shows no paper.
std::optional<qdq_face_paper_view> qdq_face_paper(const qdq_app*);

// The mode switch of an HP-41's printer.
enum class qdq_print_mode { manual, trace, normal };
std::optional<qdq_print_mode> qdq_printer_mode(qdq_app*);  // nothing without such a printer
void qdq_set_printer_mode(qdq_app*, qdq_print_mode);
