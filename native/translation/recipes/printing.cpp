/*
 * Shows X or the stack with a print command if the target has one under either name, and otherwise
 * with a pause or, failing that, a stop. The warning tells the user what differs.
 */
#include "translation/recipes/printing.h"

shown_values show_command(const substitute_site& site, std::string_view name) {
    const bool stack = name == "PRTSTK" || name == "STK";
    for (const char* same : {stack ? "PRTSTK" : "PRTX", stack ? "STK" : "-X-"})
        if (site.target.has(same)) return {command_sequence(site.target).add(same), {}};
    const char* stop = site.target.has("PSE") ? "PSE" : "R/S";
    command_sequence made(site.target);
    made.add(stop);
    // Three roll-downs bring Y, Z and T into X to be shown; the fourth, without a stop, restores
    // the order.
    for (int i = 0; stack && i < 4; i++) made.add("RDOWN").add(i < 3 ? stop : "");
    shown_values shown{finished(made), {}};
    if (std::string_view(stop) == "R/S")
        shown.warning =
            "The program stops to show values. Press R/S to continue at each display stop before "
            "entering a value or choosing another routine.";
    if (stack) {
        if (!shown.warning.empty()) shown.warning += ' ';
        shown.warning += "Stack values are shown one at a time, starting with X.";
    }
    return shown;
}
