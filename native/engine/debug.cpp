// Where the processor stands, and how the debugger moves it.
#include "engine/debug.h"

#include <utility>

#include "engine/memory.h"
#include "engine/record.h"
#include "engine/run.h"

namespace {
// The processor's registers, found once.
const debugger_state& prepared(sim_handle& sim) {
    debugger_state& debug = sim.debug;
    // Without chips nothing is marked ready, so a later call searches again.
    if (debug.ready || sim.chips.empty()) return debug;
    debug.ready = true;
    const chip& processor = *sim.chips.front();
    const auto find = [&](const char* name) -> const reg_detail* {
        const int index = sim_find_register(processor, name);
        return index < 0 ? nullptr : &processor.detail->regs[static_cast<size_t>(index)];
    };
    debug.pc = find("pc");
    debug.inst_state = find("inst_state");
    return debug;
}

// A register that the processor lacks reads as 0.
int read(sim_handle& sim, const reg_detail* reg) {
    return reg ? static_cast<int>(reg->get(sim.chips.front()->data.get(), 0)) : 0;
}
}  // namespace

std::optional<int> sim_current_pc(sim_handle& sim) {
    // The processor's own function goes first, then the register named "pc"; with neither there is
    // no address.
    if (sim.ops->debug_pc) return sim.ops->debug_pc(sim);
    const reg_detail* pc = prepared(sim).pc;
    return pc ? std::optional(read(sim, pc)) : std::nullopt;
}

int sim_effective_rom_bank(sim_handle& sim, int address) {
    return sim.ops->effective_rom_bank ? sim.ops->effective_rom_bank(sim, address) : 0;
}

// A processor without inst_state counts as between instructions at any time.
bool sim_between_instructions(sim_handle& sim) { return read(sim, prepared(sim).inst_state) == 0; }

void sim_cancel_machine_run_to(sim_handle& sim) { sim.debug.run_to_active = false; }

// Ends both kinds of run-to: the machine's own, and the one kept in the record, if there is a
// record.
void sim_cancel_run_to(sim_handle& sim) {
    sim_cancel_machine_run_to(sim);
    if (!sim.record) return;
    sim.record->until_return = false;
    sim.record->program.arm_kind = command_run;
}

void sim_debug_resume(sim_handle& sim) {
    sim_cancel_run_to(sim);
    debugger_state& debug = sim.debug;
    // A stop in front of a program's step counts like a breakpoint's, whatever asked for it.
    const bool at_step = sim.record && std::exchange(sim.record->program.stop_decided, false);
    // Breakpoints are asked only when no step stop was pending. The address and bank kept below
    // tell where the machine resumes; the address is -1 when there is none.
    debug.stepping_off = at_step || sim_breakpoint_matches_current(sim);
    if (debug.stepping_off) {
        debug.resume_address = sim_current_pc(sim).value_or(-1);
        debug.resume_bank = sim_effective_rom_bank(sim, debug.resume_address);
    }
    sim_start(sim);
}

void sim_debug_halt(sim_handle& sim) {
    // A machine caught within an instruction finishes it first, so that it stops at a boundary, as
    // sim_debug_set_pc and sim_debug_live_target require.
    if (sim.running && !at_debug_boundary(sim)) sim_single_inst(sim);
    sim_stop(sim);
}

void sim_run_to(sim_handle& sim, int bank, int address) {
    // Resuming comes first because it cancels any run-to; a target set before it would be switched
    // off at once.
    sim_debug_resume(sim);
    sim.debug.run_to_active = true;
    sim.debug.run_to_bank = bank;
    sim.debug.run_to_address = address;
}

bool sim_debug_set_pc(sim_handle& sim, int bank, int address) {
    if (address < 0 || address >= sim_get_max_rom_addr(sim)) return false;
    if (sim.running || !at_debug_boundary(sim) || !sim.ops->debug_set_pc) return false;
    // The bank must be the one now in effect at the address, and a word must be there to execute.
    if (sim_effective_rom_bank(sim, address) != bank || !sim_read_rom(sim, bank, address))
        return false;
    sim_cancel_run_to(sim);
    // The place to step off from no longer applies once the pc has been moved.
    sim.debug.stepping_off = false;
    sim.ops->debug_set_pc(sim, address);
    sim_record_mark(sim, "PC set at cursor");
    return true;
}

std::optional<int> sim_debug_live_target(sim_handle& sim) {
    // The target may depend on the machine's present state, so it is given only while the machine
    // stands still at a boundary.
    if (sim.running || !sim.ops->debug_target || !at_debug_boundary(sim)) return std::nullopt;
    const auto pc = sim_current_pc(sim);
    if (!pc) return std::nullopt;
    const auto word = sim_read_rom(sim, sim_effective_rom_bank(sim, *pc), *pc);
    return word ? sim.ops->debug_target(sim, *word) : std::nullopt;
}

void sim_set_debug_flag(sim_handle& sim, int bit, bool value) {
    // Shifting a 32-bit value by 32 or more is undefined, so other bit numbers are ignored here
    // and read as false below.
    if (bit < 0 || bit > 31) return;
    const uint32_t mask = uint32_t{1} << bit;
    sim.debug_flags = value ? sim.debug_flags | mask : sim.debug_flags & ~mask;
}

bool sim_get_debug_flag(const sim_handle& sim, int bit) {
    return bit >= 0 && bit <= 31 && (sim.debug_flags >> bit & 1);
}
