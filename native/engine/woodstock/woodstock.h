// The Woodstock and Spice processor: the ACT chip with its ROMs and data registers, and the tables
// through which the card reader and the printer take part in its instructions.
#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <initializer_list>

#include "engine/digits.h"
#include "engine/sim.h"

struct woodstock_state;

constexpr int woodstock_rom_banks = 4;
constexpr int woodstock_rom_size = 4096;
constexpr int woodstock_page_size = 1024;
constexpr int woodstock_ram_size = 256;

// What the word of a cycle means.
enum woodstock_inst_state : int32_t {
    act_instruction = 0,
    act_branch_address = 1,  // the second word of a test
    act_self_test = 2,       // one of those that the ROM checksum runs over
};

// External flags: levels set by switches and chips, and pulses of one cycle for two of them.
enum act_flag : uint32_t {
    flag_1 = 1,
    flag_1_with_s0 = 2,
    flag_1_pulse = 3,
    flag_2 = 4,
    flag_2_with_s0 = 5,
    flag_2_pulse = 6,
    first_key_line = 7,           // to 11
    first_key_line_with_s0 = 12,  // to 16
    flag_power_off = 17,
};
constexpr uint32_t flag_bit(act_flag flag) { return 1u << flag; }

constexpr uint16_t status(int n) { return static_cast<uint16_t>(1 << n); }

using woodstock_op = void (*)(sim_handle&, woodstock_state&, int word);

// A data register that is a chip's port. One without a function is plain memory.
struct woodstock_port {
    void (*read)(sim_handle&, woodstock_state&) = nullptr;   // gives C
    void (*write)(sim_handle&, woodstock_state&) = nullptr;  // takes C
};

// The print line of the HP-10, filled from the right.
struct hp10_printer {
    static constexpr int width = 20;
    static constexpr uint8_t blank = 63;
    std::array<uint8_t, width> buffer{};
    int position = width;  // of the leftmost character; `width`: the line is empty
    uint32_t lines = 0;    // printed so far

    hp10_printer() { buffer.fill(blank); }
};

struct woodstock_state {
    uint64_t a = 0, b = 0, c = 0;
    uint64_t y = 0, z = 0, t = 0;
    uint64_t m1 = 0, m2 = 0;
    uint8_t f = 0;
    uint8_t p = 0;                      // 14 only after "p <- 14"
    std::array<int32_t, 3> p_change{};  // p + 1 or p - 1 in this cycle, the last, and before it
    bool decimal = false;
    bool carry = false;       // made by the instruction of this cycle
    bool prev_carry = false;  // made by the one before: branches test it
    uint16_t s = 0;
    uint32_t ext_flag = 0;

    uint16_t pc = 0;
    uint16_t prev_pc = 0;  // where this cycle's word came from
    woodstock_inst_state inst_state = act_instruction;
    bool del_rom_flag = false;  // the instruction after this one continues in ROM del_rom
    uint8_t del_rom = 0;
    int32_t sp = 0;
    std::array<uint16_t, 2> stack{};
    int32_t crc = 0;

    uint8_t key_lines_1 = 0;
    uint8_t key_lines_2 = 0;  // these count while s0 is set
    bool key_flag = false;
    int32_t key_buf = -1;  // -1: none

    bool display_enable = false;
    bool display_14_digit = false;
    int scan_start = 0, scan_end = 0;  // the digits shown, from the left one down
    int scan_pos = 0;
    size_t scan_index = 0;
    bool display_changed = false;  // since the last update was sent
    void (*display_scan)(sim_handle&, woodstock_state&) = nullptr;

    // ROM. Bank 0 answers where the selected one has no words.
    bool bank = false, bank2 = false, bank3 = false;
    std::array<uint8_t, woodstock_rom_size / woodstock_page_size> page_banks{};
    std::array<uint16_t, woodstock_rom_banks * woodstock_rom_size> rom_words{};
    std::bitset<woodstock_rom_banks * woodstock_rom_size> rom_present;

    int ram_count = 0;  // one above the highest register
    uint8_t ram_addr = 0;
    std::array<bool, woodstock_ram_size> ram_present{};
    std::array<uint64_t, woodstock_ram_size> ram{};
    std::array<woodstock_port, woodstock_ram_size> port{};

    std::array<woodstock_op, 1024> op_table{};
    hp10_printer hp10;

    // How the model is wired.
    int variant = 0;
    uint8_t pages_with_bank = 0;  // a fetch from any other page clears `bank`
    bool keys_as_flags = false;   // the key code comes from the key lines
    bool senses_flag_1 = false;   // s5 is set while flag 1 is low
    bool senses_keys = false;     // s15 is set while a key is down

    chip* act_chip = nullptr;
    chip* crc_chip = nullptr;
    chip* pick_chip = nullptr;
    std::bitset<woodstock_rom_size> reported;  // addresses that complained already

    bool has(int variant_bit) const { return variant & variant_bit; }
    // Flag 2 for one cycle, which sets s3: how a chip answers yes.
    void answer_yes() { ext_flag |= flag_bit(flag_2_pulse); }
};

inline woodstock_state& woodstock(sim_handle& sim) {
    return *static_cast<woodstock_state*>(sim.processor);
}

extern const processor_ops woodstock_processor;

// The chip-type table's row for the processor that the simulator has already.
chip* woodstock_act_install(sim_handle&, plugin_module*, chip_type, int index, int flags);

std::span<const reg_detail> woodstock_registers(int variant);
void woodstock_reset(sim_handle&, woodstock_state&);

// The instructions of a model, before chips put in their own.
std::array<woodstock_op, 1024> woodstock_instructions(int variant);
// For a chip that leaves: its instructions and its ports.
void woodstock_unplug(woodstock_state&, std::initializer_list<woodstock_op> instructions,
                      std::initializer_list<size_t> ports);
// The arithmetic class, by bits 9..2 of the word.
extern const std::array<woodstock_op, 256> woodstock_arithmetic;
void woodstock_return(sim_handle&, woodstock_state&);

// What firmware should not do is reported once an address.
[[gnu::format(printf, 3, 4)]] void woodstock_complain(sim_handle&, woodstock_state&,
                                                      const char* format, ...);

// Display.
void woodstock_display_setup(sim_handle&, woodstock_state&);
void woodstock_display_dark(sim_handle&, woodstock_state&);     // at once
void woodstock_display_refresh(sim_handle&, woodstock_state&);  // a whole scan at once

// The bank that a fetch from the address reads.
inline int woodstock_rom_bank(const woodstock_state& r, int address) {
    const unsigned loaded = r.page_banks[static_cast<size_t>(address / woodstock_page_size)];
    if (loaded <= 1) return 0;
    if (r.bank3 && loaded & 8) return 3;
    if (r.bank2 && loaded & 4) return 2;
    const bool selected = r.has(variant::woodstock_bank_by_s0) ? r.s & status(0) : r.bank;
    return selected && loaded & 2 ? 1 : 0;
}

// Data registers, in RAM or in a chip.
void op_c_to_data_address(sim_handle&, woodstock_state&, int word);
void op_clear_data_registers(sim_handle&, woodstock_state&, int word);
void op_c_to_data(sim_handle&, woodstock_state&, int word);
void op_data_to_c(sim_handle&, woodstock_state&, int word);
void op_c_to_register(sim_handle&, woodstock_state&, int word);
void op_register_to_c(sim_handle&, woodstock_state&, int word);

// The HP-10: its printer, and what else its processor does in its own way.
void hp10_enter_instructions(std::array<woodstock_op, 1024>&);

// Files and memory for the engine, and the trace.
std::optional<rom_line> woodstock_parse_object_line(std::string_view line);
std::optional<rom_line> woodstock_parse_listing_line(std::string_view line);
std::optional<page_info> woodstock_get_page_info(sim_handle&, int bank, int page);
std::optional<int> woodstock_read_rom(sim_handle&, int bank, int address);
bool woodstock_write_rom(sim_handle&, int bank, int address, int word);
bool woodstock_create_ram(sim_handle&, int first, int count);
std::optional<uint64_t> woodstock_read_ram(sim_handle&, int address);
bool woodstock_write_ram(sim_handle&, int address, uint64_t value);
void woodstock_print_state(sim_handle&);
