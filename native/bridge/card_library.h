// The card library: collections of magnetic cards, which the open calculator shows, reads or has
// translated.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

struct qdq_app;

struct qdq_card_catalog;
void qdq_cards_close(qdq_card_catalog*);
struct qdq_cards_closer {
    void operator()(qdq_card_catalog* catalog) const { qdq_cards_close(catalog); }
};
using qdq_card_catalog_ref = std::unique_ptr<qdq_card_catalog, qdq_cards_closer>;
// The collections below a folder; the models file, which may be none, tells which go first. None
// without the folder. The message names collections that were left out, and why.
qdq_card_catalog_ref qdq_cards_open(const std::string& folder, const std::string& models,
                                    std::string& message);
size_t qdq_cards_total(const qdq_card_catalog*);

struct qdq_card_id {
    size_t collection = 0, card = 0;
    bool operator==(const qdq_card_id&) const = default;
};
struct qdq_card_row {
    qdq_card_id id;
    std::string pac, name, title, calculator;
    std::string search;  // what search words are looked for in
};
// Those for the open calculator, or all, in the order in which they are listed.
std::vector<qdq_card_row> qdq_cards_rows(const qdq_card_catalog*, const qdq_app*, bool all_models);

struct qdq_card_state {
    bool can_load = false, can_show = false;
    std::string load_label;  // for the button
    std::string message;     // about the card, or why it cannot be loaded
};
qdq_card_state qdq_cards_state(qdq_card_catalog*, qdq_app*, qdq_card_id);
// Above the keys; memory stays as it is. The text says what came of it.
bool qdq_cards_show(const qdq_card_catalog*, qdq_app*, qdq_card_id, std::string& text);
// Whether the card may be loaded. The text is a question to ask first, if any, or why it may not.
bool qdq_cards_offer(qdq_card_catalog*, qdq_app*, qdq_card_id, std::string& text);
bool qdq_cards_load(qdq_card_catalog*, qdq_app*, qdq_card_id, std::string& text);

// A card's length, as a multiple of its height.
double qdq_card_proportion();
// The whole card on an opaque ground, 0xRRGGBB. False when it is too small.
bool qdq_card_preview(const qdq_card_catalog*, qdq_card_id, int width, int height, uint32_t ground,
                      uint32_t* pixels);
