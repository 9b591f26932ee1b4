/*
 * Evaluates arithmetic text by recursive descent while it reads, without building a tree. A sum
 * asks for products and a product for operands, so 2+3*4 gives 14, and brackets lead from an
 * operand back to a sum. The position in the text and the caller's error string are shared by
 * these steps. A failure moves the position to the end, where the loops find no further sign and
 * the calls unwind.
 */
#include "expression.h"

#include <cctype>
#include <cstdint>

#include "base/text.h"

namespace {

bool is_name_character(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; }

struct parser {
    const std::string& text;
    const symbol_table& symbols;
    std::string& error;
    size_t at = 0;

    char peek() {
        while (at < text.size() && text[at] == ' ') ++at;
        return at < text.size() ? text[at] : '\0';
    }

    // Keeps the first reason only, since callers further up may fail again while they unwind. The
    // 0 is a placeholder that lets the arithmetic go on.
    int64_t fail(const std::string& why) {
        if (error.empty()) error = why;
        at = text.size();
        return 0;
    }

    int64_t fail_expression() { return fail("\"" + text + "\" is no expression"); }

    int64_t operand() {
        if (peek() == '-') {
            ++at;
            // Binds tighter than the other signs: -7/2 is (-7)/2, which C++ rounds towards zero to
            // -3.
            return -operand();
        }
        if (peek() == '(') {
            ++at;
            const int64_t value = sum();
            if (peek() != ')') return fail_expression();
            ++at;
            return value;
        }
        const size_t start = at;
        // A $ marks a hexadecimal number. No name can contain one, so $1F is not looked up as a
        // symbol.
        if (peek() == '$') ++at;
        while (at < text.size() && is_name_character(text[at])) ++at;
        const std::string item = text.substr(start, at - start);
        if (is_name(item)) {
            const auto found = symbols.find(item);
            return found != symbols.end() ? found->second : fail("\"" + item + "\" is not defined");
        }
        const auto number =
            item[0] == '$' ? parse_integer(item.substr(1), 16) : parse_integer(item);
        // The sign is not part of the number, so -2147483648 is refused here, while -2147483647-1
        // is accepted.
        if (!number || *number > INT32_MAX) return fail("\"" + text + "\" is no number");
        return *number;
    }

    int64_t product() {
        int64_t value = operand();
        while (peek() == '*' || peek() == '/') {
            const char sign = text[at++];
            const int64_t by = operand();
            if (sign == '/' && by == 0) return fail("division by zero");
            value = sign == '*' ? value * by : value / by;
            // Checked after each step, so that a long chain of factors cannot outgrow 64 bits.
            if (value > INT32_MAX || value < INT32_MIN) return fail("the number is too large");
        }
        return value;
    }

    int64_t sum() {
        int64_t value = product();
        while (peek() == '+' || peek() == '-') {
            const char sign = text[at++];
            const int64_t more = product();
            value += sign == '+' ? more : -more;
        }
        return value;
    }

    int64_t whole() {
        const int64_t value = sum();
        return peek() == '\0' ? value : fail_expression();
    }
};

}  // namespace

bool is_name(const std::string& text) {
    if (text.empty() || std::isdigit(static_cast<unsigned char>(text[0]))) return false;
    for (const char c : text)
        if (!is_name_character(c)) return false;
    return true;
}

// `error` has to be empty on entry: an old message would be kept and make the result 0.
int evaluate(const std::string& text, const symbol_table& symbols, std::string& error) {
    const int64_t value = parser{text, symbols, error}.whole();
    if (value > INT32_MAX || value < INT32_MIN) error = "the number is too large";
    return error.empty() ? static_cast<int>(value) : 0;
}
