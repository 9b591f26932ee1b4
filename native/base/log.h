// One-line diagnostics on the standard error stream.
#pragma once

#include <cstdio>
#include <string>

[[gnu::format(printf, 1, 2)]] void warning(const char* format, ...);

// The same text only once: what firmware does wrong it does again and again, and so do its copies.
void report_once(std::FILE* to, const std::string& text);

// Ends the program: status 2 for exhausted memory and missing files, 3 for internal errors.
[[noreturn, gnu::format(printf, 2, 3)]] void fatal(int status, const char* format, ...);
