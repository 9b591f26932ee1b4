// The Capricorn processor: 8 bits wide, with operands of one to eight bytes in binary and decimal.
#pragma once

#include "hp75/machine.h"

// Executes up to `count` instructions and returns how many. Ends early when one of them puts the
// machine to sleep, or sends a frame that has to come back from a loop outside.
int capricorn_execute(hp75_machine&, int count);

// Saves the program counter on the return stack and goes on where the vector says.
void capricorn_interrupt(hp75_machine&, uint16_t vector);
