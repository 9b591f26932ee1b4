// How time passes for the calculators.
#pragma once

#include <string>

struct qdq_app;

bool qdq_paused(const qdq_app*);
// Stops a running calculator, or resumes it; true when it was running.
bool qdq_pause(qdq_app*);

// The speeds that a menu offers, as factors; 0 is as fast as possible.
int qdq_speed_count();
int qdq_speed_default();
double qdq_speed_value(int index);  // 1 outside the table
std::string qdq_speed_label(int index);
// Also any other factor from 0.1 to 16. What is refused changes nothing.
void qdq_set_speed(qdq_app*, double factor);

// The clocks of all calculators follow the computer's, or run as fast as the calculators do.
void qdq_set_host_clock(bool follow);
