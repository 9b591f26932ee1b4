// One-line diagnostics on the standard error stream.
#pragma once

[[gnu::format(printf, 1, 2)]] void warning(const char* format, ...);

// Ends the program: status 2 for exhausted memory and missing files, 3 for internal errors.
[[noreturn, gnu::format(printf, 2, 3)]] void fatal(int status, const char* format, ...);
