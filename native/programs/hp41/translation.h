// Listings of all other models for the open HP-41.
#pragma once

#include <optional>
#include <string>

#include "listing/hp41/code.h"
#include "listing/program.h"

struct qdq_app;

struct hp41_plan {
    hp41_bytes code;  // one program, which begins with the label
    std::string label;
    int size = 0;                 // data registers that it needs
    std::string notes;            // for the user
    std::vector<int> lines = {};  // of the listing, one for each byte; none where that is not known
};
// The label is one that nobody has yet, from this number on. Nothing, with the reason, when the
// program cannot be translated, or the calculator has no room for it as it is.
std::optional<hp41_plan> plan_hp41(const qdq_app&, const qd_program&, unsigned number,
                                   translation_report&);

// Listings of the HP-67 and HP-97 go through the calculator's own card reader when it has one. The
// room above that has cards plugs in here; where it gives nothing, they are translated as others.
using plan_by_cards = std::optional<hp41_plan> (*)(const qdq_app&, const qd_program&,
                                                   unsigned number);
plan_by_cards& hp41_card_socket();
