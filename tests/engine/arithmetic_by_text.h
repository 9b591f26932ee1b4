// Carries out arithmetic instructions as their mnemonics say, one digit after the other as the
// hardware does: "a - c -> c[x]", "if a >= b[w]", "shift right c[m]".
#pragma once

#include <map>
#include <sstream>
#include <string>
#include <tuple>
#include <vector>

#include "engine/digits.h"

struct arithmetic_by_text {
    std::map<std::string, std::pair<int, int>> fields;  // first and last digit by name
    std::map<std::string, uint64_t> reg;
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
        else
            calculate(t);
    }

    int digit(const std::string& name, int n) { return name == "0" ? 0 : digit_of(reg[name], n); }

    void test(const std::string& x, const std::string& relation, const std::string& y) {
        if (relation == ">=" && y != "1") {
            for (int n = first; n <= last; ++n) carry = digit(x, n) - digit(y, n) - carry < 0;
            return;
        }
        bool zero = true;
        for (int n = first; n <= last; ++n) zero &= digit(x, n) == 0;
        carry = relation == "=" ? !zero : zero;
    }

    void shift(uint64_t& r, bool left) {
        for (int n = 0; n < last - first; ++n) {
            const int to = left ? last - n : first + n;
            set_digit(r, to, static_cast<unsigned>(digit_of(r, left ? to - 1 : to + 1)));
        }
        set_digit(r, left ? first : last, 0);
    }

    void exchange(uint64_t& x, uint64_t& y) {
        for (int n = first; n <= last; ++n) {
            const auto digit = static_cast<unsigned>(digit_of(x, n));
            set_digit(x, n, static_cast<unsigned>(digit_of(y, n)));
            set_digit(y, n, digit);
        }
    }

    // X -> Z, or X + Y -> Z, or X - Y - 1 -> Z and the like.
    void calculate(const std::vector<std::string>& t) {
        const bool plain = t[1] == "->", minus = t[1] == "-";
        const std::string y = plain || t[2] == "1" ? "0" : t[2];
        carry = t[t.size() - 3] == "1";
        uint64_t result = reg[t.back()];
        for (int n = first; n <= last; ++n) {
            int v =
                minus ? digit(t[0], n) - digit(y, n) - carry : digit(t[0], n) + digit(y, n) + carry;
            if (!plain) {
                carry = minus ? v < 0 : v > 9;
                if (carry) v += minus ? 10 : -10;
            }
            set_digit(result, n, static_cast<unsigned>(v));
        }
        reg[t.back()] = result;
    }
};
