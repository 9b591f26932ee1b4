// The beeper's sound.
#pragma once

// True when the sound device is open; without one the program is silent.
bool qdq_audio_start();
void qdq_audio_stop();
// To be called with every tick.
void qdq_audio_pump();
