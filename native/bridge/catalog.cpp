// The catalog for windows.
#include "core/catalog.h"

#include <vector>

#include "base/text.h"
#include "bridge/qdq.h"
#include "core/packs.h"
#include "core/settings.h"
#include "face/kml.h"

namespace {
// Compares with the entry just before, so entries of one name have to stand side by side for the
// answer to hold: with "a", "A", "b", indices 0 and 2 are the first ones. Index 0 is settled
// before entries[index - 1] could reach in front of the list.
bool is_first_of_name(size_t index) {
    const auto& entries = settings().catalog;
    return index == 0 || !equal_ignoring_case(entries[index].name, entries[index - 1].name);
}

// The entries as windows see them.
std::vector<qdq_catalog_view>& views() {
    static std::vector<qdq_catalog_view> all;
    return all;
}
// Has to run after the catalog changes, for the views are a separate list built from it. Clearing
// and refilling that list ends the life of pointers that qdq_catalog_item gave out before.
void refresh_views() {
    views().clear();
    for (const auto& entry : settings().catalog)
        views().push_back({entry.name, entry.title, entry.variant, entry.skin,
                           entry.kind == CatalogEntry::Kind::adaptive});
}
}  // namespace

unsigned qdq_catalog_scan(const std::string& folder) {
    settings().catalog = catalog_scan(folder);
    refresh_views();
    return qdq_catalog_count();
}
void qdq_catalog_pacs(const std::string& folder) {
    catalog_add_packs(settings().catalog, folder);
    refresh_views();
}
unsigned qdq_catalog_count() { return static_cast<unsigned>(settings().catalog.size()); }

const qdq_catalog_view* qdq_catalog_item(unsigned index) {
    return index < views().size() ? &views()[index] : nullptr;
}

// Later variants of a name give nothing, so a menu can ask for the indices from 0 to the count and
// leave out the gaps. A variant is put behind the title in parentheses.
std::optional<std::string> qdq_catalog_menu_entry(unsigned index) {
    if (index >= qdq_catalog_count() || !is_first_of_name(index)) return std::nullopt;
    const auto& entry = settings().catalog[index];
    std::string text = catalog_title(entry.title, entry.name);
    if (!entry.variant.empty()) text += " (" + entry.variant + ")";
    return text;
}

std::vector<qdq_catalog_fault> qdq_catalog_faults(const std::string& folder) {
    std::vector<qdq_catalog_fault> faults;
    for (const auto& one : catalog_faults(folder, settings().catalog))
        faults.push_back({one.folder, one.reason});
    return faults;
}

// Variants of one name count once, and a blank goes in front of a name when another already stands
// there.
std::string qdq_catalog_names() {
    std::string names;
    for (unsigned i = 0; i < qdq_catalog_count(); ++i)
        if (is_first_of_name(i)) names += (names.empty() ? "" : " ") + settings().catalog[i].name;
    return names;
}

// The answer is the skin of the entry found, not its name.
std::optional<std::string> qdq_catalog_resolve(const std::string& name) {
    const auto* entry = catalog_find(settings().catalog, name);
    return entry ? std::optional(entry->skin) : std::nullopt;
}

std::optional<std::string> qdq_kml_model(const std::string& path) {
    std::string message;
    const auto kml = read_kml_file(path, message);
    return kml ? std::optional(kml->model) : std::nullopt;
}

bool qdq_same_path(const std::string& a, const std::string& b) { return qd_same_path(a, b); }
