// Turns words of Woodstock and Spice ROMs into text, one word a call.
#include "base/log.h"
#include "base/text.h"
#include "engine/memory.h"
#include "engine/tables.h"
#include "engine/woodstock/disassemble.h"
#include "engine/woodstock/mnemonics.h"

namespace {

enum : int { state_normal = 0, state_then = 1 };  // a test's second word is where it goes to

constexpr int addresses = 4096;
constexpr int within_1k = 06000, within_rom = 07400;  // the address bits that a branch keeps

void branch(int word, int next, bool carry_clear, int dialect, disassembly& out) {
    const bool call = (word & 3) == 1;
    out.flow = call ? flow_call : carry_clear ? flow_jump : flow_conditional;
    out.target = (next & within_rom) + (word >> 2);
    out.text += woodstock_branch_mnemonic(call          ? woodstock_jsb
                                          : carry_clear ? woodstock_goto
                                                        : woodstock_goto_if_no_carry,
                                          dialect);
}

void plain_word(sim_handle& sim, int word, int next, int dialect, disassembly& out) {
    const bool four_banks = sim.arch_variant & variant::four_rom_banks;
    out.text += woodstock_word_mnemonic(word, dialect, four_banks);
    out.flow = woodstock_flow(word);
    if (out.flow == flow_jump) out.target = woodstock_rom_operand(word) * 256 + (next & 255);
    if (out.flow == flow_bank_switch && sim_read_rom(sim, out.target_bank ^ 1, next))
        out.target_bank ^= 1;
}

// The word behind a test is not an instruction: it goes there when the test holds.
void test_target(sim_handle& sim, int next, disassembly& out) {
    out.flow = flow_conditional;
    if (const auto word = sim_read_rom(sim, out.target_bank, next))
        out.target = ((next + 1) % addresses & within_1k) + (*word & 0x3FF);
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

std::optional<disassembly> woodstock_disassemble(sim_handle& sim, unsigned flags,
                                                 disassembly_state& at) {
    if (at.word_state != state_normal && at.word_state != state_then) return {};
    const auto read = sim_read_rom(sim, at.bank, at.address);
    if (!read) return {};
    const int word = *read & 0x3FF;
    const int next = (at.address + 1) % addresses;
    const int dialect = qd_dialect_for(arch_woodstock);

    disassembly out;
    out.target_bank = at.bank;
    out.target = next;
    if (flags & disassemble_address)
        out.text = format_text("%04o: %04o  ", static_cast<unsigned>(at.address),
                               static_cast<unsigned>(word));
    if (flags & disassemble_label_column) out.text += "<label>  ";

    if (at.word_state == state_then) {
        out.text += woodstock_branch_mnemonic(woodstock_then, dialect);
        out.flow = flow_conditional;
        out.target = (next & within_1k) + word;
        at = {at.bank, next, state_normal, true, 0, 0};
        return out;
    }
    if (word & 1)
        branch(word, next, at.carry_clear, dialect, out);
    else
        plain_word(sim, word, next, dialect, out);

    const bool test = woodstock_is_test(word);
    if (test) test_target(sim, next, out);
    if (test && at.delayed_mask) warning("delayed select precedes two-word instruction!\n");
    apply_delayed_select(at, out);
    at = {at.bank, next, test ? state_then : state_normal, !woodstock_can_set_carry(word), 0, 0};
    if (woodstock_is_delayed_rom(word)) {
        at.delayed_mask = within_rom;
        at.delayed_value = woodstock_rom_operand(word) * 256;
    }
    return out;
}
