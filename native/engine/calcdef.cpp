/*
 * Answers the questions the running calculator asks of a loaded definition: model, clock,
 * character patterns, display wiring, and the flags behind keys and switches. Names and numbers
 * are looked up from the back of their lists, so the last of several equal entries counts. Flag
 * lookups end in the chip pointer that calcdef_init_chips stored, and calcdef_forget_chip clears
 * that pointer again when a chip goes away.
 */
#include "engine/calcdef.h"

#include <algorithm>
#include <ranges>

#include "engine/calcdef_record.h"

const std::string& calcdef_get_model_name(const calcdef& def) { return def.model; }
double calcdef_get_clock_frequency(const calcdef& def) { return def.clock_frequency; }
bool calcdef_get_key_scanner_as_flags(const calcdef& def) { return def.as_flags; }

// The end of the highest data memory, one past its last address: memories at 0 and 48 of 16 words
// each give 64. Without data memory it is 0.
int calcdef_data_limit(const calcdef& def) {
    int limit = 0;
    for (const auto& chip : def.chips)
        for (const auto& memory : chip.memories)
            if (memory.addr_space == "data")
                limit = std::max(limit, memory.base_addr + memory.size);
    return limit;
}

namespace {
// The last entry of a list that the test accepts, or none.
template <class List, class Test>
auto find_last(List& list, Test test) -> decltype(&list.front()) {
    for (auto& entry : list | std::views::reverse)
        if (test(entry)) return &entry;
    return nullptr;
}

// Null both for an id that no chip carries and for a chip that was not installed; key_line and
// switch_flag take null as the processor.
chip* installed_chip(const calcdef& def, std::string_view id) {
    const auto* found = find_last(def.chips, [&](const auto& chip) { return chip.id == id; });
    return found ? found->installed : nullptr;
}
}  // namespace

const char_gen* calcdef_get_char_gen(const calcdef& def, std::string_view chip_id) {
    const auto* found = find_last(def.chips, [&](const auto& chip) { return chip.id == chip_id; });
    return found && found->chargen ? &found->chargen->patterns : nullptr;
}

std::optional<lcd_segment> calcdef_get_lcd_segment(const calcdef& def, int digit, int segment) {
    if (!def.lcd || digit < 0 || digit >= def.lcd->digits) return std::nullopt;
    if (segment < 0 || segment >= def.lcd->segments) return std::nullopt;
    // Entries lie digit by digit: with 9 segments, digit 2 and segment 3 give entry 21. An entry
    // that was never wired is empty too.
    return def.lcd->entries[static_cast<size_t>(digit * def.lcd->segments + segment)];
}

std::optional<calcdef_key> calcdef_get_key(calcdef& def, int user_keycode) {
    if (!def.keyboard) return std::nullopt;
    const auto found = def.keyboard->find(user_keycode);
    if (found == def.keyboard->end()) return std::nullopt;
    const auto line = [&](const flag_row* row) -> std::optional<key_line> {
        if (!row) return std::nullopt;
        return key_line{installed_chip(def, row->chip), row->number};
    };
    const key_definition& key = found->second;
    return calcdef_key{key.hw_keycode, line(key.line1), line(key.line2)};
}

std::optional<switch_flag> calcdef_get_switch_position_flag(calcdef& def, int number, int position,
                                                            int index) {
    const auto* of_switch =
        find_last(def.switches, [&](const auto& entry) { return entry.number == number; });
    if (!of_switch) return std::nullopt;
    const auto* at = find_last(of_switch->positions,
                               [&](const auto& entry) { return entry.position == position; });
    if (!at || index < 0 || static_cast<size_t>(index) >= at->flags.size()) return std::nullopt;
    // Index 0 is the last flag in the file: of three flags, indexes 0, 1 and 2 give entries 2, 1
    // and 0. Callers can count up until none comes back.
    const auto& flag = at->flags[at->flags.size() - 1 - static_cast<size_t>(index)];
    return switch_flag{flag.chip_id.empty() ? nullptr : installed_chip(def, flag.chip_id),
                       flag.flag, flag.value};
}

void calcdef_forget_chip(calcdef& def, const chip& leaving) {
    for (auto& chip : def.chips)
        if (chip.installed == &leaving) chip.installed = nullptr;
}
