/*
 * Lets windows list and change the skin of the open calculator, and find skins in the shared
 * catalog by model, path or remembered folder name. Catalog searches read settings().catalog as it
 * stands at the call, so they find nothing before it is filled. Results are copies and stay valid
 * when the catalog changes.
 */
#include "bridge/skins.h"

#include "base/text.h"
#include "core/app.h"
#include "core/model_icons.h"
#include "core/orientation.h"
#include "core/packs.h"
#include "core/settings.h"
#include "core/skins.h"

std::string qdq_debug_pacs(const std::string& folder, const std::string& own) {
    return catalog_pack_report(folder, own);
}

std::vector<qdq_skin_choice> qdq_skin_choices(const qdq_app* app, const std::string& current,
                                              bool all) {
    std::vector<qdq_skin_choice> choices;
    if (!app) return choices;
    for (auto& one : qd_skin_choices(*app, current, all))
        choices.push_back({std::move(one.label), std::move(one.path), one.current, one.own});
    return choices;
}
bool qdq_select_skin(qdq_app* app, const std::string& path, std::string& message) {
    if (app) return qd_select_skin(*app, path, message);
    message = "Open a calculator first.";
    return false;
}

// The first entry of that name wins, whatever its kind, so the catalog's order matters. Case does
// not: "15C" finds "15c".
std::optional<std::string> qdq_default_skin(const std::string& model) {
    for (const auto& entry : settings().catalog)
        if (equal_ignoring_case(entry.name, model)) return entry.skin;
    return std::nullopt;
}
std::optional<std::string> qdq_skin_folder(const std::string& path) {
    const auto* entry = catalog_entry_of_skin(path);
    return entry ? std::optional(entry->folder) : std::nullopt;
}
// The way back from qdq_skin_folder: the folder name it gave is `remembered` here. Entries that
// are not variants are passed over, so a calculator's own skin gives none.
std::optional<std::string> qdq_variant_path(const std::string& model,
                                            const std::string& remembered) {
    for (const auto& entry : settings().catalog)
        if (entry.kind == CatalogEntry::Kind::variant && equal_ignoring_case(entry.name, model) &&
            equal_ignoring_case(entry.folder, remembered))
            return entry.skin;
    return std::nullopt;
}
std::optional<std::string> qdq_paired_orientation(const qdq_app* app, const std::string& current) {
    return app ? qd_paired_orientation(*app, current) : std::nullopt;
}

// Only the pixels are handed over, without width or height; the caller knows these from `sizes`.
std::vector<std::vector<uint32_t>> qdq_model_icons(const std::string& model,
                                                   const std::vector<int>& sizes) {
    std::vector<std::vector<uint32_t>> icons;
    for (auto& picture : qd_model_icons(model, sizes)) icons.push_back(std::move(picture.pixels));
    return icons;
}
