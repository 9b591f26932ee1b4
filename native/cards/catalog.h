// All card collections of a folder: a subfolder each.
#pragma once

#include <string>
#include <vector>

#include "cards/library.h"

struct qdq_app;

struct card_catalog {
    std::vector<qd_card_library> collections;

    const qd_card_entry* find(size_t collection, size_t card) const;
};

constexpr size_t most_collections = 128, most_cards = 8192;

// Those that the models file names go first; its path may be empty. The message names the folders
// that were left out, and why.
card_catalog qd_card_catalog_open(const std::string& folder, const std::string& models,
                                  std::string& message);

// A card in the list of the library.
struct card_row {
    size_t collection = 0, card = 0;
    std::string pac;
};
// Those that the open calculator can load, translate or show; or all, as no calculator names them.
std::vector<card_row> qd_card_rows(const card_catalog&, const qdq_app&, bool all_models);
