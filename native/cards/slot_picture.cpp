/*
 * Turns the band of a card into the description from which its picture is drawn. A card for the
 * HP-65 layout keeps its labels whole; for the others each label is split into a plain text and
 * one for the key after f.
 */
#include "cards/slot_picture.h"

#include <algorithm>

#include "cards/picture/text_fit.h"

qd_card_vector qd_card_vector_slot(const card_band& band, bool hp65) {
    qd_card_vector card;
    card.hp65 = hp65;
    card.source_hp65 = band.hp65_source;
    // Labels written by the user make a collection's card one of their own, even though it keeps
    // its id.
    card.from_slot = band.labelled || band.id.empty();
    card.title = band.title;
    card.id = band.name;
    if (card.from_slot) {
        // A clipped value of 2 leaves tab 1 intact and cuts tab 2.
        card.tab1_intact = !(band.clipped & 1);
        card.tab2_intact = !(band.clipped & 2);
    }
    for (size_t i = 0; i < band.labels.size(); ++i) {
        if (hp65) {
            card.n_labels[i] = band.labels[i];
            continue;
        }
        auto [plain, shifted] = qd_card_label_parts(band.labels[i]);
        // Of two lines that do not say so the upper one is for the key after f, as on printed
        // cards.
        if (const size_t end = plain.find('\n'); shifted.empty() && end != std::string::npos) {
            // "a\nb\nc" gives the shifted label "a" and leaves "b\nc", which becomes "b c" below.
            shifted = plain.substr(0, end);
            plain.erase(0, end + 1);
        }
        for (std::string* line : {&plain, &shifted}) std::ranges::replace(*line, '\n', ' ');
        card.n_labels[i] = std::move(plain);
        card.f_labels[i] = std::move(shifted);
    }
    return card;
}
