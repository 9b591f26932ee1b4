// The sound device behind PulseAudio, or whatever answers in its place.
#include <pulse/simple.h>

#include "core/audio.h"

namespace {
// More than is ever sent ahead, so that sending does not wait.
constexpr uint32_t buffer_ms = 150;
// Playing begins once this much has arrived, well below the full buffer.
constexpr uint32_t start_ms = 20;

// The samples are counted whole before they become bytes, so the result never splits one. At 8000
// samples a second, 20 ms would be 160 samples and 320 bytes.
constexpr uint32_t bytes_of(uint32_t milliseconds) {
    return milliseconds * sound_rate / 1000 * sizeof(int16_t);
}

struct Closer {
    void operator()(pa_simple* stream) const { pa_simple_free(stream); }
};

class PulseDevice : public SoundDevice {
public:
    explicit PulseDevice(pa_simple* stream) : stream_(stream) {}

    // Seconds of sound sent but not heard yet; PulseAudio counts in microseconds and reports
    // failure as -1, which becomes 0 here.
    double waiting() override {
        int error = 0;
        const pa_usec_t latency = pa_simple_get_latency(stream_.get(), &error);
        // Playing will tell what is wrong.
        return latency == static_cast<pa_usec_t>(-1) ? 0 : static_cast<double>(latency) / 1e6;
    }
    // The call blocks while the server's buffer has no room for the samples.
    bool play(std::span<const int16_t> samples) override {
        int error = 0;
        return pa_simple_write(stream_.get(), samples.data(), samples.size_bytes(), &error) >= 0;
    }

private:
    std::unique_ptr<pa_simple, Closer> stream_;
};

std::unique_ptr<SoundDevice> open_pulse() {
    // All bits set is PulseAudio's way to ask for the default.
    constexpr uint32_t server_decides = ~uint32_t{0};
    const pa_sample_spec format{PA_SAMPLE_S16NE, sound_rate, 1};
    // In order: the largest length, the target length, the amount needed to start, the smallest
    // request, and the fragment size for recording.
    const pa_buffer_attr buffer{server_decides, bytes_of(buffer_ms), bytes_of(start_ms),
                                server_decides, server_decides};
    int error = 0;
    pa_simple* stream = pa_simple_new(nullptr, "Quenderil+", PA_STREAM_PLAYBACK, nullptr, "Beeper",
                                      &format, nullptr, &buffer, &error);
    if (!stream) return nullptr;
    return std::make_unique<PulseDevice>(stream);
}
}  // namespace

std::unique_ptr<SoundDevice> open_sound_device() { return open_sound_apart(open_pulse); }
