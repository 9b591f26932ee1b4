/*
 * Recognises the ROM's sound routines by the program counter and the ROM in the window, and starts
 * or stops whole sounds on the host. For a tone, a read may take its length, the first switch of
 * the line starts it and a write at the routine's end finishes it. A siren is kept up by each
 * switch, and hp75_end_siren() notices when these stop coming. What is playing is held in m.sound.
 */
#include "hp75/sound.h"

#include <cmath>

#include "engine/beeper.h"

namespace {

// Where the routines stand when they get at the line, by the ROM in the window.
constexpr uint8_t alternate_rom = 'F', mail_rom = 'N';
constexpr uint16_t siren_switch = 0x7289;
constexpr uint16_t tone_takes_length = 0x7E59, tone_switch = 0x7DD4, tone_ends = 0x7DEC;

constexpr uint64_t count_mask = (uint64_t{1} << 40) - 1, longest_tone = 0xFF'FFFF;

bool stands_at(const hp75_machine& m, uint8_t rom, uint16_t address) {
    // Slot 0 counts as the alternate ROM.
    const uint8_t slot = m.memory.rom_slot ? m.memory.rom_slot : alternate_rom;
    return slot == rom && m.cpu.pc() == address;
}

// What the routines count down: a tone's loop for half a wave, the half-waves left of a siren.
uint16_t countdown(const hp75_machine& m) { return m.cpu.pair(020); }

// R43 to R47 hold a time.
uint64_t time_register(const hp75_machine& m) {
    uint64_t value = 0;
    // The indices are octal. R43 is the low byte, and five bytes make the 40 bits of count_mask.
    for (size_t n = 0; n < 5; ++n) value |= uint64_t{m.cpu.r[043 + n]} << 8 * n;
    return value;
}

void start_tone(hp75_machine& m) {
    hp75_sound& sound = m.sound;
    if (!sound.length_taken) {
        sound.tone_start = m.clock.timer;
        // Without a length taken earlier, the registers hold the time at which the tone ends. The
        // mask lets the timer wrap; a difference with bit 39 set means that this time has passed,
        // and counts as 0.
        const uint64_t length = (time_register(m) - m.clock.timer) & count_mask;
        sound.tone_length = length >> 39 ? 0 : length;
    }
    // A countdown of 100 gives 611669.33 / (2 * 1272.17), about 240 Hz. A length of 0 then becomes
    // one whole wave in 8192nds of a second, here 35.
    const double frequency = 611669.3333333334 / (2 * (11 * countdown(m) + 172.16666666666666));
    if (!sound.tone_length) sound.tone_length = static_cast<uint64_t>(std::ceil(8192 / frequency));
    if (!sound.silent)
        sound.id =
            qd_audio_hp75_tone(static_cast<uint32_t>(std::min(sound.tone_length, longest_tone + 1)),
                               static_cast<float>(frequency));
    sound.siren = 0;
    sound.playing = true;
    sound.length_taken = false;
}

void end_tone(hp75_machine& m) {
    hp75_sound& sound = m.sound;
    const uint64_t played = (m.clock.timer - sound.tone_start) & count_mask;
    // A tone that has had its full length ends by itself. One longer than longest_tone is always
    // stopped here, since the time played is capped below its length.
    if (sound.playing && std::min(played, longest_tone) < sound.tone_length) stop_sound(sound.id);
    sound.playing = sound.length_taken = false;
}

void keep_siren(hp75_machine& m) {
    // Only the first half-wave starts the sound; later ones just renew the count and the time.
    if (!m.sound.siren && !m.sound.silent) m.sound.id = qd_audio_hp75_siren(countdown(m));
    m.sound.siren = countdown(m);
    m.sound.siren_since = m.instructions;
}

}  // namespace

void hp75_speaker_write(hp75_machine& m, uint8_t comparator_status) {
    // The new value is not stored yet, so comparing it with the old one shows whether the line
    // changes.
    const bool switched = (comparator_status ^ m.clock.comparator_status) & 1;
    if (switched && stands_at(m, alternate_rom, siren_switch)) keep_siren(m);
    if (switched && stands_at(m, mail_rom, tone_switch) && !m.sound.playing) start_tone(m);
    if (stands_at(m, mail_rom, tone_ends)) end_tone(m);
}

void hp75_speaker_read(hp75_machine& m) {
    if (m.sound.playing || !stands_at(m, mail_rom, tone_takes_length)) return;
    m.sound.tone_length = time_register(m);
    m.sound.tone_start = m.clock.timer;
    m.sound.length_taken = true;
}

// The last half-wave ends by itself.
void hp75_end_siren(hp75_machine& m) {
    constexpr uint64_t longest_half_wave = 800;  // in instructions
    if (!m.sound.siren) return;
    const bool awake = !m.deep_sleep && !m.light_sleep;
    if (awake && m.instructions - m.sound.siren_since <= longest_half_wave) return;
    // A count of 1 was the last half-wave; with more left, the siren was broken off and must be
    // stopped.
    if (m.sound.siren != 1) stop_sound(m.sound.id);
    m.sound.siren = 0;
}

void hp75_silence(hp75_machine& m) {
    stop_sound(m.sound.id);
    m.sound = {.silent = m.sound.silent};
}
