// Faceplate packs: folders of skins for calculators that the catalog has, each with a manifest.
#pragma once

#include <string>
#include <vector>

struct CatalogEntry;

// Adds the packs that lie in a folder to the catalog. Skins for other calculators are left out.
void catalog_add_packs(std::vector<CatalogEntry>& entries, const std::string& folder);

// For people who wonder why a pack does not show up: where packs are looked for, and each one found
// there with what became of it. The user's own folder has packs, too.
std::string catalog_pack_report(const std::string& calculators_folder,
                                const std::string& own_folder);
