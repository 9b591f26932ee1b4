// Turns words of Classic ROMs into text, one instruction a call.
#include "engine/classic/classic.h"
#include "engine/classic/disassemble.h"
#include "engine/classic/mnemonics.h"
#include "engine/memory.h"

namespace {

// The address bits that a word of the HP-65 takes from the selects before it.
int hp65_takes(int word) {
    constexpr int rom = 0x700, group = 0x800;
    if (classic_is_select_rom(word)) return group;
    return (word & 3) == 1 ? rom : (word & 3) == 3 ? rom | group : 0;
}

// There a select waits for a branch, and on when the branch is not taken.
delayed_select apply_hp65_selects(const disassembly_state& at, int word, disassembly& out) {
    const int taken = at.delayed_mask & hp65_takes(word);
    out.target = (at.delayed_value & taken) | (out.target & ~taken);
    if (out.flow != flow_none && out.flow != flow_conditional) return {};
    const delayed_select more = classic_delayed_select(word);
    return {at.delayed_mask | more.mask, (at.delayed_value & ~more.mask) | more.value};
}

}  // namespace

std::optional<disassembly> classic_disassemble(sim_handle& sim, unsigned flags,
                                               disassembly_state& at) {
    const auto read = at.word_state ? std::nullopt : sim_read_rom(sim, at.bank, at.address);
    if (!read) return {};
    const int word = *read & 0x3FF;
    const int dialect = qd_dialect_for(arch_classic);
    const bool hp65 = sim.arch_variant & variant::classic_hp65;

    disassembly out;
    out.target_bank = at.bank;
    out.text = octal_columns(flags, 5, at.address, word);
    if (word & 1) {
        add_branch(out, classic_branches, dialect, word, at.address, at.carry_clear);
    } else {
        const described_word found = classic_describe(word, dialect, hp65);
        out.text += found.text;
        out.flow = found.flow;
        if (classic_is_select_rom(word)) out.target = (word >> 7) << 8 | ((at.address + 1) & 0x8FF);
    }
    delayed_select select;
    if (hp65) {
        select = apply_hp65_selects(at, word, out);
    } else {
        apply_delayed_select(at, out);
        select = classic_delayed_select(word);
    }
    const int next = (at.address + 1) % classic_rom_size;
    at = {at.bank, next, 0, !classic_can_set_carry(word), select.mask, select.value};
    return out;
}
