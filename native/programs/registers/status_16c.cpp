/*
 * Learns the word size and complement mode of an HP-16C by pressing keys on a twin, so that the
 * calculator itself keeps its state. `ask_integer_modes` does the asking and leaves the answer in
 * `Asked`, attached to the app. `known_integer_modes` only returns that answer, so it is empty
 * until an asking has succeeded.
 */
#include "programs/registers/status_16c.h"

#include "base/text.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/copies.h"
#include "core/display_text.h"
#include "engine/memory.h"
#include "programs/registers/voyager.h"

namespace {

struct Asked {
    mutable std::optional<integer_modes> told;
    mutable uint64_t contents = 0;  // of its memory then
};

uint64_t contents_of(sim_handle& sim) {
    constexpr uint64_t prime = 0x100'0000'01B3;
    uint64_t sum = 0xCBF2'9CE4'8422'2325;
    for (int at = 0; at < sim_get_max_ram_addr(sim); ++at)
        sum = (sum ^ sim_read_ram(sim, at).value_or(0)) * prime;
    return sum;
}

// "2-16-0000": complement mode, word size and flags.
std::optional<integer_modes> read_status(std::string_view text) {
    const size_t dash = text.find('-'), second = text.find('-', dash + 1);
    // The first dash must follow a single digit. "2-16-0000" gives complement 2 and word size 16;
    // what follows the second dash isn't read.
    if (dash != 1 || second == text.npos) return std::nullopt;
    const auto complement = parse_integer(text.substr(0, dash), 10);
    const auto size = parse_integer(trim(text.substr(dash + 1, second - dash - 1)), 10);
    if (!complement || !size || *complement < 0 || *complement > 2 || *size < 1 || *size > 128)
        return std::nullopt;
    return integer_modes{static_cast<int>(*size), static_cast<qd_y_complement>(*complement)};
}

}  // namespace

std::optional<integer_modes> known_integer_modes(const qdq_app& app) {
    return app.attached.get<Asked>().told;
}

bool ask_integer_modes(const qdq_app& app) {
    sim_handle& sim = *app.machine.sim;
    if (!qd_active_model(app).starts_with("16") || sim_register(*sim.chips.front(), "awake") != 0)
        return false;
    auto shown = qd_stack_y_read(sim);
    const auto& asked = app.attached.get<Asked>();
    const uint64_t contents = contents_of(sim);
    if ((shown && !shown->integer) || asked.contents == contents) return false;
    // Set before the twin is opened, so that a failed attempt isn't repeated until the memory
    // changes.
    asked.contents = contents;

    constexpr int on = 41, shift = 42, status = 48;
    std::string ignored;
    const auto copy = qd_open_twin(app, ignored);
    if (!copy) return false;
    // Turned off, in program mode or with a message it shows no number; turned on it does.
    const bool hidden = !shown;
    // A twin that was off shows its number after one press; one that was on goes off first and
    // needs the second.
    for (int time = 0; time < 2 && !shown; ++time) {
        qd_press(*copy, {on});
        shown = qd_stack_y_read(*copy->machine.sim);
    }
    if (!shown) return false;
    // `voyager_format` falls back on this format. Finding it is news in itself, so `hidden` is
    // returned below even if the modes stay the same.
    if (hidden) app.attached.get<KnownFormat>().last = shown;
    if (!shown->integer) return hidden;
    qd_press(*copy, {shift});
    qd_hold(*copy, held_by_paste, {status});  // it is shown for as long as the key is held
    qd_run(*copy, static_cast<uint64_t>(sim.cycles_per_us * 0.2e6));
    const std::string text = qd_display_text(*copy);
    const auto told = read_status(trim(text));
    if (!told || told == asked.told) return hidden;
    asked.told = told;
    return true;
}
