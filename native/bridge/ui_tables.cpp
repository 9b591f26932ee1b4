#include "bridge/ui_tables.h"

#include <span>

#include "core/app.h"
#include "engine/disassembler.h"

namespace {
struct OptionLabel {
    qdq_option option;
    const char* label;
};
constexpr OptionLabel option_labels[] = {
    {qdq_always_on_top, "Always On Top"},
    {qdq_single_instance, "Single Instance (takes effect at next launch)"},
    {qdq_window_per_model, "Single Instance per Calculator (one window for each model)"},
    {qdq_auto_save, "Auto Save Files (every 60 seconds and before switching)"},
    {qdq_save_on_exit, "Auto Save On Exit"},
    {qdq_title_bar, "Show Title Bar"},
    {qdq_menu_bar, "Show Menu Bar"},
};

struct MenuRow {
    int kind;
    const char* text;
};
constexpr MenuRow separator{-1, ""};
constexpr MenuRow edit_menu[] = {
    {0, "&Pause"},
    {1, "&Reset..."},
    {6, "&Factory Reset..."},
    separator,
    {2, "Copy Display as &Value\tCtrl+C"},
    {3, "Copy Display as &Text (visible digits)\tCtrl+Shift+C"},
    {4, "Copy Display as &Image (rendered calculator)\tCtrl+Alt+C"},
    separator,
    {5, "Paste as entry into &X\tCtrl+V"},
};
constexpr MenuRow view_menu[] = {
    {-2, "Emulation speed (hold Ctrl+Tab for 16x)"},
    separator,
    {0, "&Rotate Orientation"},
    {1, "&Lock Orientation"},
    {2, "&Keep Proportions (adaptive faces; hold Ctrl to switch)"},
    {3, "&Magnify Display"},
    {4, "&Compact Mode"},
    separator,
    {-4, "&Zoom"},
    separator,
    {5, "&Back Label"},
    {-3, "Varia&nt"},
};
constexpr MenuRow zoom_menu[] = {
    {0, "Zoom &In\tCtrl+="},
    {1, "Zoom &Out\tCtrl+-"},
    {2, "&Default Zoom\tCtrl+0"},
    separator,
    {-2, ""},
};
constexpr std::span<const MenuRow> menus[] = {edit_menu, view_menu, zoom_menu};
}  // namespace

std::optional<std::string> qdq_option_label(qdq_option option) {
    for (const auto& row : option_labels)
        if (row.option == option) return row.label;
    return std::nullopt;
}

std::optional<qdq_menu_row> qdq_ux_menu(int menu, int row) {
    if (menu < 0 || menu >= static_cast<int>(std::size(menus)) || row < 0) return std::nullopt;
    const auto rows = menus[menu];
    const auto index = static_cast<size_t>(row);
    if (index >= rows.size()) return std::nullopt;
    return qdq_menu_row{rows[index].kind, rows[index].text};
}

std::string qdq_tool_label(int index) {
    if (index == 17) return "Program &Memory...";
    if (index == 18) return "&Stack and Registers...";
    return {};
}

std::vector<qdq_doc> qdq_docs(const qdq_app*) { return {}; }

std::string qdq_about_text() {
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
    if (!app) return dialect >= 0 && dialect < dialect_count;
    return qd_dialect_supported(app->machine.sim->arch, dialect);
}
