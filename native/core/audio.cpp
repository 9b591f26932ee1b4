/*
 * Keeps one sound device in the settings, shared by all open calculators, and feeds it blocks
 * rendered from the beeper.
 */
#include "core/audio.h"

#include <array>

#include "core/settings.h"
#include "engine/beeper.h"

namespace {
constexpr double enough = 0.07;  // seconds
constexpr size_t block = 512;    // samples
constexpr int most_blocks = 4;   // at a time
}  // namespace

bool qd_audio_start(std::unique_ptr<SoundDevice> (*open)()) {
    auto& device = settings().sound;
    if (!device) device = open();
    if (!device) return false;
    qd_audio_mute(false);
    return true;
}

void qd_audio_stop() {
    if (!settings().sound) return;
    qd_audio_silence();
    settings().sound.reset();
}

// A block lasts 512 / 44,100 s, about 12 ms, so one call adds at most 46 ms. A device that fails
// to play is dropped, and later calls do nothing until qd_audio_start opens another.
void qd_audio_pump() {
    auto& device = settings().sound;
    for (int n = 0; device && n < most_blocks && device->waiting() < enough; ++n) {
        std::array<int16_t, block> samples;
        qd_audio_render(samples, sound_rate);
        if (!device->play(samples)) device.reset();
    }
}
