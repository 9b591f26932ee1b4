#include "programs/stored_notes.h"

#include <algorithm>

#include "base/sha256.h"
#include "base/text.h"
#include "core/app.h"
#include "listing/text.h"

namespace {
constexpr int most_steps = 8192;

struct StoredNotes {
    std::vector<xml_element> listings;
};

const std::string& attribute(const xml_element& element, std::string_view name) {
    static const std::string none;
    const std::string* value = element.find(name);
    return value ? *value : none;
}

// Whole lines, each a comment.
bool is_comment(std::string_view text) {
    if (!text.empty() && text.back() != '\n') return false;
    for (ListingLines lines(text); lines.next(true);)
        if (!lines.line().starts_with('#')) return false;
    return true;
}

bool belongs_to(const xml_element& listing, std::string_view model, int program) {
    return attribute(listing, "model") == model &&
           attribute(listing, "program") == std::to_string(program);
}

std::vector<xml_element> save(const qdq_app& app, const sim_handle&) {
    const auto& kept = app.attached.get<StoredNotes>().listings;
    if (kept.empty()) return {};
    return {{"listing-notes", {}, "", kept}};
}

std::function<void(qdq_app&)> read(std::span<const xml_element> saved, std::string&) {
    std::vector<xml_element> listings;
    for (const auto& section : saved)
        for (const auto& child : section.children)
            if (child.name == "listing") listings.push_back(child);
    return [listings](qdq_app& app) { app.attached.get<StoredNotes>().listings = listings; };
}
}  // namespace

const StateSection listing_notes_section{"listing-notes", save, read};

void qd_listing_notes_save(qdq_app& app, std::string_view model, int program, std::string_view text,
                           const qd_listing_notes& notes, char bank, int first, int count,
                           bool header, bool tail) {
    auto& kept = app.attached.get<StoredNotes>().listings;
    std::erase_if(kept, [&](const auto& listing) { return belongs_to(listing, model, program); });
    ++app.input.touched;
    if (text.empty()) return;
    xml_element listing{"listing", {}, "", {}};
    if (header && !notes.header.empty()) listing.attributes.emplace_back("header", notes.header);
    if (tail && !notes.tail.empty()) listing.attributes.emplace_back("tail", notes.tail);
    for (const auto& note : notes.steps) {
        if (note.bank != bank || note.index < first || note.index >= first + count) continue;
        xml_element step{"step", {{"number", std::to_string(note.index - first + 1)}}, "", {}};
        if (!note.before.empty()) step.attributes.emplace_back("before", note.before);
        if (!note.beside.empty()) step.attributes.emplace_back("inline", note.beside);
        listing.children.push_back(std::move(step));
    }
    if (listing.attributes.empty() && listing.children.empty()) return;
    listing.attributes.emplace_back("model", model);
    listing.attributes.emplace_back("program", std::to_string(program));
    listing.attributes.emplace_back("sha256", sha_256_text(calc_sha_256(text)));
    kept.push_back(std::move(listing));
}

qd_listing_notes qd_listing_notes_open(const qdq_app& app, std::string_view model, int program,
                                       std::string_view text, char bank) {
    qd_listing_notes notes;
    const auto& kept = app.attached.get<StoredNotes>().listings;
    const std::string digest = sha_256_text(calc_sha_256(text));
    const auto same_text = [&](const auto& listing) {
        return attribute(listing, "model") == model && attribute(listing, "sha256") == digest;
    };
    auto found = std::ranges::find_if(kept, [&](const auto& listing) {
        return same_text(listing) && belongs_to(listing, model, program);
    });
    // Programs of an HP-41 get other numbers when some are added or go.
    if (found == kept.end() && model.starts_with("41"))
        found = std::ranges::find_if(kept, same_text);
    if (found == kept.end()) return notes;
    if (is_comment(attribute(*found, "header"))) notes.header = attribute(*found, "header");
    if (is_comment(attribute(*found, "tail"))) notes.tail = attribute(*found, "tail");
    for (const auto& step : found->children) {
        const auto number = parse_integer(attribute(step, "number"), 10);
        if (!number || *number < 1 || *number > most_steps) continue;
        qd_listing_note note{static_cast<int>(*number), bank, "", ""};
        if (is_comment(attribute(step, "before"))) note.before = attribute(step, "before");
        if (attribute(step, "inline").find_first_of("\r\n") == std::string::npos)
            note.beside = attribute(step, "inline");
        notes.steps.push_back(std::move(note));
    }
    return notes;
}
