/*
 * Turns a command name, a number and a text into one call of the editor and its result into
 * optional text. Reading the message or errors and opening a program work at any time; the rest
 * need the calculator that the draft was read from. Names in the table run their entry, and others
 * go to edit as the name of an action. No answer means that the command was not carried out or had
 * nothing to give.
 */
#include "programs/editor_commands.h"

#include "core/firmware.h"
#include "listing/formats/formats.h"
#include "programs/editor.h"

namespace {
// In bytes, for the format name before the first line break; a name of exactly 15 still passes.
constexpr size_t format_limit = 15;

// The call that yields done is an argument, so it has finished before the draft is read here, and
// the answer shows the rows after the change.
std::optional<std::string> rows(const qd_editor& editor, bool done) {
    if (!done) return std::nullopt;
    return qd_progmem_rows(editor.draft().rows);
}
std::optional<std::string> unless_empty(std::string text) {
    if (text.empty()) return std::nullopt;
    return text;
}

// One line for each format, with four fields parted by tabs; the last is 1 for UTF-16 and 0
// otherwise.
std::string formats(const qdq_app& app) {
    std::string text;
    for (const auto& format : qd_program_formats(qd_firmware_listing_model(app)))
        text += format.id + "\t" + format.label + "\t" + format.extension + "\t" +
                (format.utf16 ? "1" : "0") + "\n";
    return text;
}

struct Call {
    qd_editor& editor;
    qdq_app& app;
    int number;
    std::string_view text;
};
using Answer = std::optional<std::string>;
// The lambdas capture nothing and so convert to plain function pointers, which lets the table be
// constexpr. What they need has to come through Call.
struct Command {
    std::string_view name;
    Answer (*run)(const Call&);
};

// Those that need the calculator that the draft was read from.
constexpr Command commands[] = {
    {"index", [](const Call& c) { return Answer(std::to_string(c.editor.index())); }},
    {"draft-index", [](const Call& c) { return Answer(std::to_string(c.editor.index())); }},
    {"new-name", [](const Call& c) { return Answer(c.editor.new_name()); }},
    {"new", [](const Call& c) { return rows(c.editor, c.editor.new_program(c.text)); }},
    {"choices", [](const Call& c) { return Answer(qd_progmem_rows(c.editor.choices())); }},
    {"export", [](const Call& c) { return unless_empty(c.editor.export_as("quenderil")); }},
    {"edit-text", [](const Call& c) { return unless_empty(c.editor.export_as("quenderil")); }},
    {"formats", [](const Call& c) { return Answer(formats(c.app)); }},
    {"export-as", [](const Call& c) { return unless_empty(c.editor.export_as(c.text)); }},
    {"export-edited-as",
     [](const Call& c) {
         // The first line names the format and the rest is the listing: in "quenderil\n01 ..." the
         // break is at 9, and the listing starts at 10.
         const size_t end = c.text.find('\n');
         if (end == c.text.npos || end > format_limit) return Answer();
         return unless_empty(
             c.editor.export_edited_as(c.text.substr(0, end), c.text.substr(end + 1)));
     }},
    {"export-edited-text",
     [](const Call& c) { return unless_empty(c.editor.export_edited_as("quenderil", c.text)); }},
    {"undo-label", [](const Call& c) { return Answer(c.editor.action(false)); }},
    {"redo-label", [](const Call& c) { return Answer(c.editor.action(true)); }},
    {"import", [](const Call& c) { return rows(c.editor, c.editor.import(c.text)); }},
    {"convert-text", [](const Call& c) { return rows(c.editor, c.editor.import(c.text, true)); }},
    {"apply", [](const Call& c) { return rows(c.editor, c.editor.apply()); }},
    {"undo", [](const Call& c) { return rows(c.editor, c.editor.history(false)); }},
    {"redo", [](const Call& c) { return rows(c.editor, c.editor.history(true)); }},
};
}  // namespace

std::optional<std::string> qd_editor_command(qd_editor& editor, qdq_app& app,
                                             std::string_view command, int number,
                                             std::string_view text) {
    if (command == "message") return editor.message;
    if (command == "errors") return editor.errors();
    if (command == "open") return rows(editor, editor.open(app, number));
    if (!editor.edits(app)) {
        // Other commands leave the message as it was.
        if (command == "apply" || command == "convert-text")
            editor.message = "Error: The calculator changed. Reload before applying.";
        return std::nullopt;
    }
    for (const auto& known : commands)
        if (command == known.name) return known.run({editor, app, number, text});
    // Here number is a position from 0, or negative to append. edit returns false for an action it
    // does not know, so a misspelt command gives no answer.
    return rows(editor, editor.edit(command, number, text));
}
