#include "core/calculator.h"

#include "base/files.h"
#include "base/text.h"
#include "core/settings.h"
#include "engine/calcdef.h"
#include "engine/lowpower/lowpower.h"
#include "engine/tables.h"

namespace {
// The definition lies beside the skin and has its name or its model's; a skin from elsewhere is for
// a calculator of the catalog.
std::string definition_for(const std::string& skin_path, const std::string& model) {
    const std::string folder = folder_of(skin_path), file = file_name_of(skin_path);
    for (const auto& stem : {file.substr(0, file.rfind('.')), model})
        if (const auto path = folder + stem + ".qcf"; file_exists(path)) return path;
    const auto* known = catalog_find(settings().catalog, model);
    return known ? known->definition : std::string();
}
}  // namespace

bool read_skin(Skin& skin, const std::string& skin_path, std::string& definition_path,
               std::string& error) {
    auto kml = read_kml_file(skin_path, error);
    if (!kml) return false;
    if (!is_model_name(kml->model)) {
        error = skin_path + ": the skin does not say which calculator model it is for";
        return false;
    }
    definition_path = definition_for(skin_path, kml->model);
    if (definition_path.empty()) {
        error = format_text("The calculator's definition, %s.qcf, is missing beside its skin.",
                            kml->model.c_str());
        return false;
    }
    // The skin may call a 41cv "41CV". Everything else goes by the name that its definition has.
    const std::string file = file_name_of(definition_path), name = file.substr(0, file.rfind('.'));
    if (equal_ignoring_case(name, kml->model)) kml->model = name;
    skin.path = skin_path;
    skin.kml = std::move(*kml);
    return true;
}

std::unique_ptr<qdq_app> qd_open(const std::string& skin_path, std::string& error) {
    auto app = std::make_unique<qdq_app>();
    std::string definition;
    if (!read_skin(app->skin, skin_path, definition, error) || !view_open(*app, error) ||
        !machine_open(app->machine, definition, error))
        return nullptr;
    machine_set_switches(*app->machine.sim, app->skin.kml);
    qd_machine_bound(*app, nullptr);
    qd_draw(*app);
    return app;
}

std::string qd_active_model(const qdq_app& app) {
    const sim_handle& sim = *app.machine.sim;
    // A low-power board plays other models too.
    const std::string_view played = qd_lp_active_model(sim);
    // Definitions write "15C", everything else "15c".
    return lower_case(played.empty() ? calcdef_get_model_name(*sim.definition) : played);
}

bool qd_is_hp75(const qdq_app& app) { return app.machine.sim->arch == arch_capricorn; }
bool qd_is_hp65(const qdq_app& app) { return qd_active_model(app) == "65"; }
