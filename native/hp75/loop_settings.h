// Which devices an open HP-75 has on its loop, and whose files they are. A file that is written
// belongs to one window at a time.
#pragma once

#include "hp75/devices.h"

struct qdq_app;
struct sim_handle;

// For calculators that are opened from now on.
void hp75_set_device_defaults(const hp75_device_settings&);
// Of the open calculator; without one, the defaults.
const hp75_device_settings& hp75_device_settings_of(const qdq_app*);
void hp75_set_devices(qdq_app&, const hp75_device_settings&);  // which become the defaults, too

// Devices that the calculator goes without, for another window has their files.
struct hp75_refused_devices {
    std::array<bool, 2> drives{};
    bool doslink = false;
};
hp75_refused_devices hp75_refused(const qdq_app&);

void hp75_restart_doslink(qdq_app&);               // both of its files begin again
void hp75_write_doslink(qdq_app&, double);         // now and then, what waits for room on the disk
std::string hp75_doslink_trouble(const qdq_app&);  // in words for the user, or nothing

// The calculator has got a machine.
void hp75_devices_bound(qdq_app&, sim_handle* before);
