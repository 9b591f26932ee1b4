// A sound device in a thread of its own. The window's thread leaves samples for it and goes on.
#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <system_error>
#include <thread>
#include <vector>

#include "core/audio.h"

namespace {
using Clock = std::chrono::steady_clock;

Clock::duration lasts(double seconds) {
    return std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(seconds));
}
Clock::duration lasts(size_t samples) { return lasts(static_cast<double>(samples) / sound_rate); }

// What the two threads share, for as long as either is there.
struct Line {
    std::mutex mutex;
    std::condition_variable changed;
    std::vector<int16_t> samples;     // on their way to the device
    Clock::time_point silent_from{};  // when all of them have been heard
    enum { opening, open, gone } device = opening;
    bool over = false;  // nobody sends any more
};

void supply(const std::shared_ptr<Line>& line, std::unique_ptr<SoundDevice> (*open)()) {
    const auto device = open();
    std::vector<int16_t> samples;
    std::unique_lock lock(line->mutex);
    line->device = device ? Line::open : Line::gone;
    while (line->device == Line::open) {
        line->changed.wait(lock, [&] { return line->over || !line->samples.empty(); });
        if (line->over) return;
        samples.clear();
        samples.swap(line->samples);
        lock.unlock();
        const bool played = device->play(samples);
        const double waiting = played ? device->waiting() : 0;
        lock.lock();
        if (!played) line->device = Line::gone;
        line->silent_from = Clock::now() + lasts(waiting) + lasts(line->samples.size());
    }
}

class Sender : public SoundDevice {
public:
    explicit Sender(std::shared_ptr<Line> line) : line_(std::move(line)) {}
    ~Sender() override {
        const std::lock_guard lock(line_->mutex);
        line_->over = true;
        line_->changed.notify_one();
    }
    double waiting() override {
        const std::lock_guard lock(line_->mutex);
        const std::chrono::duration<double> left = line_->silent_from - Clock::now();
        return std::max(left.count(), 0.0);
    }
    // Time passes for sounds that cannot be heard yet, too: none comes late when the device opens.
    bool play(std::span<const int16_t> samples) override {
        constexpr size_t most = sound_rate / 4;  // when the device hangs
        const std::lock_guard lock(line_->mutex);
        line_->silent_from = std::max(line_->silent_from, Clock::now()) + lasts(samples.size());
        if (line_->device == Line::open && line_->samples.size() < most) {
            line_->samples.insert(line_->samples.end(), samples.begin(), samples.end());
            line_->changed.notify_one();
        }
        return line_->device != Line::gone;
    }

private:
    std::shared_ptr<Line> line_;
};
}  // namespace

std::unique_ptr<SoundDevice> open_sound_apart(std::unique_ptr<SoundDevice> (*open)()) {
    auto line = std::make_shared<Line>();
    try {
        std::thread(supply, line, open).detach();
    } catch (const std::system_error&) {
        return nullptr;
    }
    return std::make_unique<Sender>(std::move(line));
}
