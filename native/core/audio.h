// The beeper's sound on its way to the sound device.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

constexpr unsigned sound_rate = 44'100;  // samples a second, one channel

struct SoundDevice {
    virtual ~SoundDevice() = default;
    virtual double waiting() = 0;  // seconds of sound that it has and nobody has heard yet
    virtual bool play(std::span<const int16_t> samples) = 0;
};

// The user's, by way of PulseAudio.
std::unique_ptr<SoundDevice> open_sound_device();
// Opens and supplies a device in a thread of its own, for which nobody ever waits: a sound server
// may not answer. Silent until the device is there; playing fails when there is none.
std::unique_ptr<SoundDevice> open_sound_apart(std::unique_ptr<SoundDevice> (*open)());

// False when no sound can be heard.
bool qd_audio_start(std::unique_ptr<SoundDevice> (*open)() = open_sound_device);
void qd_audio_stop();
// To be called several times a second: keeps the device supplied, but never so much that a beep
// comes late.
void qd_audio_pump();
