// The simulator: one running calculator with its definition, processor, chips and modules.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/chip.h"
#include "engine/disassembler.h"
#include "engine/tables.h"

struct calcdef;
struct sim_record;

constexpr int max_display_digits = 15;
using segment_words = std::array<uint64_t, max_display_digits>;

// One ROM word in an object or listing file; bit n of `banks` is bank n.
struct rom_line {
    unsigned banks;
    int address;
    int word;
};

struct page_info {
    plugin_module* module = nullptr;
    bool ram = false;
    bool write_enable = false;
};

struct memory_limit {
    int words = 0;
    unsigned banks = 1;      // bit n: bank n
    int only_low_banks = 0;  // so many of the first words lie in banks 0 and 1 alone
};

// What a processor can do. An empty slot is a missing operation.
struct processor_ops {
    void (*new_processor)(sim_handle&) = nullptr;
    void (*free_processor)(sim_handle&) = nullptr;
    std::optional<rom_line> (*parse_object_line)(std::string_view line) = nullptr;
    std::optional<rom_line> (*parse_listing_line)(std::string_view line) = nullptr;
    bool (*execute_cycle)(sim_handle&) = nullptr;  // one word cycle; true while awake
    bool (*execute_instruction)(sim_handle&) =
        nullptr;  // to the next boundary; false when it cannot go on
    bool (*set_bank_group)(sim_handle&, int group, int address) = nullptr;
    int (*get_max_rom_bank)(sim_handle&) = nullptr;
    int (*get_max_rom_addr)(sim_handle&) = nullptr;
    bool (*create_page)(sim_handle&, int bank, int page, bool ram, plugin_module*) = nullptr;
    bool (*destroy_page)(sim_handle&, int bank, int page) = nullptr;
    std::optional<page_info> (*get_page_info)(sim_handle&, int bank, int page) = nullptr;
    std::optional<int> (*read_rom)(sim_handle&, int bank, int address) = nullptr;
    bool (*write_rom)(sim_handle&, int bank, int address, int word) = nullptr;
    bool (*set_rom_write_enable)(sim_handle&, int bank, int address, bool enable) = nullptr;
    int (*get_max_ram_addr)(sim_handle&) = nullptr;
    bool (*create_ram)(sim_handle&, int first, int count) = nullptr;
    bool (*ram_installed)(sim_handle&, int address) = nullptr;
    std::optional<uint64_t> (*read_ram)(sim_handle&, int address) = nullptr;
    // False when the address or the value does not fit. A saved state trusts the answer, for not
    // every address can be read back.
    bool (*write_ram)(sim_handle&, int address, uint64_t value) = nullptr;
    void (*debug_set_pc)(sim_handle&, int address) = nullptr;
    std::optional<int> (*debug_target)(sim_handle&, int word) = nullptr;
    bool (*debug_boundary)(sim_handle&) = nullptr;
    std::optional<int> (*debug_pc)(sim_handle&) = nullptr;
    std::optional<int> (*debug_stack_depth)(sim_handle&) = nullptr;
    std::optional<disassembly> (*disassemble)(sim_handle&, unsigned flags,
                                              disassembly_state&) = nullptr;
    void (*print_state)(sim_handle&) = nullptr;
    // The bank that a fetch from the address would read. Without it there is bank 0 alone.
    int (*effective_rom_bank)(sim_handle&, int address) = nullptr;
    // Many word cycles at once, while nobody watches single ones; ends early when the machine
    // stops.
    void (*run_cycles)(sim_handle&, uint64_t cycles) = nullptr;

    // What a definition with these bits of arch_variant may have.
    memory_limit (*rom_limit)(int arch_variant) = [](int) { return memory_limit{4096}; };
    memory_limit (*ram_limit)(int arch_variant) = [](int) { return memory_limit{}; };
    // The machine is complete. False, with the reason for the user, when it cannot work.
    bool (*ready)(sim_handle&, std::string& error) = nullptr;
    // It sleeps, and wakes at the beginning of its microcode, whichever that is then.
    bool (*wakes_afresh)(sim_handle&) = nullptr;
    int return_stack = 2;  // return addresses that the hardware keeps
    int dialects = 1;      // the first of those in which instructions can be shown
    // Several keys can be held, and each is released on its own.
    bool key_rollover = false;
    // It gets the faceplate's key codes as they are; its definitions have no keyboard.
    bool own_key_codes = false;
    // A key that stays down when it is let go, such as a SHIFT that waits for the next key.
    bool (*key_latched)(const sim_handle&, int user_keycode) = nullptr;
};

struct breakpoint {
    int address;
    int bank;  // -1: any
    bool enabled;
};

struct debugger_state {
    std::vector<breakpoint> breakpoints;  // by address, then bank
    bool breakpoints_enabled = true;
    uint64_t stop_count = 0;
    bool run_to_active = false;
    int run_to_address = 0;
    int run_to_bank = 0;
    // The machine resumed where it had stopped; that address does not stop it again until it
    // leaves.
    bool stepping_off = false;
    int resume_address = 0;
    int resume_bank = 0;
    bool in_cycle = false;  // a watched cycle executes

    // The processor's registers that tell where it stands, looked up once; none when absent.
    bool ready = false;
    const reg_detail* pc = nullptr;
    const reg_detail* inst_state = nullptr;
};

// Where a model waits during a pause, and what else must run at the real machine's speed.
struct realtime_rules {
    int pse_address = -1;
    int pse_bank = 0;
    uint32_t pse_cycles = 0;  // how long after the last fetch from the loop it counts as a pause
    uint64_t pse_hit_cycle = ~uint64_t{0};
    int realtime_address = -1;
    bool realtime_on_fo = false;
    uint64_t realtime_until_cycle = 0;
    std::function<bool()> timer_runs;  // a clock chip: its fastest interval timer is counting
};

// An add-on board that takes over keys, switches and display; false leaves them to the machine.
struct board_sockets {
    std::function<bool(int user_keycode, bool pressed)> key;
    std::function<bool(int number, int position)> set_switch;
    std::function<bool(segment_words&)> display;
};

using display_receiver = std::function<void(int digits, const segment_words&)>;

struct sim_handle {
    std::vector<std::unique_ptr<chip>> chips;  // in install order, the processor first
    std::vector<chip*> cycle_chips;            // those with a cycle_fn
    std::vector<std::unique_ptr<plugin_module>> modules;

    std::string qcf_path;
    std::unique_ptr<calcdef> definition;
    int arch = 0;
    int arch_variant = 0;
    int platform = 0;
    const processor_ops* ops = nullptr;
    void* processor = nullptr;  // the processor chip's data block, for the processor's own files

    bool running = false;
    bool silent = false;  // a copy that nobody hears
    bool io_pause = false;
    uint64_t cycle_count = 0;
    uint64_t last_time_us = 0;
    double cycles_per_us = 0;

    const std::array<uint64_t, 256>* display_char_gen = nullptr;
    int display_digits = 0;
    segment_words display_segments{};
    std::array<int, 4> switch_position{};

    realtime_rules realtime;
    board_sockets board;
    debugger_state debug;
    uint32_t debug_flags = 0;
    std::function<void(sim_handle&)> instruction_hook;
    std::unique_ptr<sim_record> record;  // the debugger's execution record, while somebody wants it
    std::vector<std::string> listing_lines;  // by bank x addresses per bank + address; empty: none

    display_receiver on_display;
    std::function<void(const std::string&)> on_trace;
    std::string log_text;

    sim_handle();
    ~sim_handle();
    sim_handle(const sim_handle&) = delete;
    sim_handle& operator=(const sim_handle&) = delete;
};

// Opens a definition; stopped. None with the reason, in words for the user, when it cannot.
std::unique_ptr<sim_handle> sim_init(const std::string& path, display_receiver, std::string& error);

void sim_start(sim_handle&);
void sim_stop(sim_handle&);
void sim_set_io_pause_flag(sim_handle&, bool pause);
void sim_advance(sim_handle&, uint64_t cycles);  // word cycles; pacing is the caller's
void sim_run(sim_handle&);                       // a real-time burst of at most 5000 instructions
void sim_single_cycle(sim_handle&);
void sim_single_inst(sim_handle&);
void sim_reset(sim_handle&);
void sim_clear_memory(sim_handle&);

// Keys by the definition's user_keycode; switches 0..3, positions 0..2.
void sim_key(sim_handle&, int user_keycode, bool pressed);
bool sim_set_switch(sim_handle&, int number, int position);
std::optional<int> sim_get_switch(const sim_handle&, int number);

// To one chip, or to all in install order.
void sim_event(sim_handle&, chip&, chip_event_code, uint32_t arg1 = 0, uint32_t arg2 = 0);
void sim_event(sim_handle&, chip_event_code, uint32_t arg1 = 0, uint32_t arg2 = 0);

// Processors and display chips call this whenever display_segments have changed.
void sim_send_display_update_to_gui(sim_handle&);

bool sim_in_pse(const sim_handle&);
bool sim_in_realtime(sim_handle&);

// Rooms above the engine enter the processors that they build themselves. The table of operations
// must outlive every simulator.
void sim_register_processor(int arch, const processor_ops&);
const processor_ops* sim_processor_dispatch(int arch);  // none when there is none
