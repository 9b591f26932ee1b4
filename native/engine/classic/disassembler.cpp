// Turns words of Classic ROMs into text, one instruction a call.
#include "engine/classic/classic.h"
#include "engine/classic/disassemble.h"
#include "engine/classic/mnemonics.h"
#include "engine/memory.h"

std::optional<disassembly> classic_disassemble(sim_handle& sim, unsigned flags,
                                               disassembly_state& at) {
    const auto read = at.word_state ? std::nullopt : sim_read_rom(sim, at.bank, at.address);
    if (!read) return {};
    const int word = *read & 0x3FF;
    const int dialect = qd_dialect_for(arch_classic);

    disassembly out;
    out.target_bank = at.bank;
    out.text = octal_columns(flags, 5, at.address, word);
    if (word & 1) {
        add_branch(out, classic_branches, dialect, word, at.address, at.carry_clear);
    } else {
        const bool hp65 = sim.arch_variant & variant::classic_hp65;
        const described_word found = classic_describe(word, dialect, hp65);
        out.text += found.text;
        out.flow = found.flow;
        if (classic_is_select_rom(word)) out.target = (word >> 7) << 8 | ((at.address + 1) & 0x8FF);
    }
    apply_delayed_select(at, out);
    const delayed_select select = classic_delayed_select(word);
    const int next = (at.address + 1) % classic_rom_size;
    at = {at.bank, next, 0, !classic_can_set_carry(word), select.mask, select.value};
    return out;
}
