// The beeper's way to a sound device that answers when it likes.
#include <gtest/gtest.h>

#include <semaphore>
#include <thread>
#include <vector>

#include "core/audio.h"

namespace {

// Not silent, so that a sample of 0 can mark the end.
const std::vector<int16_t> beep(sound_rate, 1);
// The device takes one permit from answers to open and one for each play(). A permit in closed
// tells the test that heard may be read.
std::counting_semaphore<> answers{0}, closed{0};
std::vector<int16_t> heard;  // of the device's thread, until it has closed it

struct SlowDevice : SoundDevice {
    ~SlowDevice() override { closed.release(); }
    double waiting() override { return 0; }
    bool play(std::span<const int16_t> samples) override {
        answers.acquire();
        heard.insert(heard.end(), samples.begin(), samples.end());
        return heard.back() != 0;
    }
};
std::unique_ptr<SoundDevice> open_slowly() {
    answers.acquire();
    heard.clear();
    return std::make_unique<SlowDevice>();
}

TEST(Sound, KeepsNobodyWaiting) {
    // No permit is there yet, so opening hangs. Playing, asking and dropping the device must all
    // return nevertheless.
    auto device = open_sound_apart(open_slowly);
    EXPECT_TRUE(device->play(beep));
    EXPECT_GT(device->waiting(), 0) << "time passes for it all the same";
    device.reset();
    // One permit lets the device open but not play, so it has to be closed at once with nothing
    // heard.
    answers.release();
    closed.acquire();
    EXPECT_TRUE(heard.empty());
}

TEST(Sound, IsPlayedFromWhenTheDeviceIsOpenUntilItIsGone) {
    auto device = open_sound_apart(open_slowly);
    // More permits than the test uses, so the device no longer waits. Those left over stay for any
    // test that runs later.
    answers.release(1 << 20);
    const std::vector<int16_t> end{0};
    for (int n = 0; n < 50; ++n) device->play(beep);
    while (device->play(end)) std::this_thread::yield();
    // The loop ends once the end mark has made the device refuse. Its thread must also have closed
    // it before heard is read.
    closed.acquire();
    EXPECT_EQ(heard.back(), 0);
}

}  // namespace
