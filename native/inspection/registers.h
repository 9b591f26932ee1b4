// The registers of a calculator's chips, formatted for people, and changed by them.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/sim.h"

struct qdq_app;

// How the digits of a register are laid out.
enum class qd_debug_format { raw, nibbles, bytes, bcd_fields, ascii };
int qd_debug_format_count(const sim_handle&);  // the calculator has the first ones
std::string qd_debug_word(uint64_t value, int digits, qd_debug_format);

std::vector<std::string> qd_debug_chips(const sim_handle&);

struct qd_debug_register {
    int key = -1;  // its number in the chip, and its element above bit 16; -1: not to be changed
    std::string label;
    std::string value;
};
// A register can be a whole memory: at most so many elements of one are shown.
constexpr int qd_debug_most_elements = 128;
// Calls `visit` with the number of the register, the register, the element and its value. Of a
// keyboard's keys only those that are down.
void qd_debug_each_element(const chip&,
                           const std::function<void(int, const reg_detail&, int, uint64_t)>& visit);

// Of the processor only those that matter most, unless `all` are asked for.
std::vector<qd_debug_register> qd_debug_registers(sim_handle&, int chip, bool all, qd_debug_format);

// A register or a word of RAM that is being edited.
struct qd_debug_place_edited {
    bool ram = false;
    int chip = 0;
    int key = 0;  // as above, or the address in RAM
    bool all = false;
};
struct qd_debug_edit {
    std::string label;
    std::string value;  // hexadecimal
    int width = 0;      // bits
};
// Only while the machine stands still.
std::optional<qd_debug_edit> qd_debug_edit_read(sim_handle&, const qd_debug_place_edited&);
bool qd_debug_edit_write(qdq_app&, const qd_debug_place_edited&, std::string_view hexadecimal);
