// A processor of eight instructions, to prove what the engine does around any processor.
#pragma once

#include "engine/calcdef.h"
#include "engine/memory.h"
#include "engine/record.h"
#include "temporary_file.h"

// Runs a tiny instruction set so that tests can watch how the engine handles ROM, RAM, hooks,
// records and events. The whole state is one toy object, held by the processor chip and reached
// through sim.processor. toy_processor hands the engine the functions that build, step and inspect
// it, and toy_cycle takes at most one ROM word per call. The fixture registers these functions for
// arch_woodstock; a test then calls open to make the sim and program to fill bank 0 from address
// 0.
enum toy_word : int {
    toy_nop = 0x000,
    toy_sleep = 0x001,
    toy_device = 0x002,  // a device event of bit 1
    toy_jump = 0x100,    // + address
    toy_long = 0x200,    // the next word belongs to it
    toy_return = 0x300,
    toy_call = 0x301,  // + address - 1
};

struct toy {
    int pc = 0;
    // It is 1 while the word after a toy_long is still due, so 0 marks the start of an
    // instruction.
    int inst_state = 0;
    int bank = 0;
    bool awake = true;
    std::vector<int> stack;
    std::array<std::array<int, 256>, 2> rom{};
    std::array<uint64_t, 4> ram{};
    std::vector<std::string> events;  // what reached the processor: "code arg1 arg2"
};

// new_processor must have run before, as it sets sim.processor.
inline toy& toy_of(sim_handle& sim) { return *static_cast<toy*>(sim.processor); }

inline std::string event_text(chip_event_code code, uint32_t arg1, uint32_t arg2) {
    return std::to_string(code) + " " + std::to_string(arg1) + " " + std::to_string(arg2);
}

// Chips on the cycle list get their turn even while the toy sleeps. Sleep then returns false
// before the fetch and leaves cycle_count as it is.
inline bool toy_cycle(sim_handle& sim) {
    toy& t = toy_of(sim);
    for (chip* one : sim.cycle_chips) one->detail->cycle_fn(sim, *one);
    if (!t.awake) return false;
    const int word = t.rom[static_cast<size_t>(t.bank)][static_cast<size_t>(t.pc)];
    if (sim.record) sim_record_fetch(sim, t.inst_state == 0, t.bank, t.pc, word);
    // The hook runs before pc moves, so it sees the address of the instruction about to start; the
    // second word of a toy_long does not call it.
    if (t.inst_state == 0 && sim.instruction_hook) sim.instruction_hook(sim);
    t.pc = (t.pc + 1) & 255;
    // The second word is swallowed whatever its value, so a 0x001 here does not put the toy to
    // sleep.
    if (t.inst_state) {
        t.inst_state = 0;
    } else if (word == toy_sleep) {
        t.awake = false;
    } else if (word == toy_device) {
        sim_debug_event(sim, 1);
    } else if (word >= toy_call) {
        // pc has already moved on, so this saves the address after the call.
        t.stack.push_back(t.pc);
        // The word 0x305 goes to 5. Address 0 cannot be called, because its code would be 0x300,
        // which is toy_return.
        t.pc = word - toy_call + 1;
        if (sim.record) sim_record_flow(sim, note_call);
    } else if (word == toy_return) {
        t.pc = t.stack.back();
        t.stack.pop_back();
        if (sim.record) sim_record_flow(sim, note_return);
    } else if (word >= toy_long) {
        t.inst_state = 1;
    } else if (word >= toy_jump) {
        t.pc = word - toy_jump;
    }
    ++sim.cycle_count;
    // A toy_long retires once, after its second word, with pc at the next instruction.
    if (sim.record && t.inst_state == 0) sim_record_retire(sim, t.pc);
    return true;
}

inline constexpr reg_detail toy_regs[] = {
    reg<&toy::pc>("pc", 8, 16),
    reg<&toy::inst_state>("inst_state", 1, 2),
    reg<&toy::ram>("ram", 56, 16),
};
inline const chip_detail toy_detail{
    "Toy", chip_type::woodstock_act, toy_regs,
    [](sim_handle& sim, chip&, chip_event_code code, uint32_t arg1, uint32_t arg2) {
        toy_of(sim).events.push_back(event_text(code, arg1, arg2));
    }};

inline const processor_ops toy_processor{
    .new_processor =
        [](sim_handle& sim) {
            chip& cpu = install_chip<toy>(sim, nullptr, toy_detail);
            // The chip keeps the ownership; sim.processor is a plain pointer into its data.
            sim.processor = cpu.data.get();
        },
    .execute_cycle = toy_cycle,
    .execute_instruction = toy_cycle,
    .get_max_rom_bank = [](sim_handle&) { return 2; },
    .get_max_rom_addr = [](sim_handle&) { return 256; },
    .read_rom = [](sim_handle& sim, int bank, int address) -> std::optional<int> {
        // The maxima above are counts: 2 banks are 0 and 1, and 256 addresses are 0 to 255.
        if (bank < 0 || bank > 1 || address < 0 || address > 255) return std::nullopt;
        return toy_of(sim).rom[static_cast<size_t>(bank)][static_cast<size_t>(address)];
    },
    .write_rom =
        [](sim_handle& sim, int bank, int address, int word) {
            if (bank < 0 || bank > 1 || address < 0 || address > 255) return false;
            toy_of(sim).rom[static_cast<size_t>(bank)][static_cast<size_t>(address)] = word;
            return true;
        },
    .create_ram = [](sim_handle&, int first, int count) { return first + count <= 4; },
    .ram_installed = [](sim_handle&, int address) { return address < 2; },
    .read_ram = [](sim_handle& sim, int address) -> std::optional<uint64_t> {
        if (address < 0 || address > 3) return std::nullopt;
        return toy_of(sim).ram[static_cast<size_t>(address)];
    },
    .write_ram =
        [](sim_handle& sim, int address, uint64_t value) {
            if (address < 0 || address > 3) return false;
            toy_of(sim).ram[static_cast<size_t>(address)] = value;
            return true;
        },
    .debug_set_pc = [](sim_handle& sim, int address) { toy_of(sim).pc = address; },
    .debug_boundary = [](sim_handle& sim) { return toy_of(sim).inst_state == 0; },
    .effective_rom_bank = [](sim_handle& sim, int) { return toy_of(sim).bank; },
    .rom_limit =
        [](int) {
            return memory_limit{4096, 3};
        },
    .ram_limit =
        [](int) {
            return memory_limit{256, 3};
        },
};

// The smallest Woodstock definition, with a place for more inside its only chip and after it.
inline std::string toy_definition(const std::string& in_chip = "", const std::string& after = "") {
    // in_chip goes in behind the character generator, and after goes between the chip and the end
    // of the definition.
    return R"(<?xml version="1.0"?>
<!-- a comment -->
<calcdef version="1.0" arch="woodstock" platform="woodstock" model="toy">
  <chip id="rom_0_anode_driver" type="woodstock_rom_anode_driver">
    <inst_clock freq="5600000"/>
    <chargen type="segment" count="8"><char id="'0'">abcdef..</char></chargen>)" +
           in_chip + "</chip>" + after + "</calcdef>";
}

// Runs the toy in place of the Woodstock processor while the test lasts.
struct ToyMachine : testing::Test {
    // Member initializers run before the constructor's body, so this still finds the former
    // processor, or null if there was none.
    const processor_ops* before = sim_processor_dispatch(arch_woodstock);
    std::string error;
    std::unique_ptr<sim_handle> sim;

    ToyMachine() { sim_register_processor(arch_woodstock, toy_processor); }
    ~ToyMachine() override {
        // The toy's sim must go before another processor takes over the architecture.
        sim.reset();
        if (before) sim_register_processor(arch_woodstock, *before);
    }
    void open(const std::string& definition = toy_definition()) {
        // The file is gone when open returns, so sim_init has to read all that it needs from it.
        const temporary_file file(definition);
        sim = sim_init(file.path, nullptr, error);
        ASSERT_TRUE(sim) << error;
    }
    // Needs open first. The words go to bank 0, one after the other from address 0.
    void program(std::initializer_list<int> words) {
        int address = 0;
        for (const int word : words) ASSERT_TRUE(sim_write_rom(*sim, 0, address++, word));
    }
    int pc() { return toy_of(*sim).pc; }
};
