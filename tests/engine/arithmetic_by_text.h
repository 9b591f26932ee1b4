// Carries out arithmetic instructions as the older processors' mnemonics say, one digit after the
// other as the hardware does it: "a - c -> c[x]", "if a >= b[w]", "shift right c[m]".
#pragma once

#include <map>
#include <tuple>

#include "engine/digits.h"
#include "machine.h"

struct arithmetic_by_text {
    std::map<std::string, std::pair<int, int>> fields;  // first and last digit by name
    std::map<std::string, uint64_t> reg = {};
    bool decimal = true;
    // In decimal mode, a digit that stays above 9 without a borrow sets the Nut's carry as well.
    bool high_digits_carry = false;
    bool carry = false;
    int first = 0, last = 0;

    void execute(std::string text) {
        const size_t open = text.find('['), close = text.find(']');
        std::tie(first, last) = fields.at(text.substr(open + 1, close - open - 1));
        text.erase(open, close - open + 1);
        std::istringstream words(text);
        std::vector<std::string> t;
        for (std::string word; words >> word;) t.push_back(word);
        carry = false;
        if (t[0] == "if")
            test(t[1], t[2], t[3]);
        else if (t[0] == "shift")
            shift(reg[t[2]], t[1] == "left");
        else if (t[1] == "exchange")
            exchange(reg[t[0]], reg[t[2]]);
        else if (t[1] == "->")
            reg[t[2]] = with_field(reg[t[2]], [&](int n) { return digit(t[0], n); });
        else
            calculate(t);
    }

private:
    int digit(const std::string& name, int n) { return name == "0" ? 0 : digit_of(reg[name], n); }

    template <class Digit>
    uint64_t with_field(uint64_t value, Digit digit_at) {
        for (int n = first; n <= last; ++n) set_digit(value, n, static_cast<unsigned>(digit_at(n)));
        return value;
    }

    // A test sets the carry when it fails.
    void test(const std::string& x, const std::string& relation, const std::string& y) {
        if (relation == ">=" && y != "1") {
            subtract(x, y, false);
            return;
        }
        bool same = true;
        for (int n = first; n <= last; ++n) same &= digit(x, n) == digit(y == "1" ? "0" : y, n);
        carry = relation == "=" ? !same : same;
    }

    void shift(uint64_t& r, bool left) {
        const uint64_t old = r;
        r = with_field(r, [&](int n) {
            const int from = left ? n - 1 : n + 1;
            return from < first || from > last ? 0 : digit_of(old, from);
        });
    }

    void exchange(uint64_t& x, uint64_t& y) {
        const uint64_t old = x;
        x = with_field(x, [&](int n) { return digit_of(y, n); });
        y = with_field(y, [&](int n) { return digit_of(old, n); });
    }

    uint64_t subtract(const std::string& x, const std::string& y, bool borrow) {
        return with_field(0, [&](int n) {
            int v = digit(x, n) - digit(y, n) - borrow;
            borrow = carry = v < 0;
            if (borrow) return v + (decimal ? 10 : 16);
            if (!decimal || !high_digits_carry || v <= 9) return v;
            carry = true;
            return v - 6;
        });
    }

    uint64_t add(const std::string& x, const std::string& y) {
        return with_field(0, [&](int n) {
            const int v = digit(x, n) + digit(y, n) + carry;
            carry = v > (decimal ? 9 : 15);
            return carry ? v - (decimal ? 10 : 16) : v;
        });
    }

    // "X + Y -> Z", "X + 1 -> Z", "X - Y - 1 -> Z" and the like.
    void calculate(const std::vector<std::string>& t) {
        const std::string y = t[2] == "1" ? "0" : t[2];
        const bool one_more = t[t.size() - 3] == "1";
        carry = one_more;
        const uint64_t result = t[1] == "-" ? subtract(t[0], y, one_more) : add(t[0], y);
        uint64_t& to = reg[t.back()];
        to = with_field(to, [&](int n) { return digit_of(result, n); });
    }
};

// Runs every word of the arithmetic class over random registers. `prepare` sets a round's mode and
// pointers, and gives what the machine has to agree with, but for A, B and C; `text_of` is what a
// word does.
template <class State, class Prepare, class Text>
void expect_arithmetic(Machine<State>& machine, int digits, Prepare prepare, Text text_of) {
    uint64_t seed = 1;
    const auto random = [&](int below) {
        seed = seed * 6364136223846793005 + 1442695040888963407;
        return static_cast<int>((seed >> 33) % static_cast<unsigned>(below));
    };
    State& r = machine.r();
    for (int round = 0; round < 64; ++round)
        for (int word = 2; word < 0x400; word += 4) {
            const int radix = round % 2 ? 10 : 16;
            for (uint64_t* reg : {&r.a, &r.b, &r.c})
                for (int n = 0; n < digits; ++n)
                    set_digit(*reg, n, static_cast<unsigned>(random(random(3) ? radix : 1)));
            r.carry = random(2);
            arithmetic_by_text expected = prepare(r, round, random);
            expected.reg = {{"a", r.a}, {"b", r.b}, {"c", r.c}};
            const std::string text = text_of(word);
            expected.execute(text);
            machine.run({word});
            ASSERT_EQ(r.a, expected.reg["a"]) << text;
            ASSERT_EQ(r.b, expected.reg["b"]) << text;
            ASSERT_EQ(r.c, expected.reg["c"]) << text;
            ASSERT_EQ(r.carry, expected.carry) << text;
        }
}

// The older processors' fields, with the pointer at a random digit.
template <class State, class Random>
arithmetic_by_text with_pointer(State& r, int digits, Random random) {
    const int last = digits - 1, p = random(digits);
    r.p = static_cast<uint8_t>(p);
    return {.fields = {{"p", {p, p}},
                       {"m", {3, last - 1}},
                       {"x", {0, 2}},
                       {"w", {0, last}},
                       {"wp", {0, p}},
                       {"ms", {3, last}},
                       {"xs", {2, 2}},
                       {"s", {last, last}}}};
}
