/*
 * Lists the skins that fit the open calculator and changes from one to another. The lists come
 * from the catalog in the settings, filtered by model and grouped by pack. Selecting builds the
 * new skin and its view apart from the app and swaps them in once they have opened, so a skin that
 * cannot be read leaves the old one showing. The user's view choices are carried over, and an
 * overlay is given up if the new face cannot be built with it.
 */
#include "core/skins.h"

#include <utility>

#include "base/text.h"
#include "core/app.h"
#include "core/face_size.h"
#include "core/settings.h"
#include "face/preflight.h"

namespace {
const char* orientation_text(const CatalogEntry& entry) {
    if (entry.turns) return "Follows Rotation";
    return entry.orientation == kml_orientation::vertical ? "Portrait" : "Landscape";
}

std::string pack_label(const CatalogEntry& first, size_t skins) {
    std::string label = first.pack + " (";
    if (!first.pack_kind.empty()) label += first.pack_kind + ", ";
    label += orientation_text(first);
    if (skins > 1) label += format_text(", %zu Variants", skins);
    return label + ")";
}

// The variant's name comes first, then the pack's; an entry with neither is "Default" at the head
// of its group and "Plain" after that.
std::string variant_label(const CatalogEntry& entry, bool first) {
    if (!entry.variant.empty()) return entry.variant;
    if (!entry.pack.empty()) return entry.pack;
    return first ? "Default" : "Plain";
}

// The entries of a model that come from the same place, in catalog order.
std::vector<std::vector<const CatalogEntry*>> groups_of(const std::string& model) {
    std::vector<std::vector<const CatalogEntry*>> groups;
    for (const auto& entry : settings().catalog) {
        if (!equal_ignoring_case(entry.name, model)) continue;
        // Only the latest group is compared, so entries of one pack must follow each other in the
        // catalog; entries of other models between them do no harm. The pointers lead into the
        // catalog and hold only while it is unchanged.
        if (groups.empty() || groups.back().front()->pack != entry.pack) groups.emplace_back();
        groups.back().push_back(&entry);
    }
    return groups;
}
}  // namespace

bool qd_select_skin(qdq_app& app, const std::string& path, std::string& message) {
    message.clear();
    // A key held down belongs to the old face, so the change waits for its release.
    if (!app.machine.keys_down.empty()) {
        message = "Release the calculator key before selecting a skin.";
        return false;
    }
    const auto info = qd_skin_preflight(path, message);
    if (!info) return false;
    if (!equal_ignoring_case(info->model, app.skin.kml.model)) {
        message = "The selected skin belongs to a different calculator model.";
        return false;
    }
    auto kml = read_kml_file(path, message);
    if (!kml) return false;
    // The comparison ignored case; the app's own spelling is kept.
    kml->model = app.skin.kml.model;
    Skin skin{path, std::move(*kml), {}};
    Presentation view;
    view.chosen = app.view.chosen;
    if (!view_open(skin, view, message)) return false;
    if (skin.keys.keys().empty()) skin.keys = app.skin.keys;  // pictures do not name them

    app.view.shown.kept.drop();  // before the faces go that it paints
    // The old skin and view now sit in the local variables and are destroyed on return.
    std::swap(app.skin, skin);
    std::swap(app.view, view);
    app.machine.display_changed = true;
    // A reference, so the test at the end sees whether the overlay was dropped in between.
    const ViewChoices& chosen = app.view.chosen;
    const bool differs = chosen.magnify[0] || chosen.magnify[1] || chosen.overlay;
    if (differs && !view_rebuild(app) && chosen.overlay) {
        app.view.chosen.overlay.reset();  // this face cannot take it
        view_rebuild(app);
    }
    qd_lp_guise_update(app);
    if (!chosen.overlay) qd_overlay_modules_changed(app);
    return true;
}

// With "all", one choice for each pack; otherwise the variants of the pack in use, and nothing
// when the current skin is not in the catalog.
std::vector<SkinChoice> qd_skin_choices(const qdq_app& app, const std::string& current_path,
                                        bool all) {
    const auto* current = catalog_entry_of_skin(current_path);
    std::vector<SkinChoice> choices;
    for (const auto& group : groups_of(app.skin.kml.model)) {
        const CatalogEntry& first = *group.front();
        const bool own = first.pack.empty();
        const bool here = current && current->pack == first.pack;
        if (all) {
            choices.push_back({own ? "Default" : pack_label(first, group.size()), first.skin,
                               own ? current == &first : here, own});
            // The pack in use leads to the variant that is showing instead of its first, so
            // choosing it again changes nothing.
            if (here && !own) choices.back().path = current->skin;
        } else if (here) {
            for (const auto* entry : group)
                choices.push_back({variant_label(*entry, entry == &first), entry->skin,
                                   entry == current, own && entry == &first});
        }
    }
    return choices;
}

// Null when no entry has this path; otherwise a pointer into the catalog, valid while that is
// unchanged.
const CatalogEntry* catalog_entry_of_skin(const std::string& path) {
    for (const auto& entry : settings().catalog)
        if (qd_same_path(entry.skin, path)) return &entry;
    return nullptr;
}
