// The magnetic card in the slot of an HP-65, HP-67 or HP-97, and its picture on the face.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "bridge/size.h"

struct qdq_app;
struct qdq_card_catalog;

bool qdq_card_present(const qdq_app*);
bool qdq_card_unsaved(const qdq_app*);  // taking it out would lose what is written on it
bool qdq_card_insert(qdq_app*, const std::string& path);
bool qdq_card_insert_blank(qdq_app*);
bool qdq_card_blank_clears_program(const qdq_app*);  // if it were inserted now
bool qdq_card_remove(qdq_app*);                      // not while the reader moves it
bool qdq_card_can_record(const qdq_app*);
bool qdq_card_record(qdq_app*);  // the calculator writes its program on it
bool qdq_card_save(qdq_app*, const std::string& path);

using qdq_card_labels = std::array<std::string, 5>;  // of the keys A to E
struct qdq_card_texts {
    std::string title;       // at most 79 bytes
    qdq_card_labels labels;  // at most 39 bytes each
    int lines = 2;           // that a label can have
};
std::optional<qdq_card_texts> qdq_card_texts_get(const qdq_app*);  // nothing without a card
// Of the card that can be saved; another one may lie on it. Nothing when none is inserted.
std::optional<std::string> qdq_card_inserted_title(const qdq_app*);
bool qdq_card_is_second_side(const qdq_app*);  // of an HP-67 or HP-97
bool qdq_card_label(qdq_app*, const std::string& title, const qdq_card_labels&);

// --- The card on the face ---

unsigned qdq_band_revision(const qdq_app*);  // 0 without a card; another one when it has changed

struct qdq_band_info {
    qdq_rect band;  // these are pixels of the calculator's picture
    qdq_rect title_place;
    std::array<qdq_rect, 5> label_places;
    bool text_side = false;  // its texts are shown, in place of its picture
    std::string title, tag;
    qdq_card_labels labels;
};
// Nothing without a card, or when the face has no place for one. A collection's card has its
// artwork from the catalog, which may be null.
std::optional<qdq_band_info> qdq_band_info_get(qdq_app*, const qdq_card_catalog* = nullptr);
// Turns the card from its picture to its texts and back, when that point lies on it.
bool qdq_band_click(qdq_app*, int x, int y);

// Of the window, where the whole face fills `face`, the pixels of the part `band`, premultiplied.
// False when the card has no place there.
bool qdq_band_picture(qdq_app*, const qdq_rect& face, const qdq_rect& band, uint32_t* pixels);
// Cuts what was painted there to the outline of the card.
bool qdq_band_text_finish(qdq_app*, const qdq_rect& face, const qdq_rect& band, uint32_t* pixels);

// A label in its place: lines, and which of them are for the key after f. The window measures text
// of a size in pixels.
struct qdq_text_metrics {
    double advance = 0, ink_left = 0, ink_right = 0, ascent = 0, descent = 0, line_spacing = 0;
};
using qdq_measure_text = std::function<qdq_text_metrics(const std::string&, int size)>;
struct qdq_card_runs {
    struct run {
        std::string text;
        double x = 0, baseline = 0;
        bool gold = false;
    };
    int size = 0;
    std::vector<run> runs;  // none: there is no room
};
qdq_card_runs qdq_card_text_runs(const std::string& text, int size, const qdq_rect& place,
                                 const qdq_measure_text&);

// TrueType or OpenType data for what the window letters; the second has signs that the first lacks.
std::array<std::string_view, 2> qdq_card_fonts();
uint32_t qdq_card_stock_color();
uint32_t qdq_card_gold_color();
