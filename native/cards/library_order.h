// How the cards of all collections are listed: the name of a card's pac for the calculator at hand,
// and the order that people expect of names with numbers in them.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "cards/library.h"

// The identifiers of the collections that "models.json" has. None when it is another file.
std::optional<std::vector<std::string>> qd_card_inventory_collections(std::string_view json);

// Below, equal or above 0. Digits count as numbers.
int qd_natural_compare(std::string_view left, std::string_view right);

// For a model such as "67"; an empty one: for all. None when it has no use for the card.
std::optional<std::string> qd_card_pac_label(const qd_card_entry&, std::string_view model);

// The order of two cards with their pac labels: below, equal or above 0.
int compare_entries(const qd_card_entry& left, std::string_view left_pac,
                    const qd_card_entry& right, std::string_view right_pac);
