// How host time becomes word cycles, and how the calculator's own clock keeps step with the host's.
#pragma once

#include <array>
#include <cstdint>

struct qdq_app;

struct Clock {
    double speed = 1;          // times as fast as the real machine; 0: as fast as possible
    double owed = 0;           // seconds that did not make up a whole cycle yet
    uint64_t cycles = 0;       // that the calculator was given, awake or asleep
    bool asleep = false;       // in the last of them
    double still_seconds = 0;  // for how long nothing has happened in it
    int64_t host_clock = 0;    // as last told to the clock chip, in microseconds; 0: not yet
};

struct Speed {
    double factor;
    const char* label;
};
constexpr std::array<Speed, 7> speeds{{
    {0.25, "0.25x"},
    {0.5, "0.5x"},
    {1, "1x (normal)"},
    {2, "2x"},
    {4, "4x"},
    {8, "8x"},
    {0, "Maximum (as fast as possible)"},
}};
constexpr int default_speed = 2;

// Runs the calculator for this much host time. A slow host drops what does not fit into a tick.
void qd_tick(qdq_app& app, double seconds);

// Runs it for so many word cycles at once, however long the host takes.
void qd_run(qdq_app& app, uint64_t cycles);

// The calculator sleeps, and only an input or its own clock will change that.
bool qd_idle(const qdq_app& app);

// Stops a running calculator, after letting go of its keys, or resumes it; true when it was
// running.
bool qd_pause(qdq_app& app);

// 0 or 0.1 to 16. False for another factor, which changes nothing.
bool qd_set_speed(qdq_app& app, double factor);
