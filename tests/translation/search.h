// What SOLVE and the integral do: they run a routine for one number after the other, and then tell
// what they made of its results.
#pragma once

#include <optional>
#include <vector>

#include "decimal.h"

class search {
public:
    // For the numbers in Y and X.
    search(bool of_integral, decimal y, decimal x) : integral(of_integral), first(y), second(x) {}

    std::optional<decimal> next() const;  // that the routine is to be run for; none: it is over
    void take(decimal result);

    bool has_root() const;
    bool is_integral() const { return integral; }
    std::vector<decimal> results(int display_digits) const;  // in X, Y, Z and, if it changes, T

private:
    struct trial {
        decimal x, result;
    };

    bool integral;
    decimal first, second;
    std::vector<trial> tried;
    std::optional<decimal> above, below;  // where the last results of either sign were
};
