// Other skins for the calculator that is open.
#pragma once

#include <string>
#include <vector>

struct CatalogEntry;
struct qdq_app;

// The machine runs on behind the new skin, which must be for the same model. On failure nothing
// changes, and the message says why.
bool qd_select_skin(qdq_app&, const std::string& path, std::string& message);

struct SkinChoice {
    std::string label;
    std::string path;
    bool current = false;  // it is shown, or belongs to the pack that is
    bool own = false;      // the calculator's own entry of the catalog
};
// `all`: the calculator's own skin and one choice a pack. Otherwise what there is besides the
// current skin in its pack, or beside the calculator's own.
std::vector<SkinChoice> qd_skin_choices(const qdq_app&, const std::string& current_path, bool all);

// The entry that a skin file belongs to; null for one that is not in the catalog.
const CatalogEntry* catalog_entry_of_skin(const std::string& path);
