// Keyboard overlays for the open calculator: from the library, of plugged-in modules, or any file.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct qdq_app;

struct OverlayChoice {
    int index = -1;          // in the library, or one of those below
    bool by_module = false;  // it came with a module, and goes with it
    bool declined = false;   // the user wants none
};
constexpr int no_overlay = -1, overlay_given_as_text = -2;

bool qd_overlay_open_library(const std::string& path, std::string& error);

// The calculator belongs to those that have overlays.
bool qd_overlay_available(const qdq_app&);
bool qd_overlay_fits(const qdq_app&, size_t index);
// Library entries for what is plugged in, each once.
std::vector<int> qd_overlay_module_entries(const qdq_app&);

int qd_overlay_choice(const qdq_app&);
// A negative index takes the overlay away. On failure the one before stays.
bool qd_overlay_choose(qdq_app&, int index, std::string& error);
bool qd_overlay_choose_text(qdq_app&, std::string_view file, std::string& error);

// After a change of skin or modules: a module's own overlay comes and goes with it, unless the user
// chose one.
void qd_overlay_modules_changed(qdq_app&);
