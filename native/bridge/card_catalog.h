// The catalogue of cards behind its handle. For this folder alone.
#pragma once

#include <string>

#include "cards/catalogue.h"
#include "cards/face_card.h"

struct qdq_card_catalog {
    card_catalogue cards;
    // What the last successful offer was about.
    struct {
        const qdq_app* app = nullptr;
        const qd_card_entry* card = nullptr;
        std::string ticket;
    } offered;
};

// Finds the pictures of collections' cards for the face; the catalogue may be null.
FindCardArtwork artwork_in(const qdq_card_catalog*);
