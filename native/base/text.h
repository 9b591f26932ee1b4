// Text and numbers, independent of the locale that the window layer sets.
#pragma once

#include <cstdarg>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// printf into a string, always with a point as decimal separator.
[[gnu::format(printf, 1, 2)]] std::string format_text(const char* format, ...);
[[gnu::format(printf, 1, 0)]] std::string format_list(const char* format, std::va_list args);

// The whole text as a number: what strtod reads in the C locale, and nothing after it.
std::optional<double> parse_number(std::string_view text);

// The whole text as an integer: decimal, 0x hexadecimal or 0 octal for base 0; a sign is allowed.
std::optional<int64_t> parse_integer(std::string_view text, int base = 0);

std::string_view trim(std::string_view text);
bool equal_ignoring_case(std::string_view a, std::string_view b);
std::string upper_case(std::string_view text);  // of its ASCII letters, in every locale
char upper_case(char c);
std::string lower_case(std::string_view text);

// The longest start of the text that fits into `bytes` without cutting a UTF-8 character.
std::string_view cut_at_character(std::string_view text, size_t bytes);

// How many characters a UTF-8 text has, counting a letter and its accent apart.
size_t character_count(std::string_view text);

// For messages: control bytes of a file become "?" before they reach a terminal or a window.
std::string printable(std::string_view text);
