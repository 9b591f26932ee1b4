/*
 * Builds the table of rows that describes the open calculator. qd_register_report picks one report
 * function by platform, and that function fills the report_builder in the order in which the rows
 * are to appear. Rows are made by text(), which gives them the current kind; number(), flag() and
 * shown() add the value and the places where it lies.
 */
#include "programs/registers/report.h"

#include "base/text.h"
#include "engine/tables.h"
#include "programs/registers/builder.h"
#include "programs/registers/own.h"

register_row& report_builder::text(std::string label, std::string value) {
    // The reference that is returned holds only until the next row is added, since the vector may
    // then move its rows.
    register_row& row = rows.emplace_back();
    row.kind = kind;
    row.label = std::move(label);
    row.value = std::move(value);
    return row;
}

register_row& report_builder::number(std::string label, const register_location& at) {
    return number(std::move(label), {&at, 1});
}

register_row& report_builder::number(std::string label, std::span<const register_location> pieces) {
    uint64_t low = 0, high = 0;
    register_row& row = text(std::move(label), {});
    for (const auto& piece : pieces) {
        const uint64_t bits = source.bits(piece);
        if (piece.value_bit < 64) {
            low |= bits << piece.value_bit;
            // A piece can straddle the two words: 56 bits from value bit 56 put 8 into low and 48
            // into high. At value bit 0 nothing spills over, and a shift by 64 would be undefined.
            if (piece.value_bit) high |= bits >> (64 - piece.value_bit);
        } else {
            high |= bits << (piece.value_bit - 64);
        }
        // Pieces beyond the four places of a row still count for the value, but are not recorded.
        if (row.place_count < static_cast<int>(row.places.size()))
            row.places[static_cast<size_t>(row.place_count++)] = piece;
    }
    row.integer = numbers.integer;
    row.value = value_text(source, numbers, low, high);
    // An integer's size decides what its bits mean.
    if (row.integer && !numbers.word_size) row.place_count = 0;
    return row;
}

void report_builder::flag(int number, int width, const register_location& at) {
    register_row& row = text(format_text("%0*d", width, number), source.bits(at) ? "1" : "0");
    row.places[0] = at;
    row.place_count = 1;
}

void report_builder::shown(const char* label, const register_location* at) {
    register_row& row = text(label, source.shown());
    // Without a place the text can be read but not changed.
    if (!at) return;
    row.places[0] = *at;
    row.place_count = 1;
}

std::string with_register(std::string label, const std::string& name) {
    return name.empty() ? label : label + " (" + name + ")";
}

register_report qd_register_report(const qdq_app& app) {
    report_builder to(app);
    const int platform = to.source.platform();
    if (platform == platform_kiss || platform == platform_cricket)
        report_without_stack(to);
    else if (platform == platform_coconut)
        report_hp41(to);
    else if (platform != platform_voyager)
        report_older(to);
    else if (is_own_calculator(to.source))
        report_own(to);
    else
        report_voyager(to);
    return {to.format, std::move(to.rows)};
}
