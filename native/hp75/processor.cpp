/*
 * Ties the HP-75 to the simulator: an operations table and a chip description lead creation,
 * events, time, memory access and debugger questions to the machine. Creation installs the machine
 * as the chip's data and leaves its pointer in sim.processor, from which hp75(sim) fetches it for
 * the other operations. Creation, reset and cleared memory share one start, while a restore
 * arrives as two events, with ports and devices rebuilt in the second. Starting, stepping and
 * looking at the program depend on memory.rom_loaded.
 */
#include "hp75/processor.h"

#include "core/module_files.h"
#include "core/sockets.h"
#include "hp75/capricorn.h"
#include "hp75/clock.h"
#include "hp75/memory.h"
#include "hp75/ports.h"
#include "hp75/power.h"
#include "hp75/roms.h"
#include "hp75/sound.h"
#include "hp75/state.h"

namespace {

void end_restore(hp75_machine& m) {
    // With this mark, look_for_events lets hp75_set_right correct the clock, provided that the
    // machine follows the host clock, is not in deep sleep and has no event to deliver first.
    m.clock.wrong = true;
    m.keyboard.queue.clear();
    // The next cycle then looks for events at once instead of up to 500 cycles later.
    m.wake_now = true;
    // The answer is kept for restore_fault, which hands it out once the restore is done.
    if (m.memory.rom_loaded) m.restore_error = hp75_restore_ports(m);
    hp75_restore_devices(m);
    m.hpil.restored();
}

void event(sim_handle& sim, chip& cpu, chip_event_code code, uint32_t arg1, uint32_t arg2) {
    hp75_machine& m = chip_data<hp75_machine>(cpu);
    switch (code) {
        case event_reset:
        case event_clear_memory:
            return hp75_start(m);
        case event_stop:
            return hp75_silence(m);
        case event_restore_start:
            hp75_silence(m);
            return hp75_begin_restore(m);
        case event_restore_done:
            return end_restore(m);
        case event_key:
            return capricorn_key(sim, static_cast<int>(arg1), arg2);
        default:
            return;
    }
}

void new_processor(sim_handle& sim) {
    chip& cpu = install_chip<hp75_machine>(sim, nullptr, hp75_chip_detail);
    sim.processor = cpu.data.get();
    hp75_machine& m = hp75(sim);
    m.lcd.fill(' ');
    // These callbacks hold references to the machine, the simulator and the chip, so none of the
    // three may move or go away while the callbacks can still be called.
    m.hpil.key_waiting = [&m] { return !m.keyboard.queue.empty(); };
    m.hpil.report = [&sim](bool received, uint16_t frame) {
        for (const auto tell : sockets().hpil_frames) tell(sim, received, frame);
    };
    m.devices.printer.device.print = [&cpu](const std::string& line) {
        sim_send_chip_msg_to_gui(cpu, printed_line{hp75_line_dots(line)});
    };
    m.module_folders = module_folders(sim.qcf_path);
    hp75_load_roms(m, sim.qcf_path);
    // Has to come after the ROMs: hp75_start returns without doing anything while none is loaded.
    hp75_start(m);
}

std::optional<disassembly> disassemble(sim_handle& sim, unsigned, disassembly_state& at) {
    const hp75_machine& m = hp75(sim);
    // Checked before the cast to 16 bits, which would turn 0x10000 into a valid looking 0.
    if (at.address < 0 || at.address > 0xFFFF) return std::nullopt;
    const auto address = static_cast<uint16_t>(at.address);
    capricorn_decoder decoder;
    // Only the row at the program counter is decoded with the CPU's present state; rows elsewhere
    // start from a fresh decoder.
    if (address == m.cpu.pc()) decoder = capricorn_debug_state(sim);
    const auto row = capricorn_debug_row(sim, address, decoder);
    if (!row) return std::nullopt;
    // The next address wraps within 16 bits: a row of two bytes at 0xFFFF leads on to 0x0001.
    at.address = static_cast<uint16_t>(address + row->bytes.size());
    disassembly line{row->text};
    // Indexed by the number of a capricorn_flow, so the order here has to follow that enumeration.
    constexpr flow_type flows[] = {flow_none, flow_jump,   flow_conditional,
                                   flow_call, flow_return, flow_none};
    // A jump or call whose target is not known from the row keeps the default flow; a return needs
    // no target.
    if (row->target || row->flow == capricorn_flow::return_)
        line.flow = flows[static_cast<size_t>(row->flow)];
    line.target = row->target.value_or(0);
    return line;
}

std::optional<int> if_loaded(sim_handle& sim, int value) {
    return hp75(sim).memory.rom_loaded ? std::optional(value) : std::nullopt;
}

const chip_clock follows_host{
    .follow_host = [](chip& cpu, bool on) { chip_data<hp75_machine>(cpu).follows_host_clock = on; },
    .advance =
        [](chip& cpu, int64_t microseconds) {
            // The machine counts in seconds: 1,500,000 microseconds become 1.5. The whole span is
            // returned.
            hp75_advance_time(chip_data<hp75_machine>(cpu),
                              static_cast<double>(microseconds) / 1e6);
            return microseconds;
        },
};

}  // namespace

void hp75_start(hp75_machine& m) {
    if (!m.memory.rom_loaded) return;
    hp75_silence(m);
    hp75_cold_start(m);
    // Comes after the cold start, which forgets everything, the time included.
    hp75_set_clock(m, hp75_local_time());
    m.clock.wrong = true;
}

const chip_detail hp75_chip_detail{
    .name = "Capricorn CPU",
    .type = chip_type::capricorn_cpu,
    .regs = hp75_registers,
    .event_fn = event,
    // Only when the ports are rebuilt it is known whether their modules are there.
    .restore_fault =
        [](const chip& cpu, bool done) {
            return done ? chip_data<hp75_machine>(const_cast<chip&>(cpu)).restore_error
                        : std::string();
        },

    .clock = &follows_host};

const processor_ops capricorn_processor{
    .new_processor = new_processor,
    .free_processor = [](sim_handle& sim) { hp75_silence(hp75(sim)); },
    .execute_cycle = hp75_execute_cycle,
    .execute_instruction = hp75_execute_instruction,
    .get_max_rom_bank = [](sim_handle&) { return 1; },
    .get_max_rom_addr = [](sim_handle&) { return 0x10000; },
    .read_rom = [](sim_handle& sim, int, int address) -> std::optional<int> {
        // An address outside the 64K has no value at all, while one inside it where hp75_peek
        // finds nothing reads as 0xFF.
        if (!hp75(sim).memory.rom_loaded || address < 0 || address > 0xFFFF) return std::nullopt;
        return hp75_peek(hp75(sim), static_cast<uint16_t>(address)).value_or(0xFF);
    },
    .get_max_ram_addr = [](sim_handle&) { return hp75_state_end; },
    .ram_installed = [](sim_handle&, int address) { return address < hp75_plain_state_end; },
    .read_ram = [](sim_handle& sim, int address) { return hp75_read_state(hp75(sim), address); },
    .write_ram = [](sim_handle& sim, int address,
                    uint64_t value) { return hp75_write_state(hp75(sim), address, value); },
    .debug_set_pc = [](sim_handle& sim,
                       int address) { hp75(sim).cpu.set_pc(static_cast<unsigned>(address)); },
    .debug_target = hp75_debug_target,
    .debug_boundary = [](sim_handle&) { return true; },
    .debug_pc = [](sim_handle& sim) { return if_loaded(sim, hp75(sim).cpu.pc()); },
    .debug_stack_depth = [](sim_handle& sim) { return if_loaded(sim, hp75(sim).cpu.sp()); },
    .disassemble = disassemble,
    .run_cycles = hp75_run_cycles,
    .key_rollover = true,
    .own_key_codes = true,
    .key_latched = capricorn_modifier_down,
};
