// Skins for the open calculator, faceplate packs, and calculators as icons.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

struct qdq_app;

// Adds the packs in a folder, which may not exist, to the catalog.
void qdq_catalog_pacs(const std::string& folder);
// For the About text: which packs were found, and where. `own_packs` is the user's own folder.
std::string qdq_debug_pacs(const std::string& calculators_folder,
                           const std::string& own_packs = {});

struct qdq_skin_choice {
    std::string label, path;
    bool current = false;  // it is shown, or belongs to the pack that is
    bool own = false;      // the calculator's own entry of the catalog
};
// `all`: the calculator's own skin and one choice a pack. Otherwise the skins that come from the
// same place as the current one.
std::vector<qdq_skin_choice> qdq_skin_choices(const qdq_app*, const std::string& current, bool all);
// Shows the calculator, which runs on, in another skin. On failure the message says why.
bool qdq_select_skin(qdq_app*, const std::string& path, std::string& message);

// The skin that a calculator has when the user chose none.
std::optional<std::string> qdq_default_skin(const std::string& model);
// The name under which a skin of the catalog is remembered, and the skin of that name, unless it
// is the calculator's own.
std::optional<std::string> qdq_skin_folder(const std::string& path);
std::optional<std::string> qdq_variant_path(const std::string& model,
                                            const std::string& remembered);
// The skin beside the current one that shows the calculator in the other orientation.
std::optional<std::string> qdq_paired_orientation(const qdq_app*, const std::string& current);

// One picture for each size, as many pixels wide and high, in straight colour. Empty for a model
// that cannot be drawn.
std::vector<std::vector<uint32_t>> qdq_model_icons(const std::string& model,
                                                   const std::vector<int>& sizes);
