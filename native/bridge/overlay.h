// Keyboard overlays.
#pragma once

#include <string>
#include <vector>

struct qdq_app;

// Reads the list of overlays that the program offers. On failure the error says why.
bool qdq_overlay_open_library(const std::string& path, std::string& error);
int qdq_overlay_count();
std::string qdq_overlay_name(int index);
std::string qdq_overlay_group(int index);  // of its menu, or empty
int qdq_overlay_group_count();
std::string qdq_overlay_group_name(int group);

bool qdq_overlay_available(const qdq_app*);  // the calculator belongs to those that have overlays
bool qdq_overlay_fits(const qdq_app*, int index);
bool qdq_overlay_grouped(const qdq_app*);  // too many fit for one menu
// Overlays for what is plugged in.
std::vector<int> qdq_overlay_module_entries(const qdq_app*);

// The overlay shown: -1 none, -2 one that was given as text.
int qdq_overlay_choice(const qdq_app*);
// A negative index takes it away. On failure the one before stays, and the error says why.
bool qdq_overlay_choose(qdq_app*, int index, std::string& error);
bool qdq_overlay_choose_text(qdq_app*, const std::string& file, std::string& error);
