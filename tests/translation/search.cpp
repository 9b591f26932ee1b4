/*
 * Picks the next number to run a routine for, judging by the results so far. A caller alternates
 * next() and take() until next() gives none, then asks for results(). An integral uses the
 * midpoints of seven equal parts; a root search looks for two results of opposite sign and halves
 * the distance between them.
 */
#include "search.h"

#include <cmath>
#include <cstddef>

namespace {

constexpr size_t samples = 7;  // of an integral

}  // namespace

std::optional<decimal> search::next() const {
    const int n = static_cast<int>(tried.size());
    const decimal span = first == second ? decimal(1) : second - first;
    if (integral) {
        if (tried.size() == samples) return {};
        return first + span * (2 * n + 1) / (2 * static_cast<int>(samples));
    }
    if (has_root()) return {};
    if (n < 2) return n == 0 ? first : first + span;
    if (above && below) return (*above + *below) / 2;
    // It also tries numbers that nobody has in mind.
    if (n == 8) return {};
    // From 1 and 2 it goes on with 4, -2, 6, -4, ever farther out.
    return n % 2 ? first - span * n : second + span * n;
}

void search::take(decimal result) {
    // next() depends on what was tried, so this stands before push_back and needs a search that is
    // not over.
    const decimal x = *next();
    tried.push_back({x, result});
    if (!result.zero()) (result < 0 ? below : above) = x;
}

bool search::has_root() const {
    if (tried.empty()) return false;
    return tried.back().result.zero() || (above && below && tried.size() >= 20);
}

std::vector<decimal> search::results(int display_digits) const {
    if (!integral) {
        const trial& last = tried.back();
        return {last.x, tried.size() > 1 ? tried[tried.size() - 2].x : first, last.result};
    }
    decimal sum;
    for (const trial& each : tried) sum = sum + each.result;
    const decimal width = second - first;
    const decimal exact = decimal::of(std::pow(10.0L, -display_digits) / 2);
    return {sum * width / static_cast<int>(samples), exact * width, second, first};
}
