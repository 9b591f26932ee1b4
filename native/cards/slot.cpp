/*
 * Keeps the card slot as data attached to the app, and answers what lies in it, what is seen of it
 * and what would be lost. Where a card is, and whether it moves, is asked of the simulator, since
 * the slot has no pointer to a card in the reader. Changes of the bands end in qd_card_changed,
 * which raises the revision.
 */
#include "cards/slot.h"

#include <algorithm>

#include "core/app.h"
#include "core/calculator.h"
#include "engine/woodstock/card_reader.h"

namespace {

// Of the inserted card.
bool is_blank(const qdq_app& app) {
    // A card in the reader comes first, then the one in the slot. One word other than zero is
    // enough to make it not blank; the program text matters for an HP-65, and is empty or "PROG
    // 0\n" on a blank card.
    const CardSlot& slot = qd_card_slot(app);
    const crc_card* side = crc_claim_restored_card(*app.machine.sim);
    if (!side) side = slot.side.get();
    const bool no_words =
        !side || std::ranges::all_of(side->words, [](auto word) { return !word; });
    return no_words && (slot.program.empty() || slot.program == empty_hp65_program);
}

}  // namespace

CardSlot& qd_card_slot(qdq_app& app) { return app.attached.get<CardSlot>(); }
const CardSlot& qd_card_slot(const qdq_app& app) { return app.attached.get<CardSlot>(); }

const card_band* qd_card_band(const qdq_app& app) {
    const CardSlot& slot = qd_card_slot(app);
    if (!slot.shown.id.empty()) return &slot.shown;
    return slot.inserted.side ? &slot.inserted : nullptr;
}

bool qd_card_band_hp65(const qdq_app& app) {
    const card_band* band = qd_card_band(app);
    return qd_is_hp65(app) || (band && band->hp65_source);
}

bool qd_card_in_reader(const qdq_app& app) { return crc_claim_restored_card(*app.machine.sim); }

bool qd_card_is_moving(const qdq_app& app) { return crc_is_moving_card(*app.machine.sim); }

bool qd_card_is_unsaved(const qdq_app& app) {
    const crc_card* inside = crc_claim_restored_card(*app.machine.sim);
    // What is written on a card still in the reader reaches slot.unsaved only when the card is
    // given back, so its own flag is asked too.
    return qd_card_slot(app).unsaved || (inside && inside->dirty);
}

bool qd_card_remove(qdq_app& app) {
    if (qd_card_is_moving(app)) return false;
    // The card taken out here is dropped with its contents and does not pass through take_back.
    // Ask qd_card_is_unsaved beforehand.
    crc_take_out(*app.machine.sim);
    CardSlot& slot = qd_card_slot(app);
    slot.inserted = slot.shown = {};
    slot.side.reset();
    slot.program.clear();
    slot.unsaved = false;
    qd_card_changed(app);
    return true;
}

bool qd_card_label(qdq_app& app, const std::string& title,
                   const std::array<std::string, 5>& labels) {
    const card_band* seen = qd_card_band(app);
    if (!seen || !qd_card_valid_text(title, 80)) return false;
    for (const auto& label : labels)
        if (!qd_card_valid_label(label, qd_card_band_hp65(app))) return false;
    CardSlot& slot = qd_card_slot(app);
    const bool shown = seen == &slot.shown;
    card_band& band = shown ? slot.shown : slot.inserted;
    band.title = title;
    band.labels = labels;
    band.labelled = true;
    // Labels alone do not make a blank card unsaved, nor do those on a card that is only shown.
    if (!shown && !is_blank(app)) slot.unsaved = true;
    qd_card_changed(app);
    return true;
}

void qd_card_changed(qdq_app& app) {
    ++qd_card_slot(app).revision;
    ++app.input.touched;
}
