// The card slot of an HP-65, HP-67 or HP-97, and the card that lies above the keys A to E. A card
// of the HP-67 or HP-97 has one owner: the slot, or the reader while it passes through. It is
// present in both cases.
#pragma once

#include <array>
#include <memory>
#include <string>

#include "cards/band.h"
#include "engine/events.h"

struct qdq_app;

constexpr const char* empty_hp65_program = "PROG 0\n";

struct CardSlot {
    card_band inserted;              // side 0: no card
    card_band shown;                 // lies in the holder without having been read; no id: none
    std::unique_ptr<crc_card> side;  // of an HP-67 or HP-97, unless the reader has it
    std::string program;             // of an HP-65: a "PROG" text
    bool unsaved = false;            // the calculator wrote it, and no file has it yet
    unsigned returned = 0;           // how often the reader gave a card back
    unsigned revision = 0;           // another one after every change of what can be seen
};

CardSlot& qd_card_slot(qdq_app& app);
const CardSlot& qd_card_slot(const qdq_app& app);

// The band that is seen: the shown one, or else that of the inserted card; null without a card.
const card_band* qd_card_band(const qdq_app& app);
bool qd_card_band_hp65(const qdq_app& app);   // it is laid out as a card of the HP-65
bool qd_card_in_reader(const qdq_app& app);   // the reader has the card
bool qd_card_is_moving(const qdq_app& app);   // and moves it
bool qd_card_is_unsaved(const qdq_app& app);  // taking it out would lose what is written on it

// Takes both cards out. False while the motor moves one.
bool qd_card_remove(qdq_app& app);
// Writes on the card that is seen. False with nothing changed when there is none, or when a text is
// not valid for it.
bool qd_card_label(qdq_app& app, const std::string& title,
                   const std::array<std::string, 5>& labels);
// To be called after any other change of the two bands.
void qd_card_changed(qdq_app& app);
