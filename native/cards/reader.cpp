/*
 * Puts cards from files, or blank ones, through the calculator's reader, and saves them again. An
 * HP-65 card is a program text that passes within one call, while for the other models a crc_card
 * is handed to the simulated reader and comes back to the slot later. The band is put in the slot
 * only after the reader has accepted the card, so a refusal leaves the old card in place. The mode
 * switch decides whether an HP-65 card is written or read.
 */
#include "cards/reader.h"

#include "cards/card_file.h"
#include "cards/slot.h"
#include "core/app.h"
#include "core/calculator.h"
#include "engine/woodstock/card_reader.h"
#include "listing/profiles.h"
#include "programs/hp65_memory.h"

namespace {

constexpr qd_key_profile hp65 = {.mode_switch = 1, .prgm_position = 1, .run_position = 0};

// The caller names the position to compare by member pointer. Without a profile the answer is
// false for both positions, so "not W/PRGM" does not mean RUN.
bool mode_is(const qdq_app& app, int qd_key_profile::*position) {
    const auto* profile = qd_is_hp65(app) ? &hp65 : profile_for(qd_active_model(app));
    return profile && sim_get_switch(*app.machine.sim, profile->mode_switch) == profile->*position;
}

// Side 1 has the bit 1 and side 2 the bit 2, as the picture of the slot reads them. The side must
// not be 0, which would shift by -1.
void protect(card_band& band, bool on) {
    const unsigned bit = 1u << (band.side - 1);
    band.clipped = on ? band.clipped | bit : band.clipped & ~bit;
}

// What the HP-65 does with a card: it writes its program on it, or reads the one that is there.
bool pass_hp65(qdq_app& app, const std::string& program, bool write_protect) {
    // In W/PRGM `program` is not looked at, and protection alone refuses the card. In RUN a
    // protected card is still read.
    const bool writes = qd_card_mode_is_program(app);
    std::string ignored;
    if (writes ? write_protect : !qd_hp65_import_text(app, program, ignored)) return false;
    // The text is taken back from the calculator in both directions, so the slot holds the program
    // as the machine gives it and not the text of the file.
    const auto text = qd_hp65_card_text(app);
    if (!text) return false;
    CardSlot& slot = qd_card_slot(app);
    slot.program = *text;
    slot.unsaved = writes;
    ++slot.returned;
    return true;
}

// The card comes by reference so that a refusal by these checks leaves it with its owner;
// qd_card_record passes the slot's own pointer.
bool feed(qdq_app& app, std::unique_ptr<crc_card>& card) {
    chip* reader = app.peripherals.card_reader;
    if (!reader || !card || !crc_can_insert(*reader)) return false;
    card->dirty = false;  // from now on it tells whether this calculator writes
    app.clock.still_seconds = 0;
    return crc_insert(*reader, card);
}

void hold(qdq_app& app, card_band band) {
    CardSlot& slot = qd_card_slot(app);
    slot.inserted = std::move(band);
    // qd_card_band prefers the shown card, which would hide the new one if it stayed.
    slot.shown = {};
    qd_card_changed(app);
}

// A card that nothing is written on has its first side at the reader.
card_band band_of(const std::optional<card_band>& written) {
    card_band band = written.value_or(card_band());
    if (!written) band.side = 1;
    return band;
}

bool insert_hp65(qdq_app& app, const hp65_card& card, bool write_protect) {
    card_band band = band_of(card.band);
    if (write_protect) protect(band, true);
    if (!pass_hp65(app, card.program, band.protects())) return false;
    hold(app, std::move(band));
    return true;
}

bool insert_magcard(qdq_app& app, const magcard& card, bool write_protect) {
    card_band band = band_of(card.band);
    // With neither labels nor an id to go by, the recorded data tells which side this is. It must
    // be settled before protect, which picks its bit by the side.
    if (!band.labelled && band.id.empty() && qd_card_is_second_side(card.side)) band.side = 2;
    auto side = std::make_unique<crc_card>(card.side);
    side->write_protect |= write_protect;
    protect(band, side->write_protect);
    if (!feed(app, side)) return false;
    CardSlot& slot = qd_card_slot(app);
    // The former card goes only now that the reader has accepted the new one. The pointer stays
    // empty until the reader gives the card back.
    slot.side.reset();
    slot.unsaved = false;
    hold(app, std::move(band));
    return true;
}

}  // namespace

// sim_ has to be declared before stopped_, which is initialised from it. A calculator that was
// running already is left running by the destructor.
CalculatorRuns::CalculatorRuns(qdq_app& app) : sim_(*app.machine.sim), stopped_(!sim_.running) {
    qd_release(app);
    if (stopped_) sim_start(sim_);
}
CalculatorRuns::~CalculatorRuns() {
    if (stopped_) sim_stop(sim_);
}

bool qd_card_mode_is_program(const qdq_app& app) {
    return mode_is(app, &qd_key_profile::prgm_position);
}
bool qd_card_mode_is_run(const qdq_app& app) { return mode_is(app, &qd_key_profile::run_position); }

bool qd_card_insert(qdq_app& app, const std::string& path, bool write_protect) {
    if (qd_is_hp65(app)) {
        const auto card = qd_hp65_card_file(path);
        return card && insert_hp65(app, *card, write_protect);
    }
    const auto card = qd_magcard_read(path);
    return card && insert_magcard(app, *card, write_protect);
}

bool qd_card_insert_blank(qdq_app& app, bool write_protect) {
    return qd_is_hp65(app) ? insert_hp65(app, {empty_hp65_program, {}}, write_protect)
                           : insert_magcard(app, {}, write_protect);
}

bool qd_card_writable(const qdq_app& app) {
    const card_band& band = qd_card_slot(app).inserted;
    return band.side && !band.protects();
}

bool qd_card_can_record(const qdq_app& app) {
    return qd_card_writable(app) && qd_card_mode_is_program(app);
}

bool qd_card_record(qdq_app& app) {
    if (!qd_card_can_record(app)) return false;
    // qd_card_can_record has made sure of W/PRGM and of a card without protection, so the empty
    // program is never read. While the reader has the card, the slot's pointer is empty and feed
    // refuses.
    const bool done =
        qd_is_hp65(app) ? pass_hp65(app, {}, false) : feed(app, qd_card_slot(app).side);
    if (done) qd_card_changed(app);
    return done;
}

bool qd_card_save(qdq_app& app, const std::string& path) {
    CardSlot& slot = qd_card_slot(app);
    const card_band& band = slot.inserted;
    // A band with no labels, no id and no clipped corner has nothing to keep, and the file is
    // written without one.
    const card_band* written = band.labelled || !band.id.empty() || band.clipped ? &band : nullptr;
    if (!band.side || path.empty()) return false;
    const bool saved = qd_is_hp65(app)
                           ? qd_hp65_card_file_write(path, slot.program, written)
                           : slot.side && !qd_card_in_reader(app) &&
                                 qd_magcard_write(path, *slot.side, written, qd_active_model(app));
    if (saved) slot.unsaved = false;
    return saved;
}

// A program that cannot be read also counts as one to lose, because an empty optional differs from
// the empty program.
bool qd_card_blank_clears_program(const qdq_app& app) {
    return qd_is_hp65(app) && !qd_card_mode_is_program(app) &&
           qd_hp65_card_text(app) != empty_hp65_program;
}
