/*
 * Keeps the comments of listings attached to the app as XML elements and finds them again by the
 * model and a digest of the program's steps. Loaded listings and edited drafts both end in
 * `remember`, which replaces what was kept for that program. `remembered_notes` computes the
 * digest anew, so a program whose steps have changed gets no comments. The elements already have
 * the form of the saved state, which leaves `save` and `read` little more than copying.
 */
#include "programs/stored_notes.h"

#include <algorithm>

#include "base/sha256.h"
#include "base/text.h"
#include "core/app.h"
#include "core/calculator.h"
#include "listing/catalog.h"
#include "listing/text.h"

namespace {
constexpr int most_steps = 8192;
using Steps = std::vector<qd_program_step>;

// Only `listings` goes into a saved state; reading one empties `gone`.
struct StoredNotes {
    std::vector<xml_element> listings;
    std::vector<xml_element> gone;  // of an HP-41's programs that Undo and Redo may bring back
};

const std::string& attribute(const xml_element& element, std::string_view name) {
    static const std::string none;
    const std::string* value = element.find(name);
    return value ? *value : none;
}

// Whole lines, each a comment.
bool is_comment(std::string_view text) {
    // Empty text passes. Without a line break at its end, whatever follows in a listing would run
    // on into the comment.
    if (!text.empty() && text.back() != '\n') return false;
    for (ListingLines lines(text); lines.next(true);)
        if (!lines.line().starts_with('#')) return false;
    return true;
}

// The same before and after the program was keyed in.
std::string digest_of(const std::string& model, const Steps& steps) {
    qd_program program;
    program.model = model;
    program.steps = steps;
    return sha_256_text(calc_sha_256(qd_progmem_used_listing(std::move(program))));
}

bool belongs_to(const xml_element& listing, std::string_view model, int program) {
    return attribute(listing, "model") == model &&
           attribute(listing, "program") == std::to_string(program);
}

// In place of those that the program had before. Its first step is `first` in the notes.
void remember(qdq_app& app, int program, const Steps& steps, const qd_listing_notes& notes,
              char bank, int first, bool header, bool tail) {
    const std::string model = qd_active_model(app), digest = digest_of(model, steps);
    const bool numbered = qd_progmem_catalog_for(app) != program_kind::hp41;
    // `end` lies one past the last step: with `first` 6 and four steps, notes 6 to 9 are taken and
    // numbered 1 to 4.
    const int end = first + static_cast<int>(steps.size());
    auto& kept = app.attached.get<StoredNotes>().listings;
    // Erasing comes before anything is added, so a program whose comments were all deleted loses
    // its old entry too.
    std::erase_if(kept, [&](const auto& listing) {
        return numbered ? belongs_to(listing, model, program)
                        : attribute(listing, "sha256") == digest;
    });
    ++app.input.touched;
    xml_element listing{"listing", {}, "", {}};
    if (header && !notes.header.empty()) listing.attributes.emplace_back("header", notes.header);
    if (tail && !notes.tail.empty()) listing.attributes.emplace_back("tail", notes.tail);
    for (const auto& note : notes.steps) {
        if (note.bank != bank || note.index < first || note.index >= end) continue;
        xml_element step{"step", {{"number", std::to_string(note.index - first + 1)}}, "", {}};
        if (!note.before.empty()) step.attributes.emplace_back("before", note.before);
        if (!note.beside.empty()) step.attributes.emplace_back("inline", note.beside);
        listing.children.push_back(std::move(step));
    }
    // Tested before the model, program and digest are added, as these would make an empty listing
    // look filled.
    if (listing.attributes.empty() && listing.children.empty()) return;
    listing.attributes.emplace_back("model", model);
    listing.attributes.emplace_back("program", std::to_string(program));
    listing.attributes.emplace_back("sha256", digest);
    kept.push_back(std::move(listing));
}

// Programs of an HP-41 get other numbers when some are added or go: their steps tell which is
// which.
void remember_hp41_notes(qdq_app& app, int program, const qd_editor_draft& draft) {
    std::vector<std::string> there;
    Steps written;  // of the draft's first program: bytes that tell distances are others there
    for (size_t index = 0; index < hp41_store.list(app).size(); ++index) {
        qd_editor_draft one;
        std::string ignored;
        hp41_store.read(app, static_cast<int>(index), one, ignored);
        there.push_back(digest_of(qd_active_model(app), one.rows));
        if (static_cast<int>(index) == program) written = std::move(one.rows);
    }
    auto& [kept, gone] = app.attached.get<StoredNotes>();
    // What was gone goes back first and is then sorted anew, so comments return together with a
    // program whose digest is there again. Those without a program end up in `gone`; the others
    // keep their order.
    std::ranges::move(gone, std::back_inserter(kept));
    const auto left = std::ranges::stable_partition(kept, [&](const auto& listing) {
        return std::ranges::find(there, attribute(listing, "sha256")) != there.end();
    });
    gone.assign(left.begin(), left.end());
    kept.erase(left.begin(), left.end());
    const auto begin = draft.rows.begin(), end = draft.rows.end();
    // Each program reaches through its end row, the last one at most to the end of the draft. With
    // end rows in 5th and 9th place, the second program begins at note 6 and has four steps. The
    // header goes to the first program and the tail to the last.
    for (auto first = begin, last = begin; first != end; first = last) {
        last = std::find_if(first, end, is_end_row);
        if (last != end) ++last;
        Steps steps(first, last);
        // The steps read back from the calculator replace the draft's, so that the digest matches
        // what a later reading gives. If the lengths differ, they can't be the same program, and
        // the draft's steps stay.
        if (first == begin && steps.size() == written.size()) steps = written;
        remember(app, program, steps, draft.notes, 0, static_cast<int>(first - begin) + 1,
                 first == begin, last == end);
    }
}

// Steps that were keyed in above the program that was there have pushed it down, with its comments.
void take_what_is_below(const qdq_app& app, int program, Steps& steps, qd_listing_notes& notes) {
    const auto& store = store_of(qd_progmem_catalog_for(app));
    qd_editor_draft below;
    std::string ignored;
    if (!store.read(app, program, below, ignored) || below.rows.size() < steps.size()) return;
    const Steps all = below.rows;
    const int added = static_cast<int>(steps.size());
    // Without the added steps this is the program as it was before, so its digest finds the old
    // comments. Of 30 steps with 10 added, the lower 20 are looked up.
    below.rows.erase(below.rows.begin(), below.rows.begin() + added);
    const auto there = remembered_notes(app, program, below);
    // Needed even if there are no old comments: the caller's digest must cover the whole program
    // as it now is.
    steps = all;
    if (there.empty()) return;
    auto moved = qd_listing_notes_edit(there, below.slot, 1, added, false).steps;
    // After 10 added steps, the old first step is number 11. The new tail and the old header now
    // lie between the two parts, so both go before that step, in a note of their own if it has
    // none. The old tail then ends the whole.
    const auto first = std::ranges::find(moved, added + 1, &qd_listing_note::index);
    const std::string between = notes.tail + there.header;
    if (first != moved.end())
        first->before.insert(0, between);
    else if (!between.empty())
        moved.push_back({added + 1, below.slot, between, ""});
    std::ranges::move(moved, std::back_inserter(notes.steps));
    notes.tail = there.tail;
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
    // The function holds its own copy of the listings, because `saved` is only a view and may be
    // gone when it is called.
    return [listings](qdq_app& app) { app.attached.get<StoredNotes>() = {listings, {}}; };
}
}  // namespace

const StateSection listing_notes_section{"listing-notes", save, read};

void remember_listing_notes(qdq_app& app, std::string_view text, const qd_program& loaded,
                            bool alone) {
    std::string error;
    auto read = qd_listing_notes_read(text, error);
    if (!read) return;
    std::set<int> lines;
    Steps steps;
    for (const auto& step : loaded.steps) {
        lines.insert(step.line);
        steps.push_back(known_step(qd_active_model(app), step));
        // A step of an HP-95C without a slot counts as slot A.
        if (loaded.model == "95c" && !step.bank) steps.back().bank = 'A';
    }
    qd_listing_notes_settle(*read, lines);
    qd_listing_notes notes;
    std::vector<Steps> programs;  // one a slot of the HP-95C, else one
    for (size_t i = 0; i < steps.size(); ++i) {
        const char slot = steps[i].bank;
        // A new program begins where the slot changes, and its step numbers start again at 1. Each
        // gets a step at once, so `back().back()` has something to look at.
        if (programs.empty() || programs.back().back().bank != slot) programs.emplace_back();
        programs.back().push_back(steps[i]);
        qd_listing_notes_map(notes, *read, steps, i, slot,
                             static_cast<int>(programs.back().size()));
    }
    qd_listing_notes_finish(notes, *read);
    for (auto& program : programs) {
        const char slot = program.front().bank;
        const int index = slot ? slot - 'A' : 0;
        qd_listing_notes own = notes;
        // Each program gets a copy of all the notes, from which `remember` picks those of its
        // slot. Only the first keeps the header and only the last the tail.
        if (&program != &programs.front()) own.header.clear();
        if (&program != &programs.back()) own.tail.clear();
        // Must run before `remember`, which erases the old listing that this still looks up.
        if (!alone) take_what_is_below(app, index, program, own);
        remember(app, index, program, own, slot, 1, true, true);
    }
}

void remember_draft_notes(qdq_app& app, int program, const qd_editor_draft& draft) {
    if (qd_progmem_catalog_for(app) == program_kind::hp41)
        return remember_hp41_notes(app, program, draft);
    remember(app, program, draft.rows, draft.notes, draft.slot, 1, true, true);
    // The header and tail stay with the draft's own slot. A slot without steps in `other_slots` is
    // passed over, so what is kept for it stays.
    for (char slot = 'A'; slot <= 'D'; ++slot) {
        Steps steps;
        std::ranges::copy_if(draft.other_slots, std::back_inserter(steps),
                             [&](const auto& step) { return step.bank == slot; });
        if (!steps.empty()) remember(app, slot - 'A', steps, draft.notes, slot, 1, false, false);
    }
}

qd_listing_notes remembered_notes(const qdq_app& app, int program, const qd_editor_draft& draft) {
    qd_listing_notes notes;
    const auto& kept = app.attached.get<StoredNotes>().listings;
    const std::string model = qd_active_model(app), digest = digest_of(model, draft.rows);
    const auto same_text = [&](const auto& listing) {
        return attribute(listing, "model") == model && attribute(listing, "sha256") == digest;
    };
    // The digest must match as well as the number, so comments don't turn up beside another
    // program that now has that number.
    auto found = std::ranges::find_if(kept, [&](const auto& listing) {
        return same_text(listing) && belongs_to(listing, model, program);
    });
    // Programs of an HP-41 get other numbers when some are added or go.
    if (found == kept.end() && model.starts_with("41"))
        found = std::ranges::find_if(kept, same_text);
    if (found == kept.end()) return notes;
    // Header, tail and the text before a step are taken only as whole comment lines, since other
    // lines could pass for steps in a listing. A comment beside a step must not hold a line break
    // for the same reason.
    if (is_comment(attribute(*found, "header"))) notes.header = attribute(*found, "header");
    if (is_comment(attribute(*found, "tail"))) notes.tail = attribute(*found, "tail");
    for (const auto& step : found->children) {
        const auto number = parse_integer(attribute(step, "number"), 10);
        // Entries without a usable number, or outside 1 to 8192, are skipped while the rest is
        // still read.
        if (!number || *number < 1 || *number > most_steps) continue;
        qd_listing_note note{static_cast<int>(*number), draft.slot, "", ""};
        if (is_comment(attribute(step, "before"))) note.before = attribute(step, "before");
        if (attribute(step, "inline").find_first_of("\r\n") == std::string::npos)
            note.beside = attribute(step, "inline");
        notes.steps.push_back(std::move(note));
    }
    return notes;
}
