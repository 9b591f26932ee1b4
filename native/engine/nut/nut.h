// The Nut processor of the HP-41 and of the Voyager calculators: its registers, its memory, and the
// tables through which the chips around it take part in its instructions.
#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <memory>
#include <vector>

#include "engine/digits.h"
#include "engine/sim.h"

struct nut_reg;

constexpr int nut_bank_slots = 5;  // banks 1 to 4, and a RAM page that overlays a page of bank 1
constexpr int nut_page_count = 16;
constexpr int nut_page_size = 4096;
constexpr int nut_ram_size = 1024;
constexpr int nut_on_key = 24;
constexpr int nut_refresh_cycles = 16;  // from one refresh of the display to the next

struct nut_page {
    plugin_module* module = nullptr;  // none: the calculator's own ROM
    int group = 0;                    // pages of one group switch banks together; 0: none
    int origin = -1;                  // page number within the module; -1: not known
    bool ram = false;
    bool write_enable = false;
    // Ten bits are used.
    std::array<uint16_t, nut_page_size> words{};
};

// What the word of a cycle means.
enum nut_inst_state : uint8_t {
    inst_normal = 0,
    inst_long_branch = 3,
    inst_cxisa = 4,
    inst_ldi = 5,
    inst_peripheral = 6,  // the word belongs to the peripheral that SELP selected
};

enum nut_kb_state : uint8_t { kb_idle, kb_pressed, kb_released, kb_reset, kb_wait };

using nut_op = void (*)(sim_handle&, nut_reg&, int word);

// How a chip answers while its peripheral address is selected. Each answers whether it took the
// transfer; a read puts its digits into C, which is clear.
struct nut_peripheral {
    bool (*rd_n)(sim_handle&, nut_reg&, int n) = nullptr;
    bool (*wr_n)(sim_handle&, nut_reg&, int n) = nullptr;
    bool (*wr)(sim_handle&, nut_reg&) = nullptr;
};

struct nut_reg {
    uint64_t a = 0, b = 0, c = 0, m = 0, n = 0;
    uint16_t pc = 0;
    uint16_t prev_pc = 0;  // where this cycle's word came from
    uint8_t p = 0, q = 0;
    bool q_sel = false;
    bool decimal = false;
    bool carry = false;       // made by the instruction of this cycle
    bool prev_carry = false;  // made by the one before: branches and returns test it
    bool awake = false;
    nut_inst_state inst_state = inst_normal;
    nut_kb_state kb_state = kb_idle;
    // The next cycles may be more than plain execution: sleep, a pause, a tone, a key's bouncing, a
    // call into nothing. Set by what begins one of these; the cycle finds out when all are over.
    bool attention = true;
    int refresh_count = 0;       // cycles until the display's next refresh
    bool xq_nop_return = false;  // a call met an empty word: the next cycle returns
    uint16_t s = 0;              // S0..S13
    uint8_t g = 0;
    uint8_t fo = 0;
    uint16_t first_word = 0;  // of a long branch
    uint16_t cxisa_addr = 0;
    std::array<uint16_t, 4> stack{};  // entry 0 on top
    uint32_t ce_pause_cycles = 0;

    // The tone that changes of FO make.
    uint64_t fo_cycle = 0;  // of the last change; 0: none yet
    uint64_t fo_period = 0;
    int fo_sound = -1;

    // Words that fetches see, by page; an empty page reads as zeros.
    std::array<const uint16_t*, nut_page_count> fetch{};
    std::array<uint8_t, nut_page_count> active_bank{};
    std::array<int, nut_page_count> bank_group{};
    // Pages can lie on top of one another; the last one counts.
    using page_stack = std::vector<std::unique_ptr<nut_page>>;
    std::array<std::array<page_stack, nut_page_count>, nut_bank_slots> rom_page;

    std::array<nut_op, 1024> op_fcn{};

    uint16_t ram_addr = 0;
    std::array<uint64_t, nut_ram_size> ram{};
    std::array<bool, nut_ram_size> ram_present{};
    // Chips that are mapped into RAM put their own reading and writing in place of the copy.
    std::array<uint64_t (*)(const nut_reg&, int address), nut_ram_size> ram_read_fn{};
    std::array<void (*)(nut_reg&, int address, uint64_t c), nut_ram_size> ram_write_fn{};

    uint8_t pf_addr = 0;
    uint8_t selpf = 0;
    uint16_t ext_flag = 0;  // FI 0..13, set by chips
    std::array<nut_peripheral, 256> peripheral{};
    // What a peripheral in control does with a word; the answer is the carry of a word that asks.
    std::array<bool (*)(sim_handle&, int word), 16> selpf_fcn{};

    bool coconut_keyboard = false;
    bool display_on = false;
    bool key_down = false;
    uint8_t key_buf = 0;
    uint8_t on_combo_key = 0;  // Voyager: pressed together with ON; nut_on_key: none yet
    uint8_t min_clrkey = 0;    // HP-41: RST KBs to pass before the key flag may clear
    uint32_t kb_debounce = 0;  // Voyager: cycles left in kb_wait
    std::array<uint16_t, 16> held_keys{};  // a bit a key code; a row of the matrix is an element

    // The chips around the processor; none when absent.
    chip* display_chip = nullptr;
    void (*refresh)(sim_handle&, nut_reg&) = nullptr;  // the display's, every 16 cycles
    chip* phineas_chip = nullptr;                      // clock
    chip* helios_chip = nullptr;                       // printer
    chip* hyster_chip = nullptr;                       // card reader
    chip* hepax_chip = nullptr;
    std::bitset<0x10000> reported;  // addresses whose faulty instruction was reported

    bool held(unsigned code) const { return held_keys[code >> 4] >> (code & 15) & 1; }
    void hold(unsigned code, bool down) {
        const auto bit = static_cast<uint16_t>(1u << (code & 15));
        uint16_t& row = held_keys[code >> 4];
        row = static_cast<uint16_t>(down ? row | bit : row & ~bit);
    }
    uint8_t& pt() { return q_sel ? q : p; }
    int pt() const { return q_sel ? q : p; }
    int c_addr() const { return static_cast<int>(c >> 12) & 0xFFFF; }  // C digits 6..3

    nut_page* page_at(int bank, int page) const {
        const page_stack& pages = rom_page[static_cast<size_t>(bank)][static_cast<size_t>(page)];
        return pages.empty() ? nullptr : pages.back().get();
    }
    nut_page* active_page(int page) const {
        return page_at(active_bank[static_cast<size_t>(page)], page);
    }
    int rom_word(uint16_t address) const { return fetch[address >> 12][address & 0xFFF]; }
    void set_ext_flag(unsigned n, bool value) {
        ext_flag = static_cast<uint16_t>((ext_flag & ~(1u << n)) | unsigned{value} << n);
    }
};

inline nut_reg& nut(sim_handle& sim) { return *static_cast<nut_reg*>(sim.processor); }

extern const processor_ops nut_processor;

// Instructions: the table that a new processor starts with, and the handler of an illegal opcode.
const std::array<nut_op, 1024>& nut_instructions();
void bad_op(sim_handle&, nut_reg&, int word);
// The arithmetic class, by bits 9..2 of the word.
extern const std::array<nut_op, 256> nut_arithmetic;

void nut_wake(sim_handle&, nut_reg&);
void nut_push(sim_handle&, nut_reg&, int address);
int nut_pop(sim_handle&, nut_reg&);

// Memory. A change of a page's top or active bank ends with nut_map_page; nut_regroup_page also
// takes over the group of the page that is active now.
void nut_map_page(nut_reg&, int page);
void nut_regroup_page(nut_reg&, int page);
void nut_select_bank(nut_reg&, int page, int bank);
void nut_reset_banks(nut_reg&, bool keep_rambox);
void op_enbank(sim_handle&, nut_reg&, int word);
void op_write_mldl(sim_handle&, nut_reg&, int word);

// The bus to RAM and peripherals.
void op_read_reg_n(sim_handle&, nut_reg&, int word);
void op_write_reg_n(sim_handle&, nut_reg&, int word);
void op_c_to_data(sim_handle&, nut_reg&, int word);
uint64_t nut_ram_read_zero(const nut_reg&, int address);
void nut_ram_write_ignore(nut_reg&, int address, uint64_t c);

// Keyboard.
void nut_press_key(sim_handle&, nut_reg&, uint32_t code);
void nut_release_key(sim_handle&, nut_reg&, uint32_t code);  // all_keys_up: all of them
void nut_reset_keyboard(nut_reg&);
void nut_restore_keyboard(sim_handle&, nut_reg&);
void nut_keyboard_at_sleep(nut_reg&);
void nut_debounce_cycle(nut_reg&);
void op_reset_kb(sim_handle&, nut_reg&, int word);
void op_test_kb(sim_handle&, nut_reg&, int word);

// The tone that the HP-41 makes by changing FO.
void set_fo(sim_handle&, nut_reg&, int value);
void nut_tone_cycle(sim_handle&, nut_reg&);  // ends a tone whose changes stopped
void nut_stop_tone(nut_reg&);

extern const std::span<const reg_detail> nut_cpu_reg_detail;
void nut_print_state(sim_handle&);

// Memory operations for the engine's ROM and RAM interface.
bool nut_set_bank_group(sim_handle&, int group, int address);
bool nut_create_page(sim_handle&, int bank, int page, bool ram, plugin_module*);
bool nut_destroy_page(sim_handle&, int bank, int page);
std::optional<page_info> nut_get_page_info(sim_handle&, int bank, int page);
std::optional<int> nut_read_rom(sim_handle&, int bank, int address);
bool nut_write_rom(sim_handle&, int bank, int address, int word);
bool nut_set_rom_write_enable(sim_handle&, int bank, int address, bool enable);
bool nut_create_ram(sim_handle&, int first, int count);
std::optional<uint64_t> nut_read_ram(sim_handle&, int address);
bool nut_write_ram(sim_handle&, int address, uint64_t value);
