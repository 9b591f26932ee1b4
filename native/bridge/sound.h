// The beeper's sound.
#pragma once

// Returns at once: the sound device opens by and by. Without one the program is silent.
bool qdq_audio_start();
void qdq_audio_stop();
// To be called with every tick.
void qdq_audio_pump();
