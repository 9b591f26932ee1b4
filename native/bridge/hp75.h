// The HP-75's large screen. Included by qdq.h.
#pragma once

#include <string>
#include <vector>

struct qdq_app;

// Fonts of the screen, one choice for all calculators.
const char* qdq_hp75_font_name(int index);        // null past the last one
int qdq_hp75_font_find(const std::string& name);  // -1: there is none
int qdq_hp75_font();
void qdq_hp75_set_font(int index);

struct qdq_screen_size {
    int columns = 0, rows = 0;
    bool operator==(const qdq_screen_size&) const = default;
};
const std::vector<qdq_screen_size>& qdq_hp75_sizes();
qdq_screen_size qdq_hp75_standard_size(const qdq_app*);  // 0 x 0 without a large screen
qdq_screen_size qdq_hp75_size(const qdq_app*);
// False, and nothing changed, for another size. 0 x 0 is the standard.
bool qdq_hp75_set_size(qdq_app*, qdq_screen_size);

// What the function keys do, on the screen itself.
bool qdq_hp75_key_hints(const qdq_app*);
void qdq_hp75_set_key_hints(qdq_app*, bool shown);
