/*
 * Holds the fixed texts of option boxes and menus, and hands out copies, so callers may change
 * what they get. Menu rows pair a command with its text, and the order of the rows is the order in
 * which a caller receives them. The dialect functions pass on to the disassembler, whose choice is
 * not tied to a calculator.
 */
#include "bridge/ui_tables.h"

#include "core/app.h"
#include "engine/disassembler.h"

namespace {
struct OptionLabel {
    qdq_option option;
    const char* label;
};
// Found by option and not by position, so the order here is free. An option without a row gets no
// label.
constexpr OptionLabel option_labels[] = {
    {qdq_always_on_top, "Always On Top"},
    {qdq_single_instance, "Single Instance (takes effect at next launch)"},
    {qdq_window_per_model, "Single Instance per Calculator (one window for each model)"},
    {qdq_auto_save, "Auto Save Files (every 60 seconds and before switching)"},
    {qdq_save_on_exit, "Auto Save On Exit"},
    {qdq_title_bar, "Show Title Bar"},
    {qdq_menu_bar, "Show Menu Bar"},
};

using enum qdq_command;

// An ampersand marks the letter that picks the row from the keyboard, as Qt's menus have it.
const std::vector<qdq_menu_row> edit_menu = {
    {pause, "&Pause"},
    {reset, "&Reset..."},
    {factory_reset, "&Factory Reset..."},
    {separator, ""},
    {copy_value, "Copy Display as &Value\tCtrl+C"},
    {copy_text, "Copy Display as &Text (visible digits)\tCtrl+Shift+C"},
    {copy_image, "Copy Display as &Image (rendered calculator)\tCtrl+Alt+C"},
    {separator, ""},
    {paste, "Paste as entry into &X\tCtrl+V"},
};
const std::vector<qdq_menu_row> view_menu = {
    {speeds, "Emulation speed (hold Ctrl+Tab for 16x)"},
    {separator, ""},
    {rotate, "&Rotate Orientation"},
    {lock_orientation, "&Lock Orientation"},
    {keep_proportions, "&Keep Proportions (adaptive faces; hold Ctrl to switch)"},
    {magnify, "&Magnify Display"},
    {compact, "&Compact Mode"},
    {separator, ""},
    {zooms, "&Zoom"},
    {separator, ""},
    {back_label, "&Back Label"},
    {variants, "Varia&nt"},
};
const std::vector<qdq_menu_row> zoom_menu = {
    {zoom_in, "Zoom &In\tCtrl+="},
    {zoom_out, "Zoom &Out\tCtrl+-"},
    {default_zoom, "&Default Zoom\tCtrl+0"},
    {separator, ""},
};
}  // namespace

std::optional<std::string> qdq_option_label(qdq_option option) {
    for (const auto& row : option_labels)
        if (row.option == option) return row.label;
    // qdq_always_resume and qdq_always_new end here, as they have no row.
    return std::nullopt;
}

std::vector<qdq_menu_row> qdq_ux_menu(qdq_menu menu) {
    // Whatever is neither edit nor view gets the zoom rows, so a new kind of menu needs a case of
    // its own here.
    return menu == qdq_menu::edit ? edit_menu : menu == qdq_menu::view ? view_menu : zoom_menu;
}

std::vector<qdq_doc> qdq_docs(const qdq_app*) { return {}; }

std::string qdq_about_text() {
    // The version is joined to its neighbours by the compiler, so the macro has to be a string
    // literal.
    return "Quenderil+ " QDQ_VERSION
           "\n\n"
           "An emulator for pre-Saturn HP calculators. It runs the microcode of the pocket and "
           "desktop "
           "calculators from the HP-35 to the HP-41CX, the HP-15C and the HP-75C on emulated "
           "processors, behind a Qt front end.";
}

int qdq_dialect_count() { return dialect_count; }
std::string qdq_dialect_description(int dialect) {
    return std::string(qd_dialect_description(dialect));
}
int qdq_dialect_get() { return qd_dialect_get(); }
void qdq_dialect_set(int dialect) { qd_dialect_set(dialect); }
bool qdq_dialect_supported(const qdq_app* app, int dialect) {
    // With no calculator to ask, every number in the table counts as supported; otherwise its
    // processor architecture decides.
    if (!app) return dialect >= 0 && dialect < dialect_count;
    return qd_dialect_supported(app->machine.sim->arch, dialect);
}
