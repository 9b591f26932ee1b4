/*
 * Looks up overlays in the library that the settings hold, and passes questions about one
 * calculator's overlay on to the core. An overlay goes by its index among the library's entries,
 * from 0 to qdq_overlay_count() - 1. Names and groups can be had without a calculator; fitting and
 * choosing need one.
 */
#include "bridge/overlay.h"

#include "core/app.h"
#include "core/settings.h"

namespace {
const OverlayLibrary& library() { return settings().overlays; }
// Null for an index outside the list. The -1 and -2 of qdq_overlay_choice can therefore be asked
// for a name and give an empty one.
const OverlayLibrary::Entry* entry(int index) {
    const auto& all = library().entries;
    return index >= 0 && static_cast<size_t>(index) < all.size() ? &all[static_cast<size_t>(index)]
                                                                 : nullptr;
}
}  // namespace

bool qdq_overlay_open_library(const std::string& path, std::string& error) {
    return qd_overlay_open_library(path, error);
}
int qdq_overlay_count() { return static_cast<int>(library().entries.size()); }
std::string qdq_overlay_name(int index) {
    const auto* one = entry(index);
    return one ? one->name : std::string();
}
std::string qdq_overlay_group(int index) {
    const auto* one = entry(index);
    return one ? one->group : std::string();
}
int qdq_overlay_group_count() { return static_cast<int>(library().groups.size()); }
std::string qdq_overlay_group_name(int group) {
    const auto& all = library().groups;
    return group >= 0 && group < qdq_overlay_group_count() ? all[static_cast<size_t>(group)]
                                                           : std::string();
}

bool qdq_overlay_available(const qdq_app* app) { return app && qd_overlay_available(*app); }
bool qdq_overlay_fits(const qdq_app* app, int index) {
    // The sign is tested before the cast, which would turn -1 into the largest size_t.
    return app && index >= 0 && qd_overlay_fits(*app, static_cast<size_t>(index));
}
// Each overlay that fits adds 1: three still go into one menu, four give true. Without a
// calculator none fits.
bool qdq_overlay_grouped(const qdq_app* app) {
    constexpr int most_in_one_menu = 3;
    int fitting = 0;
    for (int index = 0; index < qdq_overlay_count(); ++index)
        fitting += qdq_overlay_fits(app, index);
    return fitting > most_in_one_menu;
}
std::vector<int> qdq_overlay_module_entries(const qdq_app* app) {
    return app ? qd_overlay_module_entries(*app) : std::vector<int>();
}

int qdq_overlay_choice(const qdq_app* app) { return app ? qd_overlay_choice(*app) : -1; }
bool qdq_overlay_choose(qdq_app* app, int index, std::string& error) {
    // A negative index is let through here, since it takes the overlay away.
    return app && qd_overlay_choose(*app, index, error);
}
bool qdq_overlay_choose_text(qdq_app* app, const std::string& file, std::string& error) {
    return app && qd_overlay_choose_text(*app, file, error);
}
