// One command word says what sounds; starting and stopping exchange it, and the renderer works out
// the samples from it.
#include "engine/beeper.h"

#include <algorithm>
#include <atomic>

namespace {

enum sound_kind { kind_tone, kind_hp75_tone, kind_hp75_siren };

// A sound's word is never 0, even for kind_tone, because its id is not.
std::atomic<uint64_t> command{0};  // 0: silence
std::atomic<uint32_t> generation{0};
std::atomic<bool> muted{false};
std::atomic<bool> beep_disabled{false};

constexpr int hp75_amplitude = 3276;

// The command word: kind in bits 62..63, id in 48..61, and below them what the kind needs.
constexpr uint64_t bits(uint64_t word, int first, int count) {
    return word >> first & ((uint64_t{1} << count) - 1);
}
constexpr int id_of(uint64_t word) { return static_cast<int>(bits(word, 48, 14)); }

// Replaces whatever sounds now. The parameters must stay below bit 48. A fresh id makes the word
// differ from the last one even for the same pitch, and by that the renderer knows to begin anew.
// After 0x3FFF the masked count is 0, so one more is drawn and the ids start again at 1.
int start(sound_kind kind, uint64_t parameters) {
    uint32_t id = 0;
    while (!id) id = (generation.fetch_add(1) + 1) & 0x3FFF;  // 0 is no id
    command = static_cast<uint64_t>(kind) << 62 | uint64_t{id} << 48 | parameters;
    return static_cast<int>(id);
}

// NaN fails both comparisons. Below 12000 Hz the centihertz stay under 1200000 and fit their 21
// bits.
bool audible(float frequency) { return frequency > 0 && frequency < 12000; }

uint64_t centihertz(float frequency) { return static_cast<uint64_t>(frequency * 100); }

// Ticks of the HP-75's 1835008/3 Hz that a half-wave of the siren lasts.
constexpr double siren_clock = 1835008.0 / 3;
// Half-waves are counted down, so each is 12 ticks shorter than the one before: from 3214 1/6
// ticks at 256 to 154 1/6 at 1, or about 95 Hz up to 1984 Hz. Number 257 is short again, so a
// longer siren repeats the sweep.
double half_wave_ticks(int number) { return (number - 1) % 256 * 12 + 154 + 1.0 / 6; }

// Carries a sound from one buffer to the next. Only the rendering thread touches it, so it needs
// no lock.
struct renderer {
    uint64_t last_command = 0;
    unsigned last_rate = 0;
    uint64_t remaining = 0;  // samples
    double phase = 0;
    int half_wave = 0;
    double budget = 0;  // ticks left of the half-wave
    bool over = false;

    // Each returns how many samples it made.
    size_t tone(std::span<int16_t> samples, uint64_t sound, unsigned rate, bool silent);
    size_t siren(std::span<int16_t> samples, uint64_t sound, unsigned rate, bool silent);
};

size_t renderer::tone(std::span<int16_t> samples, uint64_t sound, unsigned rate, bool silent) {
    const bool hp75 = bits(sound, 62, 2) == kind_hp75_tone;
    const uint64_t duration = hp75 ? bits(sound, 21, 24) : bits(sound, 36, 12);
    const uint64_t unit = hp75 ? 16384 : 100;
    const int amplitude = hp75 ? hp75_amplitude : static_cast<int>(bits(sound, 21, 15));
    // Cycles per sample: 1000 Hz at a rate of 48000 gives 100000 / 4800000, a cycle of 48 samples.
    const double step = static_cast<double>(bits(sound, 0, 21)) / (rate * 100.0);
    if (sound != last_command) {
        phase = 0;
        // Rounded to the nearest sample: 25 centiseconds at 44100 give 11025.
        remaining = (rate * duration + unit / 2) / unit;
    } else if (rate != last_rate && last_rate) {
        // The time left stays the same when the rate changes: 4800 samples at 48000 become 4410 at
        // 44100. The phase counts cycles and needs no conversion.
        remaining = (rate * remaining + last_rate / 2) / last_rate;
    }
    const size_t count = duration ? std::min<uint64_t>(samples.size(), remaining) : samples.size();
    for (int16_t& sample : samples.first(count)) {
        // A muted sound still uses up its time, so unmuting comes in at the right point.
        sample = static_cast<int16_t>(silent ? 0 : phase < 0.5 ? amplitude : -amplitude);
        phase += step;
        while (phase >= 1) phase -= 1;
    }
    if (duration) remaining -= count;
    over = duration && !remaining;
    return count;
}

size_t renderer::siren(std::span<int16_t> samples, uint64_t sound, unsigned rate, bool silent) {
    if (sound != last_command) {
        half_wave = static_cast<int>(bits(sound, 0, 16));
        budget = half_wave_ticks(half_wave);
    }
    size_t count = 0;
    for (; count < samples.size() && half_wave > 0; ++count) {
        const int level = half_wave % 2 ? -hp75_amplitude : hp75_amplitude;
        samples[count] = static_cast<int16_t>(silent ? 0 : level);
        // What a sample overshoots is taken off the next half-wave, so the errors don't add up. At
        // a low rate one sample may outlast several half-waves, hence the loop.
        budget -= siren_clock / rate;
        while (budget <= 0 && --half_wave > 0) budget += half_wave_ticks(half_wave);
    }
    over = half_wave <= 0;
    return count;
}

}  // namespace

int synth_sound(float frequency, float amplitude, float duration) {
    // Written as negated ranges so that NaN is refused too.
    if (!audible(frequency) || !(amplitude >= 0 && amplitude <= 1) ||
        !(duration >= 0 && duration <= 40.95f))
        return -1;
    uint64_t centiseconds = 0;
    // At least one centisecond, since a tiny duration rounded to 0 would sound until stopped.
    if (duration > 0)
        centiseconds = std::max<uint64_t>(1, static_cast<uint64_t>(duration * 100 + 0.5f));
    return start(kind_tone, centiseconds << 36 | static_cast<uint64_t>(amplitude * 32767) << 21 |
                                centihertz(frequency));
}

int qd_audio_hp75_tone(uint32_t duration, float frequency) {
    if (!audible(frequency)) return -1;
    // Too long for its 24 bits, 1024 s or more: it sounds until stopped.
    if (duration >= 1u << 24) duration = 0;
    return start(kind_hp75_tone, uint64_t{duration} << 21 | centihertz(frequency));
}

int qd_audio_hp75_siren(int half_waves) {
    if (half_waves < 1 || half_waves > 2048) return -1;
    return start(kind_hp75_siren, static_cast<uint64_t>(half_waves));
}

bool stop_sound(int id) {
    uint64_t current = command;
    // The exchange fails if another sound began since the load, and that one plays on. Id 0 is
    // refused because silence would match it.
    return id > 0 && id_of(current) == id && command.compare_exchange_strong(current, 0);
}

void qd_audio_silence() { command = 0; }
void qd_audio_mute(bool on) { muted = on; }
// The flag is stored inverted, so an old value equal to `allow` means a change.
bool qd_audio_allow_beep(bool allow) { return beep_disabled.exchange(!allow) == allow; }
uint32_t qd_audio_events() { return generation; }

void qd_audio_render(std::span<int16_t> samples, unsigned rate) {
    static renderer state;
    uint64_t sound = command;
    if (!rate || !sound) {
        std::fill(samples.begin(), samples.end(), int16_t{0});
        if (!sound) state.last_command = 0;
        return;
    }
    const bool silent = muted || beep_disabled;
    const size_t count = bits(sound, 62, 2) == kind_hp75_siren
                             ? state.siren(samples, sound, rate, silent)
                             : state.tone(samples, sound, rate, silent);
    // Must come before the exchange below: when that fails, it puts the newer command into
    // `sound`, which would then pass for one already begun.
    state.last_command = sound;
    state.last_rate = rate;
    std::fill(samples.begin() + static_cast<std::ptrdiff_t>(count), samples.end(), int16_t{0});
    if (state.over) command.compare_exchange_strong(sound, 0);
}
