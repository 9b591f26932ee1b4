// Turns words of Classic ROMs into text, one instruction a call.
#include "base/log.h"
#include "base/text.h"
#include "engine/classic/disassemble.h"
#include "engine/classic/mnemonics.h"
#include "engine/memory.h"
#include "engine/tables.h"

namespace {

constexpr int addresses = 4096;

void branch(int word, int address, bool carry_clear, int dialect, disassembly& out) {
    const bool call = (word & 3) == 1;
    out.flow = call ? flow_call : carry_clear ? flow_jump : flow_conditional;
    out.target = (address & 0xF00) | word >> 2;
    out.text += classic_branch_mnemonic(call          ? classic_branch_jsb
                                        : carry_clear ? classic_branch_goto
                                                      : classic_branch_if_no_carry,
                                        dialect);
}

void apply_delayed_select(const disassembly_state& at, disassembly& out) {
    if (!at.delayed_mask) return;
    if (out.flow == flow_none) {
        warning("delayed select precedes non-branch instruction!\n");
        out.flow = flow_jump;
    }
    out.target = (at.delayed_value & at.delayed_mask) | (out.target & ~at.delayed_mask);
}

}  // namespace

std::optional<disassembly> classic_disassemble(sim_handle& sim, unsigned flags,
                                               disassembly_state& at) {
    const auto read = at.word_state ? std::nullopt : sim_read_rom(sim, at.bank, at.address);
    if (!read) return {};
    const int word = *read & 0x3FF;
    const int dialect = qd_dialect_for(arch_classic);

    disassembly out;
    out.target_bank = at.bank;
    if (flags & disassemble_address)
        out.text = format_text("%05o: %04o  ", static_cast<unsigned>(at.address),
                               static_cast<unsigned>(word));
    if (flags & disassemble_label_column) out.text += "<label>  ";
    if (word & 1) {
        branch(word, at.address, at.carry_clear, dialect, out);
    } else {
        const bool hp65 = sim.arch_variant & variant::classic_hp65;
        classic_instruction found = classic_describe(word, dialect, hp65);
        out.text += found.text;
        out.flow = found.flow;
        if (classic_is_select_rom(word)) out.target = (word >> 7) << 8 | ((at.address + 1) & 0x8FF);
    }
    apply_delayed_select(at, out);
    const classic_select select = classic_delayed_select(word);
    at = {at.bank,     (at.address + 1) % addresses, 0, !classic_can_set_carry(word), select.mask,
          select.value};
    return out;
}
