// What the display says, its fonts, and the label on the calculator's back.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "bridge/size.h"

struct qdq_app;

std::string qdq_display_text(const qdq_app*);  // with its blanks

// Fonts for the HP-41's display, one choice for all calculators; font 0 is its own segments.
bool qdq_hp41_font_applies(const qdq_app*);
int qdq_hp41_font();
void qdq_hp41_set_font(qdq_app*, int index);      // the calculator may be none
const char* qdq_hp41_font_name(int index);        // null past the last one
int qdq_hp41_font_find(const std::string& name);  // -1: there is none

bool qdq_back_available(const qdq_app*);
// The label's own size, of its tall variant if that is asked for and exists.
std::optional<qdq_size> qdq_back_size(const qdq_app*, bool portrait = false);
struct qdq_back_picture {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;
};
// As large as a window of that size allows. Nothing without a back label.
std::optional<qdq_back_picture> qdq_back_render(const qdq_app*, int width, int height);
