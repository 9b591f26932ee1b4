// What a definition file says, as its reader leaves it. Everyone else asks through calcdef.h.
//
// Where several entries answer to one name, the last of the file counts, and chips are installed
// from the last to the first. Lists stand in the file's order, so they are searched from the end.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/calcdef.h"

struct char_generator {
    bool bitmap = false;
    int count = 0;  // segments or pixels of a character
    char_gen patterns{};
};

struct memory_definition {
    std::string addr_space;  // "inst" or "data"
    int base_addr = 0;
    int size = 0;
    unsigned banks = 1;           // bit n: bank n
    std::vector<uint16_t> words;  // of "inst"
};

struct chip_definition {
    chip_type type = chip_type::unknown;
    std::string id;
    int index = 0;
    int flags = 0;
    std::vector<memory_definition> memories;
    std::optional<char_generator> chargen;
    chip* installed = nullptr;
};

// A flag input of a chip, under the name that definitions use.
struct flag_row {
    int arch;
    const char* chip;
    const char* name;
    int number;
};

struct key_definition {
    int scan_line = 0;
    int hw_keycode = 0;
    const flag_row* line1 = nullptr;
    const flag_row* line2 = nullptr;
};

struct switch_flag_definition {
    std::string chip_id;
    int flag = 0;
    bool value = false;
};
struct switch_position_definition {
    int position = 0;
    std::vector<switch_flag_definition> flags;
};
struct switch_definition {
    int number = 0;
    std::vector<switch_position_definition> positions;
};

struct lcd_map {
    int digits = 0;
    int segments = 0;
    std::vector<std::optional<lcd_segment>> entries;  // by segment + digit x segments
};

struct calcdef {
    sim_handle* sim = nullptr;
    std::string model;
    int platform = 0;
    int arch = 0;
    int arch_variant = 0;
    double clock_frequency = 0;
    std::vector<chip_definition> chips;
    std::optional<std::map<int, key_definition>> keyboard;  // by user key code
    std::vector<switch_definition> switches;
    bool as_flags = false;
    std::optional<lcd_map> lcd;
};
