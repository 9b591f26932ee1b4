// The HP-75C: what it consists of. Each part is described by the file of its name; functions take
// the machine, and all of them run on the thread of the simulator.
#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "hp75/capricorn/registers.h"
#include "hp75/devices.h"
#include "hp75/video.h"
#include "links/hpil_interface.h"

struct sim_handle;

constexpr int hp75_bank_size = 0x2000;
constexpr int hp75_io_page = 0xFF00;

// A ROM: a built-in one in port 0, a module in ports 1 to 3.
struct hp75_module {
    int port = 0;
    std::string name;            // of its file, without folders
    std::vector<uint8_t> image;  // whole banks of 8 KB
    uint8_t bank_id = 0;         // of its first bank
};

// One bank at a time shows in the window at 6000. Its id is the low byte of the I/O address that
// selects it.
struct hp75_bank {
    uint8_t id = 0;
    const uint8_t* image = nullptr;
};

struct hp75_memory_watch {
    uint16_t first = 0, last = 0;
};
struct hp75_watched_write {
    uint16_t address = 0;
    uint8_t value = 0;
};

struct hp75_memory {
    bool rom_loaded = false;
    std::array<uint8_t, 0x8000> rom{};  // its last 256 bytes are the I/O page
    std::array<uint8_t, 0x6000> ram{};  // from 8000 on; the last 8 KB belong to the RAM module
    bool ram_module = false;
    std::array<const uint8_t*, 8> pages{};  // of 8 KB each; none: no memory there
    std::vector<hp75_module> modules;
    std::vector<hp75_bank> banks;
    uint8_t rom_slot = 0;     // the bank that was selected; 0: the alternate ROM, as at a start
    bool diagnostic = false;  // a Diagnostic ROM is plugged in and has taken over
    unsigned generation = 0;  // counts the changes of modules

    // The debugger's watches (up to four) on writes to RAM, and the first one that it has not seen.
    std::vector<hp75_memory_watch> watches;
    std::optional<hp75_watched_write> watch_hit;

    std::span<uint8_t, 256> io() { return std::span(rom).last<256>(); }
    std::span<const uint8_t, 256> io() const { return std::span(rom).last<256>(); }
    int ram_end() const { return ram_module ? 0xE000 : 0xC000; }
};

// Times are counts of 1/16384 s in 40 bits.
struct hp75_clock {
    uint64_t timer = 0;
    uint64_t comparator = 0;
    uint32_t comparator_status = 0;
    uint32_t timer_status = 0;
    double fraction = 0;  // of a count
    bool wrong = false;   // it has to be set, once the system waits for keys
};

// A key that the computer's user pressed: a character for the operating system, or a key of the
// machine with the modifiers that are down.
struct hp75_key_press {
    uint8_t code = 0;  // a character, or the key's number
    bool physical = false;
    bool shift = false, control = false;
};

struct hp75_keyboard {
    std::deque<hp75_key_press> queue;
    uint32_t key = 0;                                 // the key code register: 2 x key number + 1
    bool shift_latch = false, control_latch = false;  // the face's, for the next key
    bool shift_held = false, control_held = false;    // the computer's
};

struct hp75_pod {
    int kb = 0;                                        // 0 (there is none), 32 or 64
    std::array<std::array<uint8_t, 4>, 4> pointers{};  // offset, bank and a byte without use
    std::array<uint8_t, 4> status{};                   // byte 0 controls
    uint32_t mode = 0;                                 // memory answers in mode 2 only
    std::vector<uint8_t> memory;
};

// What the machine was when the Diagnostic ROM went in.
struct hp75_diagnostic_save {
    bool valid = false;
    std::array<uint8_t, 0x6000> ram{};
    std::array<uint8_t, 256> io{};
    std::array<uint32_t, 4> timer{};  // timer and comparator, each followed by its low byte
};

// What the host plays of it, and since when.
struct hp75_sound {
    bool silent = false;  // a copy that nobody hears
    int id = -1;          // of the sound output
    uint64_t tone_start = 0, tone_length = 0;
    bool length_taken = false, playing = false;
    int siren = 0;  // half-waves left of it; 0: none sounds
    uint64_t siren_since = 0;
};

struct hp75_symbol_entry {
    uint16_t address = 0;
    const uint8_t* image = nullptr;  // of the bank that an address in the window belongs to
    std::string name;
};
struct hp75_symbols {
    unsigned generation = 0;  // of the memory's modules
    std::vector<hp75_symbol_entry> entries;
};

struct hp75_machine {
    capricorn::registers cpu;
    hp75_memory memory;
    hp75_clock clock;
    hp75_keyboard keyboard;
    std::array<uint8_t, 34> lcd{};  // the controller's cells; the first 32 are the visible line
    hpil_interface hpil;
    bool interrupts = false;   // enabled
    bool deep_sleep = false;   // off
    bool light_sleep = false;  // waiting for an event
    hp75_pod pod;
    hp75_sound sound;
    uint64_t instructions = 0;  // executed

    std::string rom_folder;
    std::string rom_message;                            // why there are no ROMs, for the display
    std::array<std::array<char, 260>, 3> port_files{};  // modules by the names of their files
    std::vector<std::string> module_folders;            // besides the ROMs' own
    hp75_diagnostic_save diagnostic;

    std::string restore_error;  // why a state is of no use

    std::optional<hp75_video> video;  // a large screen; first on the loop
    hp75_devices devices;
    struct {
        std::vector<uint8_t> video, devices;
    } state_areas;  // while a state is written or read

    // How it runs.
    int cycles_since_events = 0;      // since it last looked for them
    bool wake_now = false;            // there is one that a sleeping machine must not miss
    bool follows_host_clock = false;  // then its own instructions do not move its clock

    // The debugger.
    uint64_t watched_registers = 0;  // bit n: stop when Rn changes
    std::string stop_message;
    mutable hp75_symbols symbols;

    hp75_machine() = default;
    hp75_machine(const hp75_machine&) = delete;  // its pages point into it
    hp75_machine& operator=(const hp75_machine&) = delete;
};
