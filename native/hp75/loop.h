// The HP-75's own HP-IL loop.
#pragma once

#include "hp75/machine.h"

// After any device has come or gone.
void hp75_rebuild_loop(hp75_machine&);

// Switches devices on and off and gives them their files. One that stays on goes on as it is.
void hp75_apply_devices(hp75_machine&, const hp75_device_settings&);

// The program's own drive, with an image that the HP-75 can only read; none takes it away. False
// while the loop leads to other machines.
bool hp75_set_loader(hp75_machine&, const std::optional<std::string>& image);

// How ASSIGN IO would name the devices, in the order of the loop: ":TV,:D1".
std::string hp75_loop_names(const hp75_machine&);
