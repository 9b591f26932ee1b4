// Texts of menus and dialogs that belong to the program and not to one window. Included by qdq.h.
#pragma once

#include <optional>
#include <string>
#include <vector>

struct qdq_app;

// Of a window option by its number, a single bit; nothing for one that is not offered.
std::optional<std::string> qdq_option_label(unsigned option);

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
