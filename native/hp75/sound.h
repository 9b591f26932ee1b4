// The beeper. The operating system makes a tone by switching the speaker's line by hand; its
// routines are recognised by where they stand, and the host plays what they mean.
#pragma once

#include "hp75/machine.h"

// The program accesses the clock's registers, where the speaker's line is. Call before it does.
void hp75_speaker_write(hp75_machine&, uint8_t comparator_status);
void hp75_speaker_read(hp75_machine&);

void hp75_end_siren(hp75_machine&);  // when the routine has stopped playing it;
                                     // call now and then
void hp75_silence(hp75_machine&);
