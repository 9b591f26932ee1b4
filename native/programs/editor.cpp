#include "programs/editor.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/firmware.h"
#include "listing/catalog.h"
#include "listing/formats.h"
#include "listing/hp41_assembler.h"
#include "listing/hp41_disassembler.h"
#include "listing/hp65.h"
#include "listing/profiles.h"
#include "listing/text.h"
#include "listing/writer.h"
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
bool same_steps(const std::vector<qd_program_step>& a, const std::vector<qd_program_step>& b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), same_step);
}
bool same_draft(const qd_editor_draft& a, const qd_editor_draft& b) {
    return a.slot == b.slot && a.new_program == b.new_program && a.imported == b.imported &&
           a.display_only == b.display_only && same_steps(a.rows, b.rows) &&
           same_steps(a.other_slots, b.other_slots) && qd_listing_notes_equal(a.notes, b.notes);
}
bool is_end(const qd_program_step& row) { return row.text == "END" || row.text == ".END."; }

// An HP-41 instruction, or its bytes.
std::optional<qd_program_step> hp41_row(std::string_view text) {
    if (text.starts_with('=')) text.remove_prefix(1);
    auto bytes = bytes_of_hexadecimal(text);
    if (!bytes) bytes = qd_hp41_encode_row(text);
    if (!bytes || !qd_hp41_single_instruction(*bytes)) return std::nullopt;
    qd_program_step row;
    for (const auto byte : *bytes) row.codes.push_back(hexadecimal({&byte, 1}));
    row.text = render_step(*bytes, 0).text;
    return row;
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
    // those that were applied.
    std::vector<qd_editor_draft> history;
    if (edits(app) && store().codes) {
        history = std::move(drafts_);
        history.resize(kept_);
        std::ranges::move(left_, std::back_inserter(history));
    }
    return read(app, index, std::move(history));
}

// The program takes the place of the last one in the history.
bool qd_editor::read(qdq_app& app, int index, std::vector<qd_editor_draft> history) {
    close();
    app_ = &app;
    index_ = index;
    model_ = qd_active_model(app);
    kind_ = qd_progmem_catalog_for(app);
    qd_editor_draft draft;
    if (!store().read || !store().read(app, index, draft, message)) {
        if (message.empty()) message = "Could not read any program.";
        read_error_ = message;
        return false;
    }
    choices_ = store().choices(app);
    contents_ = store().contents ? store().contents(app, index) : qd_progmem_rows(draft.rows);
    draft.unused = qd_progmem_unused(model_, draft.rows);
    drafts_ = {std::move(draft)};
    kept_ = 1;
    qd_program there = program_of(drafts_[0]);
    there.model = model_;
    drafts_[0].notes =
        qd_listing_notes_open(app, model_, index, qd_progmem_used_listing(there), drafts_[0].slot);
    message = opened_text();
    if (history.empty()) return true;
    drafts_[0].action = history.back().action;
    history.back() = std::move(drafts_[0]);
    drafts_ = std::move(history);
    kept_ = drafts_.size();
    current_ = kept_ - 1;
    return true;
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

std::string qd_editor::size_text() const {
    const auto& rows = draft().rows;
    std::string text = format_text("%zu %s", rows.size(), rows.size() == 1 ? "step" : "steps");
    if (kind_ != program_kind::hp41) return text;
    size_t bytes = 0;
    for (const auto& row : rows) bytes += row.codes.size();
    return text + format_text(", %zu %s", bytes, bytes == 1 ? "byte" : "bytes");
}

size_t qd_editor::most_rows() const {
    const int most = qd_program_max_steps(model_);
    return most ? static_cast<size_t>(most) : store().most_rows;
}

std::optional<qd_program_step> qd_editor::edited_row(std::string_view text) {
    if (text.empty() || text.find_first_of("\r\n\t") != text.npos) {
        message = "Enter one instruction.";
        return std::nullopt;
    }
    for (const auto& choice : choices_)
        if (equal_ignoring_case(codes_of(choice), text)) return choice;
    if (kind_ == program_kind::hp41) return hp41_row(text);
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
    const int used = count - next.unused;
    if (insert && (position < 0 || position == count)) {
        position = used;
        if (kind_ == program_kind::hp41 && count && is_end(rows.back())) --position;
    } else if (position < 0 || position >= count) {
        return fail("Select a step.");
    }
    if (insert && next.unused) {
        rows.pop_back();
        --next.unused;
    } else if (insert && rows.size() >= most_rows()) {
        return fail("Program memory is full. Remove a step first.");
    }
    message = "This calculator has no instruction \"" + std::string(text) + "\".";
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
    if (!remove)
        next.unused = std::min(next.unused, static_cast<int>(rows.size()) - position - 1);
    else if (position >= used)
        --next.unused;
    next.place = position;
    const int delta = insert ? 1 : remove ? -1 : 0;
    if (delta && qd_program_step_targets(model_)) next.notice.clear();  // its steps have moved
    if (delta && !qd_progmem_shift_branches(model_, rows, position + 1, delta, message))
        return false;
    next.notes = qd_listing_notes_edit(next.notes, next.slot, position + 1, delta, changed);
    return record(std::move(next),
                  format_text("%s step %d", std::string(action).c_str(), position + 1), "step");
}

bool qd_editor::record(qd_editor_draft next, std::string action, std::string_view what) {
    if (same_draft(next, draft())) {
        message = "The draft already contains this " + std::string(what) + ".";
        return true;
    }
    next.action = std::move(action);
    if (const size_t staying = current_ + 1; staying < kept_) {
        const auto first = drafts_.begin() + static_cast<long>(staying);
        left_.insert(left_.begin(), std::move_iterator(first),
                     std::move_iterator(drafts_.begin() + static_cast<long>(kept_)));
        kept_ = staying;
    }
    drafts_.resize(current_ + 1);
    drafts_.push_back(std::move(next));
    ++current_;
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

std::string qd_editor::action(bool redo) const {
    if (redo) return current_ + 1 < drafts_.size() ? drafts_[current_ + 1].action : "";
    return current_ > 0 ? drafts_[current_].action : "";
}

bool qd_editor::history(bool redo) {
    const std::string label = action(redo);
    if (label.empty()) return false;
    current_ += redo ? 1 : -1;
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

bool qd_editor::take_listing(std::string_view text, qd_editor_draft& next) {
    const auto decoded = qd_listing_decode(text, message);
    if (!decoded) return false;
    auto notes = qd_listing_notes_read(*decoded, message);
    std::vector<std::string> errors;
    message.clear();
    if (!notes) return false;
    if (!store().take_listing(*app_, *decoded, next, message, &errors)) {
        if (errors.size() > 1) errors_ = join(errors, "\n");
        return false;
    }
    for (const auto* steps : {&next.rows, &next.other_slots})
        for (size_t i = 0; i < steps->size(); ++i) {
            const auto& step = (*steps)[i];
            const bool other = steps == &next.other_slots;
            qd_listing_notes_map(next.notes, *notes, step.line, other ? step.bank : next.slot,
                                 other ? step.number : static_cast<int>(i) + 1);
        }
    qd_listing_notes_finish(next.notes, *notes);
    return true;
}

bool qd_editor::import(std::string_view text, bool edited) {
    errors_.clear();
    if (!is_open()) return fail(unread_message());
    if (text.size() > text_limit) return fail("Invalid or oversized listing.");
    qd_editor_draft next = empty_draft();
    // Who deletes the whole text deletes the program, where that is possible.
    const bool deletes = edited && kind_ == program_kind::hp41 && trim(text).empty();
    message.clear();
    if (!deletes && !take_listing(text, next)) return false;
    if (!message.empty()) next.notice += (next.notice.empty() ? "" : " ") + ("Warning: " + message);
    const std::string notice = next.notice;
    next.new_program = edited && draft().new_program;
    next.imported = edited ? draft().imported : kind_ == program_kind::hp41;
    // Our own text of this program, which lacks the steps without use.
    const auto& now = draft().rows;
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

bool qd_editor::changed_meanwhile() const {
    if (store().place) return store().place(*app_, draft()) < 0;
    if (store().contents) return store().contents(*app_, index_) != contents_;
    qd_editor_draft now;
    std::string reason;
    return store().read(*app_, index_, now, reason) && qd_progmem_rows(now.rows) != contents_;
}

bool qd_editor::apply() {
    const auto refuse = [&](std::string reason) { return fail("Error: " + std::move(reason)); };
    if (!is_open() || !edits(*app_))
        return refuse("The calculator changed. Reload before applying.");
    if (draft().display_only) return refuse(hp65_display_only);
    if (!store().costs && changed_meanwhile())
        return refuse("Program changed on the calculator. Reload before applying.");
    const std::string notice = draft().notice, told = costs_;
    std::string outcome;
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
    if (kind_ == program_kind::hp41) index_ = place;
    remember_notes();
    const char slot = draft().slot;
    const int keyed = static_cast<int>(draft().rows.size()) - draft().unused;
    const auto changes = changes_between(programs_before, programs());
    auto before = std::move(drafts_);
    before.resize(current_ + 1);
    for (auto& earlier : before)
        earlier.applied_since.insert(earlier.applied_since.end(), changes.begin(), changes.end());
    if (kind_ == program_kind::hp95c) before.clear();
    if (!read(*app_, slot ? slot - 'A' : index_, std::move(before))) return false;
    qd_editor_draft& now = drafts_[current_];
    now.notice = notice;
    // A stop that was keyed in looks like those that fill the memory.
    if (now.unused > 0)
        now.unused = std::min(now.unused, static_cast<int>(now.rows.size()) - keyed);
    if (!outcome.empty()) message = outcome;
    if (!notice.empty()) message += " " + notice;  // only now does anybody start the program
    return true;
}

// A listing of several HP-41 programs leaves each with its own comments.
void qd_editor::remember_hp41_notes() {
    const auto& rows = draft().rows;
    for (size_t first = 0, last = 0; first < rows.size(); first = last) {
        last = std::find_if(rows.begin() + static_cast<long>(first), rows.end(), is_end) -
               rows.begin();
        last = std::min(last + 1, rows.size());
        qd_program program;
        program.model = model_;
        program.steps.assign(rows.begin() + static_cast<long>(first),
                             rows.begin() + static_cast<long>(last));
        const std::string text = qd_progmem_listing(program);
        const auto is_there = [&](int index) {
            qd_editor_draft there;
            std::string ignored;
            return store().read(*app_, index, there, ignored) &&
                   qd_progmem_listing(program_of(there)) == text;
        };
        int index = index_;
        const bool alone = first == 0 && last == rows.size();
        const int count = alone ? 0 : static_cast<int>(store().list(*app_).size());
        for (int at = 0; at < count; ++at)
            if (is_there(at)) index = at;
        qd_listing_notes_save(*app_, model_, index, text, draft().notes, 0,
                              static_cast<int>(first) + 1, static_cast<int>(last - first),
                              first == 0, last == rows.size());
    }
}

// Comments come back with the text that the calculator shows from now on.
void qd_editor::remember_notes() {
    if (kind_ == program_kind::hp41) return remember_hp41_notes();
    const auto& done = draft();
    const auto keep = [&](const std::vector<qd_program_step>& rows, char slot, bool whole) {
        qd_program program;
        program.model = model_;
        program.steps = rows;
        const bool any = whole || std::ranges::any_of(done.notes.steps, [&](const auto& note) {
                             return note.bank == slot;
                         });
        qd_listing_notes_save(*app_, model_, slot ? slot - 'A' : index_,
                              any ? qd_progmem_used_listing(program) : "", done.notes, slot, 1,
                              program_step_limit, whole, whole);
    };
    keep(done.rows, done.slot, true);
    for (char slot = 'A'; slot <= 'D'; ++slot) {
        std::vector<qd_program_step> rows;
        std::ranges::copy_if(done.other_slots, std::back_inserter(rows),
                             [&](const auto& step) { return step.bank == slot; });
        if (!rows.empty()) keep(rows, slot, false);
    }
}

std::string qd_editor::unread_message() const {
    if (is_open())
        return draft().display_only ? "Display-only HP-65 words cannot be exported or copied."
                                    : "Could not export this program.";
    return read_error_.empty() ? "Could not read any program." : read_error_;
}

qd_program qd_editor::program_of(const qd_editor_draft& of) const {
    qd_program program;
    program.model = kind_ == program_kind::keyed ? qd_firmware_listing_model(*app_) : model_;
    program.steps = of.rows;
    for (ListingLines lines(of.notes.header); lines.next();) {
        const auto text = comment_text(lines.line());
        if (program.title.empty() && begins(text, "title:")) program.title = trim(text.substr(6));
    }
    return program;
}

std::vector<std::string> qd_editor::labels() const {
    std::vector<std::string> labels;
    if (!is_open()) return labels;
    const qd_program program = program_of(draft());
    for (size_t i = 0; i < program.steps.size(); ++i) labels.push_back(step_name(program, i));
    return labels;
}

// Of memory without use only the step that ends the program.
qd_program qd_editor::used_program() const {
    qd_program program = program_of(draft());
    const int used =
        static_cast<int>(program.steps.size()) - qd_progmem_unused(model_, program.steps);
    const auto fills = [&](int step) {
        return (kind_ == program_kind::hp65 ? program.steps.back().text == "NOP"
                                            : step > used + 1) &&
               !qd_listing_note_at(draft().notes, draft().slot, step);
    };
    while (!program.steps.empty() && fills(static_cast<int>(program.steps.size())))
        program.steps.pop_back();
    return program;
}

std::string qd_editor::text() const {
    if (!is_open() || draft().display_only) return "";
    qd_program program = used_program();
    const size_t own = program.steps.size();
    program.steps.insert(program.steps.end(), draft().other_slots.begin(),
                         draft().other_slots.end());
    std::string text = qd_listing_field("model", program.model) + draft().notes.header;
    for (size_t i = 0; i < program.steps.size(); ++i) {
        qd_program_step step = program.steps[i];
        const int number = i < own ? static_cast<int>(i) + 1 : step.number;
        if (i < own) step.bank = draft().slot;
        step.text = step_name(program, i);
        if (kind_ == program_kind::hp41) step.codes.clear();
        const auto row = qd_listing_step(program.model, step, number, own);
        if (!row) return "";
        text += qd_listing_note_write(draft().notes, step.bank, number, *row);
    }
    return text + draft().notes.tail;
}

std::string qd_editor::export_as(std::string_view format) {
    std::string written;
    message.clear();
    if (!is_open() || draft().display_only)
        message = unread_message();
    else if (format == "quenderil")
        written = text();
    else
        written = qd_format_listing(format, used_program(), message).value_or("");
    if (written.empty() && message.empty()) message = unread_message();
    return written;
}

std::string qd_editor::export_edited_as(std::string_view format, std::string_view text) {
    if (!is_open() || text.size() > text_limit) return "";
    qd_editor_draft edited;
    edited.slot = draft().slot;
    if (!take_listing(text, edited)) return "";
    const size_t before = current_;
    drafts_.push_back(std::move(edited));
    current_ = drafts_.size() - 1;
    std::string written = export_as(format);
    drafts_.pop_back();
    current_ = before;
    return written;
}
