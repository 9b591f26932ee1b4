// Keys from the host, and the events that the HP-75 interrupts its program for.
#pragma once

#include "hp75/machine.h"

// A character for the operating system, from 1 on.
void hp75_key(hp75_machine&, int code);
// Takes back the last one that was typed, if it was `code` and the program has not had it yet.
void hp75_take_back(hp75_machine&, int code);
void hp75_phys_key(hp75_machine&, int number, bool shift, bool control);

// The key of a character, or of one of the codes from 128 on; 0: none.
int hp75_key_of(int code);

// Hands over the next thing that has happened, if the program is ready for it, and tells whether
// the processor runs now.
bool hp75_deliver_event(hp75_machine&);
