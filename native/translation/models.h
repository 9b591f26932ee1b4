// What the calculators differ in, as far as a program can notice.
#pragma once

#include <array>
#include <string_view>

// Where R/S goes on after a RTN that no call waits for.
enum class after_return { behind, top };

// What lies behind a program's last step.
enum class past_end {
    stop_to_top,    // a stop, and R/S starts at the first step
    stop_for_good,  // a stop, and again at every R/S
    wrap,           // nothing, and then the first step
    return_to_top,  // a RTN, and then the first step
};

struct model_facts {
    std::string_view models;  // separated by blanks
    int calls;                // subroutine calls that it can nest; 0: none
    after_return returns;
    past_end end;
    int first_digits = 2;        // behind the point, when it is switched on for the first time
    bool joins_numbers = false;  // a number goes on with the one that the user has keyed before it
};

// The facts of any model that programs are written for; null for others.
const model_facts* facts_of(std::string_view model);
bool joins_numbers(std::string_view model);

// Program steps at most; for the HP-15C bytes.
int program_capacity(std::string_view model);

// The numbered registers that a program of so many steps leaves.
int translated_numbered_registers(std::string_view model, int steps);

// Registers have the same numbers on every model: R0 to R9, R.0 to R.9, RA to RE, I, S0 to S9, the
// ten that the HP-67 and HP-97 reach through P<>S, and ten more that only the HP-41 has.
namespace register_index {
constexpr int dotted = 10;
constexpr int letters = 20;
constexpr int i = 25;
constexpr int secondary = 26;
constexpr int further = 36;
constexpr int count = 46;
}  // namespace register_index

struct register_layout {
    std::string_view models;
    std::array<int, 6> sums;  // the registers of n, Σx, Σx², Σy, Σy², Σxy; -1: it keeps no such sum
    int registers;            // that a translation may use
};

const register_layout* statistics_for(std::string_view model);

bool is_hp6797(std::string_view model);

// The register that a number in I selects; -1: none.
int selected_register(std::string_view model, int number);

// The numbers in I that can select a register, from 0 on, apart from I itself.
int selectable_registers(std::string_view model);
// The number in I that selects I; -1: none.
int selects_itself(std::string_view model);

// Selects a register or a label through R0 instead of I.
bool selects_through_r0(std::string_view model);
