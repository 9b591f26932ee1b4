// A register's value as the calculator's own display would show it.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "engine/sim.h"

// Kinds 0 to 4 are the Voyagers HP-10C, 11C, 12C, 15C and 16C. Other calculators show numbers like
// one of them: the financial ones like the 12C, the rest like the 11C.
enum qd_y_kind { y_10c, y_11c, y_12c, y_15c, y_16c };
// None for other models than these five, with what a maker adds to their names.
std::optional<qd_y_kind> qd_y_kind_of(std::string_view model);
enum class qd_y_mode { fix, sci, eng };
enum class qd_y_complement { none, ones, twos };

struct qd_y_format {
    qd_y_kind kind = y_11c;
    qd_y_mode mode = qd_y_mode::fix;
    int digits = 4;
    bool comma = false;  // as radix mark; the point then separates groups
    // Integers of the HP-16C.
    bool integer = false;
    qd_y_complement complement = qd_y_complement::twos;
    int radix = 0;                            // HEX, DEC, OCT, BIN
    int word_size = 0;                        // 1 to 128 bits; 0: unknown
    bool entry = false;                       // status bit 0: a number is being keyed in
    int matrix_rows = 0, matrix_columns = 0;  // of the matrix that an HP-15C's value names
};

// What a Voyager shows its numbers with. It is read off its display and X, for every firmware keeps
// its modes elsewhere; nothing while the display shows no number.
std::optional<qd_y_format> qd_stack_y_read(sim_handle& sim);
// The same for an HP-41, from its flags.
std::optional<qd_y_format> qd_hp41_y_format(sim_handle& sim);

struct qd_y_place {
    uint8_t code = y_blank;  // 0 to 9, or one of these
    uint8_t mark = 0;        // beside it: 1 a point, 2 a comma
    static constexpr uint8_t y_minus = 10, y_blank = 11, y_upper_a = 13, y_lower_a = 39;
    bool operator==(const qd_y_place&) const = default;
};
using qd_y_places = std::array<qd_y_place, 11>;  // a sign and ten digits

// `high` has the bits from 64 on of a wide integer.
qd_y_places qd_y_line(const qd_y_format& format, uint64_t value, uint64_t high = 0);
std::string qd_y_text(const qd_y_places& places);
char qd_y_character(const qd_y_place& place);

struct qd_y_real {
    bool negative = false;
    uint64_t mantissa = 0;  // ten digits, the first of them before the point; 0 or a leading 1 to 9
    int exponent = 0;
    bool operator==(const qd_y_real&) const = default;
};
// Nothing for a register that holds no number.
std::optional<qd_y_real> qd_y_real_from_register(uint64_t value);
// To this many significant digits, half up. Below one digit, zero is left.
void qd_y_round(qd_y_real& real, int digits);

// In the format's radix, word size and complement mode, with the radix's letter. A window shows
// eight digits, and a point on the side where there are more; -1 shows all.
std::string qd_y_integer_text(const qd_y_format& format, uint64_t value, uint64_t high,
                              int window = -1);
