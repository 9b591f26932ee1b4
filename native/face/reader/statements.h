// One function a statement. Each is called with as many words as its row in the table allows; the
// first word is the statement's own name.
#pragma once

#include "face/reader/reader.h"

namespace face_file {

// Called by statement() itself, ahead of the table, with exactly three words.
void read_size(reader& r, fields f);
void read_overlay_scale(reader& r, fields f);
void read_aspect(reader& r, fields f);
void read_color(reader& r, fields f);
void read_background(reader& r, fields f);
void read_font(reader& r, fields f);
void read_stretch_rounding(reader& r, fields f);
void read_stretch_controls(reader& r, fields f);
void read_stretch_anchor(reader& r, fields f);
void read_tag(reader& r, fields f);

void read_display(reader& r, fields f);
void read_digits(reader& r, fields f);
// Comes after the display, whose area it divides.
void read_matrix(reader& r, fields f);
void read_segment(reader& r, fields f);
// Comes after the segment it cuts into.
void read_hole(reader& r, fields f);
void read_sign(reader& r, fields f);
void read_annunciator(reader& r, fields f);

void read_key(reader& r, fields f);
void read_switch(reader& r, fields f);
void read_switchlabel(reader& r, fields f);
void read_when(reader& r, fields f);

void read_paper(reader& r, fields f);
void read_paperbutton(reader& r, fields f);
// Nine words open the printhead and two close it.
void read_printhead(reader& r, fields f);

void read_compact(reader& r, fields f);
void read_compact_group(reader& r, fields f);
// Serves two keywords: compact-hide with two words and compact-move with four.
void read_compact_hide_or_move(reader& r, fields f);
void read_compact_collapse(reader& r, fields f);

// Serves rect and ellipse, told apart by the first word.
void read_shape(reader& r, fields f);
void read_line(reader& r, fields f);
void read_text(reader& r, fields f);
void read_path(reader& r, fields f);
// Adds to the last drawing, which must be a path, and creates no item.
void read_path_continuation(reader& r, fields f);

}  // namespace face_file
