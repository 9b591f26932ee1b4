// Sums, differences, products and quotients of numbers and names.
#pragma once

#include <map>
#include <string>

using symbol_table = std::map<std::string, int>;

bool is_name(const std::string& text);

// Sets `error` when the text is no expression or names something unknown.
int evaluate(const std::string& text, const symbol_table&, std::string& error);
