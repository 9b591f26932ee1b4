// Program cards of the HP-65 on an HP-67 or HP-97: their programs are translated and keyed in.
#pragma once

#include <optional>
#include <string>

#include "cards/library.h"
#include "listing/program.h"

struct qdq_app;

bool qd_card_translation_candidate(const qdq_app&, const qd_card_entry&);

// The whole text of a program card's file.
std::optional<std::string> read_hp65_card(const std::string& path);
// With what the entry says of its keys and of its start.
std::optional<qd_program> qd_card_hp65_read_program(const qd_card_library&, const qd_card_entry&);
uint32_t card_settings_of(const qd_card_entry&);

// The program of a card for an HP-67 or HP-97. None when it is refused; the report says why, or
// what the user should know.
std::optional<qd_program> qd_hp65_card_preflight(const std::string& text, const std::string& target,
                                                 uint32_t card_settings, translation_report&);

// What loading would do, in words that ask for it; or why it cannot be done.
struct card_offer {
    bool possible = false;
    std::string message;
    std::string ticket;  // another one when the card or the calculator's memory has changed
};
card_offer qd_card_translation_offer(qdq_app&, const qd_card_library&, const qd_card_entry&);
// Only what was offered with this ticket.
bool qd_card_translation_load(qdq_app&, const qd_card_library&, const qd_card_entry&,
                              const std::string& ticket, std::string& message);
