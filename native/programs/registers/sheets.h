// Where the calculators before the HP-41 keep what a person may want to see.
#pragma once

#include <span>

#include "programs/registers/source.h"

// Σ registers by their distance from the first of them, in the order of `statistic_names`; none:
// -1.
using statistic_layout = std::array<int, 6>;
constexpr const char* statistic_names[] = {"n (Σ)", "Σx", "Σx²", "Σy", "Σy²", "Σxy"};
constexpr const char* financial_names[] = {"n", "i", "PV", "PMT", "FV"};
constexpr statistic_layout n_first{0, 1, 2, 3, 4, 5}, n_last{5, 0, 1, 2, 3, 4};

struct named_location {
    const char* label = "";
    register_location at{};
};

struct register_sheet {
    std::string_view models;  // separated by blanks

    register_location last_x{}, x{};  // x: while the display shows something else
    state_letters program{};          // P: the calculator is in program mode
    state_letters angle{};            // D, R or G; '-': not known

    // FIX, SCI or ENG, by their first letters, and the digits behind the radix mark.
    state_letters mode{};
    register_location digits{};
    int further_digits = 0;  // in ENG

    int statistics = -1;  // the first Σ register
    statistic_layout sums = n_first;
    std::array<int, 5> financial{-1, -1, -1, -1, -1};
    std::array<named_location, 6> memories{};

    int registers = 0;  // that have numbers
    int first_name = 0;
    // Each run of them begins with a number and lies at its distance from the numbers.
    struct run {
        int from, distance;
    };
    std::array<run, 3> runs{};
    int stride = 1;
    // Further registers with names of their own.
    struct {
        int first = 0, count = 0;
        const char* name = "";  // with %d
        bool listed = false;
    } second{};

    struct {
        int first = 0, count = 0;
        register_location at{};  // of the first
        int step = 0;            // in bits, to the next
    } flags{};
};

const register_sheet* register_sheet_of(std::string_view model);

int address_of(const register_sheet&, int number);
std::string name_of(const register_sheet&, int number);
