#include "cards/slot_picture.h"

namespace {
constexpr std::string_view shifted = "f: ";
}

qd_card_vector qd_card_vector_slot(const card_band& band, bool hp65) {
    qd_card_vector card;
    card.hp65 = hp65;
    card.source_hp65 = band.hp65_source;
    card.from_slot = band.labelled || band.id.empty();
    card.title = band.title;
    card.id = band.name;
    if (card.from_slot) {
        card.tab1_intact = !(band.clipped & 1);
        card.tab2_intact = !(band.clipped & 2);
    }
    for (size_t i = 0; i < band.labels.size(); ++i) {
        const std::string& label = band.labels[i];
        const size_t end = label.find('\n');
        if (hp65 || end == std::string::npos) {
            card.n_labels[i] = label;
            continue;
        }
        // The label for the key after f stands above the other one, unless it says so below it.
        const std::string first = label.substr(0, end), second = label.substr(end + 1);
        const bool below = second.starts_with(shifted);
        card.n_labels[i] = below ? first : second;
        card.f_labels[i] = below ? second.substr(shifted.size()) : first;
    }
    return card;
}
