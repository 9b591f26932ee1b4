/*
 * Fills the table of functions through which each kind of calculator is edited; store_of picks the
 * row. A read function turns calculator memory into draft rows, a take function turns a listing
 * into them after checking each instruction and number, and a write function sends the draft back.
 * Keyed calculators and the HP-95C share the loader, which keys the steps in and verifies them,
 * while the HP-65 gets its program as text.
 */
#include "programs/program_store.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "core/calculator.h"
#include "core/firmware.h"
#include "listing/catalog.h"
#include "listing/hp65.h"
#include "listing/profiles.h"
#include "listing/reader.h"
#include "listing/text.h"
#include "programs/hp65_memory.h"
#include "programs/loader.h"
#include "programs/readback.h"
#include "programs/translate_listing.h"

namespace {
std::vector<qd_program_step> instructions(const qdq_app& app) {
    return qd_progmem_mnemonic_catalog(qd_active_model(app));
}
std::vector<program_entry> no_list(const qdq_app&) { return {}; }

// Reduces the loader's report to success and one message: the count of verified steps, or the
// report's own reason.
bool load(qdq_app& app, const qd_program& program, const qd_load_options& options,
          std::string& message) {
    translation_report report;
    const bool done = qd_program_load(app, program, options, report) == 0;
    message = done ? format_text("Loaded and verified %d steps.", report.verified) : report.message;
    return done;
}

// Keyed calculators.

bool read_keyed(const qdq_app& app, int, qd_editor_draft& draft, std::string& message) {
    auto program = qd_progmem_read(app, message);
    if (program) draft.rows = std::move(program->steps);
    return program.has_value();
}

// The listing is checked for the firmware's listing model, while reading and writing use the
// active model. The translation's notice goes straight into the draft, the warning into the
// message.
bool take_keyed(const qdq_app& app, std::string_view text, qd_editor_draft& draft,
                std::string& message, std::vector<std::string>* errors) {
    auto program = qd_progmem_import_listing(qd_firmware_listing_model(app), text, message,
                                             draft.notice, errors);
    if (program) draft.rows = std::move(program->steps);
    return program.has_value();
}

bool write_keyed(qdq_app& app, int&, const qd_editor_draft& draft, std::string& message) {
    if (!app.machine.sim->running) {
        message = "Resume the calculator before applying program memory.";
        return false;
    }
    qd_program program;
    program.model = qd_active_model(app);
    program.steps = draft.rows;
    // Editing can leave rows with old numbers or none, so line and number are both set to the
    // row's position, counted from 1.
    for (size_t i = 0; i < program.steps.size(); ++i)
        program.steps[i].line = program.steps[i].number = static_cast<int>(i) + 1;
    return load(app, program, {}, message);
}

// The HP-95C.

std::vector<program_entry> list_slots(const qdq_app&) { return {{"A"}, {"B"}, {"C"}, {"D"}}; }

bool read_slot(const qdq_app& app, int index, qd_editor_draft& draft, std::string& message) {
    // Index 0 is slot A and 3 is slot D, in the order of list_slots.
    const char slot = static_cast<char>('A' + index);
    const auto shown = qd_hp95c_read_program(app, slot);
    if (!shown) {
        message = "Could not read any program.";
        return false;
    }
    draft.slot = slot;
    for (const auto& step : *shown) {
        qd_program_step row;
        row.codes = step.codes;
        draft.rows.push_back(known_step("95c", row));
    }
    return true;
}

// All slots: a listing may name any of them.
std::string slot_contents(const qdq_app& app, int) {
    std::string text;
    // A slot that cannot be read adds the text of an empty program, so one failure does not stop
    // the others from being compared.
    for (char slot = 'A'; slot <= 'D'; ++slot)
        text +=
            readback_text(qd_hp95c_read_program(app, slot).value_or(std::vector<qd_shown_step>{}));
    return text;
}

// Divides a listing between the slot being edited and the others. Steps without a letter go to the
// draft's slot, so draft.slot must be set before the call.
bool take_slots(const qdq_app&, std::string_view text, qd_editor_draft& draft, std::string& message,
                std::vector<std::string>* errors) {
    auto program = qd_program_read_listing(text, "95c", true, message, errors);
    if (!program) return false;
    translation_report report;
    if (program->model != "95c" && !translate_listing(*program, "95c", report)) {
        message = report.message;
        return false;
    }
    draft.notice = report.message;
    const auto in_slot = [&](const auto& step) { return step.bank == draft.slot; };
    const auto lettered = [](const auto& step) { return step.bank != 0; };
    // When every step has a letter and none is the draft's, the draft moves to the first slot
    // named: with A open, a listing of B alone is edited as B. A single step without a letter
    // prevents this, since it belongs to the open slot.
    if (!program->steps.empty() && std::ranges::none_of(program->steps, in_slot) &&
        std::ranges::all_of(program->steps, lettered))
        draft.slot = program->steps.front().bank;
    std::string ended;
    char slot = 0;
    int number = 0;
    for (auto& step : program->steps) {
        if (!step.bank) step.bank = draft.slot;
        if (step.bank != slot) {
            // Holds every slot whose block has begun. For steps in A, A, B, A the last one is
            // refused, because A is already there when the slot changes back.
            if (ended.find(step.bank) != ended.npos) {
                message = "Each HP-95C slot must occupy a single block.";
                return false;
            }
            slot = step.bank;
            ended += slot;
            // Numbers start again in each slot, so a listing may count from 1 in both A and B.
            number = 0;
        }
        const auto place = qd_progmem_mnemonic_catalog_find("95c", step);
        if (!place || (step.number != -1 && step.number != number + 1)) {
            message = format_text("Invalid instruction or step number on line %d.", step.line);
            return false;
        }
        step.number = ++number;
        // The catalog's own wording replaces the listing's, so rows look alike whatever spelling
        // was read.
        step.text = qd_progmem_mnemonic_catalog("95c")[*place].text;
        (step.bank == draft.slot ? draft.rows : draft.other_slots).push_back(std::move(step));
    }
    if (draft.rows.empty() && !draft.other_slots.empty()) {
        message = "Select a slot named in the listing.";
        return false;
    }
    message = program->warning;
    return true;
}

bool write_slots(qdq_app& app, int&, const qd_editor_draft& draft, std::string& message) {
    qd_program program;
    program.model = "95c";
    program.steps = draft.rows;
    // The edited rows get the draft's slot whatever bank they had; the steps of the other slots
    // follow with their own.
    for (auto& step : program.steps) step.bank = draft.slot;
    program.steps.insert(program.steps.end(), draft.other_slots.begin(), draft.other_slots.end());
    int number = 0;
    char slot = 0;
    for (auto& step : program.steps) {
        // Counts within a block: two steps in A and two in B become 1, 2, 1, 2.
        number = step.bank == slot ? number + 1 : 1;
        slot = step.bank;
        step.line = step.number = number;
    }
    // A draft without rows has no step that names its slot, so add_slot has the loader clear it
    // all the same.
    return load(app, program, {.slot = draft.slot, .add_slot = draft.rows.empty()}, message);
}

// The HP-65.

std::vector<program_entry> list_hp65(const qdq_app&) { return {{"All steps"}}; }

std::string hp65_contents(const qdq_app& app, int) {
    return qd_hp65_program_view(app).value_or("");
}

bool read_hp65(const qdq_app& app, int, qd_editor_draft& draft, std::string& message) {
    const auto codes = read_program_codes(*app.machine.sim);
    if (!codes) {
        message = "Could not read any program.";
        return false;
    }
    draft.rows = qd_hp65_program(*codes).steps;
    // One row without codes is enough to mark the whole draft.
    for (auto& row : draft.rows) draft.display_only |= row.codes.empty();
    return true;
}

bool take_hp65(const qdq_app&, std::string_view text, qd_editor_draft& draft, std::string& message,
               std::vector<std::string>* errors) {
    auto program = qd_program_read_listing(text, "65", true, message, errors);
    if (!program) return false;
    translation_report report;
    if (program->model != "65" && !translate_listing(*program, "65", report)) {
        message = report.message;
        return false;
    }
    draft.notice = report.message;
    if (program->steps.size() > hp65_steps) {
        message = "The listing does not fit the HP-65's 100 program steps.";
        return false;
    }
    int number = 0;
    for (auto& step : program->steps) {
        // The count goes up before the tests, so it is already the current step's own number: the
        // first step may have 1 or -1. Keycodes that cannot be converted end the import with the
        // line they stood on.
        if (++number;
            !keycode_to_code(join(step.codes)) || (step.number != -1 && step.number != number)) {
            message = format_text("Invalid instruction or step number on line %d.", step.line);
            return false;
        }
        step = known_step("65", step);
    }
    draft.rows = std::move(program->steps);
    message = program->warning;
    return true;
}

bool write_hp65(qdq_app& app, int&, const qd_editor_draft& draft, std::string& message) {
    // Written as text without the empty steps at the end, not through the loader as the other
    // kinds are.
    return qd_hp65_import_text(app, prog_text(draft.rows), message);
}
}  // namespace

// Only rows of code 0 at the end are dropped; those between other steps stay, since removing them
// would move what follows. Five rows of which the last two are empty give "PROG 3" and three
// lines, and rows that are all empty give "PROG 0".
std::string prog_text(const std::vector<qd_program_step>& rows) {
    size_t count = rows.size();
    while (count > 0 && keycode_to_code(join(rows[count - 1].codes)) == 0) --count;
    std::string text = format_text("PROG %zu\n", count);
    for (size_t i = 0; i < count; ++i) text += join(rows[i].codes) + "\n";
    return text;
}

// The values are given by position and must follow the order of program_store's fields. The null
// stands for contents, so the editor compares with what read gives; the fields after write keep
// their null defaults.
const program_store keyed_store{program_step_limit, no_list,    instructions, read_keyed, nullptr,
                                take_keyed,         write_keyed};
const program_store hp95c_store{program_step_limit, list_slots, instructions, read_slot,
                                slot_contents,      take_slots, write_slots};
const program_store hp65_store{hp65_steps,    list_hp65, instructions, read_hp65,
                               hp65_contents, take_hp65, write_hp65};

// The result refers to a constant table, not a copy. A kind without a case of its own gets the
// keyed store.
const program_store& store_of(program_kind kind) {
    switch (kind) {
        case program_kind::hp41:
            return hp41_store;
        case program_kind::hp95c:
            return hp95c_store;
        case program_kind::hp65:
            return hp65_store;
        default:
            return keyed_store;
    }
}
