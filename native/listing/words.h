// Texts as words, for a room whose tables and files are made of them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

std::vector<std::string_view> words(std::string_view text, std::string_view separators = " ");
bool has_word(std::string_view text, std::string_view word);
std::string join(const std::vector<std::string>& parts, std::string_view between = " ");

bool is_digit(char c);
bool all_digits(std::string_view text);  // and at least one
