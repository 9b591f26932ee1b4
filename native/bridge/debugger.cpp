/*
 * Passes requests of windows to the debugger, breakpoint and trace functions of the core and
 * copies the answers into the bridge's own types. A null calculator is accepted throughout and
 * gives an empty, false or zero answer. Running, stepping, code, reports, events and starting a
 * trace also need a machine that qdq_debug_supported accepts, whereas registers, memory and
 * breakpoints need just the calculator. Writing bytes goes through qdq_debug_capricorn instead.
 * Nothing is cached here: an answer is read from the simulator at the time of the call.
 */
#include "bridge/debugger.h"

#include "core/app.h"
#include "engine/debug.h"
#include "inspection/breakpoints.h"
#include "inspection/capricorn.h"
#include "inspection/code.h"
#include "inspection/debugger.h"
#include "inspection/history.h"
#include "inspection/ram.h"
#include "inspection/registers.h"
#include "inspection/trace.h"

namespace {

// Gives null without a calculator, so callers test app, directly or through qdq_debug_supported,
// before they dereference the result.
sim_handle* sim_of(const qdq_app* app) { return app ? app->machine.sim.get() : nullptr; }

// The last line ends with a newline too, and an empty list gives an empty text.
std::string joined(const std::vector<std::string>& lines) {
    std::string text;
    for (const std::string& line : lines) text += line + '\n';
    return text;
}

// Filled by position: the order has to follow the members of qd_debug_place_edited, and two bools
// and two ints here would not show a mix-up to the compiler.
qd_debug_place_edited place_of(const qdq_debug_target& target) {
    return {target.ram, target.chip, target.key, target.all};
}

}  // namespace

bool qdq_debug_supported(const qdq_app* app) {
    return app && qd_debug_supported(*app->machine.sim);
}

// The command crosses over as its number, so both enumerations need the same order. A new command
// in one of them has to go to the same place in the other. The numbers are also the bits of
// `actions` in the status: run_to is 5, and can() looks at bit 5.
bool qdq_debug_action(qdq_app* app, qdq_debug_command command, int bank, int value) {
    return qdq_debug_supported(app) &&
           qd_debug_action(*app, static_cast<qd_debug_command>(command), bank, value);
}

int qdq_debug_steps(qdq_app* app, int count) {
    return qdq_debug_supported(app) ? qd_debug_steps(*app, count) : 0;
}

// Reads the simulator once and copies that snapshot, so the fields belong to the same moment. They
// are matched by position and have to keep the order of qdq_debug_status.
std::optional<qdq_debug_status> qdq_debug_state(qdq_app* app, bool has_position) {
    if (!qdq_debug_supported(app)) return std::nullopt;
    const qd_debug_status now = qd_debug_status_now(*sim_of(app), has_position);
    return qdq_debug_status{now.bank,    now.address,        now.version,
                            now.actions, now.breakpoints_on, now.running,
                            now.stops,   now.cycles,         now.cycles_since_command,
                            now.reason,  now.place};
}

std::vector<qdq_debug_row> qdq_debug_code(qdq_app* app, int address, int count) {
    std::vector<qdq_debug_row> rows;
    if (!qdq_debug_supported(app)) return rows;
    sim_handle& sim = *sim_of(app);
    // Any negative address means the processor's position, and 0 serves when there is none.
    const int start = address < 0 ? qd_debug_pc(sim).value_or(0) : address;
    // An absent target becomes -1. A symbol is joined to the text after two blanks, since the
    // bridge's row has no field for it.
    for (const qd_debug_row& row : qd_debug_code(sim, start, count))
        rows.push_back({row.bank, row.address, row.target.value_or(-1), row.boundary, row.mark,
                        row.place, row.symbol.empty() ? row.text : row.text + "  " + row.symbol,
                        row.words});
    return rows;
}

std::optional<int> qdq_debug_resolve(qdq_app* app, const std::string& text) {
    return app ? qd_debug_resolve(*sim_of(app), text) : std::nullopt;
}

std::string qdq_debug_report(qdq_app* app, qdq_debug_text kind) {
    if (!qdq_debug_supported(app)) return {};
    sim_handle& sim = *sim_of(app);
    switch (kind) {
        case qdq_debug_text::instructions:
            return joined(qd_debug_history(sim, qd_debug_ring::instructions));
        case qdq_debug_text::transfers:
            return joined(qd_debug_history(sim, qd_debug_ring::transfers));
        case qdq_debug_text::returns:
            return joined(qd_debug_returns(sim));
        // The profile is one finished text and not a list of lines, so it leaves the switch and
        // skips joined().
        case qdq_debug_text::profile:
            break;
    }
    return qd_debug_profile(sim);
}

int qdq_debug_formats(const qdq_app* app) { return app ? qd_debug_format_count(*sim_of(app)) : 0; }

std::vector<std::string> qdq_debug_chips(const qdq_app* app) {
    return app ? qd_debug_chips(*sim_of(app)) : std::vector<std::string>();
}

std::vector<qdq_debug_register> qdq_debug_registers(qdq_app* app, int chip, bool all, int format) {
    std::vector<qdq_debug_register> rows;
    if (!app) return rows;
    for (const auto& row :
         qd_debug_registers(*sim_of(app), chip, all, static_cast<qd_debug_format>(format)))
        rows.push_back({row.key, row.label, row.value});
    return rows;
}

std::string qdq_debug_memory(qdq_app* app, int address, int format) {
    if (!app) return {};
    return joined(qd_debug_memory(*sim_of(app), address, static_cast<qd_debug_format>(format)));
}

// Nothing comes back both without a calculator and when the core refuses the place, so a caller
// cannot tell the two apart.
std::optional<qdq_debug_value> qdq_debug_edit_read(qdq_app* app, const qdq_debug_target& target) {
    const auto value = app ? qd_debug_edit_read(*sim_of(app), place_of(target)) : std::nullopt;
    return value ? std::optional(qdq_debug_value{value->label, value->value}) : std::nullopt;
}

bool qdq_debug_edit_write(qdq_app* app, const qdq_debug_target& target, const std::string& digits) {
    return app && qd_debug_edit_write(*app, place_of(target), digits);
}

bool qdq_debug_capricorn(const qdq_app* app) { return app && qd_capricorn(*sim_of(app)); }

// Asks for the processor that takes bytes first, so for other calculators the text never reaches
// the writer.
bool qdq_debug_write_bytes(qdq_app* app, int address, const std::string& bytes) {
    return qdq_debug_capricorn(app) && qd_capricorn_write(*app, address, bytes);
}

// The outcome is told through the text alone; what the core returns is dropped. Without a
// calculator the text is empty.
std::string qdq_debug_watch(qdq_app* app, const std::string& what) {
    std::string answer;
    if (app) qd_capricorn_watch(*sim_of(app), what, answer);
    return answer;
}

qdq_debug_events qdq_debug_events_now(qdq_app* app) {
    if (!qdq_debug_supported(app)) return {};
    const auto now = qd_debug_capabilities_now(*sim_of(app));
    return {now.events_offered, now.events_on, now.profiling};
}

std::vector<qdq_breakpoint> qdq_breakpoints(qdq_app* app) {
    std::vector<qdq_breakpoint> all;
    if (!app) return all;
    // The number of rows made so far is the index of the current breakpoint: when the third is
    // handled, all.size() is 2. That holds as long as the loop adds a row for each breakpoint and
    // skips none. The format is dereferenced unchecked and relies on this index being in the
    // table.
    for (const breakpoint& one : sim_of(app)->debug.breakpoints)
        all.push_back({one.bank, one.address,
                       *qd_breakpoint_format(*sim_of(app), static_cast<int>(all.size())),
                       one.enabled});
    return all;
}

bool qdq_bp_set(qdq_app* app, const std::string& text) {
    return app && qd_breakpoint_set(*sim_of(app), text);
}

bool qdq_bp_clear(qdq_app* app, const std::string& text) {
    return app && qd_breakpoint_clear(*sim_of(app), text);
}

// Looks the breakpoint up by bank and address, since an index kept by a window could be out of
// date after a removal. The text and the enabled state in `which` are ignored; the new state is
// the opposite of what the table says now. The loop goes on after a match, so several at one place
// are all switched.
void qdq_bp_toggle(qdq_app* app, const qdq_breakpoint& which) {
    if (!app) return;
    const auto& table = sim_of(app)->debug.breakpoints;
    for (size_t n = 0; n < table.size(); ++n)
        if (table[n].bank == which.bank && table[n].address == which.address)
            sim_breakpoint_set_enabled(*sim_of(app), static_cast<int>(n), !table[n].enabled);
}

// The core takes the address before the bank, the reverse of the order in qdq_breakpoint.
void qdq_bp_remove(qdq_app* app, const qdq_breakpoint& which) {
    if (app) sim_clear_breakpoint_bank(*sim_of(app), which.address, which.bank);
}

bool qdq_bp_enabled(const qdq_app* app) { return app && sim_of(app)->debug.breakpoints_enabled; }

// The wish is copied field by field, so a new option of the trace needs a line here to take
// effect.
bool qdq_trace_start(qdq_app* app, const std::string& path, const qdq_trace_wish& wish) {
    qd_trace_settings settings;
    settings.append = wish.append;
    settings.options = wish.options;
    settings.bank = wish.bank;
    settings.first = wish.first;
    settings.last = wish.last;
    return qdq_debug_supported(app) && qd_trace_start(*app, path, settings);
}

void qdq_trace_stop(qdq_app* app) {
    if (app) qd_trace_stop(*app);
}

std::string qdq_trace_status(qdq_app* app) { return app ? qd_trace_status(*app) : std::string(); }
