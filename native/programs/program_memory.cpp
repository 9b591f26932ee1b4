/*
 * Sorts calculators by how they hold programs, and turns program memory and listings into checked
 * rows of steps. Reading takes the steps from the display readback; importing parses text,
 * translates it where the model does not accept the source, and then tests every step against the
 * model's catalog. Both pass their steps through known_step. The remaining functions work on such
 * rows alone: they renumber branches after an edit, find the filler at the end and write the rows
 * as text.
 */
#include "programs/program_memory.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/firmware.h"
#include "engine/lowpower/lowpower.h"
#include "listing/catalog.h"
#include "listing/hp65.h"
#include "listing/profiles.h"
#include "listing/reader.h"
#include "programs/program_store.h"
#include "programs/readback.h"
#include "programs/shown_step.h"
#include "programs/translate_listing.h"

// Only the 41 family is matched by prefix, the others by their full name; every model not named
// here counts as keyed.
program_kind qd_progmem_catalog_for(const qdq_app& app) {
    const std::string model = qd_active_model(app);
    if (model.starts_with("41")) return program_kind::hp41;
    if (model == "95c") return program_kind::hp95c;
    return model == "65" ? program_kind::hp65 : program_kind::keyed;
}

// The two early returns set only the note, so applies stays false and max_steps 0; qd_progmem_read
// relies on that to refuse such models.
qd_progmem_caps qd_progmem_caps_for(std::string_view model) {
    if (qd_progmem_mnemonic_catalog(model).empty())
        return {.note = "This model has no program-memory keyboard table."};
    if (!qd_program_model_supported(model))
        return {.note =
                    "This model keeps its programs in cards or modules; its own windows handle "
                    "them."};
    qd_progmem_caps caps{true, qd_program_max_steps(model), "", ""};
    caps.branch_style = qd_program_step_targets(model) ? "absolute step numbers" : "labels";
    if (model == "55") caps.note = "Applying a program fills unused HP-55 steps with GTO 00.";
    if (model == "67" || model == "97")
        caps.note = "Branches are by label; the 97 shows its lower keypad with negative key codes.";
    return caps;
}

std::vector<program_entry> qd_progmem_catalog(const qdq_app& app) {
    return store_of(qd_progmem_catalog_for(app)).list(app);
}

std::optional<qd_program> qd_progmem_read(const qdq_app& app, std::string& message) {
    qd_program program;
    program.model = qd_active_model(app);
    if (qd_lp_hp55_without_ram(*app.machine.sim)) {
        message = "This HP-55E firmware has no program memory.";
        return std::nullopt;
    }
    if (!qd_progmem_caps_for(program.model).applies) {
        message =
            "This model keeps its programs in cards or modules; the Program Memory window does "
            "not apply to it.";
        return std::nullopt;
    }
    if (!app.machine.sim->running) {
        message = "Resume the calculator before reading program memory.";
        return std::nullopt;
    }
    // One step more than the limit is asked for, so that a program that just fits can be told from
    // a longer one, which is refused below instead of being cut short.
    const auto shown = qd_program_snapshot_readback(app, program_step_limit + 1);
    if (!shown) {
        message =
            "Could not read any program (the calculator paused, or PRGM step 0 was unreachable).";
        return std::nullopt;
    }
    if (shown->size() > program_step_limit) {
        message =
            format_text("Program memory exceeds the editor's %d-step limit.", program_step_limit);
        return std::nullopt;
    }
    for (const auto& step : *shown) {
        qd_program_step read;
        read.number = step.number;
        read.codes = step.codes;
        read.user = step.user;
        program.steps.push_back(known_step(program.model, read));
    }
    message = format_text("%zu steps.", program.steps.size());
    return program;
}

std::optional<qd_program> qd_progmem_import_listing(std::string_view model, std::string_view text,
                                                    std::string& message, std::string& notice,
                                                    std::vector<std::string>* errors) {
    auto program = qd_program_read_listing(text, model, true, message, errors);
    if (!program) return std::nullopt;
    translation_report report;
    // Translation runs only when the model does not accept the source as it is, and it changes the
    // program in place: the checks below see the translated steps.
    if (!qd_program_model_accepts(model, program->model) &&
        !translate_listing(*program, model, report)) {
        message = report.message;
        return std::nullopt;
    }
    notice = report.message;
    // Bit n of the initial values belongs to flag n. With a value of 4, 4 >> 2 & 1 is 1, so flag 2
    // stops the import if it has a register; a flag without one is passed over.
    for (size_t flag = 0; flag < program->translation.flag_registers.size(); ++flag)
        if (!program->translation.flag_registers[flag].empty() &&
            program->initial_flag_values >> flag & 1) {
            message = format_text(
                "This translation needs flag %zu set at load time. Program Memory "
                "imports steps only. Set that flag in the source before testing it.",
                flag);
            return std::nullopt;
        }
    const int most = qd_program_max_steps(model);
    // A maximum of 0 means no fixed size, so the length is not tested then.
    if (most && program->steps.size() > static_cast<size_t>(most)) {
        message = "The listing does not fit the current calculator.";
        return std::nullopt;
    }
    int number = 0;
    for (auto& step : program->steps) {
        const auto place = qd_progmem_mnemonic_catalog_find(model, step);
        // A number of -1 passes as unnumbered; any other must continue the count. After two steps
        // a 3 is accepted and a 4 refused. Steps that carry a bank are refused as well.
        if (step.bank || !place || (step.number != -1 && step.number != number + 1)) {
            message = format_text(
                "Line %d has an invalid step number or instruction for this calculator.",
                step.line);
            return std::nullopt;
        }
        step = known_step(model, step);
        // Set after known_step has replaced the whole step, so the count holds whatever number
        // came back.
        step.number = ++number;
    }
    program->model = model;
    message = program->warning;
    return program;
}

// Expects the rows as they are after the edit, while their branch targets still have the old
// numbers. It works on a copy that replaces the caller's rows only at the end, so a refusal
// halfway leaves no branch changed. Models that do not branch to step numbers succeed at once.
bool qd_progmem_shift_branches(std::string_view model, std::vector<qd_program_step>& steps,
                               int position, int delta, std::string& message) {
    if (!qd_program_step_targets(model)) return true;
    auto changed = steps;
    const int most = qd_program_max_steps(model);
    for (size_t i = 0; i < changed.size(); ++i) {
        auto& codes = changed[i].codes;
        const auto target = qd_program_step_target(model, codes);
        if (!target) continue;
        std::string text;
        // The target's digits may be spread over several codes: "1" and "2" are read as 12. A
        // leading minus is set aside so that only the digits are parsed, and it is put back below.
        for (size_t n = 0; n < target->count; ++n) text += codes[target->index + n];
        const std::string sign = text.starts_with('-') ? "-" : "";
        text.erase(0, sign.size());
        const int number = static_cast<int>(parse_integer(text, 10).value_or(0));
        const int step = static_cast<int>(i) + 1;
        // A deleted step leaves its branches without a target. The rows have already closed up:
        // after step 5 is deleted, the row now at 5 was shown as 6, and is reported as 6.
        if (delta < 0 && number == position) {
            // By the numbers that are still shown.
            message = format_text("Step %d branches to step %d, which the edit removes.",
                                  step < position ? step : step + 1, number);
            return false;
        }
        // Target 0 stays, as does any before the position. With position 5 and delta 1, a branch
        // to 4 is kept and one to 5 becomes 6.
        if (number == 0 || number < position) continue;
        const int moved = number + delta;
        if (moved <= 0 || (most && moved > most)) {
            message =
                format_text("Step %d's branch target becomes %d, outside program memory (1..%d).",
                            step, moved, most);
            return false;
        }
        // A single code replaces those from the target on, padded with zeros to the old width:
        // "-07" moved by 1 becomes "-08", and "09" becomes "10".
        codes.resize(target->index);
        codes.push_back(sign + format_text("%0*d", static_cast<int>(text.size()), moved));
        // The mnemonic contains the target too, so it is made anew from the changed codes.
        changed[i].text = qd_progmem_mnemonic_label(model, changed[i]);
    }
    steps = std::move(changed);
    return true;
}

std::string codes_of(const qd_program_step& step) {
    return join(step.codes) + (step.user ? " u" : "");
}

std::string qd_progmem_listing(const qd_program& program) {
    std::string text = "model: " + program.model + "\n";
    int number = 0;
    for (const auto& step : program.steps)
        text += format_text("%02d  %s%s%s\n", ++number, step.text.c_str(),
                            step.text.empty() ? "" : "  ", codes_of(step).c_str());
    return text;
}

int qd_progmem_unused(std::string_view model, const std::vector<qd_program_step>& rows) {
    const qd_key_profile* profile = profile_for(model);
    const std::string_view filler = profile ? profile->filler : "";
    // Without the test for an empty filler, a row without codes would equal it and be counted as
    // fill on models that have none.
    const auto fills = [&](const qd_program_step& row) {
        if (model == "65") return keycode_to_code(join(row.codes)) == 0;
        return std::ranges::equal(words(filler), row.codes, {}, norm, norm) && !filler.empty();
    };
    size_t used = rows.size();
    while (used > 0 && fills(rows[used - 1])) --used;
    // On an HP-55 a shift key makes a condition of the step behind it.
    const bool shifted = model == "55" && used > 0 && has_word("31 32", join(rows[used - 1].codes));
    // Of 10 rows with 6 used, 4 are unused, or 3 if the sixth is a shift key. The minimum matters
    // when all 10 are used and the last is a shift: 11 would make the unsigned difference wrap.
    return static_cast<int>(rows.size() - std::min(rows.size(), used + shifted));
}

// The program comes by value, so cutting off its end leaves the caller's steps whole. The unused
// count is at most the number of rows, hence the new size cannot wrap.
std::string qd_progmem_used_listing(qd_program program) {
    const int unused = qd_progmem_unused(program.model, program.steps);
    program.steps.resize(program.steps.size() - static_cast<size_t>(unused));
    return qd_progmem_listing(program);
}

std::string qd_progmem_rows(const std::vector<qd_program_step>& steps) {
    std::string text;
    int number = 0;
    for (const auto& step : steps)
        text += format_text("%d\t%s\t%s%s\n", ++number, join(step.codes).c_str(), step.text.c_str(),
                            step.user ? "\tu" : "");
    return text;
}
