// A calculator's definition (.qcf): architecture, chips with their memories, display and keyboard.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "engine/sim.h"

struct calcdef;  // its parts stand in calcdef_record.h, for the reader alone

std::unique_ptr<calcdef> calcdef_load(sim_handle&, const std::string& path, std::string& error);
// Creates memory and chips from the definition.
bool calcdef_init_chips(calcdef&, std::string& error);
void calcdef_forget_chip(calcdef&, const chip&);  // before a chip of the definition is released

const std::string& calcdef_get_model_name(const calcdef&);
double calcdef_get_clock_frequency(const calcdef&);  // Hz
bool calcdef_get_key_scanner_as_flags(const calcdef&);
int calcdef_data_limit(const calcdef&);

using char_gen = std::array<uint64_t, 256>;  // a pattern for each character code
const char_gen* calcdef_get_char_gen(const calcdef&, std::string_view chip_id);

struct lcd_segment {
    int reg;
    int bit;
};
std::optional<lcd_segment> calcdef_get_lcd_segment(const calcdef&, int digit, int segment);

struct key_line {
    chip* to = nullptr;  // none: the processor
    int flag = 0;
};
struct calcdef_key {
    int hw_keycode = 0;
    std::optional<key_line> line1, line2;
};
std::optional<calcdef_key> calcdef_get_key(calcdef&, int user_keycode);

struct switch_flag {
    chip* to = nullptr;  // none: the processor
    int flag = 0;
    bool value = false;
};
std::optional<switch_flag> calcdef_get_switch_position_flag(calcdef&, int number, int position,
                                                            int index);
