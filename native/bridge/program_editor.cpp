/*
 * Puts plain functions over a qd_editor, so that callers handle a program draft through an opaque
 * handle, strings and rows. A handle is created, opened on a calculator, edited and applied; most
 * calls go straight to the editor, which holds the draft and its message. Beside the editor the
 * handle keeps two counters of the calculator, by which it can tell cheaply that nothing has
 * happened since the program was read. The HP-41 functions at the end work on the calculator
 * itself, without a draft.
 */
#include "bridge/program_editor.h"

#include "base/text.h"
#include "core/app.h"
#include "core/firmware.h"
#include "listing/formats/formats.h"
#include "listing/text.h"
#include "programs/editor.h"
#include "programs/hp41/files.h"
#include "programs/hp41/memory.h"

struct qdq_pm {
    qd_editor editor;
    unsigned touched = 0, restarts = 0;  // of the calculator when it was read
};

namespace {

// Empty text from the editor becomes none, so callers test one thing only for failure.
std::optional<std::string> written(std::string text) {
    return text.empty() ? std::nullopt : std::optional(std::move(text));
}

// Puts the prefix before the message that the failed editor call has just left. Use it once for
// each call: a second pass would add the prefix again.
bool marked(qdq_pm& pm, bool done) {
    if (!done) pm.editor.message = "Error: " + pm.editor.message;
    return done;
}

void was_read(qdq_pm& pm, const qdq_app& app) {
    pm.touched = app.input.touched;
    pm.restarts = app.machine.restarts;
}

// Copies byte for byte, zeros included, so the string's size counts and not a terminator.
std::string text_of(const hp41_bytes& code) { return {code.begin(), code.end()}; }

}  // namespace

// The cast goes by number: qdq_program_kind must keep the numbering of the core's kinds.
qdq_program_kind qdq_pm_kind(const qdq_app* app) {
    return app ? static_cast<qdq_program_kind>(qd_progmem_catalog_for(*app))
               : qdq_program_kind::keyed;
}

// A size of 0 counts as unknown: an entry "ABC" of 112 bytes gives "ABC (112 bytes)", one of 0
// bytes just "ABC".
std::vector<std::string> qdq_pm_catalog(const qdq_app* app) {
    std::vector<std::string> names;
    if (app)
        for (const auto& entry : qd_progmem_catalog(*app))
            names.push_back(entry.name +
                            (entry.bytes ? format_text(" (%zu bytes)", entry.bytes) : ""));
    return names;
}

void qdq_pm_destroy(qdq_pm* editor) { delete editor; }
qdq_pm_ref qdq_pm_create() { return qdq_pm_ref(new qdq_pm); }

// The counters are taken even if the editor then fails to open. Without a calculator the editor is
// not called, and the former draft stays.
bool qdq_pm_open(qdq_pm& pm, qdq_app* app, int index) {
    if (app) was_read(pm, *app);
    return app && pm.editor.open(*app, index);
}
void qdq_pm_close(qdq_pm& pm) { pm.editor.close(); }
bool qdq_pm_edits(const qdq_pm& pm, const qdq_app* app) { return app && pm.editor.edits(*app); }
// Goes from cheap to dear: another calculator or model is outdated at once, equal counters mean no
// change, and only then is the program compared.
bool qdq_pm_outdated(qdq_pm& pm, const qdq_app* app) {
    if (!app) return false;
    if (!pm.editor.edits(*app)) return true;
    // Reading it takes its time. Only people change programs, and states that are opened.
    const bool restarted = pm.restarts != app->machine.restarts;
    if (!restarted && pm.touched == app->input.touched) return false;
    const auto changed = pm.editor.changed_meanwhile();
    // Only a real answer renews the counters. While the program cannot be read they stay old, so
    // the next call tries again.
    if (changed) was_read(pm, *app);
    // Without an answer a restart decides: touched going from 5 to 6 alone gives false, restarts
    // going from 0 to 1 gives true.
    return changed.value_or(restarted);
}
// A closed editor gives 0 here but -1 for the origin, so neither number alone tells whether a
// draft is open.
int qdq_pm_index(const qdq_pm& pm) { return pm.editor.is_open() ? pm.editor.index() : 0; }
int qdq_pm_origin(const qdq_pm& pm) { return pm.editor.is_open() ? pm.editor.origin() : -1; }
bool qdq_pm_pending(const qdq_pm& pm) { return pm.editor.pending(); }
std::string qdq_pm_new_name(const qdq_pm& pm) {
    return pm.editor.is_open() && pm.editor.index() < 0 ? pm.editor.new_name() : "";
}

std::string qdq_pm_message(const qdq_pm& pm) { return pm.editor.message; }
std::string qdq_pm_errors(const qdq_pm& pm) { return pm.editor.errors(); }

// Label i belongs to draft row i. The loop counts labels, so the draft must have at least as many
// rows.
std::vector<qdq_pm_row> qdq_pm_rows(const qdq_pm& pm) {
    std::vector<qdq_pm_row> rows;
    if (!pm.editor.is_open()) return rows;
    auto labels = pm.editor.labels();
    for (size_t i = 0; i < labels.size(); ++i)
        rows.push_back({codes_of(pm.editor.draft().rows[i]), std::move(labels[i])});
    return rows;
}
std::vector<qdq_pm_row> qdq_pm_choices(const qdq_pm& pm) {
    std::vector<qdq_pm_row> rows;
    for (const auto& choice : pm.editor.choices()) rows.push_back({codes_of(choice), choice.text});
    return rows;
}

bool qdq_pm_edit(qdq_pm& pm, const std::string& command, int row, const std::string& codes) {
    return pm.editor.edit(command, row, codes);
}
int qdq_pm_place(const qdq_pm& pm) { return pm.editor.is_open() ? pm.editor.draft().place : 0; }
bool qdq_pm_history(qdq_pm& pm, bool redo) { return pm.editor.history(redo); }
std::string qdq_pm_history_label(const qdq_pm& pm, bool redo) { return pm.editor.action(redo); }
bool qdq_pm_new_program(qdq_pm& pm, const std::string& name) { return pm.editor.new_program(name); }

bool qdq_pm_apply(qdq_pm& pm) { return pm.editor.apply(); }

std::optional<std::string> qdq_listing_decode(const std::string& bytes, std::string& message) {
    return qd_listing_decode(bytes, message);
}
bool qdq_pm_import(qdq_pm& pm, const std::string& text) { return pm.editor.import(text); }
// Does the same import as qdq_pm_import, but marks a failure in the message.
bool qdq_pm_paste(qdq_pm& pm, const std::string& text) {
    return marked(pm, pm.editor.import(text));
}
bool qdq_pm_convert(qdq_pm& pm, const std::string& text) {
    return marked(pm, pm.editor.import(text, true));
}

std::vector<qdq_pm_format> qdq_pm_formats(const qdq_app* app) {
    std::vector<qdq_pm_format> formats;
    if (app)
        for (auto& format : qd_program_formats(qd_firmware_listing_model(*app)))
            formats.push_back({std::move(format.id), std::move(format.label),
                               std::move(format.extension), format.utf16});
    return formats;
}
std::optional<std::string> qdq_pm_text(const qdq_pm& pm) { return written(pm.editor.text()); }
std::string qdq_pm_unread_message(const qdq_pm& pm) { return pm.editor.unread_message(); }
std::optional<std::string> qdq_pm_export_as(qdq_pm& pm, const std::string& format) {
    return written(pm.editor.export_as(format));
}
std::optional<std::string> qdq_pm_export_edited_as(qdq_pm& pm, const std::string& format,
                                                   const std::string& text) {
    return written(pm.editor.export_edited_as(format, text));
}

// The sign is tested before the cast, since -1 as a size_t would become a huge index.
std::string qdq_hp41_program_bytes(const qdq_app* app, int index) {
    return app && index >= 0 ? text_of(qd_hp41_program_bytes(*app, static_cast<size_t>(index)))
                             : std::string();
}
std::string qdq_hp41_all_program_bytes(const qdq_app* app) {
    return app ? text_of(qd_hp41_all_program_bytes(*app)) : std::string();
}
// Without a calculator this is false and leaves the message as it was.
bool qdq_hp41_import_raw(qdq_app* app, const std::string& bytes, std::string& message) {
    return app && qd_hp41_import_raw_report(*app, hp41_bytes(bytes.begin(), bytes.end()), message);
}
