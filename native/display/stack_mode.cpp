// Finds the display mode of a Voyager calculator: the one in which its X would look as it does.
#include <algorithm>

#include "base/text.h"
#include "display/stack_line.h"
#include "display/text.h"
#include "engine/calcdef.h"
#include "engine/memory.h"
#include "engine/tables.h"

namespace {

// "FF h": the letter after the blank names the radix.
std::optional<int> radix_of(std::string_view shown) {
    if (shown.ends_with('.')) shown.remove_suffix(1);
    // A program's step has a line behind its number, and its keycode may be "b" or "d".
    if (shown.size() < 3 || shown.find('-', 1) != shown.npos) return std::nullopt;
    const size_t radix = std::string_view("hdob").find(shown.back());
    shown.remove_suffix(1);
    if (shown.ends_with('.')) shown.remove_suffix(1);
    if (radix == std::string_view::npos || !shown.ends_with(' ')) return std::nullopt;
    return static_cast<int>(radix);
}

// The fewest digits first, and FIX before SCI: a number can look the same in several modes.
bool find_mode(qd_y_format& format, uint64_t x, std::string_view shown) {
    for (const qd_y_mode mode : {qd_y_mode::fix, qd_y_mode::sci, qd_y_mode::eng})
        for (int digits = 0; digits <= 9; ++digits)
            for (const bool comma : {false, true}) {
                format.mode = mode;
                format.digits = digits;
                format.comma = comma;
                if (trim(qd_y_text(qd_y_line(format, x))) == shown) return true;
            }
    return false;
}

}  // namespace

std::optional<qd_y_kind> qd_y_kind_of(std::string_view model) {
    constexpr const char* models[] = {"10C", "11C", "12C", "15C", "16C"};
    for (int kind = y_10c; kind <= y_16c; ++kind)
        if (equal_ignoring_case(model.substr(0, 3), models[kind]))
            return static_cast<qd_y_kind>(kind);
    return std::nullopt;
}

std::optional<qd_y_format> qd_stack_y_read(sim_handle& sim) {
    const auto kind = qd_y_kind_of(calcdef_get_model_name(*sim.definition));
    if (sim.platform != platform_voyager || !kind || sim.chips.empty()) return std::nullopt;
    const chip& processor = *sim.chips.front();
    const std::string text = qd_display_text(sim, sim.display_segments);
    const std::string_view shown = trim(text);

    qd_y_format format;
    format.kind = *kind;
    format.entry = sim_register(processor, "s").value_or(0) & 1;
    if (const auto radix = format.kind == y_16c ? radix_of(shown) : std::nullopt) {
        format.integer = true;
        format.radix = *radix;
        return format;
    }
    if (!find_mode(format, sim_register(processor, "n").value_or(0), shown)) return std::nullopt;
    return format;
}

std::optional<qd_y_format> qd_hp41_y_format(sim_handle& sim) {
    constexpr int flag_register = 14;
    const auto flags =
        sim.platform == platform_coconut ? sim_read_ram(sim, flag_register) : std::nullopt;
    if (!flags) return std::nullopt;
    const auto flag = [&](int number) { return (*flags >> (55 - number) & 1) != 0; };
    qd_y_format format;
    format.mode = flag(40) ? qd_y_mode::fix : flag(41) ? qd_y_mode::eng : qd_y_mode::sci;
    format.digits = std::min(static_cast<int>(*flags >> 16 & 15), 9);
    format.comma = !flag(28);
    return format;
}
