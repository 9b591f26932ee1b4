// The Classic processor: the control-and-timing and the arithmetic-and-register chips of the HP-35,
// HP-45, HP-55, HP-65 and HP-80, with their ROMs, data registers, LED display and keyboard.
#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <vector>

#include "engine/digits.h"
#include "engine/sim.h"

struct classic_state;

constexpr int classic_rom_size = 4096;  // two groups of eight ROMs of 256 words
constexpr int classic_no_key = 256;

enum classic_flag : uint8_t {
    flag_s3 = 1,  // sets s3 before every instruction
    flag_s11 = 2,
    flag_off = 4,
};

constexpr uint16_t classic_status(int n) { return static_cast<uint16_t>(1 << n); }

using classic_op = void (*)(sim_handle&, classic_state&, int word);

struct classic_state {
    uint64_t a = 0, b = 0, c = 0;
    uint64_t d = 0, e = 0, f = 0;  // the stack above C
    uint64_t m = 0;
    uint8_t p = 0;
    bool carry = false;       // made by this instruction
    bool prev_carry = false;  // made by the one before: branches test it
    uint16_t s = 0;           // s0 to s11
    uint8_t ext_flag = 0;

    // Where the next word comes from, and where this one came from.
    uint8_t pc = 0;
    uint8_t rom = 0;
    uint8_t group = 0;
    uint16_t prev_pc = 0;
    uint8_t ret_pc = 0;
    // Selects that wait until the instruction behind them is done.
    bool del_rom_flag = false, del_group_flag = false;
    uint8_t del_rom = 0, del_group = 0;

    bool key_flag = false;  // a key is held: sets s0 before every instruction
    uint32_t key_buf = classic_no_key;
    std::vector<uint8_t> held_keys;
    bool keys_changed = false;  // to be seen by the next instruction

    bool display_enable = false;
    int scan_digit = 0;     // the next one to be shown, from 13 down
    size_t scan_count = 0;  // words made so far
    std::array<uint64_t, 28> scan_segments{};

    std::array<classic_op, 1024> op_table{};
    std::array<uint16_t, classic_rom_size> rom_words{};
    std::bitset<classic_rom_size> rom_present;

    uint32_t ram_addr = 0;
    std::vector<uint64_t> ram;
    std::vector<bool> ram_present;

    // The program memory of the HP-65.
    uint8_t hp65_flags = 0;
    uint8_t hp65_length = 0;  // cells in use
    uint8_t hp65_buffer = 0;  // the step in front of the pointer
    uint8_t hp65_offset = 0;  // added to the next branch
    uint8_t hp65_busy = 0;    // instructions until the memory has done its work
    uint8_t hp65_end = 0;
    std::array<uint8_t, 103> hp65_program{};

    int variant = 0;
    std::bitset<classic_rom_size> reported;  // addresses that complained already

    bool is_hp65() const { return variant & variant::classic_hp65; }
    int rom_address() const { return group << 11 | rom << 8 | pc; }
};

inline classic_state& classic(sim_handle& sim) {
    return *static_cast<classic_state*>(sim.processor);
}

extern const processor_ops classic_processor;

std::span<const reg_detail> classic_registers(int variant);

// The instructions of a model. The arithmetic class goes by bits 9..2 of the word.
std::array<classic_op, 1024> classic_instructions(int variant);
extern const std::array<classic_op, 256> classic_arithmetic;
void classic_jsb(sim_handle&, classic_state&, int word);
void classic_keys_to_rom_address(sim_handle&, classic_state&, int word);

// What firmware should not do is reported once an address.
[[gnu::format(printf, 2, 3)]] void classic_complain(classic_state&, const char* format, ...);

// The HP-65: its program memory, and the branches that work in their own way.
void hp65_enter_instructions(std::array<classic_op, 1024>&);
void hp65_enter_memory_instructions(std::array<classic_op, 1024>&);
void hp65_reset(classic_state&);
void hp65_before_instruction(classic_state&);

// Display.
void classic_display_restart(classic_state&);            // with the first digit
void classic_display_scan(sim_handle&, classic_state&);  // the next digit
void classic_display_refresh(sim_handle&, classic_state&);
void classic_display_off(sim_handle&);

// Keyboard.
int classic_matrix_address(const std::vector<uint8_t>& held_keys);
void classic_key(classic_state&, uint32_t code, bool pressed);
void classic_latch_keys(classic_state&);

// Files and memory for the engine, and the trace.
std::optional<rom_line> classic_parse_object_line(std::string_view line);
std::optional<rom_line> classic_parse_listing_line(std::string_view line);
std::optional<page_info> classic_get_page_info(sim_handle&, int bank, int page);
std::optional<int> classic_read_rom(sim_handle&, int bank, int address);
bool classic_write_rom(sim_handle&, int bank, int address, int word);
bool classic_create_ram(sim_handle&, int first, int count);
bool classic_ram_installed(sim_handle&, int address);
std::optional<uint64_t> classic_read_ram(sim_handle&, int address);
bool classic_write_ram(sim_handle&, int address, uint64_t value);
void classic_print_state(sim_handle&);
