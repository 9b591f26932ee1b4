#include "core/module_files.h"

#include <algorithm>
#include <filesystem>

#include "base/files.h"
#include "base/sha256.h"
#include "base/text.h"
#include "core/app.h"
#include "core/settings.h"
#include "engine/modules.h"

namespace fs = std::filesystem;

namespace {

bool has_digest(const std::string& path, const std::string& digest) {
    const auto bytes = read_whole(path, module_file_limit);
    return bytes && sha_256_text(calc_sha_256(*bytes)) == digest;
}

bool is_module_name(const fs::path& path) {
    return equal_ignoring_case(path.extension().native(), ".mod");
}

}  // namespace

std::vector<std::string> module_folders(const qdq_app& app) {
    const fs::path own = fs::path(app.machine.definition_path).parent_path();
    std::vector<std::string> folders;
    for (const fs::path& place : {own, own / "..", own / "../.."})
        folders.push_back((place / "modules").lexically_normal());
    if (!settings().user_modules.empty()) folders.push_back(settings().user_modules);
    std::erase_if(folders, [](const auto& folder) { return !dir_exists(folder); });
    return folders;
}

std::optional<std::string> find_module_file(const qdq_app& app, const std::string& name,
                                            const std::string& digest) {
    for (const auto& module : app.machine.sim->modules)
        if (module->digest == digest && has_digest(module->path, digest)) return module->path;

    std::vector<std::string> named, others;
    for (const auto& folder : module_folders(app)) {
        std::error_code error;
        for (const auto& entry : fs::directory_iterator(folder, error)) {
            if (!file_exists(entry.path())) continue;
            if (entry.path().filename() == name)
                named.push_back(entry.path());
            else if (is_module_name(entry.path()))
                others.push_back(entry.path());
        }
    }
    for (const auto* candidates : {&named, &others})
        for (const auto& path : *candidates)
            if (has_digest(path, digest)) return path;
    return named.empty() ? std::nullopt : std::optional(named.front());
}
