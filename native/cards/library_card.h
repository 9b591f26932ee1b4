// A card of a collection in the open calculator: shown above the keys A to E, or read by it.
#pragma once

#include <optional>
#include <string>

#include "cards/band.h"
#include "cards/library.h"
#include "cards/picture/artwork.h"

struct qdq_app;

bool qd_card_compatible(const qdq_app&, const qd_card_entry&);  // its reader reads the card
bool qd_card_can_show(const qdq_app&, const qd_card_entry&);

// Memory stays as it is. The message says what came of it, here and below.
bool qd_card_show(qdq_app&, const qd_card_library&, const qd_card_entry&, std::string& message);
// As the calculator's reader does it; the calculator must run.
bool qd_card_load(qdq_app&, const qd_card_library&, const qd_card_entry&, std::string& message);

// After the entry got other labels: those of the same card in the slot follow.
void qd_card_sync_labels(qdq_app&, const qd_card_entry&);

// The collection's artwork of the card, or a picture made from its entry.
qd_card_vector qd_card_entry_picture(const qd_card_library&, const qd_card_entry&);

// --- The two sides of a card, and the cards of a program ---

struct card_side {
    int side = 1;                          // that the entry is
    const qd_card_entry* other = nullptr;  // null: the collection has only this one
};
card_side opposite_side(const qd_card_library&, const qd_card_entry&);
// How much of the card's name all cards of its program have in common.
size_t card_program_length(const std::string& pac, const std::string& name, bool hp65);
// The card that lies above the keys, and an entry.
bool is_same_program(const card_band& shown, const qd_card_entry&);
