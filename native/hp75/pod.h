// The Expansion Pod: 32 or 64 KB of memory, which the HP-75 reaches through four pointers.
#pragma once

#include "hp75/machine.h"

// 0, 32 or 64 KB, which are empty then.
void hp75_set_pod(hp75_machine&, int kb);
// The Pod's registers, 0 to 15; without a Pod nobody takes what is written.
void hp75_pod_write(hp75_machine&, int number, uint64_t value, int bytes);
uint64_t hp75_pod_read(hp75_machine&, int number, int bytes);
