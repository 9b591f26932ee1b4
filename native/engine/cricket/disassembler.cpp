// Turns words of the HP-01's ROM into text, one instruction a call. A branch is shown as if its
// carry could be set, unless the caller knows better, and as if no delayed select came before.
#include "engine/cricket/cricket.h"
#include "engine/cricket/disassemble.h"
#include "engine/cricket/mnemonics.h"
#include "engine/memory.h"

std::optional<disassembly> cricket_disassemble(sim_handle& sim, unsigned flags,
                                               disassembly_state& at) {
    const auto read = at.word_state ? std::nullopt : sim_read_rom(sim, at.bank, at.address);
    if (!read) return {};
    const int word = *read;
    disassembly out;
    out.target_bank = at.bank;
    out.text = octal_columns(flags, 4, at.address, word);
    if (word & 1) {
        add_branch(out, cricket_branches, 0, word, at.address, at.carry_clear);
    } else {
        const described_word found = cricket_describe(word);
        out.text += found.text;
        out.flow = found.flow;
    }
    at.address = (at.address + 1) % cricket_rom_size;
    at.carry_clear = false;
    return out;
}
