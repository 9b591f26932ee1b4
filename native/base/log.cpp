#include "base/log.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>

namespace {
void say(const char* prefix, const char* format, va_list args) {
    std::fputs(prefix, stderr);
    std::vfprintf(stderr, format, args);
}
}  // namespace

void warning(const char* format, ...) {
    va_list args;
    va_start(args, format);
    say("warning: ", format, args);
    va_end(args);
}

void fatal(int status, const char* format, ...) {
    va_list args;
    va_start(args, format);
    say("fatal error: ", format, args);
    va_end(args);
    std::exit(status);
}
