/*
 * Presses keys by setting them down and up in the simulated machine and letting it run for counted
 * word cycles in between. The forms of press that take a name or several codes go through the one
 * for a single code, and from there to hold_keys. The flag `stopped` links it all: a machine that
 * halts or a key that is missing sets it, nothing here clears it, and presses are refused from
 * then on. The display is the only evidence for steps, so set_mode comes before
 * select_program_position and verify_step.
 */
#include "programs/key_driver.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "core/display_text.h"
#include "engine/calcdef.h"
#include "engine/lowpower/lowpower.h"
#include "engine/tables.h"

namespace {
constexpr int patience = 50;  // looks at a display that is to show a step
constexpr int first_slot_key = 31;

// Zero in a profile means that it has no time of its own.
uint64_t time_of(int cycles, uint64_t otherwise) {
    return cycles ? static_cast<uint64_t>(cycles) : otherwise;
}
}  // namespace

// profile_for reads model_ because the parameter has been moved from by then; this relies on
// model_ being declared before profile_. Clock frequency over bits a word gives word cycles a
// second: at 4000 of them, a hold of 1/20 second is 200 cycles.
qd_key_driver::qd_key_driver(Machine& machine, std::string model, const keymap& keys,
                             const key_times& times)
    : machine_(machine),
      model_(std::move(model)),
      keymap_(keys),
      profile_(profile_for(model_)),
      board_(qd_lp_present(*machine.sim)),
      rate_(calcdef_get_clock_frequency(*machine.sim->definition) /
            get_arch_info(machine.sim->arch).word_bits) {
    hold = cycles(board_ ? times.board_hold : times.hold);
    gap = cycles(board_ ? times.board_gap : times.gap);
    if (!board_ && profile_) {
        hold = time_of(profile_->hold, hold);
        gap = time_of(profile_->gap, gap);
    }
}

bool qd_key_driver::advance(uint64_t cycles) {
    sim_advance(*machine_.sim, cycles);
    stopped = stopped || !machine_.sim->running;
    return !stopped;
}

// On the board one key may stand for several real ones. An empty chord has to be refused by
// itself, as all_of would accept it.
bool qd_key_driver::has(int key) const {
    const auto real = [&](int code) {
        return calcdef_get_key(*machine_.sim->definition, code).has_value();
    };
    if (!board_) return real(key);
    const auto keys = qd_lp_model_keys(*machine_.sim, key);
    return !keys.empty() && std::all_of(keys.begin(), keys.end(), real);
}

// The last of keys that are pressed together goes up first.
bool qd_key_driver::hold_keys(const std::vector<int>& chord, uint64_t time) {
    // Counts the keys that are down, so that a machine which stops halfway gets exactly those
    // released.
    size_t down = 0;
    while (down < chord.size() && !stopped) {
        sim_key(*machine_.sim, chord[down++], true);
        advance(time);
    }
    while (down) {
        sim_key(*machine_.sim, chord[--down], false);
        if (down && !stopped) advance(time);
    }
    ++keys;
    return !stopped && advance(gap);
}

bool qd_key_driver::press(int key) {
    // Setting `stopped` here also keeps the rest of a sequence from being pressed after a gap in
    // it.
    if (stopped || !has(key)) {
        stopped = true;
        return false;
    }
    if (!board_) return hold_keys({key}, hold);
    // From the HP-67 on the models have a top row, which the board tells apart by time.
    const bool top_row = qd_lp_running(*machine_.sim) >= 12 && key >= 11 && key <= 15;
    return hold_keys(qd_lp_model_keys(*machine_.sim, key), top_row ? cycles(1.5) : hold);
}

bool qd_key_driver::press(const std::vector<int>& all) {
    return std::all_of(all.begin(), all.end(), [&](int key) { return press(key); });
}

bool qd_key_driver::press(std::string_view name) {
    const auto key = keymap_.find(name);
    if (key) return press(*key);
    stopped = true;
    return false;
}

bool qd_key_driver::sequence(std::string_view text) {
    return std::ranges::all_of(words(text), [&](std::string_view token) {
        // One digit or a point is a key's name, anything longer a decimal key code: "13 . 0 0"
        // presses code 13, then the keys named ".", "0" and "0".
        if (token == "." || (token.size() == 1 && is_digit(token[0]))) return press(token);
        const auto code = parse_integer(token, 10);
        return code && press(static_cast<int>(*code));
    });
}

std::string qd_key_driver::display() const { return qd_display_text(machine_); }

std::optional<qd_shown_step> qd_key_driver::shown() const {
    if (!profile_) return std::nullopt;
    return parse_shown(*profile_, display(), board_);
}

std::optional<qd_shown_step> qd_key_driver::settle_shown() {
    // Fifty looks, 1/50 second apart, wait for one second at most.
    for (int looks = 0; looks < patience; ++looks) {
        if (auto step = shown()) return step;
        if (!advance(cycles(1. / 50))) break;
    }
    return std::nullopt;
}

bool qd_key_driver::verify_step(const qd_program_step& step, char slot, int number,
                                qd_shown_step& last) {
    // Elsewhere settle_shown does the waiting, so one look is enough. The board is looked at up to
    // 50 times, 1/250 second apart, because it may still show the step before.
    for (int looks = 0; looks < (board_ ? patience : 1); ++looks) {
        const auto seen = board_ ? shown() : settle_shown();
        last = seen.value_or(qd_shown_step{});
        if (seen && shows(*seen, step, slot, number)) return true;
        if (board_ && !advance(cycles(1. / 250))) break;
    }
    return false;
}

void qd_key_driver::wake_board() {
    sim_handle& sim = *machine_.sim;
    constexpr int wake_key = 71;
    if (!qd_lp_powered(sim)) {
        sim_set_switch(sim, 0, 1);
        advance(gap);
    } else if (qd_lp_asleep(sim)) {
        // Goes past press, which would translate the code as one of the model's keys.
        hold_keys({wake_key}, hold);
    }
    // It shows its name at first.
    for (int looks = 0; looks < 80 && !stopped; ++looks) {
        const std::string text = display();
        if (!trim(text).empty() && text.find("HP-") == text.npos) return;
        advance(cycles(1. / 20));
    }
}

void qd_key_driver::ready() {
    const auto blank = [&] { return trim(display()).empty(); };
    if (board_) {
        wake_board();
    } else if (blank()) {
        if (const auto on = keymap_.find("ON")) press(*on);
        for (int looks = 0; looks < 20 && blank() && !stopped; ++looks) advance(cycles(1. / 20));
    }
    const std::string text = display();
    const bool slot_error = profile_ && profile_->slots && text.find("5EE") != text.npos;
    if (text.find("Error") == text.npos && !slot_error) return;
    // Only the first of these that the keymap has is pressed.
    for (const std::string_view name : {"←", "BSP", "CLx"})
        if (const auto key = keymap_.find(name)) {
            press(*key);
            return;
        }
}

bool qd_key_driver::set_board_mode(bool program) {
    sim_handle& sim = *machine_.sim;
    // Only a slide that moves tells the board its mode.
    if (qd_lp_program_mode(sim) != program && qd_lp_run_slide_right(sim) != program) {
        // If the slide already stood where the call below puts it, that call would move nothing,
        // so it goes to the other end first.
        qd_lp_run_slide(sim, program);
        if (!advance(4 * gap)) return false;
    }
    qd_lp_run_slide(sim, !program);
    return advance(4 * gap) && qd_lp_program_mode(sim) == program;
}

bool qd_key_driver::set_mode(bool program) {
    if (!profile_) return false;
    if (board_) return set_board_mode(program);
    // A display that reads as a program step is taken for program mode, any other for run mode.
    const auto is_set = [&] { return shown().has_value() == program; };
    // A negative number means that keys change the mode. The same keys serve both directions, so
    // they are pressed only if the mode is not yet right.
    if (profile_->mode_switch < 0) {
        if (is_set()) return true;
        sequence(profile_->mode_keys);
        advance(gap);
        return !stopped && is_set();
    }
    sim_set_switch(*machine_.sim, profile_->mode_switch,
                   program ? profile_->prgm_position : profile_->run_position);
    return advance(4 * gap) && is_set();
}

bool qd_key_driver::select_program_position(char slot) {
    // The slot is chosen after the start keys: A is key 31, B is 32.
    return profile_ && sequence(profile_->start_keys) &&
           (!profile_->slots || press(first_slot_key + slot - 'A'));
}
