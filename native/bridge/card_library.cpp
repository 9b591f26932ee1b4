/*
 * Connects the window to the collections of magnetic cards: it lists them, describes the selected
 * one and loads it. An id is resolved by select on each call, and its result decides whether
 * anything else happens. A card that suits the calculator directly can be loaded at once. Others,
 * and all cards on an HP-41, need qdq_cards_offer first: it leaves a ticket in the catalog, which
 * qdq_cards_load hands on only for the same calculator and card.
 */
#include "bridge/card_library.h"

#include "base/files.h"
#include "bridge/card_catalog.h"
#include "cards/card_file.h"
#include "cards/library_card.h"
#include "cards/picture/card.h"
#include "cards/picture/proportions.h"
#include "cards/reader.h"
#include "cards/translation.h"
#include "core/app.h"
#include "core/peripherals.h"

// Lies here because card_library.h only declares the catalog's type, and deleting it needs the
// definition.
void qdq_cards_close(qdq_card_catalog* catalog) { delete catalog; }

// The returned function keeps the bare pointer, so the catalog must outlive it. Pac, id and file
// must all agree, and the first such entry gives the picture.
FindCardArtwork artwork_in(const qdq_card_catalog* catalog) {
    return [catalog](const card_band& band) -> std::optional<qd_card_vector> {
        if (!catalog) return std::nullopt;
        for (const auto& library : catalog->cards.collections)
            for (const auto& entry : library.entries)
                if (entry.pac == band.pac && entry.id == band.id && entry.file == band.file)
                    return qd_card_entry_picture(library, entry);
        return std::nullopt;
    };
}

namespace {

constexpr const char* nothing_selected = "No card is selected.";

// A card of a collection, if that is what the window asks about.
struct Selected {
    // Both are set or both are null. They point into the catalog and do not keep it alive.
    const qd_card_library* library = nullptr;
    const qd_card_entry* entry = nullptr;
    explicit operator bool() const { return entry; }
};
// A null app also selects nothing, so callers that have found an entry may use app and catalog
// without another check.
Selected select(const qdq_card_catalog* catalog, const qdq_app* app, qdq_card_id id) {
    const auto* entry = catalog && app ? catalog->cards.find(id.collection, id.card) : nullptr;
    if (!entry) return {};
    // The collection is indexed only after find has accepted the same id.
    return {&catalog->cards.collections[id.collection], entry};
}

const char* calculator_of(const qd_card_entry& entry) { return entry.hp65 ? "HP-65" : "HP-67/97"; }

// Reads as "Title, 120 steps. Provenance"; a step count of 0 is left out. The file is tried on
// each call, so one that has gone missing shows in the text.
std::string description(const qd_card_library& library, const qd_card_entry& entry) {
    std::string text = entry.title;
    if (entry.steps) text += ", " + std::to_string(entry.steps) + " steps";
    text += ". " + entry.provenance;
    const std::string path = qd_card_data_path(library, entry);
    if (entry.hp65 ? !qd_hp65_card_file(path) : !qd_magcard_read(path))
        text += "\nIts file, " + entry.file + ", is missing or holds no such card.";
    return text;
}

// The HP-41's reader translates cards of the HP-65, which takes it a while: what it makes of a card
// is kept for as long as the calculator is the same.
const hp41_card_proof* proof_of(qdq_card_catalog& catalog, const qdq_app& app,
                                const qd_card_library& library, const qd_card_entry& entry) {
    // The environment text stands for the calculator's present condition. When it is empty, the
    // card is not an HP-65 one or the card reader module is absent, there is nothing to prove and
    // callers get null.
    const std::string about = qd_card_hp41_environment(app);
    if (!entry.hp65 || about.empty() || !(qd_capabilities(app) & capability::card_reader_module))
        return nullptr;
    // The entry's address serves as its identity, which holds as long as the collections are not
    // changed. Another environment makes another key, so an old proof is not used for a changed
    // calculator.
    const auto key = std::pair(&entry, about);
    auto found = catalog.proofs.find(key);
    if (found == catalog.proofs.end())
        found =
            catalog.proofs.emplace(key, qd_card_hp41_prove(app, qd_card_data_path(library, entry)))
                .first;
    // Elements of a std::map keep their place when others are added, so this pointer survives
    // later proofs.
    return &found->second;
}

bool is_hp41(const qdq_app& app) { return qd_capabilities(app) & capability::hp41; }

}  // namespace

qdq_card_catalog_ref qdq_cards_open(const std::string& folder, const std::string& models,
                                    std::string& message) {
    // A missing folder gives a null handle and leaves the message alone. Otherwise a handle is
    // returned even if the message has something to tell.
    if (!dir_exists(folder)) return {};
    qdq_card_catalog_ref catalog(new qdq_card_catalog);
    catalog->cards = qd_card_catalog_open(folder, models, message);
    return catalog;
}

size_t qdq_cards_total(const qdq_card_catalog* catalog) {
    size_t total = 0;
    if (catalog)
        for (const auto& library : catalog->cards.collections) total += library.entries.size();
    return total;
}

std::vector<qdq_card_row> qdq_cards_rows(const qdq_card_catalog* catalog, const qdq_app* app,
                                         bool all_models) {
    std::vector<qdq_card_row> rows;
    if (!catalog || !app) return rows;
    for (auto& row : qd_card_rows(catalog->cards, *app, all_models)) {
        // The row came from this same catalog, so its entry is there to be found.
        const qd_card_entry& entry = *catalog->cards.find(row.collection, row.card);
        const std::string calculator = calculator_of(entry);
        // Has to be put together before row.pac is moved away below. The calculator's name is part
        // of it, so "HP-65" can be searched for as well.
        std::string search = row.pac + ' ' + entry.id + ' ' + entry.shown_name() + ' ' +
                             entry.title + ' ' + calculator;
        rows.push_back({{row.collection, row.card},
                        std::move(row.pac),
                        entry.shown_name(),
                        entry.title,
                        calculator,
                        std::move(search)});
    }
    return rows;
}

// Asks the same core functions as qdq_cards_offer but stores no ticket, so looking at a card does
// not replace an offer that was made.
qdq_card_state qdq_cards_state(qdq_card_catalog* catalog, qdq_app* app, qdq_card_id id) {
    qdq_card_state state;
    state.load_label = "Load card";
    const auto [library, entry] = select(catalog, app, id);
    // Nothing selected: both flags stay false and the message empty, under the plain label.
    if (!entry) return state;
    state.can_show = qd_card_can_show(*app, *entry);
    state.message = description(*library, *entry);
    // An HP-41 has its own rules and leaves before the general compatibility test.
    if (is_hp41(*app)) {
        if (qd_card_hp41_is_program(*library, *entry)) state.load_label = "Translate card";
        const auto offer = qd_card_hp41_preview(*app, *library, *entry,
                                                proof_of(*catalog, *app, *library, *entry));
        state.can_load = offer.answer == hp41_answer::ready;
        if (!state.can_load) state.message = offer.message;
        // Only a refusal changes the label. Any other answer that is not ready keeps "Load card"
        // or "Translate card", disabled, with the message telling why.
        if (offer.answer == hp41_answer::refused) state.load_label = "Incompatible";
        return state;
    }
    // Three cases: the card fits as it is, it may be translated, or neither. Only the second has
    // to ask for an offer.
    if (qd_card_compatible(*app, *entry)) {
        state.can_load = true;
    } else if (qd_card_translation_candidate(*app, *entry)) {
        const card_offer offer = qd_card_translation_offer(*app, *library, *entry);
        state.can_load = offer.possible;
        state.load_label = offer.possible ? "Translate card" : "Incompatible";
        if (!offer.possible) state.message = offer.message;
    } else {
        state.load_label = "Incompatible";
        state.message = "This card is incompatible with the current calculator.";
    }
    return state;
}

bool qdq_cards_show(const qdq_card_catalog* catalog, qdq_app* app, qdq_card_id id,
                    std::string& text) {
    const auto [library, entry] = select(catalog, app, id);
    // Stands as the answer if no card is selected.
    text = nothing_selected;
    return entry && qd_card_show(*app, *library, *entry, text);
}

bool qdq_cards_offer(qdq_card_catalog* catalog, qdq_app* app, qdq_card_id id, std::string& text) {
    const auto [library, entry] = select(catalog, app, id);
    text = nothing_selected;
    if (!entry) return false;
    text.clear();
    // The old offer goes before the new one is tried, so a refusal leaves no ticket behind.
    catalog->offered = {};
    if (is_hp41(*app)) {
        auto offer = qd_card_hp41_preview(*app, *library, *entry,
                                          proof_of(*catalog, *app, *library, *entry));
        text = std::move(offer.message);
        if (offer.answer != hp41_answer::ready) return false;
        catalog->offered = {app, entry, std::move(offer.ticket)};
        return true;
    }
    // Needs no ticket and no question, hence the empty text.
    if (qd_card_compatible(*app, *entry)) return true;
    text = "This card is not compatible with the current calculator.";
    if (!qd_card_translation_candidate(*app, *entry)) return false;
    card_offer offer = qd_card_translation_offer(*app, *library, *entry);
    text = offer.message;
    if (offer.possible) catalog->offered = {app, entry, std::move(offer.ticket)};
    return offer.possible;
}

// The card is judged afresh here, since the calculator may have changed after the offer.
bool qdq_cards_load(qdq_card_catalog* catalog, qdq_app* app, qdq_card_id id, std::string& text) {
    const auto [library, entry] = select(catalog, app, id);
    text = nothing_selected;
    if (!entry) return false;
    // Lives until the function returns, so it spans whichever load is chosen below.
    const CalculatorRuns running(*app);
    if (!is_hp41(*app) && qd_card_compatible(*app, *entry))
        return qd_card_load(*app, *library, *entry, text);
    text = "Calculator memory or modules changed. Select the card again.";
    const auto& offered = catalog->offered;
    // A ticket counts only for the pair it was made for. After an offer for card A, loading card B
    // ends here with the text above.
    if (offered.app != app || offered.card != entry) return false;
    // The proof is looked up again under the present environment, while the ticket still comes
    // from the time of the offer.
    if (is_hp41(*app))
        return qd_card_hp41_load(*app, *library, *entry, proof_of(*catalog, *app, *library, *entry),
                                 offered.ticket, text);
    return qd_card_translation_load(*app, *library, *entry, offered.ticket, text);
}

double qdq_card_proportion() { return card_proportion::length; }

bool qdq_card_preview(const qdq_card_catalog* catalog, qdq_card_id id, int width, int height,
                      uint32_t ground, uint32_t* pixels) {
    const auto* entry = catalog ? catalog->cards.find(id.collection, id.card) : nullptr;
    // The ground gets full alpha: 0x123456 becomes 0xFF123456.
    return entry && qd_card_vector_paint(
                        qd_card_entry_picture(catalog->cards.collections[id.collection], *entry),
                        {pixels, width, height}, 0xFF000000 | ground);
}
