/*
 * Connects the card slot with the core: it takes cards back from the reader, rescues one when the
 * simulator is replaced, and keeps the cards in saved states. Loading has two steps: read checks
 * the elements and fills a separate CardSlot, and the function that it returns puts this in the
 * place of the real one. A damaged state therefore fails before the slot is touched.
 */
#include "cards/room.h"

#include <algorithm>

#include "base/text.h"
#include "cards/hp41_cards.h"
#include "cards/slot.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/sockets.h"
#include "engine/woodstock/card_reader.h"
#include "listing/hp65.h"

namespace {

constexpr const char* element_name = "card-slot";
constexpr std::string_view protected_card = "PROTECT\n";

// Becomes the owner of the card. What the calculator wrote is added to `unsaved`, which a clean
// pass does not reset; the band of a known card stays as it is.
void take_back(qdq_app& app, std::unique_ptr<crc_card> card) {
    CardSlot& slot = qd_card_slot(app);
    slot.unsaved |= card->dirty;
    slot.side = std::move(card);
    ++slot.returned;
    if (slot.inserted.side) return;
    slot.inserted.side = 1;  // a card that nothing is known about
    qd_card_changed(app);
}

// The simulator before would throw away the card that lies in its reader.
void machine_bound(qdq_app& app, sim_handle* before) {
    if (auto card = before ? crc_take_out(*before) : nullptr) take_back(app, std::move(card));
}

// --- In saved states ---

std::string hexadecimal(const crc_card& card) {
    // Seven digits for each word, so 0x1a becomes "000001a". read_contents cuts the text at
    // multiples of seven, so a word must fit in 28 bits.
    std::string text;
    for (const uint32_t word : card.words) text += format_text("%07x", word);
    return text;
}

// `saved` need not be the app's own simulator. Only when it is does the card in the reader go
// without "words", which read_contents takes to mean that the reader has it.
std::vector<xml_element> save(const qdq_app& app, const sim_handle& saved) {
    const CardSlot& slot = qd_card_slot(app);
    const std::string model = qd_active_model(app);
    std::vector<xml_element> elements;
    if (slot.inserted.side) {
        xml_element& element = elements.emplace_back(qd_card_slot_element(model, slot.inserted));
        const auto add = [&](const char* name, std::string value) {
            element.attributes.emplace_back(name, std::move(value));
        };
        const crc_card* card = crc_claim_restored_card(*app.machine.sim);
        // The machine saves the card in its reader itself.
        const bool with_machine = card && app.machine.sim.get() == &saved;
        if (!card) card = slot.side.get();
        if (qd_is_hp65(app)) {
            // Protection stands in front of the program: a protected empty card is saved as
            // "PROTECT\nPROG 0\n".
            add("prog",
                (slot.inserted.protects() ? std::string(protected_card) : "") + slot.program);
        } else if (card && !with_machine) {
            add("words", hexadecimal(*card));
            add("dirty", card->dirty ? "1" : "0");
            add("blocked", card->write_blocked ? "1" : "0");
        }
        if (slot.unsaved) add("unsaved", "1");
    }
    if (!slot.shown.id.empty()) {
        xml_element& element = elements.emplace_back(qd_card_slot_element(model, slot.shown));
        // Goes in behind the first attribute, so the element must already have one.
        element.attributes.emplace(element.attributes.begin() + 1, "shown", "1");
    }
    return elements;
}

// Needs slot.inserted to be filled in, since the protection of the card is taken from its band.
bool read_contents(const xml_element& element, CardSlot& slot) {
    slot.unsaved = qd_attribute_is(element, "unsaved", "1");
    if (qd_attribute_is(element, "model", "65")) {
        const std::string* text = element.find("prog");
        if (!text) return false;
        slot.program = text->substr(text->starts_with(protected_card) ? protected_card.size() : 0);
        // The listing has to be shorter than 1024 characters and to parse, or the whole state is
        // refused.
        return slot.program.size() < 1024 && qd_hp65_listing_codes(slot.program).has_value();
    }
    const std::string* words = element.find("words");
    if (!words) return true;  // the reader has the card
    auto card = std::make_unique<crc_card>();
    // Accepts just "1" and "0"; a missing flag is damage, not a no.
    const auto flag = [&](const char* name, bool& value) {
        value = qd_attribute_is(element, name, "1");
        return value || qd_attribute_is(element, name, "0");
    };
    // The exact length keeps the substr calls below within the text, and the check of the digits
    // keeps out signs and spaces. Seven hexadecimal digits are 28 bits, which fit a word.
    if (words->size() != 7 * std::size(card->words) ||
        words->find_first_not_of("0123456789abcdefABCDEF") != std::string::npos ||
        !flag("dirty", card->dirty) || !flag("blocked", card->write_blocked))
        return false;
    for (size_t i = 0; i < std::size(card->words); ++i)
        card->words[i] =
            static_cast<uint32_t>(parse_integer(words->substr(7 * i, 7), 16).value_or(0));
    card->write_protect = slot.inserted.protects();
    slot.side = std::move(card);
    return true;
}

// One card in the slot, and one that is only shown.
bool read_element(const xml_element& element, CardSlot& slot) {
    const std::string* model = element.find("model");
    const bool known = model && (*model == "65" || *model == "67" || *model == "97");
    auto band = known ? qd_card_slot_read(element) : std::nullopt;
    if (!band) return false;
    if (!qd_attribute_is(element, "shown", "1")) {
        // A second inserted card would overwrite the first, so it makes the state invalid. The
        // same holds for a second shown card below, and for a shown card without an id, which
        // would count as absent.
        if (slot.inserted.side) return false;
        slot.inserted = std::move(*band);
        return read_contents(element, slot);
    }
    if (const std::string* source = element.find("source-model")) {
        if (*source != "65" || *model == "65") return false;
        band->hp65_source = true;
    }
    if (!slot.shown.id.empty() || band->id.empty()) return false;
    slot.shown = std::move(*band);
    return true;
}

std::function<void(qdq_app&)> read(std::span<const xml_element> saved, std::string& error) {
    // Shared because a std::function must be copyable, and CardSlot with its unique_ptr is not.
    const auto found = std::make_shared<CardSlot>();
    for (const xml_element& element : saved) {
        if (read_element(element, *found)) continue;
        error = "The saved state is damaged: it holds a magnetic card that cannot be read.";
        return {};
    }
    // read_element has refused elements without a model, so the first one has it. A state without
    // cards gives "", which matches no model and empties the slot.
    const std::string model = saved.empty() ? "" : *saved.front().find("model");
    return [found, model](qdq_app& app) {
        CardSlot& slot = qd_card_slot(app);
        if (model != qd_active_model(app)) *found = {};
        // Both counters go on from the present slot: the revision rises so that the change is
        // noticed, while restoring a card is not counted as the reader returning one.
        found->revision = slot.revision + 1;
        found->returned = slot.returned;
        // Moves the contents out, so the function can be applied only once.
        slot = std::move(*found);
        // Its reader may have brought a card of which nothing else is known.
        if (qd_card_in_reader(app) && !slot.inserted.side) slot.inserted.side = 1;
    };
}

}  // namespace

// To be called once: another call would append the handlers and the state section again.
void plug_in_cards() {
    sockets().card_returned = take_back;
    sockets().machine_bound.push_back(machine_bound);
    sockets().busy.push_back(qd_card_is_moving);
    sockets().state_sections.push_back({element_name, save, read});
    hp41_card_socket() = qd_card_hp41_plan;
}
