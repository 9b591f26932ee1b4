/*
 * Gives the display as text, and keeps the one font choice for the HP-41. The choice is an index
 * in the settings: 0 for the display's own segments, n for entry n - 1 of the screen fonts. A null
 * from qd_hp41_font_name refuses a choice and ends the search by name.
 */
#include "core/display_text.h"

#include "core/app.h"
#include "core/settings.h"
#include "core/sockets.h"
#include "display/text.h"
#include "engine/tables.h"
#include "paint/embedded_fonts.h"

std::string qd_display_text(const Machine& machine) {
    return qd_display_text(*machine.sim, machine.display);
}
std::string qd_display_text(const qdq_app& app) {
    const auto& typewriter = sockets().typewriter;
    if (typewriter.shown && typewriter.present(app)) return typewriter.shown(app);
    return qd_display_text(app.machine);
}

int qd_hp41_font() { return settings().hp41_font; }

void qd_hp41_set_font(qdq_app* app, int index) {
    if (!qd_hp41_font_name(index)) return;
    settings().hp41_font = index;
    if (app) app->view.shown.repaint = true;
}

const char* qd_hp41_font_name(int index) {
    const auto& fonts = qd_screen_fonts();
    if (index == 0) return "HP-41";
    // With three fonts, index 3 is still valid and gives fonts[2]; 4 gives null.
    if (index < 0 || static_cast<size_t>(index) > fonts.size()) return nullptr;
    return fonts[static_cast<size_t>(index) - 1].name.c_str();
}

int qd_hp41_font_find(const std::string& name) {
    for (int index = 0; const char* known = qd_hp41_font_name(index); ++index)
        if (name == known) return index;
    return -1;
}

FontRef display_font(const qdq_app& app) {
    const auto chosen = static_cast<size_t>(settings().hp41_font);
    // Font 0, and a calculator of another platform, keep the segments whatever is chosen.
    if (!chosen || app.machine.sim->platform != platform_coconut) return nullptr;
    return qd_screen_fonts()[chosen - 1].font;
}
