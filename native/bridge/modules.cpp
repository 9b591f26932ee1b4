/*
 * Shows what is in the four ports, tells what a change there would cost, makes it, and lists
 * modules to choose from or to browse. The engine decides and does the work; its results are
 * copied into the plain types of the header. Installing, removing and moving do not ask for the
 * preview here, so a caller who wants to warn of losses has to call qdq_module_preview first.
 */
#include "bridge/modules.h"

#include "core/app.h"
#include "hp41/ports.h"
#include "inspection/module_catalog.h"
#include "inspection/module_changes.h"

namespace {

constexpr size_t description_characters = 70;

// Always false, so that a caller can set the error and return the failure in one expression. The
// preview uses it for the text alone.
bool no_calculator(std::string& error) {
    error = "No calculator.";
    return false;
}

}  // namespace

std::array<qdq_module_port, 4> qdq_module_ports(const qdq_app* app) {
    std::array<qdq_module_port, 4> ports;
    const auto table = app ? qd_ports_current(*app->machine.sim) : std::nullopt;
    // When there is no table the loop does not run, and all four ports keep their defaults: not
    // present, without label or file. Index 0 is port 1.
    for (size_t n = 0; table && n < ports.size(); ++n) {
        const qd_port_module& module = (*table)[n];
        ports[n] = {module.present, qd_port_module_label(module), module.file_name};
    }
    return ports;
}

qdq_module_prospect qdq_module_preview(qdq_app* app, qdq_module_change change, int port,
                                       int destination, const std::string& path) {
    qdq_module_prospect prospect;
    if (!app) {
        no_calculator(prospect.text);
        return prospect;
    }
    // The text is filled in by the engine. The cast keeps the number, so qd_module_change must
    // count install, remove and move as 0, 1 and 2, too.
    prospect.possible = qd_module_change_preview(*app, static_cast<qd_module_change>(change), port,
                                                 destination, path, prospect.text);
    // That nothing is lost can be told only by the wording, so the engine's sentence must stay
    // equal to qd_nothing_lost. A change that is refused is not lossless, whatever its text.
    prospect.lossless = prospect.possible && prospect.text == qd_nothing_lost;
    return prospect;
}

bool qdq_module_install(qdq_app* app, const std::string& path, int port, std::string& error) {
    return app ? qd_module_install(*app, path, port, error) : no_calculator(error);
}
bool qdq_module_remove(qdq_app* app, int port, std::string& error) {
    return app ? qd_module_remove(*app, port, error) : no_calculator(error);
}
bool qdq_module_move_to(qdq_app* app, int port, int destination, std::string& error) {
    return app ? qd_module_move_to(*app, port, destination, error) : no_calculator(error);
}

std::vector<qdq_module_choice> qdq_module_choices(const qdq_app* app, int port,
                                                  const std::string& recents,
                                                  const std::string& picked_file) {
    std::vector<qdq_module_choice> choices;
    if (app)
        for (auto& one : qd_module_choices(*app, port, recents, picked_file))
            choices.push_back({std::move(one.label), std::move(one.path), one.in_port});
    return choices;
}

std::string qdq_module_recents_add(const qdq_app* app, const std::string& file,
                                   const std::string& recents) {
    // Without a calculator the list comes back unchanged, so a caller that stores the result does
    // not lose it.
    return app ? qd_module_recents_add(*app, file, recents) : recents;
}

std::vector<qdq_module_row> qdq_module_catalog(const qdq_app* app, int filter,
                                               const std::string& words) {
    std::vector<qdq_module_row> rows;
    if (!app) return rows;
    // The filter sees the whole entry; only then is the description shortened for the row. A
    // module is available when its path is not empty.
    for (const qd_module_info& info : qd_module_catalog(*app))
        if (qd_module_browser_shows(info, static_cast<qd_module_filter>(filter), words))
            rows.push_back({info.title, info.file, info.author,
                            qd_module_description_short(info.description, description_characters),
                            info.hp, !info.path.empty(), qd_module_details(info)});
    return rows;
}
