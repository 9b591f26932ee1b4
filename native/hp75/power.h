// Starting the HP-75: with everything forgotten, or from off with its memory as it was.
#pragma once

#include "hp75/machine.h"

void hp75_cold_start(hp75_machine&);
void hp75_wake(hp75_machine&);
