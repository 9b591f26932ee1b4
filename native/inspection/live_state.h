// What a disassembler must know of the processor where it stands: carry, the state between the
// words of an instruction, and selections that take effect with the next branch.
#pragma once

#include "engine/sim.h"

class LiveState {
public:
    explicit LiveState(const sim_handle& sim);  // looks the registers up, once for many readings
    disassembly_state at(int bank, int address) const;

private:
    int read(const reg_detail* reg) const;
    const void* cpu;
    const reg_detail *carry, *inst_state, *rom_pending, *rom, *group_pending, *group;
    int rom_mask;
};
