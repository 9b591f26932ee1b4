/*
 * Keeps the files of plug-in modules where they can be found again. What identifies a file is its
 * contents, by comparison or SHA-256; the name decides only when no contents match. Before a file
 * is copied into the user's folder, the folders of modules are searched for the same bytes, and a
 * copy found there is used instead. Both keeping and finding build the list of folders afresh from
 * the path of the definition and the settings.
 */
#include "core/module_files.h"

#include <algorithm>
#include <filesystem>

#include "base/atomic_file.h"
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

std::vector<std::string> files_in(const std::string& folder) {
    std::vector<std::string> files;
    for (const auto& name : names_in(folder))
        if (const fs::path file = fs::path(folder) / name; file_exists(file)) files.push_back(file);
    return files;
}

bool holds(const std::string& path, const std::string& bytes) {
    std::error_code error;
    // Comparing sizes first spares reading files that cannot match. On an error file_size returns
    // the largest value of its type, which equals no real size.
    return fs::file_size(path, error) == bytes.size() && read_whole(path, bytes.size()) == bytes;
}

// The names that the user gave to addresses in a module lie beside it.
void keep_names(const std::string& module, const std::string& kept) {
    // Names that differ replace those beside the kept file; without a ".sym" beside the module,
    // nothing there is touched.
    if (const auto names = read_whole(module + ".sym", module_file_limit))
        if (!holds(kept + ".sym", *names)) qd_write_file_atomic(kept + ".sym", *names);
}

// "name.mod", or "name-2.mod" and so on when there is one already, in whatever folder: the lists of
// modules go by these names.
std::string free_name(const qdq_app& app, const std::string& name) {
    const auto is_taken = [&](const std::string& wanted) {
        return std::ranges::any_of(module_folders(app), [&](const auto& folder) {
            return file_exists(named_file(folder + '/', wanted));
        });
    };
    std::string free = name;
    for (int i = 2; is_taken(free); ++i) free = numbered_name(name, i);
    return free;
}

}  // namespace

std::vector<std::string> module_folders(const std::string& definition_path) {
    const fs::path own = fs::path(definition_path).parent_path();
    std::vector<std::string> folders;
    // For "/a/b/c/x" these are "/a/b/c/modules", "/a/b/modules" and "/a/modules", in this order of
    // search.
    for (const fs::path& place : {own, own / "..", own / "../.."})
        folders.push_back((place / "modules").lexically_normal());
    // Added exactly as the settings have it, since keep_module_file() recognizes the user's folder
    // by comparing the strings.
    if (!settings().user_modules.empty()) folders.push_back(settings().user_modules);
    std::erase_if(folders, [](const auto& folder) { return !dir_exists(folder); });
    return folders;
}

std::vector<std::string> module_folders(const qdq_app& app) {
    return module_folders(app.machine.definition_path);
}

std::optional<std::string> find_module_file(const qdq_app& app, const std::string& name,
                                            const std::string& digest) {
    // The digest was taken earlier, so the file is read again: it may have been changed or removed
    // since it was plugged in.
    for (const auto& module : app.machine.sim->modules)
        if (module->digest == digest && has_digest(module->path, digest)) return module->path;

    std::vector<std::string> named, others;
    for (const auto& folder : module_folders(app))
        for (const auto& file : files_in(folder)) {
            if (file_name_of(file) == name)
                named.push_back(file);
            else if (is_module_name(file))
                others.push_back(file);
        }
    // A file with the right name and contents wins, then any ".mod" with the right contents, for
    // example a renamed one.
    for (const auto* candidates : {&named, &others})
        for (const auto& path : *candidates)
            if (has_digest(path, digest)) return path;
    // The name alone is the last choice, so the contents of the result can differ from the digest.
    // The first folder of the list takes precedence.
    return named.empty() ? std::nullopt : std::optional(named.front());
}

std::optional<std::string> keep_module_file(const qdq_app& app, const std::string& path,
                                            std::string& error) {
    const auto bytes = read_whole(path, module_file_limit);
    if (!bytes) {
        error = "The module file " + path + " cannot be read.";
        return std::nullopt;
    }
    for (const auto& folder : module_folders(app))
        for (const auto& file : files_in(folder))
            if (holds(file, *bytes)) {
                // Names are written only in the user's folder; a copy found beside the calculators
                // is used without changing anything there.
                if (folder == settings().user_modules) keep_names(path, file);
                return file;
            }

    const std::string& folder = settings().user_modules;
    std::error_code failed;
    // A failure here needs no check of its own, because the write below then fails and reports it.
    fs::create_directories(folder, failed);
    const std::string kept = fs::path(folder) / free_name(app, file_name_of(path));
    if (folder.empty() || !qd_write_file_atomic(kept, *bytes)) {
        error = "The module file cannot be copied to " + folder + ". Check the free space.";
        return std::nullopt;
    }
    keep_names(path, kept);
    return kept;
}

// The folders are those of app, while the modules are those of sim, which need not be the app's
// own machine. Each path is changed to the kept file as it goes, so when one fails, the modules
// before it already have their new paths.
bool keep_module_files(const qdq_app& app, sim_handle& sim, std::string& error) {
    for (const auto& module : sim.modules) {
        auto kept = keep_module_file(app, module->path, error);
        if (!kept) return false;
        module->path = std::move(*kept);
    }
    return true;
}
