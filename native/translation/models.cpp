#include "translation/models.h"

#include <algorithm>

#include "base/words.h"
#include "listing/profiles.h"

namespace {

using enum after_return;
using enum past_end;

// A row without the fifth value shows two digits at first, and one without the sixth doesn't join
// numbers.
constexpr model_facts MODELS[] = {
    {"25 25c", 0, behind, stop_to_top, 2, true},
    {"33e 33c", 3, behind, stop_to_top, 4},
    {"38e 38c", 0, behind, stop_to_top},
    {"55", 0, behind, stop_to_top},
    {"10c", 0, behind, stop_to_top, 4},
    {"12c 12c-improved", 0, behind, stop_to_top},
    {"19c 29c", 3, behind, stop_for_good},
    {"67 97", 3, behind, stop_for_good},
    {"65", 1, behind, wrap},
    {"95c", 3, behind, return_to_top},
    {"34c", 6, top, return_to_top, 4},
    {"11c", 4, top, return_to_top, 4},
    {"15c 15c-192 15c-ce", 7, top, return_to_top, 4},
    {"16c 16c-extended 16c-plus", 4, top, return_to_top},
    {"41cx 41cx-printer", 6, behind, return_to_top, 4},
};

// The sums stand in the order of register_layout::sums. For the 41 the numbers 27 to 32 are its
// own R11 to R16, as selected_register has it: 11 becomes 26 + 11 - 10 = 27.
constexpr register_layout REGISTERS[] = {
    {"25 25c", {3, 7, 6, 4, -1, 5}, 8},
    {"33e 33c", {2, 3, 4, 5, 6, 7}, 8},
    {"19c 29c 95c", {10, 11, 12, 13, 14, 15}, 16},
    {"55", {10, 11, 12, 13, 14, 15}, 20},
    {"10c", {0, 1, 2, 3, 4, 5}, 10},
    {"11c 34c", {0, 1, 2, 3, 4, 5}, 20},
    {"12c 12c-improved 38c 38e", {1, 2, 3, 4, 5, 6}, 20},
    {"15c 15c-192 15c-ce", {2, 3, 4, 5, 6, 7}, 20},
    {"67 97", {35, 30, 31, 32, 33, 34}, 36},
    {"41cx 41cx-printer", {32, 27, 28, 29, 30, 31}, register_index::count},
};

// Where programs and registers share the memory: with more steps than these, each seven take one of
// the registers.
struct shared_memory {
    std::string_view models;
    // The registers there are while the program is short, and the steps that fit before the first
    // of them goes.
    int registers, steps;
};
constexpr shared_memory SHARED[] = {
    {"10c", 10, 9},
    {"11c", 20, 63},
    {"34c", 20, 70},
    {"12c 12c-improved 38c 38e", 20, 8},
    {"16c 16c-extended 16c-plus", 29, 0},
};

// The table's length is deduced, so rows can be added without changing a count.
template <typename Row, size_t N>
const Row* row_of(const Row (&rows)[N], std::string_view model) {
    for (const Row& row : rows)
        if (has_word(row.models, model)) return &row;
    return nullptr;
}

}  // namespace

const model_facts* facts_of(std::string_view model) { return row_of(MODELS, model); }

bool joins_numbers(std::string_view model) {
    const model_facts* facts = facts_of(model);
    return facts && facts->joins_numbers;
}

int program_capacity(std::string_view model) {
    if (model == "65") return 100;
    if (model.starts_with("15c")) return 322;
    if (model.starts_with("16c")) return 203;
    if (model.starts_with("41")) return 4 * program_step_limit;  // its bytes are counted later
    const int steps = qd_program_max_steps(model);
    // A limit that is not positive or is too large gives way to the common one.
    return steps > 0 && steps < program_step_limit ? steps : program_step_limit;
}

int translated_numbered_registers(std::string_view model, int steps) {
    const shared_memory* shared = row_of(SHARED, model);
    // Each begun group of seven steps costs a register. On the 10c, 9 steps leave 10 registers, 10
    // to 16 leave 9, and 17 leave 8. Models without a row have 20.
    return shared ? shared->registers - (std::max(steps - shared->steps, 0) + 6) / 7 : 20;
}

const register_layout* statistics_for(std::string_view model) { return row_of(REGISTERS, model); }

int selected_register(std::string_view model, int number) {
    if (number < 0) return -1;
    if (number < 10) return number;
    const bool hp41 = model.starts_with("41");
    if (hp41 || is_hp6797(model)) {
        // On these models 10 to 19 select S0 to S9, so 15 gives 31.
        if (number < 20) return register_index::secondary + number - 10;
        if (!hp41) return number <= register_index::i ? number : -1;
        // The 41 has S0 to S9 at 10 to 19, so its 20 to 35 stand for the common 10 to 25; from 36
        // on both agree.
        return number < 36 ? number - 10 : number < register_index::count ? number : -1;
    }
    return number < (model == "95c" ? 16 : 20) ? number : -1;
}

int selectable_registers(std::string_view model) {
    if (is_hp6797(model)) return register_index::i;
    if (selects_through_r0(model)) return 30;
    if (model == "95c") return 16;
    const bool any = model.starts_with("15c") || model.starts_with("16c");
    return any ? 66 : 20;
}

int selects_itself(std::string_view model) {
    if (is_hp6797(model)) return register_index::i;
    return model == "34c" || model == "11c" ? 20 : -1;
}

bool is_hp6797(std::string_view model) { return model == "67" || model == "97"; }

bool selects_through_r0(std::string_view model) { return model == "19c" || model == "29c"; }
