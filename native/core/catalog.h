// The catalog: the prepared calculators of a folder. Each has a folder of its own with a skin and
// a definition of the same name.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "face/preflight.h"

struct CatalogEntry {
    enum class Kind { adaptive, plain, variant };  // in the order in which they are listed
    std::string name;                              // the model
    std::string title;
    std::string variant;  // label of a skin variant
    std::string folder;
    std::string skin;        // path of its file
    std::string definition;  // path of its file
    Kind kind = Kind::plain;
    size_t rank = 0;              // among the variants, as the folder's list of variants has them
    std::string pack, pack_kind;  // of a skin from a faceplate pack; its `folder` is a name for it
    bool turns = false;           // shows the calculator in both orientations
    kml_orientation orientation = kml_orientation::none;
};
constexpr size_t most_catalog_entries = 256;

std::vector<CatalogEntry> catalog_scan(const std::string& folder);
// A folder that holds a skin or a definition, and cannot be opened.
struct CatalogFault {
    std::string folder;  // its name
    std::string reason;  // in words for the user
};
// Those beside the entries, and those whose definition is unsound: more work than a scan.
std::vector<CatalogFault> catalog_faults(const std::string& folder,
                                         const std::vector<CatalogEntry>& entries);
void catalog_sort(std::vector<CatalogEntry>& entries);
// Changes when any file of a folder does.
std::string folder_stamp(const std::string& folder);
// What the skin is, when it is sound and for this model; otherwise what is wrong. Remembered until
// its folder's stamp changes.
std::optional<qd_skin_info> checked_skin(const std::string& path, const std::string& model,
                                         const std::string& stamp, std::string* fault = nullptr);

// By model or folder name, which may have "hp", "hp-" or "hp_" in front. Null when there is none.
const CatalogEntry* catalog_find(const std::vector<CatalogEntry>& entries, std::string_view name);

// The title for people: a bare number gets "HP-" in front.
std::string catalog_title(const std::string& title, const std::string& model);

// 1 to 63 letters, digits, "-" and "_".
bool is_model_name(std::string_view name);

bool qd_same_path(const std::string& a, const std::string& b);
