/*
 * Turns a library entry into HP-41 code, says what loading it would do, and appends it to program
 * memory. plan_for_hp41 and load_into_hp41 both start with prepare, which fills a Ready or refuses
 * through the report. The first leaves the calculator as it is and words the question for the
 * user; the second replaces or keeps programs of the same name as `replace` says. An empty
 * plan.label is the sign of the HP-41's own code, as opposed to a translated listing.
 * hp41_capacity words a lack of room for both.
 */
#include "programs/hp41/library.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "core/calculator.h"
#include "listing/hp41/assembler.h"
#include "listing/reader.h"
#include "listing/text.h"
#include "programs/draft_text.h"
#include "programs/hp41/memory.h"
#include "programs/hp41/translation.h"
#include "programs/stored_notes.h"

namespace {

// Gives false so that a caller can return it directly. The same code 5 from plan_hp41 keeps
// prepare_translated from adding its advice to the message.
bool refuse(translation_report& report, std::string message) {
    report.code = 5;
    report.message = std::move(message);
    return false;
}

// For own code the message is at most a warning, and text stays empty when it was raw. For a
// translation the message is the whole report of success. load_into_hp41 relies on that
// difference.
struct Ready {
    hp41_bytes code;
    std::string text;  // of a listing, with its comments
    std::string message;
    hp41_plan plan;  // of a translated one
};

bool prepare_own(const qdq_app& app, const qd_program_entry& entry, const std::string& bytes,
                 Ready& ready, translation_report& report) {
    if (entry.format == program_format::hp41) {
        const auto text = qd_listing_decode(bytes, ready.message);
        auto assembled = text ? qd_hp41_assemble(*text, ready.message) : std::nullopt;
        if (!assembled) return refuse(report, ready.message);
        ready.text = *text;
        ready.code = std::move(assembled->bytes);
    } else {
        ready.code.assign(bytes.begin(), bytes.end());
    }
    const auto probe = qd_hp41_probe_bytes(app, ready.code);
    // A listed length must equal what the probe finds usable: 120 listed and 113 usable is
    // refused. With 0 listed there is nothing to compare.
    const bool as_listed =
        entry.bytes == 0 || static_cast<size_t>(entry.bytes) == probe.usable_length;
    if (probe.kind == qd_hp41_probe::unusable || !as_listed)
        return refuse(report, "The program library's program is not valid HP-41 user code.");
    // Bytes after the usable part are cut off here, so they are neither counted nor appended.
    ready.code.resize(probe.usable_length);
    return true;
}

// Of a listing for another calculator.
bool prepare_translated(const qdq_app& app, const qd_program_entry& entry, const std::string& bytes,
                        Ready& ready, translation_report& report) {
    std::string error;
    const auto text = qd_listing_decode(bytes, error);
    const auto program = text ? qd_program_parse(*text, error) : std::nullopt;
    if (!program) return refuse(report, error);
    // The last four hex digits give a number from 0 to 65535, "00ff" being 255, and the same one
    // for an entry each time it is planned or loaded. The hash must have four characters or more,
    // or substr throws.
    const auto number = parse_integer(entry.sha256.substr(entry.sha256.size() - 4), 16);
    auto plan = plan_hp41(app, *program, static_cast<unsigned>(number.value_or(0)), report);
    if (!plan) {
        if (report.code == 5) return false;
        // Another calculator would not have this trouble, nor would the reader of its cards.
        if (has_word("67 97", program->model) &&
            !(qd_capabilities(app) & capability::card_reader_module))
            report.message += " Install the 82104A Card Reader for this listing.";
        report.message +=
            " Use the listing on an HP-" + upper_case(program->model) + " or load HP-41 RAW code.";
        return false;
    }
    ready.code = plan->code;
    ready.text = *text;
    ready.message = "Loaded into HP-41 program memory. Run with XEQ \"" + plan->label + "\".";
    if (!plan->notes.empty()) ready.message += "\n" + plan->notes;
    // Moved last, since the code, label and notes are read from the plan above.
    ready.plan = std::move(*plan);
    return true;
}

// The format hp41 is text too, but in the calculator's own instructions, so it is assembled and
// not translated.
bool prepare(const qdq_app& app, const qd_program_entry& entry, const std::string& bytes,
             Ready& ready, translation_report& report) {
    const bool own = entry.format != program_format::listing;
    return own ? prepare_own(app, entry, bytes, ready, report)
               : prepare_translated(app, entry, bytes, ready, report);
}

// Programs that the code would replace for a label further down. Who wrote them knows them by
// their first one.
std::string others_replaced(const qdq_app& app, hp41_code code,
                            const std::vector<std::string>& labels) {
    // Programs whose own name is among the labels are left out, as the question names those
    // already.
    std::string names;
    const auto programs = qd_hp41_programs(app);
    for (size_t i = 0; i < programs.size(); ++i)
        if (std::ranges::find(labels, programs[i].name) == labels.end() &&
            share_labels(qd_hp41_program_bytes(app, i), code))
            names += (names.empty() ? "\"" : ", \"") + programs[i].name + "\"";
    return names;
}

std::string replaced_text(size_t count) {
    if (count == 0) return "Loaded into program memory.";
    return count == 1
               ? "Loaded into program memory; the program with the same name was replaced."
               : "Loaded into program memory; the programs with the same names were replaced.";
}

}  // namespace

bool has_hp41_programs(const qdq_app& app) { return qd_active_model(app).starts_with("41"); }

// Duplicate names are looked at before room, so a plan that may clear programs can still fail for
// lack of room when it is loaded.
qd_program_plan plan_for_hp41(const qdq_app& app, const qd_program_entry& entry,
                              const std::string& bytes) {
    Ready ready;
    translation_report report;
    if (!prepare(app, entry, bytes, ready, report))
        return {qd_program_plan::refused, report.message};
    const std::string name = qd_program_entry_name(entry);
    const auto labels = qd_hp41_duplicate_labels(app, ready.code);
    std::string taken;
    for (const auto& label : labels) taken += (taken.empty() ? "\"" : ", \"") + label + "\"";
    if (!taken.empty()) {  // what goes makes room, so that is not judged yet
        const std::string others = others_replaced(app, ready.code, labels);
        return {qd_program_plan::may_clear,
                taken +
                    " already in program memory.\n\nThe HP-41 runs only one of two programs with "
                    "the same name.\n\nYes: replace it with \"" +
                    name + "\"" + (others.empty() ? "" : ", which deletes all of " + others) +
                    ".  No: keep both."};
    }
    // For a translated listing this finds no shortage, as hp41_capacity leaves listings out;
    // load_into_hp41 finds it when appending.
    if (const auto capacity = hp41_capacity(entry, app); capacity.lacking > 0)
        return {qd_program_plan::refused, capacity.message};
    if (ready.plan.label.empty())
        return {
            qd_program_plan::adds,
            format_text("Import \"%s\" into program memory?\n\nSIZE %s; the program is appended "
                        "to the catalog.",
                        name.c_str(), entry.size.empty() ? "none" : entry.size.c_str())};
    return {qd_program_plan::adds,
            format_text("Load \"%s\"?\n\nAppend %zu bytes to program memory. Run with XEQ \"%s\". "
                        "Minimum SIZE %03d.\n%s",
                        name.c_str(), ready.code.size(), ready.plan.label.c_str(), ready.plan.size,
                        ready.plan.notes.c_str())};
}

// Returns 0, or the report's code with the reason in its message. The comments of a listing are
// read before memory changes and stored only after it has succeeded.
int load_into_hp41(qdq_app& app, const qd_program_entry& entry, const std::string& bytes,
                   bool replace, translation_report& report) {
    Ready ready;
    if (!prepare(app, entry, bytes, ready, report)) return report.code;
    // For its comments. That translates it once more, and there may be no room for it afterwards.
    qd_editor_draft listing;
    std::string ignored;
    const bool is_listing = take_listing(app, ready.text, listing, ignored, ignored);
    size_t replaced = 0, index = 0;
    int lacking = 0;  // registers
    // Replaces first, so that the room of the old programs counts for the new one. What it learns
    // is kept outside, for the notes and for the message after a failure.
    const auto change = [&](hp41_ram_image& ram, std::string& reason) {
        if (replace) {
            const auto count = replace_labels(ram, ready.code, reason);
            if (!count) {
                reason = "The program already in memory could not be replaced. " + reason;
                return false;
            }
            replaced = *count;
        }
        // Taken after replacing and before appending, the count is the new program's index: of 3
        // programs with 1 replaced, 2 are left, and the new one has index 2.
        index = hp41_chain(ram).programs.size();
        lacking = hp41_registers_needed(ram, ready.code.size());
        return append_programs(ram, ready.code, reason);
    };
    std::string reason;
    if (!change_hp41_memory(app, change, reason)) {
        const auto capacity = hp41_capacity(entry, app);
        // hp41_capacity does not reckon with room won by replacing, so its fuller message serves
        // only when nothing was replaced. For listings it reports no shortage, and the general
        // sentence is used.
        if (lacking > 0 && capacity.lacking > 0 && replaced == 0)
            reason = capacity.message;
        else if (lacking > 0)
            reason = format_text(
                "Not enough program memory: %d more register(s) needed%s. Set a smaller SIZE and "
                "load again.",
                lacking, replaced ? " even with the program of the same name replaced" : "");
        refuse(report, reason);
        return report.code;
    }
    if (is_listing) remember_draft_notes(app, static_cast<int>(index), listing);
    // With a translation the message is shown as it is, so it must not appear again as a warning.
    const std::string warning = ready.plan.label.empty() ? ready.message : "";
    report = {};
    report.message = ready.plan.label.empty() ? replaced_text(replaced) : ready.message;
    if (!warning.empty()) report.message += "\nWarning: " + warning;
    return 0;
}

// Gives an empty result, which reads as no shortage, for listings, unknown lengths and when the
// room cannot be told. A program that fits may still get a message, about its SIZE.
qd_program_capacity hp41_capacity(const qd_program_entry& entry, const qdq_app& app) {
    qd_program_capacity capacity;
    const auto room = qd_hp41_room_for(app, static_cast<size_t>(entry.bytes));
    if (entry.format == program_format::listing || entry.bytes == 0 || !room ||
        room->free_bytes < 0)
        return capacity;
    const int needed = entry.bytes, free = room->free_bytes, most = room->free_bytes_at_size_zero;
    capacity.needed = needed;
    capacity.available = free;
    capacity.lacking = std::max(needed - free, 0);
    if (capacity.lacking == 0) {
        const int size = static_cast<int>(parse_integer(entry.size, 10).value_or(0));
        // The largest SIZE that remains possible, in registers of 7 bytes. With 100 bytes free at
        // SIZE 10 and 50 needed it is 14 + 10 - 8 = 16, so an example with SIZE 020 lacks 4. The
        // program's length is rounded up, as a register begun is used.
        const int left = free / 7 + room->size - (needed + 6) / 7;
        if (size > left)
            capacity.message = format_text(
                "Fits now (%d bytes free). Its example sets SIZE %03d, which needs %d more "
                "register%s than the program would leave (SIZE %03d at most): the example may not "
                "run as printed.",
                free, size, size - left, size - left == 1 ? "" : "s", left);
        return capacity;
    }
    // Rounded up as well: 15 bytes lacking take 3 registers. by_size is what SIZE 000 would free,
    // in bytes.
    const int registers = (capacity.lacking + 6) / 7, by_size = 7 * room->size;
    capacity.row = format_text("needs %d more bytes", capacity.lacking);
    std::string& text = capacity.message;
    // Not even SIZE 000 makes enough room, so the advice turns to modules.
    if (most < needed) {
        text = format_text(
            "Not enough program memory: %d bytes; %d free at most (SIZE 000). Needs %d more bytes "
            "(%d registers)",
            needed, most, capacity.lacking, registers);
        text += most > free ? format_text(
                                  "; a smaller SIZE or removed programs could free up to "
                                  "%d bytes.",
                                  most - free)
                            : ", beyond what SIZE or other programs hold.";
        text += qd_active_model(app) == "41c"
                    ? " Plug HP 82106A memory modules into the Modules window, or use an HP-41CV "
                      "or CX."
                    : " This HP-41 takes no more memory modules.";
        return capacity;
    }
    text = format_text(
        "Not enough program memory: %d bytes, %d free at SIZE %d. Needs %d more bytes (%d "
        "registers).",
        needed, free, room->size, capacity.lacking, registers);
    // SIZE can give up no more registers than it has, so below that number programs must go as
    // well. Otherwise SIZE 020 with 3 registers lacking becomes SIZE 017, and removing programs is
    // offered only if they hold room beyond what SIZE gives.
    if (room->size < registers)
        text +=
            std::string(" Remove unused programs") + (room->size > 0 ? ", set a smaller SIZE" : "");
    else
        text += format_text(" Set SIZE %03d or smaller", room->size - registers) +
                (most - free - by_size > 0 ? ", or remove unused programs" : "");
    text += " and load again.";
    return capacity;
}
