/*
 * Puts an entry of a collection above the keys of the open calculator or feeds its file to the
 * calculator's reader. Both ways build a card_band from the entry with band_of, which asks
 * opposite_side for the entry's side and partner. Showing writes that band to the slot's shown
 * field. Loading runs the simulator until the card has left the reader, then fills the slot's
 * inserted band with what the collection lists. A loaded card leaves the shown one in place when
 * is_same_program finds that both belong together.
 */
#include "cards/library_card.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "cards/card_file.h"
#include "cards/reader.h"
#include "cards/slot.h"
#include "cards/slot_picture.h"
#include "cards/translation.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/peripherals.h"
#include "engine/woodstock/card_reader.h"

namespace {

// Every wait below is bounded by these two: 400 passes of 10000 instructions, so 4 million at
// most, and a reader that doesn't finish can't hang the caller.
constexpr int most_passes = 400, instructions_a_pass = 10000;

// Whether the file of a card protects it; for one that cannot be read what was known before.
bool is_protected(const qd_card_library& library, const qd_card_entry* entry, bool known = false) {
    // A null entry takes the same way out as a missing file, so callers can pass the result of
    // opposite_side unchecked.
    const std::string path = entry ? qd_card_data_path(library, *entry) : "";
    if (path.empty()) return known;
    if (!entry->hp65) {
        const auto card = qd_magcard_read(path);
        return card ? card->side.write_protect : known;
    }
    const auto card = qd_hp65_card_file(path);
    // This groups as card ? (band && protects) : known. A readable file without a band therefore
    // counts as unprotected, whatever was known before.
    return card ? card->band && card->band->protects() : known;
}

// Side 1 gives 1 and side 2 gives 2, so 3 means both. The side must be 1 or 2, as 0 would shift by
// a negative count.
unsigned bit_of(int side) { return 1u << (side - 1); }

// Describes the entry as a band with its names, its labels and the protection of both sides. As
// sides are 1 and 2, 3 - side is the other one.
card_band band_of(const qd_card_library& library, const qd_card_entry& entry) {
    const auto [side, other] = opposite_side(library, entry);
    card_band band;
    band.pac = entry.pac;
    band.id = entry.id;
    band.file = entry.file;
    band.name = entry.shown_name();
    band.title = entry.title;
    band.labels = entry.labels;
    band.side = side;
    // A card that isn't the user's gets both bits without a look at its files. For the user's own
    // cards each side's file decides, and a missing partner counts as unprotected.
    const bool own = library.user(entry);
    if (!own || is_protected(library, &entry)) band.clipped |= bit_of(band.side);
    if (!own || is_protected(library, other)) band.clipped |= bit_of(3 - band.side);
    return band;
}

// The reader's motor runs on for a moment after a card has left.
void wait_for_reader(qdq_app& app) {
    // Without a reader the loop ends at once. After the last pass the function returns even if the
    // reader is still busy, and the insertion that follows has to cope with that.
    const chip* reader = app.peripherals.card_reader;
    for (int i = 0; reader && !crc_can_insert(*reader) && i < most_passes; ++i)
        sim_advance(*app.machine.sim, instructions_a_pass);
}

}  // namespace

// Finds the partner by name among entries of the same pac and kind. The pointer returned leads
// into library.entries, so it is good until that vector changes.
card_side opposite_side(const qd_card_library& library, const qd_card_entry& entry) {
    const auto named = [&](const std::string& name) -> const qd_card_entry* {
        const auto found = std::ranges::find_if(library.entries, [&](const auto& other) {
            return other.hp65 == entry.hp65 && other.pac == entry.pac && other.shown_name() == name;
        });
        return found == library.entries.end() ? nullptr : &*found;
    };
    const std::string& name = entry.shown_name();
    const size_t hyphen = name.rfind('-');
    const size_t digits = hyphen == name.npos ? 0 : name.size() - hyphen - 1;
    // One to three digits behind the last hyphen may number a side. The check also ensures that
    // parse_integer below gets digits, as its result is used without a test.
    if (digits >= 1 && digits <= 3 &&
        std::all_of(name.end() - ptrdiff_t(digits), name.end(), is_digit)) {
        const std::string stem = name.substr(0, hyphen);
        const auto number = *parse_integer(name.substr(hyphen + 1), 10);
        const qd_card_entry* whole = named(stem);
        const qd_card_entry* first = named(stem + "-1");
        // The number counts as a side number if the collection also has the bare stem or the stem
        // with "-1". Otherwise the hyphen is part of the name, and the last line looks for the
        // name with "-2".
        if (whole || first) {
            if (number == 0) return {};
            const bool odd = number % 2;
            // Odd numbers pair with the next one and even numbers with the one before: "X-3" is
            // side 1 with partner "X-4", and "X-4" is side 2 with partner "X-3". For "X-2" the
            // partner may be listed as "X-1" or plain "X", and "X-1" is preferred.
            const auto partner = odd ? number + 1 : number - 1;
            const qd_card_entry* other = partner == 1 ? (first ? first : whole)
                                                      : named(stem + '-' + std::to_string(partner));
            return other ? card_side{odd ? 1 : 2, other} : card_side{};
        }
    }
    return {1, named(name + "-2")};
}

// Strips the endings that tell the cards of one program apart. "03A2-1" first loses "-1"; then an
// HP-65 card keeps "03A", and another card keeps "03".
size_t card_program_length(const std::string& pac, const std::string& name, bool hp65) {
    size_t length = name.size();
    // Counts back from the current length, not from the end of the name, so the tests below see
    // the name without a "-1" already cut off. Each length check must come before its at() calls.
    const auto at = [&](size_t from_end) { return name[length - from_end]; };
    if (length >= 3 && at(1) >= '1' && at(1) <= '9' && at(2) == '-') length -= 2;
    // In these pacs a small letter behind a digit marks the card, so "123b" gives "123". The rule
    // for capital letters isn't applied to them.
    if (pac.starts_with("ul-")) {
        if (length >= 2 && at(1) >= 'a' && at(1) <= 'z' && is_digit(at(2))) --length;
    } else if (length >= 3 && at(1) >= '1' && at(1) <= '9' && at(2) >= 'A' && at(2) <= 'Z' &&
               is_digit(at(3))) {
        length -= hp65 ? 1 : 2;
    }
    return length;
}

bool is_same_program(const card_band& shown, const qd_card_entry& entry) {
    const auto stem = [&](const std::string& name) {
        return name.substr(0, card_program_length(entry.pac, name, entry.hp65));
    };
    // An empty id means that no card is shown. The stems are compared only within one pac, which
    // is why the entry's pac and kind can serve for both names.
    return !shown.id.empty() && shown.pac == entry.pac &&
           stem(shown.name) == stem(entry.shown_name());
}

bool qd_card_compatible(const qdq_app& app, const qd_card_entry& entry) {
    const std::string model = qd_active_model(app);
    if (entry.hp65) return model == "65";
    return model == "67" || model == "97" || qd_capabilities(app) & capability::card_reader_module;
}

bool qd_card_can_show(const qdq_app& app, const qd_card_entry& entry) {
    return !(qd_capabilities(app) & capability::hp41) &&
           (qd_card_compatible(app, entry) || qd_card_translation_candidate(app, entry));
}

bool qd_card_show(qdq_app& app, const qd_card_library& library, const qd_card_entry& entry,
                  std::string& message) {
    // The refusal is set first, so that the early return already has its message; success replaces
    // it.
    message = "This calculator cannot show that card.";
    if (!qd_card_can_show(app, entry)) return false;
    card_band band = band_of(library, entry);
    band.hp65_source = entry.hp65 && !qd_is_hp65(app);
    message = band.name +
              " is shown above A–E. Memory is unchanged. It stays shown while you load cards from "
              "the same program.";
    qd_card_slot(app).shown = std::move(band);
    qd_card_changed(app);
    return true;
}

// Refuses early, inserts the card, runs the simulator until it is out, and then completes the
// inserted band from the entry. The message starts as the general failure, and paths that know
// more replace it.
bool qd_card_load(qdq_app& app, const qd_card_library& library, const qd_card_entry& entry,
                  std::string& message) {
    message = "Card load failed. Check RUN mode and the card reader.";
    const std::string path = qd_card_data_path(library, entry);
    if (path.empty() || qd_card_in_reader(app) || !qd_card_compatible(app, entry)) return false;
    if (!qd_card_mode_is_run(app)) {
        message = "Switch to RUN before loading a library card.";
        return false;
    }
    CardSlot& slot = qd_card_slot(app);
    // Remembered before the insertion: a card that is gone from the reader while this count is
    // unchanged didn't come back through it, and the load has failed.
    const unsigned returned = slot.returned;
    // A copy, because slot refers to the live slot that the insertion works on. It is what the
    // failure paths and the check for the same program put back.
    const card_band shown = slot.shown;
    const bool provided = !library.user(entry);
    const auto show_again = [&] {
        slot.shown = shown;
        qd_card_changed(app);
    };
    wait_for_reader(app);
    if (!qd_card_insert(app, path, provided)) return false;  // with the slot as it was
    for (int i = 0; qd_card_in_reader(app) && i < most_passes; ++i)
        sim_advance(*app.machine.sim, instructions_a_pass);
    if (qd_card_in_reader(app) || slot.returned == returned) {
        qd_card_remove(app);  // or the calculator reads it later, when nobody expects it
        show_again();
        return false;
    }
    if (slot.side && slot.side->write_blocked) {
        show_again();
        message = "The calculator tried to record on the write-protected library card.";
        return false;
    }
    if (is_same_program(shown, entry)) slot.shown = shown;

    const card_band listed = band_of(library, entry);
    const qd_card_entry* other = opposite_side(library, entry).other;
    card_band& band = slot.inserted;
    // Both flags are read before band.side is overwritten below, since the bits in clipped belong
    // to the side as read. With side 1 read and side 2 listed, protection of the card's own side
    // moves from bit 1 to bit 2.
    const bool own_protection = band.protects();
    const bool others_protection = band.clipped & bit_of(3 - band.side);
    band.pac = listed.pac;
    band.id = listed.id;
    band.file = listed.file;
    band.name = listed.name;
    // A card that brought its own labels keeps them and its title; the collection's stand in for
    // the rest.
    if (!band.labelled) {
        band.title = listed.title;
        band.labels = listed.labels;
    }
    band.side = listed.side;
    if (provided) {
        band.clipped = 3;
    } else {
        const unsigned own = bit_of(band.side), others = bit_of(3 - band.side);
        // What the card itself said about its other side is used when the partner has no readable
        // file.
        const bool other_protected = is_protected(library, other, others_protection);
        band.clipped = (own_protection ? own : 0) | (other_protected ? others : 0);
    }
    qd_card_changed(app);
    message = "Loaded " + band.name + (provided ? " (write-protected)." : ".");
    if (!slot.shown.id.empty()) message += ' ' + slot.shown.name + " stays shown above A–E.";
    return true;
}

void qd_card_sync_labels(qdq_app& app, const qd_card_entry& entry) {
    card_band& band = qd_card_slot(app).inserted;
    // A side of 0 means that there is no card to update. Pac, id and file must all match, so
    // labels of another card in the slot stay untouched.
    if (!band.side || band.pac != entry.pac || band.id != entry.id || band.file != entry.file)
        return;
    band.labels = entry.labels;
    qd_card_changed(app);
}

qd_card_vector qd_card_entry_picture(const qd_card_library& library, const qd_card_entry& entry) {
    auto artwork = qd_card_vector_load_sidecar(qd_card_data_path(library, entry));
    if (artwork) return std::move(*artwork);
    card_band band = band_of(library, entry);
    band.labelled = library.user(entry);  // on white stock
    return qd_card_vector_slot(band, entry.hp65);
}
