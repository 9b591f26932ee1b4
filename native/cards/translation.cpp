/*
 * Translates HP-65 cards of a library into programs for the HP-67 and HP-97 and loads them. It
 * works in two calls: the offer describes the result and carries a ticket, and the load translates
 * again and goes on only if its own ticket is the same. Nothing is kept between the calls, so a
 * change of the model, the card or the program memory shows as another ticket. The program is
 * loaded before the cards in the slot are exchanged.
 */
#include "cards/translation.h"

#include "base/files.h"
#include "base/sha256.h"
#include "base/text.h"
#include "cards/library_card.h"
#include "cards/reader.h"
#include "cards/slot.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/peripherals.h"
#include "engine/memory.h"
#include "listing/hp65.h"
#include "programs/loader.h"
#include "translation/notes.h"
#include "translation/translate.h"

namespace {

constexpr size_t largest_card = 65535;
constexpr const char* unreadable = "The card does not contain a readable HP-65 program.";
constexpr int program_start = 16, program_end = 48;  // registers of an HP-67 that hold its steps

// For people with a card in their hand: the steps are none of their business.
std::string reason_of(const translation_report& report) {
    switch (report.reason) {
        case refusal::no_free_label:
            return "Not enough free labels to translate.";
        case refusal::missing_command:
            return "Uses a function the HP-67 and HP-97 don't have.";
        case refusal::too_long:
            return "The translated program won't fit in memory.";
        case refusal::register_unavailable:
            return "Uses register 9 in a way that can't be translated.";
        case refusal::number_entry:
            return "Number entry after a stop works differently on the HP-67 and HP-97.";
        // For other reasons the translator's own message is used, and a general sentence if it
        // left none.
        default:
            return report.message.empty() ? "This card uses program steps that can't be translated."
                                          : report.message;
    }
}

// A hash over the model, the card's text and the registers 16 to 47. If one register cannot be
// read there is no ticket at all, as a partial one could miss a change.
std::optional<std::string> ticket_of(qdq_app& app, const std::string& text) {
    std::string all = qd_active_model(app) + text;
    for (int address = program_start; address < program_end; ++address) {
        const auto value = sim_read_ram(*app.machine.sim, address);
        if (!value) return std::nullopt;
        // Lowest byte first, which makes the hash independent of the host's byte order: 0x0102
        // adds 02, 01 and six zeros.
        for (int byte = 0; byte < 8; ++byte) all += static_cast<char>(*value >> 8 * byte & 0xFF);
    }
    return sha_256_text(calc_sha_256(all));
}

struct Translated {
    card_offer offer;
    qd_program program;
};

// Makes the offer and the program together, so that the preview and the load follow the same path.
// A refusal carries its reason in the offer's message, with an empty ticket and an empty program.
Translated translate(qdq_app& app, const qd_card_library& library, const qd_card_entry& entry) {
    const auto refused = [](std::string why) {
        return Translated{{false, std::move(why), {}}, {}};
    };
    // The candidate test also lets the HP-41 through, but this translation is only for the HP-67
    // and HP-97.
    if (!qd_card_translation_candidate(app, entry) || qd_capabilities(app) & capability::hp41)
        return refused("This card is incompatible with the current calculator.");
    const auto text = read_hp65_card(qd_card_data_path(library, entry));
    if (!text) return refused(unreadable);
    const std::string model = qd_active_model(app);
    translation_report report;
    auto program = qd_hp65_card_preflight(*text, model, card_settings_of(entry), report);
    if (!program) return refused(report.message);
    const auto ticket = ticket_of(app, *text);
    if (!ticket) return refused("The calculator's program memory could not be read.");
    std::string message = format_text(
        "Translate from HP-65 to HP-%s (%zu steps).\nThis replaces program memory. The program may "
        "use register I, the lettered registers, register 0, and flags unused by the original "
        "program.",
        model.c_str(), program->steps.size());
    if (!report.message.empty()) message += "\n\n" + report.message;
    return {{true, std::move(message), *ticket}, std::move(*program)};
}

}  // namespace

// Looks only at the entry and the model. A true answer does not promise that the card can be read
// or translated.
bool qd_card_translation_candidate(const qdq_app& app, const qd_card_entry& entry) {
    const std::string model = qd_active_model(app);
    return entry.hp65 &&
           (model == "67" || model == "97" || qd_capabilities(app) & capability::hp41);
}

std::optional<std::string> read_hp65_card(const std::string& path) {
    auto text = path.empty() ? std::nullopt : read_text(path, largest_card);
    // A NUL byte means that the file is not a text, so it is treated like one that cannot be read.
    if (text && text->find('\0') != std::string::npos) return std::nullopt;
    return text;
}

// Bit i stands for a label at position i that is not empty: with labels at 0 and 2 the result is 1
// + 4 = 5, before the bits for radians and resuming are added.
uint32_t card_settings_of(const qd_card_entry& entry) {
    uint32_t settings = 0;
    for (size_t i = 0; i < entry.labels.size(); ++i)
        if (!entry.labels[i].empty()) settings |= 1u << i;
    return settings | (entry.rad ? card_setting::radians : 0) |
           (entry.resume ? card_setting::resume_start : 0);
}

// Reads the program as it is, without translation. The result is empty alike for an entry of
// another kind, an unreadable file and a text that does not parse.
std::optional<qd_program> qd_card_hp65_read_program(const qd_card_library& library,
                                                    const qd_card_entry& entry) {
    const auto text = entry.hp65 ? read_hp65_card(qd_card_data_path(library, entry)) : std::nullopt;
    auto program = text ? qd_hp65_card_program(*text) : std::nullopt;
    if (program) program->card_settings = card_settings_of(entry);
    return program;
}

std::optional<qd_program> qd_hp65_card_preflight(const std::string& text, const std::string& target,
                                                 uint32_t card_settings,
                                                 translation_report& report) {
    // Clears what an earlier use left in the report. Code 1 then stands for failure until another
    // code replaces it, as 5 does for an unreadable card.
    report = {};
    report.code = 1;
    if (target != "67" && target != "97") {
        report.message = "Select an HP-67 or HP-97 to translate this card.";
        return std::nullopt;
    }
    auto program = qd_hp65_card_program(text);
    if (!program) {
        report.code = 5;
        report.message = unreadable;
        return std::nullopt;
    }
    // Has to come before the translation, which works on this program in place.
    program->card_settings = card_settings;
    if (!qd_program_translate_hp65(*program, target, report)) {
        report.message = reason_of(report);
        return std::nullopt;
    }
    // Put together in a separate string because report.message is itself one of the parts. A
    // success therefore always has a message, so callers must go by the returned program.
    std::string message = "This card has not been checked on the emulated calculators.";
    for (const auto* more : {&report.message, &report.warning})
        if (!more->empty()) message += '\n' + *more;
    report.message = std::move(message);
    return program;
}

card_offer qd_card_translation_offer(qdq_app& app, const qd_card_library& library,
                                     const qd_card_entry& entry) {
    return translate(app, library, entry).offer;
}

// The checks come first, and the calculator's program is untouched until all have passed. On a
// refusal `message` holds the reason, on success a confirmation with the notes on the translation.
bool qd_card_translation_load(qdq_app& app, const qd_card_library& library,
                              const qd_card_entry& entry, const std::string& ticket,
                              std::string& message) {
    const auto refuse = [&](std::string why) {
        message = std::move(why);
        return false;
    };
    if (!qd_card_translation_candidate(app, entry))
        return refuse("This card is incompatible with the current calculator.");
    if (!qd_card_mode_is_run(app)) return refuse("Switch to RUN before loading the translation.");
    if (qd_card_in_reader(app)) return refuse("Wait for the card reader to finish.");
    // Translated anew from the present card and memory; the ticket from the preview is only
    // compared, and an empty one is never accepted.
    const auto [offer, program] = translate(app, library, entry);
    if (!offer.possible) return refuse(offer.message);
    if (ticket.empty() || ticket != offer.ticket)
        return refuse("The card or program memory changed. Preview the translation again.");
    qd_release(app);
    translation_report report;
    // A result that is not zero means failure here. The cards in the slot then stay as they were.
    if (qd_program_load(app, program, {}, report)) return refuse(report.message);

    // Copied first, because qd_card_remove clears the shown card along with the inserted one.
    const card_band shown = qd_card_slot(app).shown;
    qd_card_remove(app);
    std::string ignored;
    // If this card was already on show, its band is put back as it was, with labels that the user
    // may have written on it. Otherwise the entry is shown afresh from the library.
    if (is_same_program(shown, entry)) {
        qd_card_slot(app).shown = shown;
        qd_card_changed(app);
    } else {
        qd_card_show(app, library, entry, ignored);
    }
    message = "Translated card loaded." + translation_notes(program, "65");
    return true;
}
