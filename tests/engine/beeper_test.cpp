// What the beeper plays, sample by sample.
#include "engine/beeper.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace {

// Samples until the sound ends, in buffers of an awkward size.
std::vector<int16_t> play(size_t count, unsigned rate = 44100) {
    // The last buffer may be shorter: 22050 samples are 22 buffers of 1000 and one of 50.
    std::vector<int16_t> all(count);
    for (size_t at = 0; at < count; at += 1000)
        qd_audio_render(std::span(all).subspan(at, std::min<size_t>(1000, count - at)), rate);
    return all;
}

// The length up to the last sample that is not 0, so silence within a sound counts: 5, 0, 7, 0, 0
// gives 3. All zeros, or no samples, give 0.
size_t sounding(const std::vector<int16_t>& samples) {
    const auto last = std::find_if(samples.rbegin(), samples.rend(), [](int s) { return s != 0; });
    return static_cast<size_t>(samples.rend() - last);
}

class Beeper : public testing::Test {
protected:
    // The beeper is shared by all tests, so each starts by ending the sound and the muting of the
    // one before. One sample is also rendered at 44100, as the rate may last have been 22050.
    void SetUp() override {
        qd_audio_silence();
        qd_audio_mute(false);
        play(1);
    }
};

// At 44100 samples a second a wave of 441 Hz takes 100, fifty up and fifty down. Half of the
// largest sample, 32767, is cut to 16383. Sample 1050 is the 50th after ten waves, in the second
// buffer, so it is low.
TEST_F(Beeper, a_tone_lasts_its_time) {
    const int id = synth_sound(441, 0.5f, 1);
    const auto samples = play(50000);
    EXPECT_EQ(sounding(samples), 44100u);
    EXPECT_EQ(std::count(samples.begin(), samples.begin() + 44100, 0), 0);
    EXPECT_EQ(samples[0], 16383);
    EXPECT_EQ(samples[49], 16383);
    EXPECT_EQ(samples[50], -16383);
    EXPECT_EQ(samples[100], 16383) << "one wave in a hundred samples, across buffers";
    EXPECT_EQ(samples[1050], -16383);
    EXPECT_FALSE(stop_sound(id)) << "it is over";
}

// A time of 0 lasts until the sound is stopped. Each refused call gives -1, and the first tone
// must still fill 2000 samples afterwards and answer to its own id.
TEST_F(Beeper, what_cannot_be_played_leaves_the_sound_alone) {
    const int id = synth_sound(440, 1, 0);
    EXPECT_EQ(synth_sound(12000, 1, 0), -1);
    EXPECT_EQ(synth_sound(0, 1, 0), -1);
    EXPECT_EQ(synth_sound(440, 1.01f, 0), -1);
    EXPECT_EQ(synth_sound(440, 1, 41), -1);
    EXPECT_EQ(qd_audio_hp75_tone(1, 12000), -1);
    EXPECT_EQ(qd_audio_hp75_siren(0), -1);
    EXPECT_EQ(qd_audio_hp75_siren(2049), -1);
    EXPECT_EQ(sounding(play(2000)), 2000u);
    EXPECT_TRUE(stop_sound(id));
    EXPECT_EQ(sounding(play(2000)), 0u);
}

// A thousandth of a second would be 44 samples; it is stretched to 441.
TEST_F(Beeper, the_shortest_tone_is_a_centisecond) {
    synth_sound(440, 1, 0.001f);
    EXPECT_EQ(sounding(play(2000)), 441u);
}

// Half of the second is played at 44100. The other half is 11025 samples at 22050, so the time
// left is converted and not the number of samples kept.
TEST_F(Beeper, a_new_rate_keeps_the_time_that_is_left) {
    synth_sound(440, 1, 1);
    play(22050);
    EXPECT_EQ(sounding(play(50000, 22050)), 11025u);
}

TEST_F(Beeper, a_newer_sound_is_not_stopped_by_the_older_ones_owner) {
    const int old = synth_sound(440, 1, 0);
    const int newer = synth_sound(880, 1, 0);
    EXPECT_FALSE(stop_sound(old));
    EXPECT_EQ(sounding(play(100)), 100u);
    EXPECT_TRUE(stop_sound(newer));
}

// Time runs on while muted: of 22050 samples 20000 pass unheard and 2050 remain.
TEST_F(Beeper, muted_sounds_end_on_time) {
    synth_sound(440, 1, 0.5f);
    qd_audio_mute(true);
    EXPECT_EQ(sounding(play(20000)), 0u);
    qd_audio_mute(false);
    EXPECT_EQ(sounding(play(20000)), 2050u);
    // The answer is whether the setting changed: true at first, false for the repeat, true when
    // beeps are allowed again. SetUp does not allow them, so the test has to do so before it ends.
    EXPECT_TRUE(qd_audio_allow_beep(false));
    EXPECT_FALSE(qd_audio_allow_beep(false));
    synth_sound(440, 1, 0);
    EXPECT_EQ(sounding(play(100)), 0u);
    EXPECT_TRUE(qd_audio_allow_beep(true));
}

// Sound 16384 gets the id of the first, so a round is 16383 long, and the whole of it is searched
// for 0.
TEST_F(Beeper, ids_go_round_without_0) {
    std::vector<int> ids;
    for (int n = 0; n < 16384; ++n) ids.push_back(synth_sound(440, 1, 0));
    EXPECT_EQ(ids.front(), ids[16383]);
    EXPECT_EQ(std::count(ids.begin(), ids.end(), 0), 0);
}

// 8192 ticks last 22050 samples, half a second, which makes 16384 ticks a second.
TEST_F(Beeper, hp75_tone_counts_in_its_own_clock) {
    qd_audio_hp75_tone(8192, 1000);
    const auto samples = play(50000);
    EXPECT_EQ(sounding(samples), 22050u);
    EXPECT_EQ(samples[0], 3276);
}

// The numbers fit half waves of 154 + 12n ticks, with n counting down to 0. One alone is 154 /
// 13.87, rounded up to 12 samples. Of 256 the first has 154 + 12 * 255 = 3214 ticks, and the mean
// is about 154 + 6 * 255, which gives some 31085 samples in all.
TEST_F(Beeper, hp75_siren_rises) {
    qd_audio_hp75_siren(1);
    const auto one = play(100);
    EXPECT_EQ(std::count(one.begin(), one.end(), -3276), 12);
    EXPECT_EQ(sounding(one), 12u);

    qd_audio_hp75_siren(256);
    const auto all = play(100000);
    const auto first_change = std::find(all.begin(), all.end(), -3276) - all.begin();
    EXPECT_EQ(first_change, 232) << "3214 ticks of 13.87 a sample";
    EXPECT_NEAR(static_cast<double>(sounding(all)), 256 * (154 + 1.0 / 6 + 255 * 6) / 13.87, 10);
}

}  // namespace
