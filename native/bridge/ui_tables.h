// Texts of menus and dialogs that belong to the program and not to one window.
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

enum class qdq_command {
    separator,
    // Places for submenus.
    speeds,
    variants,
    zooms,
    // Edit
    pause,
    reset,
    factory_reset,
    copy_value,
    copy_text,
    copy_image,
    paste,
    // View
    rotate,
    lock_orientation,
    keep_proportions,
    magnify,
    compact,
    back_label,
    zoom_in,
    zoom_out,
    default_zoom,
};
struct qdq_menu_row {
    qdq_command command;
    std::string text;  // may have a shortcut behind a tab
};
enum class qdq_menu { edit, view, zoom };
std::vector<qdq_menu_row> qdq_ux_menu(qdq_menu);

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
