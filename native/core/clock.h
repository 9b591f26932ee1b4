// How host time becomes word cycles.
#pragma once

#include <cstdint>

struct qdq_app;

struct Clock {
    double speed = 1;          // times as fast as the real machine
    double owed = 0;           // seconds that did not make up a whole cycle yet
    uint64_t cycles = 0;       // that the calculator was given, awake or asleep
    double still_seconds = 0;  // for how long nothing has happened in it
};

// Runs the calculator for this much host time. A slow host drops what does not fit into a tick.
void qd_tick(qdq_app& app, double seconds);

// The calculator sleeps, and only an input or its own clock will change that.
bool qd_idle(const qdq_app& app);
