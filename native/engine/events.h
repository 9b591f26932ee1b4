// What the engine, the application and the chips tell one another.
#pragma once

#include <cstdint>
#include <memory>
#include <variant>
#include <vector>

enum chip_event_code : uint32_t {
    event_reset = 0,
    event_clear_memory = 1,
    event_stop = 2,  // the machine stops or pauses: endless tones end
    event_sleep = 4,
    event_wake = 5,
    // event 6, a word cycle, reaches only the chips that have a cycle_fn
    event_save_start = 7,
    event_save_done = 8,
    event_restore_start = 9,
    event_restore_done = 10,
    event_remove = 11,
    event_key = 12,           // hardware key code (all_keys_up: none is held), pressed
    event_set_flag = 13,      // flag number, value
    event_clear_flag = 14,    // flag number
    event_bus_select = 256,   // Woodstock: status bit; Nut: a peripheral address was selected
    event_data_select = 257,  // Nut: a RAM address was selected
    event_display_power = 258,
    event_control_select = 259,  // Nut: a peripheral took control
    event_printer_mode = 768,
    event_print_key = 769,
    event_paper_key = 770,
};

constexpr uint32_t all_keys_up = 0xFFFF'FFFF;

// A line as a printer puts it on paper: one byte a dot column from left to right, bit 0 the top
// dot.
struct printed_line {
    std::vector<uint8_t> columns;
};

// A magnetic card of the HP-67 and HP-97 while it passes through the reader. One owner at a time:
// the application until it is inserted, the reader until it leaves.
struct crc_card {
    bool write_protect = false;
    bool write_blocked = false;  // a write was refused because the card is protected
    bool dirty = false;          // a word was written
    uint32_t words[34] = {};     // seven digits each, in the low 28 bits
};

using chip_message = std::variant<printed_line, std::unique_ptr<crc_card>>;
