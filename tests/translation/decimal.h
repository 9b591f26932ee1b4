// Numbers as the calculators keep them: ten digits and an exponent of two.
#pragma once

#include <compare>
#include <cstdint>
#include <string>

class decimal {
public:
    decimal() = default;
    decimal(int whole) : decimal(made(whole, 0)) {}  // NOLINT: as numbers do
    static decimal of(long double value);            // 0 for what is not a number
    static decimal made(__int128 digits, int exponent);

    long double value() const;
    std::string text() const;
    bool zero() const { return mantissa == 0; }

    decimal operator-() const { return made(-static_cast<__int128>(mantissa), exponent - 9); }
    friend decimal operator+(decimal a, decimal b);
    friend decimal operator-(decimal a, decimal b) { return a + -b; }
    friend decimal operator*(decimal a, decimal b);
    friend decimal operator/(decimal a, decimal b);  // by anything but zero
    friend std::strong_ordering operator<=>(decimal a, decimal b);
    friend bool operator==(decimal a, decimal b) = default;

    decimal whole() const;                  // towards zero
    decimal rounded(int places) const;      // as FIX shows it
    decimal significant(int digits) const;  // as SCI and ENG do

private:
    int64_t mantissa = 0;  // 0, or ten digits with a sign
    int exponent = 0;
};

// Equal to nine digits, as far as functions are computed in different ways.
bool nearly_equal(decimal a, decimal b);
