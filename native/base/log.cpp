/*
 * Writes printf-style messages to standard error, and other reports once per text.
 */
#include "base/log.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <set>
#include <string>

namespace {
// Adds no line break; the format has to bring it.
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

void report_once(std::FILE* to, const std::string& text) {
    static std::mutex lock;
    static std::set<std::string> said;
    const std::lock_guard guard(lock);
    // The stream is not compared: a text said on one is held back on another.
    if (said.insert(text).second) std::fputs(text.c_str(), to);
}

void fatal(int status, const char* format, ...) {
    va_list args;
    va_start(args, format);
    say("fatal error: ", format, args);
    va_end(args);
    std::exit(status);
}
