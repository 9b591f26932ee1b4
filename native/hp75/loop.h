// The devices on the HP-75's own HP-IL loop.
#pragma once

#include "hp75/machine.h"

// After any of them has come or gone.
void hp75_rebuild_loop(hp75_machine&);
