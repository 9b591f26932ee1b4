// The HP-75's display on its face: the LCD's 32 characters, or a large screen where the skin has
// one.
#pragma once

#include <array>
#include <vector>

#include "hp75/screen.h"

struct qdq_app;

struct hp75_screen_size {
    int columns = 0, rows = 0;
    bool operator==(const hp75_screen_size&) const = default;
};
constexpr std::array<hp75_screen_size, 5> hp75_screen_sizes{
    {{40, 25}, {80, 25}, {80, 43}, {80, 50}, {80, 60}}};

bool hp75_has_large_screen(const qdq_app&);
hp75_screen_size hp75_standard_size(const qdq_app&);  // as the skin has it
hp75_screen_size hp75_size(const qdq_app&);
// Also 0 x 0, for the standard. False for other sizes than those, and without a large screen.
bool hp75_set_size(qdq_app&, hp75_screen_size);
bool hp75_key_hints(const qdq_app&);
void hp75_set_key_hints(qdq_app&, bool shown);
void hp75_set_font(int font);  // of hp75_screen_fonts(), for all calculators

// A layer of the live picture.
std::vector<qd_rect> hp75_screen_changed(qdq_app&);
void hp75_screen_paint(qdq_app&, const qd_rect& part);

// The cursor blinks by the host's time.
void hp75_blink(qdq_app&, double seconds);
bool hp75_blinks(const qdq_app&);
