// Texts as words, for rooms whose tables and files are made of them.
#pragma once

#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <vector>

std::vector<std::string_view> words(std::string_view text, std::string_view separators = " ");
bool has_word(std::string_view text, std::string_view word);
std::string join(const std::vector<std::string>& parts, std::string_view between = " ");

bool begins(std::string_view text, std::string_view word);  // in capitals or not
bool starts_with_any(std::string_view text, std::initializer_list<std::string_view> starts);

// What is written in one way here and in another there.
struct Spelling {
    std::string_view written, read;
};
// At each place, the first spelling that fits is read.
std::string respelled(std::string_view text, std::span<const Spelling> table);

bool is_digit(char c);
bool is_blank(char c);                   // or a line end
bool all_digits(std::string_view text);  // and at least one
