// The one beeper of the program: calculators start and stop sounds, the sound output pulls samples.
// All of it may be called from any thread; only one renders.
#pragma once

#include <cstdint>
#include <span>

// A square wave; the id of the sound, or -1 when a value is out of range. Duration 0: until
// stopped.
int synth_sound(float frequency, float amplitude, float duration);
int qd_audio_hp75_tone(uint32_t duration, float frequency);  // duration in 1/16384 s
int qd_audio_hp75_siren(int half_waves);
bool stop_sound(int id);  // only if it still is the current one
void qd_audio_silence();
void qd_audio_mute(bool on);
bool qd_audio_allow_beep(bool allow);  // whether that changed anything
uint32_t qd_audio_events();            // changes with every new sound
void qd_audio_render(std::span<int16_t> samples, unsigned rate);
