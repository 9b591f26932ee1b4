#include "programs/readback.h"

#include <algorithm>

#include "base/text.h"
#include "core/app.h"
#include "core/calculator.h"
#include "engine/calcdef.h"
#include "engine/lowpower/lowpower.h"
#include "engine/memory.h"
#include "programs/key_driver.h"
#include "programs/machine_copy.h"

namespace {
// The display of an HP-15C has room for three digits of a step number.
constexpr int numbered_steps = 999;
constexpr int first_part = 650;

std::optional<std::vector<qd_shown_step>> readback(Machine& copy, const std::string& model,
                                                   char slot, int count) {
    const keymap* keys = qd_keymap_find(model);
    if (!keys) return std::nullopt;
    qd_key_driver driver(copy, model, *keys, {.board_hold = 1. / 25, .board_gap = 3. / 40});
    const auto* profile = driver.profile();
    if (!profile) return std::nullopt;
    if (!profile->slots) slot = 0;
    driver.ready();
    if (!driver.set_mode(false) && !driver.set_mode(false)) driver.ready();
    driver.ready();
    const auto start = [&] { return driver.select_program_position(slot); };
    if ((profile->start_in_run && !start()) || !driver.set_mode(true) ||
        (!profile->start_in_run && !start()))
        return std::nullopt;
    const auto first = driver.settle_shown();
    if (!first || first->number != 0 || first->slot != slot) return std::nullopt;
    if (profile->max_steps) count = std::min(count, profile->max_steps);
    std::vector<qd_shown_step> steps;
    int looks = 0;  // at the same step
    while (static_cast<int>(steps.size()) < count) {
        // The display can be late, or the calculator has missed the key: whoever took that for the
        // program's end would write half of it back. The end is where step 0 comes, or nothing
        // however often the key is pressed.
        const bool moved =
            looks == 1 ? driver.advance(driver.cycles(1. / 5)) : driver.sequence(profile->sst_keys);
        auto step = moved ? driver.settle_shown() : std::nullopt;
        const int last = static_cast<int>(steps.size());
        if (!step || step->slot != slot) return std::nullopt;
        if (step->number == last && ++looks < 3) continue;
        if (step->number == 0 || step->number == last) break;
        if (step->number != last + 1) return std::nullopt;
        steps.push_back(std::move(*step));
        looks = 0;
    }
    return steps;
}

// Program memory of an HP-15C with 192 registers: bytes from register 255 down, the lowest first.
uint8_t program_byte(sim_handle& sim, int place) {
    const uint64_t word = sim_read_ram(sim, 255 - place / 7).value_or(0);
    return static_cast<uint8_t>(word >> place % 7 * 8);
}
void set_program_byte(sim_handle& sim, int place, uint8_t byte) {
    const int shift = place % 7 * 8;
    const uint64_t word = sim_read_ram(sim, 255 - place / 7).value_or(0);
    sim_write_ram(sim, 255 - place / 7,
                  (word & ~(uint64_t{0xFF} << shift)) | uint64_t{byte} << shift);
}

// Takes the first steps out of the copy, so that the others have numbers that can be shown. False
// when there are no others.
bool drop_first_part(sim_handle& sim, int size) {
    int used = 0;
    for (int step = 0; step < first_part; ++step)
        used += (program_byte(sim, used) & 0x0F) == 0x0F ? 2 : 1;
    const int rest = size - used;
    if (rest <= 0) return false;
    for (int i = 0; i < rest; ++i) set_program_byte(sim, i, program_byte(sim, used + i));
    sim_write_ram(sim, 22,
                  static_cast<uint64_t>((rest - 1) % 7 + 1) << 8 |
                      static_cast<uint64_t>(255 - (rest - 1) / 7));
    sim_write_ram(sim, 23, 0);
    return true;
}

// The HP-95C counts the steps of its four programs, each in three digits.
std::optional<int64_t> hp95c_steps(sim_handle& sim, char slot) {
    constexpr int places[] = {49, 50, 57, 60};
    const uint64_t count = sim_read_ram(sim, places[slot - 'A']).value_or(0) & 0xFFF;
    return parse_integer(format_text("%lX", count), 10);
}

int program_size_15c_192(sim_handle& sim) {
    const uint64_t end = sim_read_ram(sim, 22).value_or(0);
    if (!(end & 0xFFF)) return 0;
    return static_cast<int>((255 - (end & 0xFF)) * 7 + (end >> 8 & 0x0F));
}
}  // namespace

std::optional<std::vector<qd_shown_step>> qd_program_snapshot_readback(const qdq_app& app,
                                                                       int count) {
    const std::string model = qd_active_model(app);
    if (!app.machine.sim->running || !qd_program_model_supported(model) ||
        qd_lp_hp55_without_ram(*app.machine.sim))
        return std::nullopt;
    Machine copy;
    std::string error;
    if (!copy_machine(copy, app.machine, error)) return std::nullopt;
    const int size = model == "15c-192" ? program_size_15c_192(*copy.sim) : 0;
    const bool long_program = count > numbered_steps && size > numbered_steps;
    auto steps = readback(copy, model, 'A', long_program ? first_part : count);
    if (!long_program || !steps || steps->size() != first_part || !drop_first_part(*copy.sim, size))
        return steps;
    auto rest = readback(copy, model, 'A', count - first_part);
    if (!rest) return std::nullopt;
    for (auto& step : *rest) {
        step.number += first_part;
        steps->push_back(std::move(step));
    }
    return steps;
}

std::optional<std::vector<qd_shown_step>> qd_hp95c_read_program(const qdq_app& app, char slot) {
    if (qd_active_model(app) != "95c" || slot < 'A' || slot > 'D' || !app.machine.sim->running)
        return std::nullopt;
    Machine copy;
    std::string error;
    if (!copy_machine(copy, app.machine, error)) return std::nullopt;
    const auto count = hp95c_steps(*copy.sim, slot);
    auto steps = count ? readback(copy, "95c", slot, static_cast<int>(*count)) : std::nullopt;
    if (steps && static_cast<int64_t>(steps->size()) != count) steps.reset();
    return steps;
}

std::string readback_text(const std::vector<qd_shown_step>& steps) {
    std::string text;
    for (const auto& step : steps) text += shown_text(step) + "\n";
    return text;
}
