// The catalog of cards behind its handle. For this folder alone.
#pragma once

#include <map>
#include <string>
#include <utility>

#include "cards/catalog.h"
#include "cards/face_card.h"
#include "cards/hp41_cards.h"

struct qdq_card_catalog {
    card_catalog cards;
    // What the last successful offer was about.
    struct {
        const qdq_app* app = nullptr;
        const qd_card_entry* card = nullptr;
        std::string ticket;
    } offered;
    // By the card and what the calculator was like.
    std::map<std::pair<const qd_card_entry*, std::string>, hp41_card_proof> proofs;
};

// Finds the pictures of collections' cards for the face; the catalog may be null.
FindCardArtwork artwork_in(const qdq_card_catalog*);
