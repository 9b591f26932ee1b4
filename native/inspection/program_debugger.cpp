/*
 * Lets a user step through calculator programs: it reports the status, carries out commands, and
 * lists programs with their steps and breakpoint marks. The breakpoints and the stepping state
 * live in the machine's record, which is opened on demand. The same function that tells the caller
 * which commands are on offer also checks a command before it is carried out. Programs are known
 * by a number from the catalog, which the listing takes back: a position for those in memory, bank
 * and address for those in ROM.
 */
#include "inspection/program_debugger.h"

#include <algorithm>

#include "base/text.h"
#include "core/app.h"
#include "engine/debug.h"
#include "engine/lowpower/lowpower.h"
#include "engine/record.h"
#include "programs/debug_keys.h"
#include "programs/hp41/rom_programs.h"
#include "programs/program_memory.h"
#include "programs/program_store.h"

namespace {

using command = qd_debug_command;

// Gives each command its own bit of a mask, so the values of the enum must stay below the number
// of bits in an unsigned.
constexpr unsigned bit(command which) { return 1u << static_cast<unsigned>(which); }

// Must run before actions(), which uses sim.record without a test. It also means that merely
// asking for the status opens the record and turns observation on.
sim_record& observed(sim_handle& sim) {
    sim_record& record = sim_program_open(sim);
    record.program.observation_flag = true;
    return record;
}

unsigned actions(qdq_app& app, bool has_position, bool has_steps) {
    sim_handle& sim = *app.machine.sim;
    unsigned offered = bit(command::all_breakpoints);
    if (has_position) offered |= bit(command::breakpoint);
    // While a program runs, stop takes the place of the stepping commands, but breakpoints can
    // still be changed.
    if (sim.running && sim.record->program.step_seen) return offered | bit(command::stop);
    if (!has_steps) return offered;
    offered |= bit(command::run) | bit(command::step) | bit(command::step_over);
    if (has_position) offered |= bit(command::run_to);
    return sim_program_has_return(sim) ? offered | bit(command::step_out) : offered;
}

std::string elapsed(const sim_handle& sim) {
    const uint64_t cycles = sim_program_cycles(sim);
    // Cycles divided by cycles per microsecond are microseconds, hence the 1000: at 0.5 cycles per
    // microsecond, 3000 cycles are 6.000 ms.
    return format_text("%.3f ms (%lu cycles)",
                       static_cast<double>(cycles) / sim.cycles_per_us / 1000, cycles);
}

// A stop at a step without an enabled breakpoint, for example after a single step, is not reported
// as a hit. Nor is one while breakpoints are suspended.
bool hit(const sim_handle& sim, const program_stepping& program) {
    return !sim.running && program.stop_decided && !program.breakpoints_suspended &&
           sim_program_breakpoint(sim, program.last_position) == program_mark::enabled;
}

std::optional<std::vector<qd_program_row>> rom_rows(sim_handle& sim, uint32_t program) {
    auto lines = qd_hp41_rom_listing(sim, program);
    if (!lines) return std::nullopt;
    std::vector<qd_program_row> rows;
    for (hp41_rom_line& line : *lines)
        rows.push_back(
            {static_cast<uint32_t>(rows.size()) + 1, std::move(line.text), std::move(line.codes)});
    return rows;
}

}  // namespace

bool qd_program_debug_supported(const qdq_app& app) {
    sim_handle& sim = *app.machine.sim;
    return !qd_lp_present(sim) && sim_debug_user_step_limit(sim) > 0;
}

qd_program_status qd_program_status_now(qdq_app& app, bool has_position, bool has_steps) {
    sim_handle& sim = *app.machine.sim;
    const program_stepping& program = observed(sim).program;
    return {sim_program_display_position(sim),
            sim_program_storage_version(sim),
            actions(app, has_position, has_steps),
            !program.breakpoints_suspended,
            sim.running && program.step_seen,
            hit(sim, program) ? "Breakpoint hit" : "",
            elapsed(sim)};
}

bool qd_program_debug_action(qdq_app& app, command which, program_position at, bool on) {
    sim_handle& sim = *app.machine.sim;
    program_stepping& program = observed(sim).program;
    // Comes before the check of the mask because this switch works in any state. It is the one
    // command that looks at on.
    if (which == command::all_breakpoints) {
        program.breakpoints_suspended = !on;
        return true;
    }
    // Steps count from 1, so step 0 means no position and rules out a breakpoint and run_to. The
    // caller's has_steps isn't known here and is taken as true.
    if (!(actions(app, at.step > 0, true) & bit(which))) return false;
    switch (which) {
        case command::stop:
            // Keys still held down are released before the machine halts.
            qd_release(app);
            sim_debug_halt(sim);
            return true;
        case command::breakpoint:
            return sim_program_cycle(sim, at);
        case command::run:
            return qd_program_debug_execute(app, command_run);
        case command::step:
            return qd_program_debug_execute(app, command_step);
        case command::step_over:
            return qd_program_debug_execute(app, command_step_over);
        case command::step_out:
            return qd_program_debug_execute(app, command_step_out);
        case command::run_to:
            return qd_program_debug_execute(app, command_run_to, at);
        default:
            return false;
    }
}

std::vector<qd_program_choice> qd_program_debug_catalog(qdq_app& app) {
    std::vector<qd_program_choice> choices;
    const program_kind kind = qd_progmem_catalog_for(app);
    if (kind != program_kind::hp41 && kind != program_kind::hp95c) return choices;
    // A program in memory gets its position in this catalog as its number, which
    // qd_program_debug_rows passes on to the store. It therefore holds only until the catalog
    // changes.
    for (const program_entry& entry : qd_progmem_catalog(app))
        choices.push_back({static_cast<uint32_t>(choices.size()), entry.name});
    for (hp41_rom_program& program : qd_hp41_rom_catalog(*app.machine.sim))
        choices.push_back(
            {program.id,
             program.name + format_text(" (ROM %u#%04X)", program.id >> 16, program.id & 0xFFFF)});
    return choices;
}

std::optional<std::vector<qd_program_row>> qd_program_debug_rows(qdq_app& app, uint32_t program) {
    // The number alone tells the two kinds apart. ROM programs are listed from the machine, the
    // others through the store's reader, and a store without one gives no rows.
    if (program_position{program}.in_rom()) return rom_rows(*app.machine.sim, program);
    qd_editor_draft draft;
    std::string message;
    const program_store& store = store_of(qd_progmem_catalog_for(app));
    if (!store.read || !store.read(app, static_cast<int>(program), draft, message))
        return std::nullopt;
    std::vector<qd_program_row> rows;
    for (const qd_program_step& step : draft.rows) {
        std::string codes;
        // Joins the codes of a step with single blanks and none in front.
        for (const std::string& code : step.codes) codes += (codes.empty() ? "" : " ") + code;
        rows.push_back({static_cast<uint32_t>(rows.size()) + 1, step.text, std::move(codes)});
    }
    return rows;
}

char qd_program_debug_mark(qdq_app& app, program_position at) {
    switch (sim_program_breakpoint(*app.machine.sim, at)) {
        case program_mark::enabled:
            return '*';
        case program_mark::disabled:
            return '-';
        case program_mark::none:
            break;
    }
    return ' ';
}
