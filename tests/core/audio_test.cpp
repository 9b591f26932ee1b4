/*
 * Drives the beeper through the audio pump into a recording device, and checks how much is sent,
 * when sending pauses and when the device is closed. Starting takes a factory for the device, each
 * pump asks how much is still waiting and sends blocks of 512 samples, and stopping destroys the
 * device. The device's state is static, so it can be read after that.
 */
#include "core/audio.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "engine/beeper.h"

namespace {
// A sound device that writes down what it plays, and has it heard at once or never.
struct Recorder : SoundDevice {
    static inline std::vector<int16_t> heard;
    static inline double backlog;  // seconds for each second that it gets
    static inline bool broken;
    static inline int open;

    Recorder() { ++open; }
    ~Recorder() override { --open; }
    double waiting() override { return backlog * static_cast<double>(heard.size()) / sound_rate; }
    bool play(std::span<const int16_t> samples) override {
        heard.insert(heard.end(), samples.begin(), samples.end());
        // The samples are kept even when failure is reported, which is why the last test still
        // finds one block.
        return !broken;
    }
};

// Resets the static state, so each start with it begins with an empty recording.
std::unique_ptr<SoundDevice> recorder() {
    Recorder::heard.clear();
    Recorder::backlog = 0;
    Recorder::broken = false;
    return std::make_unique<Recorder>();
}
std::unique_ptr<SoundDevice> no_device() { return nullptr; }

TEST(Audio, PlaysTheBeeper) {
    ASSERT_TRUE(qd_audio_start(recorder));
    ASSERT_TRUE(qd_audio_start(no_device)) << "it is open already";
    EXPECT_EQ(Recorder::open, 1);
    // The tone fills 4410 samples, a tenth of a second, so a wave of 441 Hz is 100 samples long
    // and half of one is 50.
    synth_sound(441, 0.5f, 0.1f);
    for (int n = 0; n < 5; ++n) qd_audio_pump();
    const auto& heard = Recorder::heard;
    ASSERT_GE(heard.size(), 4410u);
    EXPECT_LE(heard.size(), 5u * 4 * 512);
    EXPECT_EQ(std::count(heard.begin(), heard.end(), 0),
              static_cast<ptrdiff_t>(heard.size()) - 4410)
        << "a tenth of a second, then silence";
    EXPECT_EQ(heard[0], -heard[50]) << "half a wave later";
    qd_audio_stop();
    EXPECT_EQ(Recorder::open, 0);
}

TEST(Audio, SendsNoMoreThanIsDue) {
    ASSERT_TRUE(qd_audio_start(recorder));
    Recorder::backlog = 1;
    for (int n = 0; n < 20; ++n) qd_audio_pump();
    EXPECT_GE(Recorder::heard.size(), sound_rate * 7 / 100);
    // Sending stops once 0.07 seconds are waiting, and the last block may overshoot by less than
    // its length.
    EXPECT_LT(Recorder::heard.size(), sound_rate * 7 / 100 + 512);
    qd_audio_stop();
}

TEST(Audio, IsSilentWithoutADevice) {
    EXPECT_FALSE(qd_audio_start(no_device));
    qd_audio_pump();
    qd_audio_stop();
    ASSERT_TRUE(qd_audio_start(recorder));
    Recorder::broken = true;
    qd_audio_pump();
    EXPECT_EQ(Recorder::open, 0) << "it went away";
    qd_audio_pump();
    EXPECT_EQ(Recorder::heard.size(), 512u);
}
}  // namespace
