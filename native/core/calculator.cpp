#include "core/calculator.h"

#include "base/files.h"
#include "base/text.h"
#include "core/settings.h"
#include "engine/calcdef.h"
#include "engine/tables.h"

namespace {
// The definition lies beside the skin and has its name or its model's; a skin from elsewhere is for
// a calculator of the catalogue.
std::string definition_for(const std::string& skin_path, const std::string& model) {
    const std::string folder = folder_of(skin_path), file = file_name_of(skin_path);
    for (const auto& stem : {file.substr(0, file.rfind('.')), model})
        if (const auto path = folder + stem + ".qcf"; file_exists(path)) return path;
    const auto* known = catalog_find(settings().catalog, model);
    return known ? known->definition : std::string();
}
}  // namespace

std::unique_ptr<qdq_app> qd_open(const std::string& skin_path, std::string& error) {
    auto skin = read_kml_file(skin_path, error);
    if (!skin) return nullptr;
    if (!is_model_name(skin->model)) {
        error = skin_path + ": the skin does not say which calculator model it is for";
        return nullptr;
    }
    const auto definition = definition_for(skin_path, skin->model);
    if (definition.empty()) {
        error = format_text("The calculator's definition, %s.qcf, is missing beside its skin.",
                            skin->model.c_str());
        return nullptr;
    }
    auto app = std::make_unique<qdq_app>();
    app->skin.path = skin_path;
    app->skin.kml = std::move(*skin);
    if (!view_open(*app, error) || !machine_open(app->machine, definition, error)) return nullptr;
    machine_set_switches(app->machine, app->skin.kml);
    qd_draw(*app);
    return app;
}

const std::string& qd_active_model(const qdq_app& app) {
    return calcdef_get_model_name(*app.machine.sim->definition);
}

bool qd_is_hp75(const qdq_app& app) { return app.machine.sim->arch == arch_capricorn; }
