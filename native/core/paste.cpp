#include "core/paste.h"

#include <algorithm>

#include "core/app.h"
#include "core/sockets.h"
#include "core/state_file.h"
#include "engine/lowpower/lowpower.h"

namespace {
constexpr double longest_ms = 5 * 60 * 1000;
constexpr double typing_patience_ms = 2000;
constexpr double asleep_ms = 32;

// Cycles that a machine needs to see a key, and to be ready for the next one. One that sleeps
// between keys is ready then; another one when the display has changed and come to rest, or after
// all of them.
struct Pace {
    uint64_t hold, least, most;
    bool sleeps;
};
Pace pace_of(const qdq_app& app) {
    if (has_rollover(app.machine)) return {200, 0, 4000, true};
    if (qd_lp_present(*app.machine.sim)) return {700, 700, 1750, false};
    return {100, 250, 1000, false};
}

uint32_t annunciators_of(const segment_words& words) {
    uint32_t lit = 0;
    for (size_t n = 0; n < words.size(); ++n) lit |= static_cast<uint32_t>(words[n] >> 17 & 1) << n;
    return lit;
}
bool is_blank(const segment_words& words) {
    return std::all_of(words.begin(), words.end(), [](uint64_t word) { return !word; });
}

bool io_busy(const qdq_app& app) {
    const auto& busy = sockets().busy;
    return app.machine.sim->io_pause ||
           std::any_of(busy.begin(), busy.end(), [&](const auto& is_busy) { return is_busy(app); });
}

bool stands_still(const Paste& paste, const qdq_app& app, double now) {
    const double speed = app.clock.speed;
    return now - paste.moved >= (speed > 0 && speed < 1 ? asleep_ms / speed : asleep_ms);
}

const char* interruption(const Paste& paste, const qdq_app& app, double now) {
    const auto& sim = *app.machine.sim;
    const auto& display = app.machine.display;
    if (paste.restarts != app.machine.restarts) return "Calculator state was restored or reset.";
    if (!sim.running) return "Calculator paused or reached a breakpoint.";
    if (now > longest_ms) return "Paste exceeded its five-minute bound.";
    if (paste.touched != app.input.touched ||
        (paste.phase == Paste::held && !qd_holds(app, held_by_paste)))
        return "Manual key input interrupted the paste.";
    if (io_busy(app)) return "Calculator I/O became busy.";
    // The display is dark for a moment while the calculator works.
    const bool dark = is_blank(display);
    if (paste.switches != sim.switch_position ||
        (!dark && paste.annunciators != annunciators_of(display)) ||
        (dark && pace_of(app).sleeps && stands_still(paste, app, now)))
        return "Calculator mode or display changed.";
    return nullptr;
}

void watch(Paste& paste, const qdq_app& app, double now) {
    const uint64_t cycle = app.machine.sim->cycle_count;
    if (cycle != paste.last_cycle) paste.moved = now;
    paste.last_cycle = cycle;
    if (app.machine.display != paste.last) paste.changed_cycle = cycle;
    paste.last = app.machine.display;
}

void enter(Paste& paste, const qdq_app& app, decltype(Paste::phase) phase, double now) {
    paste.phase = phase;
    paste.since = paste.moved = now;
    paste.from_cycle = paste.last_cycle = app.machine.sim->cycle_count;
}

bool ready_for_next(const Paste& paste, const qdq_app& app, double now) {
    const Pace pace = pace_of(app);
    const uint64_t ran = paste.last_cycle - paste.from_cycle;
    if (ran >= pace.most) return true;
    if (pace.sleeps) return stands_still(paste, app, now);
    return ran >= pace.least && paste.last != paste.before && !is_blank(paste.last) &&
           paste.last_cycle - paste.changed_cycle >= pace.hold;
}

PasteState type(Paste& paste, qdq_app& app, double now) {
    for (; paste.next < paste.plan.text.size(); ++paste.next, paste.since = now)
        if (!sockets().typewriter.type(app, paste.plan.text[paste.next])) {
            if (now - paste.since <= typing_patience_ms) return PasteState::goes_on;
            qd_paste_cancel(paste, app,
                            "The HP-75C stopped accepting text. Press EDIT (F4) and try again.");
            return PasteState::stopped;
        }
    paste.token.reset();
    return PasteState::done;
}

PasteState press(Paste& paste, qdq_app& app, double now) {
    if (paste.phase == Paste::held && (paste.last_cycle - paste.from_cycle >= pace_of(app).hold ||
                                       stands_still(paste, app, now))) {
        qd_key_release(app, held_by_paste);
        enter(paste, app, Paste::released, now);
    } else if (paste.phase == Paste::released && ready_for_next(paste, app, now)) {
        ++paste.next;
        paste.phase = Paste::due;
    }
    if (paste.phase != Paste::due) return PasteState::goes_on;
    if (paste.next == paste.plan.presses.size()) {
        paste.token.reset();
        return PasteState::done;
    }
    paste.before = app.machine.display;
    qd_hold(app, held_by_paste, paste.plan.presses[paste.next]);
    enter(paste, app, Paste::held, now);
    return PasteState::goes_on;
}
}  // namespace

std::unique_ptr<Paste> qd_paste_begin(qdq_app& app, std::string_view text, std::string& error) {
    const auto refuse = [&](const char* reason) {
        error = reason;
        return nullptr;
    };
    if (!app.input.paste.expired()) return refuse("A paste is already in progress.");
    if (!app.machine.sim->running) return refuse("Open and resume the calculator before pasting.");
    if (!qd_save_ready(app))
        return refuse("Release keys and finish the card transaction before pasting.");
    auto plan = plan_entry(app, text, error);
    if (!plan) return nullptr;
    if (!plan->presses.empty() && is_blank(app.machine.display))
        return refuse("The calculator shows nothing. Turn it on, or wait until it is ready.");

    auto paste = std::make_unique<Paste>();
    paste->plan = std::move(*plan);
    paste->token = std::make_shared<const int>();
    app.input.paste = paste->token;
    paste->touched = ++app.input.touched;
    paste->restarts = app.machine.restarts;
    paste->switches = app.machine.sim->switch_position;
    paste->annunciators = annunciators_of(app.machine.display);
    return paste;
}

PasteState qd_paste_tick(Paste& paste, qdq_app& app, double now) {
    if (!paste.token) return PasteState::over;
    if (app.input.paste.lock() != paste.token) {
        paste.reason = "Calculator context changed.";
        paste.token.reset();
        return PasteState::stopped;
    }
    watch(paste, app, now);
    if (const char* reason = interruption(paste, app, now)) {
        qd_paste_cancel(paste, app, reason);
        return PasteState::stopped;
    }
    return paste.plan.text.empty() ? press(paste, app, now) : type(paste, app, now);
}

void qd_paste_cancel(Paste& paste, qdq_app& app, const std::string& reason) {
    if (!paste.token) return;
    if (app.input.paste.lock() == paste.token && qd_holds(app, held_by_paste))
        qd_key_release(app, held_by_paste);
    paste.reason = reason;
    paste.token.reset();
}
