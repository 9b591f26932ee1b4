// How a listing is written. All its rows together tell what one alone does not.
#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "listing/row_matcher.h"
#include "listing/step_numbers.h"

// Keycodes that are no number to key in: "42 21 11", "51 +", and "05".
bool RowMatcher::has_codes(std::string_view row) const {
    const auto fields = fields_of(row);
    const Reading reading = read(fields);
    if (reading.code < 0) return false;
    if (is_digit_key(reading.code))
        return std::ranges::any_of(
            fields, [](auto& field) { return field.text.size() > 1 && is_code(field.text); });
    return reading.code == reading.name ||
           instructions_[static_cast<size_t>(reading.code)].codes.size() > 1;
}

void RowMatcher::survey(const std::vector<std::string>& rows) {
    const int most_keys = shifts_of(model_).size() > 1 ? 3 : 1;  // in a row
    size_t steps = 0, counted = 0, dashed = 0, listed = 0;
    int before = 0;
    ways.capitals = std::ranges::any_of(rows, [](const auto& row) {
        return std::ranges::any_of(row, [](char c) { return c >= 'A' && c <= 'Z'; });
    });
    for (const auto& row : rows) {
        const auto taken = take_step_number(model_, row);
        const auto parts = parts_of(taken.rest);
        if (taken.number < 0 && parts.size() == 1 && !is_step(row)) continue;  // a remark
        ++steps;
        listed += parts.size() > 1 && parse_integer(parts[0], 10) == static_cast<int>(steps);
        if (taken.number < 0) continue;
        counted +=
            taken.number == 1 || (taken.number > before && taken.number <= before + most_keys);
        dashed += dash_follows(taken);
        before = taken.number;
    }
    ways.numbered = counted * 2 > steps;
    ways.dashed = dashed * 2 > steps;
    ways.listed = listed > 1 && listed == steps;

    size_t alone = 0, coded = 0;  // names without keycodes, and keycodes that are no numbers
    size_t keyed_before = 0;
    for (const auto& row : rows) {
        const std::string text = numbered(row).rest;
        if (const bool code = has_codes(text); code || has_name(text)) {
            coded += code;
            alone += !code || text.find(", ") != text.npos;  // "31, ENTER" may be three keys
            keyed_before = 0;
            continue;
        }
        for (const auto part : parts_of(text)) {
            const size_t keyed = part.size() == 1 ? is_digit(part[0]) : keys_of_number(part).size();
            // One number behind another could not be keyed in.
            coded += keyed && keyed_before && keyed + keyed_before > 2;
            alone += !keyed && has_name(part);
            keyed_before = keyed;
        }
    }
    ways.codes = coded > alone || alone == 0 ? ListingWays::everywhere
                 : coded == 0                ? ListingWays::nowhere
                                             : ListingWays::somewhere;
}
