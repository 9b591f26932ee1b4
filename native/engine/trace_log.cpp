// The text that a trace gathers until it is sent.
#include <cstdarg>
#include <cstdio>

#include "engine/debug.h"

void log_printf(sim_handle& sim, const char* format, ...) {
    va_list args, again;
    va_start(args, format);
    va_copy(again, args);
    const int length = std::vsnprintf(nullptr, 0, format, args);
    if (length > 0) {
        const size_t used = sim.log_text.size();
        // One more for the terminator that vsnprintf writes.
        sim.log_text.resize(used + static_cast<size_t>(length) + 1);
        std::vsnprintf(&sim.log_text[used], static_cast<size_t>(length) + 1, format, again);
        sim.log_text.pop_back();
    }
    va_end(again);
    va_end(args);
}

void log_send(sim_handle& sim) {
    if (sim.on_trace) sim.on_trace(sim.log_text);
    sim.log_text.clear();
}

void log_register(sim_handle& sim, const char* label, uint64_t value) {
    log_printf(sim, "%s%014llx\n", label, static_cast<unsigned long long>(value));
    log_send(sim);
}
