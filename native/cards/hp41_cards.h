// Cards of a collection on an HP-41. Its card reader translates those of the HP-67; a program of an
// HP-65 is recorded on HP-67 cards first, by a calculator that nobody sees.
#pragma once

#include <optional>
#include <string>

#include "cards/library.h"
#include "listing/hp41/code.h"
#include "programs/hp41/translation.h"

struct qdq_app;

enum class hp41_answer {
    ready,
    blocked,  // until the user changes the calculator
    refused,  // the card itself cannot be used
};
struct hp41_card_offer {
    hp41_answer answer = hp41_answer::blocked;
    std::string message;
    std::string ticket;  // another one when card, reader or memory have changed
    hp41_bytes code;     // with its label; none for data
};

// What the reader made of an HP-65 card.
struct hp41_card_proof {
    std::string card, reader;  // their digests
    hp41_bytes code;           // none: it failed, and the offer says why
    hp41_card_offer failure;
};
// Takes as long as the calculators need to write and read the card, without their waiting.
hp41_card_proof qd_card_hp41_prove(const qdq_app&, const std::string& card_path);
// Proofs hold while this stays the same; empty for calculators that cannot use any card.
std::string qd_card_hp41_environment(const qdq_app&);

// A listing of the HP-67 or HP-97 as the reader translates it; none without a reader that can.
std::optional<hp41_plan> qd_card_hp41_plan(const qdq_app&, const qd_program&, unsigned number);

// It is run, in place of data that it holds.
bool qd_card_hp41_is_program(const qd_card_library&, const qd_card_entry&);
// The proof is for cards of the HP-65, and may be null for others and on an HP-41CX.
hp41_card_offer qd_card_hp41_preview(qdq_app&, const qd_card_library&, const qd_card_entry&,
                                     const hp41_card_proof*);
bool qd_card_hp41_load(qdq_app&, const qd_card_library&, const qd_card_entry&,
                       const hp41_card_proof*, const std::string& ticket, std::string& message);
