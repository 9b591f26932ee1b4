// Finds out on silent copies how the calculator takes a number now, and enters it that way.
#include <algorithm>

#include "core/app.h"
#include "core/copies.h"
#include "core/display_text.h"
#include "core/keymap.h"
#include "core/paste.h"
#include "engine/record.h"

namespace {
using Presses = std::vector<std::vector<int>>;

std::vector<int> enter_key(const qdq_app& app) {
    const auto& keys = qd_keymap(app);
    for (const char* name : {"ENTER↑", "SAVE↑"})
        if (const auto key = keys.find(name)) return keys_to_press(app, *key);
    return {};
}

void press_all(qdq_app& app, const Presses& presses) {
    for (const auto& keys : presses) qd_press(app, keys);
}

// Its own program runs. Some show that only by what their microcode does.
bool runs_program(qdq_app& copy) {
    constexpr uint64_t a_few_steps = 5000, a_look = 20;  // a pause is one, too
    auto& following = sim_program_open(*copy.machine.sim).program;
    following.observation_flag = true;
    qd_run(copy, a_few_steps);
    qd_run(copy, a_look);
    // Keys would still disturb one that has ended by now.
    return following.step_seen ||
           (has_rollover(copy.machine) && (following.observed_cycle || !copy.clock.asleep));
}

// Other keys than these make another number. An error, or a key such as STO, swallows a digit and
// leaves an X that may look like the number; it would look the same after any other digit.
bool takes(const qdq_app& app, const Presses& before, const NumberEntry& number,
           const std::optional<NumberEntry>& other) {
    const auto shown_by_copy = [&](const NumberEntry& entry) {
        std::string ignored;
        auto copy = qd_open_twin(app, ignored);
        if (!copy) return copy;
        press_all(*copy, before);
        press_all(*copy, entry.presses);
        if (!shows(qd_display_text(*copy), entry)) copy.reset();
        return copy;
    };
    if (other && !shown_by_copy(*other)) return false;
    const auto copy = shown_by_copy(number);
    if (!copy) return false;
    // In program mode some calculators show a digit's code, which looks like the digit.
    const auto enter = enter_key(app);
    if (enter.empty()) return true;
    qd_press(*copy, enter);
    return shows(qd_display_text(*copy), number);
}

// ENTER would not end this, but be another function.
bool waits_after_shift(const qdq_app& app) {
    constexpr std::string_view shifts[] = {"f", "g", "h", "f⁻¹", "shift"};
    const auto& keys = qd_keymap(app);
    return std::ranges::any_of(shifts, [&](const auto name) {
        const auto key = keys.find(name);
        return key && std::vector{app.input.last_key} == keys_to_press(app, *key);
    });
}
}  // namespace

bool enter_number(qdq_app& app, const NumberEntry& number, std::string& error) {
    const auto copy = qd_open_twin(app, error);
    if (!copy) return false;
    if (runs_program(*copy)) {
        error = "The calculator is busy. Wait until it is done, or stop its program.";
        return false;
    }
    std::string none;
    const bool zero = number.digits.empty() ? number.real == 0 : number.digits == "0";
    const auto other = plan_entry(app, zero ? "1" : "0", none);

    std::vector<Presses> ways{{}};
    if (const auto enter = enter_key(app); !enter.empty() && !waits_after_shift(app))
        ways.push_back({enter});
    const auto way = std::ranges::find_if(
        ways, [&](const Presses& before) { return takes(app, before, number, other); });
    if (way == ways.end()) {
        error =
            "The calculator would not take this as a number now. Finish or cancel what it waits "
            "for, leave program mode, and paste again.";
        return false;
    }
    press_all(app, *way);
    press_all(app, number.presses);
    if (shows(qd_display_text(app), number)) return true;
    error = "The calculator did not take the whole number. Clear X, and paste again.";
    return false;
}
