/*
 * Shows the calculator's digits as dots in a box that the skin's layout gives. dots_changed fits
 * the DmDisplay to the current layout, hands it the text and returns what changed; dots_paint
 * draws the part asked for into the live pixels. A change of view just sets `repaint`, which a
 * later dots_changed takes up. While the display is inactive, there is nothing to show or paint.
 */
#include "core/dot_matrix.h"

#include <utility>

#include "core/app.h"
#include "core/voyager_memory.h"
#include "display/pixel_boxes.h"
#include "display/stack_line.h"
#include "engine/calcdef.h"
#include "engine/memory.h"
#include "engine/tables.h"

namespace {

// A calculator without voyager places is taken for an HP-41.
int y_register(const sim_handle& sim) {
    constexpr int hp41 = 2;
    const voyager_places* places = voyager_places_of(sim);
    return places ? places->y : hp41;
}

// Empty when the format or the register cannot be read; the second line then has no places.
std::vector<display_place> y_line(sim_handle& sim) {
    const auto format =
        sim.platform == platform_coconut ? qd_hp41_y_format(sim) : qd_stack_y_read(sim);
    const auto value = sim_read_ram(sim, y_register(sim));
    std::vector<display_place> line;
    if (!format || !value) return line;
    for (const qd_y_place& place : qd_y_line(*format, *value))
        line.push_back({std::string(1, qd_y_character(place)), place.mark == 1   ? '.'
                                                               : place.mark == 2 ? ','
                                                                                 : '\0'});
    return line;
}

}  // namespace

void dots_set_views(qdq_app& app, int views) {
    app.dots.display.set_views(views);
    app.dots.repaint = true;
}

bool dots_view_key(qdq_app& app, int key) {
    const auto& display = app.dots.display;
    // A key in the calculator's definition is left to the calculator.
    if (!display.active() || calcdef_get_key(*app.machine.sim->definition, key)) return false;
    dots_set_views(app, (display.views() + 1) % dm_view_count);
    return true;
}

std::vector<qd_rect> dots_changed(qdq_app& app) {
    auto& dots = app.dots;
    const auto& shown = app.view.shown;
    // Another layout may have another box and ink, so the display is made anew. The chosen view is
    // carried over by hand, as it would be lost with the old object.
    if (dots.layout_serial != shown.layout_serial) {
        dots.layout_serial = shown.layout_serial;
        const int views = dots.display.views();
        const auto& layout = shown.build.layout;
        dots.display =
            app.skin.kml.dm_style ? DmDisplay(layout.matrix_box, layout.display_ink) : DmDisplay();
        dots.display.set_views(views);
        dots.repaint = true;
    }
    if (!dots.display.active()) return {};
    // The exchange stands first so that the flag is cleared on this pass in any case. The other
    // way round, a changed display would leave it set and cause one more repaint.
    if (!std::exchange(dots.repaint, false) && !app.machine.display_changed) return {};
    sim_handle& sim = *app.machine.sim;
    return {dots.display.show(
        qd_display_places(sim, app.machine.display),
        dots.display.views() == dm_two_lines ? y_line(sim) : std::vector<display_place>())};
}

void dots_paint(qdq_app& app, const qd_rect& part) {
    if (app.dots.display.active()) app.dots.display.paint(app.view.shown.live_pixels, part);
}
