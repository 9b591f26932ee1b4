/*
 * Enters clipboard text into the calculator: character by character where there is a typewriter,
 * otherwise at once as a number. qd_paste_begin checks and converts the text, and the caller then
 * calls qd_paste_tick for as long as it answers goes_on. The Paste owns a token to which the app's
 * input has only a weak reference, so finishing, cancelling or destroying the Paste makes room for
 * the next one.
 */
#include "core/paste.h"

#include <algorithm>

#include "base/text.h"
#include "core/app.h"
#include "core/display_text.h"
#include "core/sockets.h"
#include "core/state_file.h"
#include "paint/glyphs.h"

namespace {
constexpr double longest_ms = 5 * 60 * 1000;
// How long the calculator may go without accepting a character.
constexpr double patience_ms = 2000;

std::optional<std::u32string> characters_of(std::string_view text) {
    if (text.empty() || text.size() > paste_most_bytes) return std::nullopt;
    std::u32string all;
    while (!text.empty()) {
        all += take_character(text);
        // One invalid character refuses the whole text, so nothing is typed in part.
        if (all.back() == not_a_character) return std::nullopt;
    }
    return all;
}

bool takes_text(const qdq_app& app) {
    const auto& typewriter = sockets().typewriter;
    return typewriter.present && typewriter.present(app);
}

bool io_busy(const qdq_app& app) {
    const auto& busy = sockets().busy;
    return app.machine.sim->io_pause ||
           std::any_of(busy.begin(), busy.end(), [&](const auto& is_busy) { return is_busy(app); });
}

// The first reason that applies is the one reported, so running out of patience comes last, after
// causes that explain it better. The time is compared with the bound directly, so it must count
// from the start of the paste.
const char* interruption(const Paste& paste, const qdq_app& app, double now) {
    if (app.input.paste.lock() != paste.token) return "Calculator context changed.";
    if (paste.restarts != app.machine.restarts) return "Calculator state was restored or reset.";
    if (!app.machine.sim->running) return "Calculator paused or reached a breakpoint.";
    if (now > longest_ms) return "Paste exceeded its five-minute bound.";
    if (paste.touched != app.input.touched) return "Manual key input interrupted the paste.";
    if (io_busy(app)) return "Calculator I/O became busy.";
    if (now - paste.since > patience_ms)
        return "The HP-75C stopped accepting text. Press EDIT (F4) and try again.";
    return nullptr;
}
}  // namespace

std::unique_ptr<Paste> qd_paste_begin(qdq_app& app, std::string_view text, std::string& error) {
    const auto refuse = [&](const char* reason) {
        error = reason;
        return nullptr;
    };
    if (!app.input.paste.expired()) return refuse("A paste is already in progress.");
    if (!app.machine.sim->running) return refuse("Open and resume the calculator before pasting.");
    // Input still under way is finished first, as the check for readiness follows.
    qd_finish_input(app);
    if (!qd_save_ready(app) || io_busy(app))
        return refuse("Release keys and finish the card transaction before pasting.");
    auto characters = characters_of(text);
    if (!characters)
        return refuse("Clipboard text is empty, invalid Unicode, or exceeds 4096 UTF-8 bytes.");

    auto paste = std::make_unique<Paste>();
    if (takes_text(app)) {
        // Only the '\r' of a pair is dropped: "A\r\nB" becomes "A\nB", and the search goes on from
        // the '\n'.
        for (size_t at = 0; (at = characters->find(U"\r\n", at)) != characters->npos;)
            characters->erase(at, 1);
        for (const char32_t blank : {U'\t', U'\u00A0'})
            std::ranges::replace(*characters, blank, U' ');
        const auto takes = sockets().typewriter.takes;
        if (takes && !std::ranges::all_of(*characters, takes))
            return refuse("The text has characters that cannot be typed on this calculator.");
        paste->text = std::move(*characters);
    } else {
        if (trim(qd_display_text(app)).empty())
            return refuse("The calculator shows nothing. Turn it on, or wait until it is ready.");
        // The number is entered here and paste->text stays empty, so the first tick answers done.
        const auto number = plan_entry(app, text, error);
        if (!number || !enter_number(app, *number, error)) return nullptr;
    }
    // Taken only after the last refusal, so a refused paste never blocks another.
    paste->token = std::make_shared<const int>();
    app.input.paste = paste->token;
    // Counted after the input that begin itself causes, so that a later difference means other
    // input.
    paste->touched = ++app.input.touched;
    paste->restarts = app.machine.restarts;
    return paste;
}

PasteState qd_paste_tick(Paste& paste, qdq_app& app, double now) {
    if (!paste.token) return PasteState::over;
    // since moves only when a character is accepted; a refused one is tried again at the next
    // tick. If 'A' went in at 100 ms and 'B' is still refused, the paste stops at the first tick
    // after 2100 ms.
    for (; paste.next < paste.text.size(); ++paste.next, paste.since = now) {
        if (const char* reason = interruption(paste, app, now)) {
            qd_paste_cancel(paste, reason);
            return PasteState::stopped;
        }
        if (!sockets().typewriter.type(app, paste.text[paste.next])) return PasteState::goes_on;
    }
    paste.token.reset();
    return PasteState::done;
}

void qd_paste_cancel(Paste& paste, const std::string& reason) {
    // The first reason stays, and a paste that is done cannot be cancelled any more.
    if (!paste.token) return;
    paste.reason = reason;
    paste.token.reset();
}
