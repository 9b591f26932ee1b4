// Texts of menus and dialogs that belong to the program and not to one window. Included by qdq.h.
#pragma once

#include <optional>
#include <string>
#include <vector>

struct qdq_app;

// The window's options, by the numbers that they are kept under.
enum qdq_option {
    qdq_always_on_top = 1,
    qdq_single_instance = 4,
    qdq_auto_save = 8,
    qdq_save_on_exit = 16,
    qdq_title_bar = 32,
    qdq_menu_bar = 64,
    qdq_always_resume = 256,
    qdq_always_new = 512,
    qdq_window_per_model = 2048,
};
// What a dialog calls it; nothing for one that has no box there.
std::optional<std::string> qdq_option_label(qdq_option);

// A text may have a shortcut behind a tab. Kinds from 0 on are the menu's commands, -1 is a
// separator, and the other ones are places for submenus.
struct qdq_menu_row {
    int kind = 0;
    std::string text;
};
enum { qdq_edit_menu, qdq_view_menu, qdq_zoom_menu };
std::optional<qdq_menu_row> qdq_ux_menu(int menu, int row);

std::string qdq_tool_label(int index);  // 17: program memory, 18: stack and registers

// The calculator's documents.
struct qdq_doc {
    int parent = 0;  // 0: the menu itself; 1 or 2: the submenu of that number
    int kind = 0;    // 0: a document; 1 or 2: begins the submenu of that number
    bool separator_before = false;
    std::string title;
    std::string target;  // web address or file
};
std::vector<qdq_doc> qdq_docs(const qdq_app*);

std::string qdq_about_text();

// Dialects of the disassembler, one choice for all calculators. A calculator without the chosen one
// uses number 0.
int qdq_dialect_count();
std::string qdq_dialect_description(int dialect);
int qdq_dialect_get();
void qdq_dialect_set(int dialect);
bool qdq_dialect_supported(const qdq_app*, int dialect);
