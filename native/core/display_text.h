// The open calculator's display as text, and the fonts in which an HP-41 can show it.
#pragma once

#include <string>

#include "paint/font.h"

struct Machine;
struct qdq_app;

std::string qd_display_text(const Machine&);
std::string qd_display_text(const qdq_app&);

// One choice for all calculators. Font 0 is the display's own segments.
int qd_hp41_font();
void qd_hp41_set_font(qdq_app*, int index);
const char* qd_hp41_font_name(int index);        // null past the last one
int qd_hp41_font_find(const std::string& name);  // -1: there is none
// The font for this calculator's display; none: its segments.
FontRef display_font(const qdq_app&);
