/*
 * Looks registers up by name once and reads their current values on each call of at; it keeps
 * pointers into the simulator's processor, so it must not outlive it.
 */
#include "inspection/live_state.h"

#include "engine/tables.h"

LiveState::LiveState(const sim_handle& sim) : cpu(sim.chips.front()->data.get()) {
    const chip& processor = *sim.chips.front();
    const auto find = [&](const char* name) -> const reg_detail* {
        const int index = sim_find_register(processor, name);
        return index < 0 ? nullptr : &processor.detail->regs[static_cast<size_t>(index)];
    };
    carry = find("carry");
    inst_state = find("inst_state");
    rom_pending = find("del_rom_flag");
    rom = find("del_rom");
    group_pending = find("del_group_flag");
    group = find("del_group");
    rom_mask = sim.arch == arch_classic ? 0x700 : 0xF00;
}

int LiveState::read(const reg_detail* reg) const {
    return reg ? static_cast<int>(reg->get(cpu, 0)) : 0;
}

disassembly_state LiveState::at(int bank, int address) const {
    disassembly_state state{bank, address, read(inst_state), read(carry) == 0, 0, 0};
    // A pending selection replaces address bits from 8 up: rom 5 gives 0x500, and group 1 adds
    // 0x800. On a Classic the masks 0x700 and 0x800 then combine to 0xF00.
    if (read(rom_pending)) {
        state.delayed_mask = rom_mask;
        state.delayed_value = read(rom) << 8;
    }
    if (read(group_pending)) {
        state.delayed_mask |= 0x800;
        state.delayed_value |= read(group) << 11;
    }
    return state;
}
