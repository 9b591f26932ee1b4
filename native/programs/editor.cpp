/*
 * Holds a draft of one calculator program in an undo history and writes it back only on apply.
 * open reads the program through the store for the calculator's kind and hands it to the history.
 * edit, import and new_program build a changed copy and pass it to record, which makes it the
 * current draft and works out anew what applying would cost. A change that is refused leaves the
 * draft as it was. apply checks that the calculator still fits the draft, writes it, then reads
 * the program back as the new starting point.
 */
#include "programs/editor.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "core/app.h"
#include "core/calculator.h"
#include "listing/catalog.h"
#include "listing/hp41/disassembler.h"
#include "listing/hp41/encoder.h"
#include "listing/profiles.h"
#include "listing/text.h"
#include "programs/draft_text.h"
#include "programs/edited_listing.h"
#include "programs/hp41/code.h"
#include "programs/stored_notes.h"

namespace {
constexpr size_t text_limit = 262144;
constexpr size_t typed_limit = 64;
constexpr const char* hp65_display_only =
    "Import a complete PROG listing to replace display-only words.";

bool same_step(const qd_program_step& a, const qd_program_step& b) {
    return a.codes == b.codes && a.user == b.user && a.text == b.text && a.bank == b.bank;
}
// Decides whether record makes an entry for Undo. The count of unused rows, the notice, the place
// and the action are not compared, so a draft that differs in these alone counts as unchanged.
bool same_draft(const qd_editor_draft& a, const qd_editor_draft& b) {
    return a.slot == b.slot && a.new_program == b.new_program && a.imported == b.imported &&
           a.display_only == b.display_only && std::ranges::equal(a.rows, b.rows, same_step) &&
           std::ranges::equal(a.other_slots, b.other_slots, same_step) &&
           qd_listing_notes_equal(a.notes, b.notes);
}
bool is_empty(const qd_editor_draft& draft) {
    return static_cast<size_t>(draft.unused) == draft.rows.size();
}
}  // namespace

bool qd_editor::fail(std::string reason) {
    message = std::move(reason);
    return false;
}

bool qd_editor::edits(const qdq_app& app) const {
    return is_open() && app_ == &app && qd_active_model(app) == model_;
}

bool qd_editor::open(qdq_app& app, int index) {
    // Looking at another program, or giving up edits, does not end what Undo can bring back of
    // those that were applied. Nor does a step that somebody has keyed in since.
    const bool same = app_ == &app && model_ == qd_active_model(app);
    if (!same || (kind_ == program_kind::hp95c && index != index_)) history_ = {};
    auto there = read(app, index);
    if (!there) return false;
    // Many calculators forget their program when they are switched off.
    const bool lost = kind_ != program_kind::hp41 && !history_.empty() && is_empty(*there) &&
                      !is_empty(history_.held());
    lost ? history_.cleared(std::move(*there)) : history_.reload(std::move(*there));
    message = opened_text();
    return true;
}

// What the calculator holds, for the history. When it cannot be read, nothing is open.
std::optional<qd_editor_draft> qd_editor::read(qdq_app& app, int index) {
    // close assigns a new editor to *this, which would take the history with it, so that is moved
    // out and back. The app argument refers to the calculator itself and stays valid when app_ is
    // reset, which apply relies on.
    draft_history history = std::move(history_);
    close();
    history_ = std::move(history);
    // Set even if the read below fails: the next open compares app_ and model_ with its calculator
    // and can so keep the history.
    app_ = &app;
    index_ = index;
    model_ = qd_active_model(app);
    kind_ = qd_progmem_catalog_for(app);
    qd_editor_draft there;
    if (!store().read(app, index, there, message)) {
        if (message.empty()) message = "Could not read any program.";
        read_error_ = message;
        return std::nullopt;
    }
    choices_ = store().choices(app);
    contents_ = store().contents ? store().contents(app, index) : qd_progmem_rows(there.rows);
    there.unused = qd_progmem_unused(model_, there.rows);
    there.notes = remembered_notes(app, index, there);
    open_ = true;
    return there;
}

std::string qd_editor::opened_text() const {
    if (draft().display_only)
        return "Display-only HP-65 words. Import a PROG listing to replace this program.";
    if (kind_ == program_kind::keyed) {
        const auto caps = qd_progmem_caps_for(model_);
        const std::string room = caps.max_steps ? format_text("%d steps", caps.max_steps)
                                                : "shared with the storage registers";
        return format_text("%zu steps. Program memory: %s. Branches: %s. %s", draft().rows.size(),
                           room.c_str(), caps.branch_style.c_str(), caps.note.c_str());
    }
    if (draft().rows.empty() && kind_ == program_kind::hp95c)
        return format_text("Program %c is empty.", 'A' + index_);
    if (draft().rows.empty() && kind_ == program_kind::hp41)
        return "No programs in memory. Insert before .END. or import a listing.";
    return size_text() + ". Edits stay here until Apply.";
}

// The count includes unused rows. On an HP-41 each code is one byte, so two rows with one and
// three codes give "2 steps, 4 bytes".
std::string qd_editor::size_text() const {
    const auto& rows = draft().rows;
    std::string text = format_text("%zu %s", rows.size(), rows.size() == 1 ? "step" : "steps");
    if (kind_ != program_kind::hp41) return text;
    size_t bytes = 0;
    for (const auto& row : rows) bytes += row.codes.size();
    return text + format_text(", %zu %s", bytes, bytes == 1 ? "byte" : "bytes");
}

// An HP-41 has its own reader. Elsewhere the text is first compared with the keycodes of the
// choices; keyed models then read it as the only row of a small listing, and text that gives two
// steps is refused. Apart from the first check, a failure leaves the message that edit has
// prepared.
std::optional<qd_program_step> qd_editor::edited_row(std::string_view text) {
    if (text.empty() || text.find_first_of("\r\n\t") != text.npos) {
        message = "Enter one instruction.";
        return std::nullopt;
    }
    // Functions have several names there. The calculator's own is the one that comes back from it.
    if (kind_ == program_kind::hp41) return hp41_row(text);
    for (const auto& choice : choices_)
        if (equal_ignoring_case(codes_of(choice), text)) return choice;
    if (kind_ != program_kind::keyed || text.size() > typed_limit) return std::nullopt;
    qd_editor_draft one;
    const std::string listing = "# model: " + model_ + "\n01  " + std::string(text) + "\n";
    std::string of_listing;  // speaks of its second line
    if (!store().take_listing(*app_, listing, one, of_listing, nullptr) || one.rows.size() != 1)
        return std::nullopt;
    return one.rows[0];
}

bool qd_editor::edit(std::string_view action, int position, std::string_view text) {
    const bool insert = action == "insert", remove = action == "delete";
    if (!is_open() || (!insert && !remove && action != "replace")) return false;
    if (draft().display_only) return fail(hp65_display_only);
    qd_editor_draft next = draft();
    auto& rows = next.rows;
    const int count = static_cast<int>(rows.size());
    const int used = count - next.unused, most = qd_program_max_steps(model_);
    // Appending means after the last step in use, not after the rows that fill the memory: with
    // 100 rows of which 20 are unused, -1 becomes 80. On an HP-41 the step goes before a closing
    // END, so with 5 rows it lands at 4.
    if (insert && (position < 0 || position == count)) {
        position = used;
        if (kind_ == program_kind::hp41 && count && is_end_row(rows.back())) --position;
    } else if (position < 0 || position >= count) {
        return fail("Select a step.");
    }
    // An unused row at the end gives way to the new step, so 100 rows stay 100. Only without one
    // does the limit count, which is most_rows where the model gives no maximum.
    if (insert && next.unused) {
        rows.pop_back();
        --next.unused;
    } else if (insert && count >= (most ? most : store().most_rows)) {
        return fail("Program memory is full. Remove a step first.");
    }
    const bool named = kind_ == program_kind::hp41 && text.starts_with('=');
    // Prepared for edited_row, which replaces it only for empty text or text with tabs or line
    // breaks. The leading = of an HP-41 entry is left out, as named counts as 1 in substr.
    message = "This calculator has no instruction \"" + std::string(text.substr(named)) + "\".";
    const auto place = rows.begin() + position;
    bool changed = remove;
    if (remove) {
        rows.erase(place);
    } else {
        const auto row = edited_row(text);
        if (!row) return false;
        changed = !insert && codes_of(*row) != codes_of(*place);
        if (insert)
            rows.insert(place, *row);
        else
            *place = *row;
    }
    // All rows before the edited one now count as used. Of 100 rows with 20 unused, a replacement
    // at 85 leaves min(20, 100 - 85 - 1) = 14. An insert at 90 has already taken one and leaves
    // min(19, 9) = 9. A deletion lowers the count only if the row was unused.
    if (!remove)
        next.unused = std::min(next.unused, static_cast<int>(rows.size()) - position - 1);
    else if (position >= used)
        --next.unused;
    next.place = position;
    const int delta = insert ? 1 : remove ? -1 : 0;
    if (delta && qd_program_step_targets(model_)) next.notice.clear();  // its steps have moved
    // Steps count from 1 here and positions from 0, hence position + 1. If the branches cannot be
    // adapted, the whole copy is dropped.
    if (delta && !qd_progmem_shift_branches(model_, rows, position + 1, delta, message))
        return false;
    next.notes = qd_listing_notes_edit(next.notes, next.slot, position + 1, delta, changed);
    if (rows.empty())
        std::erase_if(next.notes.steps, [&](const auto& note) { return note.bank == next.slot; });
    return record(std::move(next),
                  format_text("%s step %d", std::string(action).c_str(), position + 1), "step");
}

bool qd_editor::record(qd_editor_draft next, std::string action, std::string_view what) {
    if (same_draft(next, draft())) {
        message = "The draft already contains this " + std::string(what) + ".";
        return true;
    }
    next.action = std::move(action);
    history_.edit(std::move(next));
    // Must follow the change of the history, as it asks about the current draft, and precede the
    // message, which quotes costs_.
    foresee();
    message = "Pending " + draft().action + "." + costs_ + " " + size_text() +
              ". Apply writes the draft to the calculator.";
    return true;
}

// What cannot be written costs nothing; Apply says why.
void qd_editor::foresee() {
    std::string ignored;
    costs_.clear();
    if (store().costs && pending()) costs_ = store().costs(*app_, draft(), ignored).value_or("");
}

int qd_editor::index() const {
    if (draft().slot) return draft().slot - 'A';
    return store().place ? store().place(*app_, draft()) : index_;
}

// empty_draft keeps the origin but not new_program, so the store is asked about the program that
// the draft was made of, even while the draft is a new one.
int qd_editor::origin() const {
    return store().place ? store().place(*app_, empty_draft()) : index();
}

std::string qd_editor::new_name() const {
    for (const auto& row : draft().rows) {
        const auto name =
            hp41_program_name(bytes_of_hexadecimal(join(row.codes)).value_or(hp41_bytes{}));
        if (!name.empty()) return label_text(hp41_bytes(name.begin(), name.end()));
    }
    return "(unnamed)";
}

// Another version of the same program, without steps.
qd_editor_draft qd_editor::empty_draft() const {
    qd_editor_draft next;
    next.slot = draft().slot;
    next.index = draft().index;
    next.origin = draft().origin;
    next.applied_since = draft().applied_since;
    return next;
}

bool qd_editor::history(bool redo) {
    // Taken before the move, after which action would speak of another entry. It is empty when
    // nothing is open, too.
    const std::string label = action(redo);
    if (label.empty()) return false;
    redo ? history_.redo() : history_.undo();
    foresee();
    message = (redo ? "Redid " : "Undid ") + label + "." + costs_ + " " + size_text() + ".";
    return true;
}

bool qd_editor::new_program(std::string_view name) {
    if (!is_open() || kind_ != program_kind::hp41)
        return fail("New programs are available on the HP-41 series.");
    if (pending())
        return fail("Apply, Undo, or Reload the current edits before starting a new program.");
    if (name.find_first_of(",.:") != name.npos)
        return fail("A program name cannot contain a comma, period, or colon.");
    if (name.find_first_of(";\\") != name.npos)
        return fail("Use HP-41 Alpha characters in the program name.");
    qd_editor_draft next = empty_draft();
    next.new_program = true;
    if (!name.empty()) {
        // A quote or line break would end or split the quoted text of the LBL step, so such names
        // are refused before hp41_row sees them. An empty name skips this and gives a program of
        // END alone.
        const auto label = name.find_first_of("\r\n\t\"") == name.npos
                               ? hp41_row("LBL \"" + std::string(name) + "\"")
                               : std::nullopt;
        if (!label) return fail("Enter an HP-41 program name of 1 to 7 characters.");
        next.rows.push_back(*label);
    }
    next.rows.push_back(*hp41_row("END"));
    if (!store().costs(*app_, next, message)) return false;
    return record(std::move(next), "new program", "listing");
}

bool qd_editor::import(std::string_view text, bool edited) {
    errors_.clear();
    if (!is_open()) return fail(unread_message());
    if (text.size() > text_limit) return fail("Invalid or oversized listing.");
    qd_editor_draft next = empty_draft();
    // Who deletes the whole text, or all below its heading, deletes the program, where that is
    // possible.
    const std::string shown = this->text();
    const auto heading = std::string_view(shown).substr(0, shown.find('\n'));
    const bool deletes =
        edited && kind_ == program_kind::hp41 && (trim(text).empty() || trim(text) == heading);
    message.clear();
    // Ours may have been edited elsewhere.
    const bool ours = edited || qd_listing_has_model_header(text);
    if (!deletes && !(ours ? take_edited(*app_, text, shown, next, message, errors_)
                           : take_listing(*app_, text, next, message, errors_)))
        return false;
    // "#01 RCL 1" is a comment; our own listings can be of empty programs.
    if (!edited && next.rows.empty() && next.other_slots.empty() &&
        !qd_listing_has_model_header(text))
        return fail("The listing has no steps.");
    if (!message.empty()) next.notice += (next.notice.empty() ? "" : " ") + ("Warning: " + message);
    // Copied because next is moved into record, which also replaces message; the notice is added
    // to that afterwards.
    const std::string notice = next.notice;
    next.new_program = edited && draft().new_program;
    next.imported = edited ? draft().imported : kind_ == program_kind::hp41;
    // Our own text of this program, which lacks the steps without use.
    const auto& now = draft().rows;
    // Only missing unused rows are put back. With 100 rows of which 20 are unused, a listing of
    // the first 85 is completed to 100. One of 79 stays short: 79 + 20 is less than 100, so a used
    // step was taken out.
    const size_t read = next.rows.size();
    if (read + static_cast<size_t>(draft().unused) >= now.size() && read < now.size() &&
        std::equal(next.rows.begin(), next.rows.end(), now.begin(), same_step)) {
        next.rows = now;
        next.unused = draft().unused;
    }
    record(std::move(next), "import listing", "listing");
    if (!notice.empty()) message += " " + notice;
    return true;
}

// A store that can place drafts answers by whether it still finds this one; the others compare
// with contents_. The plain read is reached only without a contents function, and then contents_
// was made by qd_progmem_rows as well.
std::optional<bool> qd_editor::changed_meanwhile() const {
    if (store().place) return store().place(*app_, draft()) < 0;
    if (store().contents) return store().contents(*app_, index_) != contents_;
    qd_editor_draft now;
    std::string reason;
    if (!store().read(*app_, index_, now, reason)) return std::nullopt;
    return qd_progmem_rows(now.rows) != contents_;
}

bool qd_editor::apply() {
    const auto refuse = [&](std::string reason) { return fail("Error: " + std::move(reason)); };
    if (!is_open() || !edits(*app_))
        return refuse("The calculator changed. Reload before applying.");
    if (draft().display_only) return refuse(hp65_display_only);
    // An unknown answer does not stop Apply. Stores that tell costs are checked by comparing
    // those, further down.
    if (!store().costs && changed_meanwhile() == true)
        return refuse("Program changed on the calculator. Reload before applying.");
    const std::string notice = draft().notice, told = costs_;
    std::string outcome;
    // foresee runs first and replaces costs_, hence the copy in told. If the costs differ from
    // what the user was told, Apply stops once; costs_ then holds the new text, so a second Apply
    // finds it equal and goes on. Costs that have vanished do not stop it.
    if (foresee(); costs_ != told && !costs_.empty())
        return refuse("The calculator has other programs now." + costs_ +
                      " Apply again if that is right.");
    const auto programs = [&] {
        return store().codes ? store().codes(*app_) : std::vector<hp41_bytes>{};
    };
    const auto programs_before = programs();
    int place = index();
    if (!store().write(*app_, place, draft(), outcome))
        return refuse(outcome.empty() ? "Could not apply this program." : outcome);
    // Has to come before read, which fetches the remembered notes for the reloaded draft.
    remember_draft_notes(*app_, place, draft());
    // Limits the unused rows after reading back. If 30 steps of 50 were keyed in and the last is a
    // stop, 21 rows may look unused; min(21, 50 - 30) gives 20 and keeps that stop.
    const int keyed = static_cast<int>(draft().rows.size()) - draft().unused;
    history_.applied(changes_between(programs_before, programs()));
    if (kind_ == program_kind::hp95c && (place != index_ || !draft().other_slots.empty()))
        history_ = {};
    // A failure here returns false with the program already written. read also clears message, so
    // outcome and notice are held in locals until the end.
    auto there = read(*app_, place);
    if (!there) return false;
    there->notice = notice;
    // A stop that was keyed in looks like those that fill the memory.
    if (there->unused > 0)
        there->unused = std::min(there->unused, static_cast<int>(there->rows.size()) - keyed);
    history_.reload(std::move(*there));
    message = outcome.empty() ? opened_text() : outcome;
    if (!notice.empty()) message += " " + notice;  // only now does anybody start the program
    return true;
}

std::string qd_editor::unread_message() const {
    if (is_open())
        return draft().display_only ? "Display-only HP-65 words cannot be exported or copied."
                                    : "Could not export this program.";
    return read_error_.empty() ? "Could not read any program." : read_error_;
}

std::vector<std::string> qd_editor::labels() const {
    std::vector<std::string> labels;
    if (!is_open()) return labels;
    const qd_program program = program_of(*app_, draft());
    for (size_t i = 0; i < program.steps.size(); ++i) labels.push_back(step_name(program, i));
    return labels;
}

std::string qd_editor::text() const {
    return is_open() && !draft().display_only ? draft_text(*app_, draft()) : "";
}

std::string qd_editor::export_as(std::string_view format) {
    if (is_open() && !draft().display_only) return draft_text_as(format, *app_, draft(), message);
    message = unread_message();
    return "";
}

// Reads the text into a draft of its own that is not recorded, so the editor's draft and history
// stay as they are; message and errors_ can change. The slot is carried over for rows that name
// none.
std::string qd_editor::export_edited_as(std::string_view format, std::string_view text) {
    if (!is_open() || text.size() > text_limit) return "";
    qd_editor_draft edited;
    edited.slot = draft().slot;
    if (!take_edited(*app_, text, this->text(), edited, message, errors_)) return "";
    return draft_text_as(format, *app_, edited, message);
}
