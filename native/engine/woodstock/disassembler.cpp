// Turns words of Woodstock and Spice ROMs into text, one word a call.
#include "base/log.h"
#include "engine/memory.h"
#include "engine/woodstock/disassemble.h"
#include "engine/woodstock/mnemonics.h"
#include "engine/woodstock/woodstock.h"

namespace {

enum : int { state_normal = 0, state_then = 1 };  // a test's second word is where it goes to

constexpr int within_1k = 06000;  // the address bits that a test's branch keeps

// A jump keeps the low eight bits of the next address: operand 3 with next 0x145 gives 0x345. A
// bank switch changes the target only if the other bank of the pair has a word at next.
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
    // The page bits come from the address behind the second word, as when the processor runs it.
    // If that word can't be read, the target stays at next.
    if (const auto word = sim_read_rom(sim, out.target_bank, next))
        out.target = ((next + 1) % woodstock_rom_size & within_1k) + (*word & 0x3FF);
}

}  // namespace

std::optional<disassembly> woodstock_disassemble(sim_handle& sim, unsigned flags,
                                                 disassembly_state& at) {
    // An unknown state or an address without a word gives no text, and `at` stays as it was.
    if (at.word_state != state_normal && at.word_state != state_then) return {};
    const auto read = sim_read_rom(sim, at.bank, at.address);
    if (!read) return {};
    const int word = *read & 0x3FF;
    const int next = (at.address + 1) % woodstock_rom_size;
    const int dialect = qd_dialect_for(arch_woodstock);

    disassembly out;
    out.target_bank = at.bank;
    out.target = next;
    out.text = octal_columns(flags, 4, at.address, word);
    // An address word sets no carry and makes no select, so the state that follows is a fresh one.
    if (at.word_state == state_then) {
        out.text += spelled(woodstock_then, nullptr, dialect);
        out.flow = flow_conditional;
        out.target = (next & within_1k) + word;
        at = {at.bank, next, state_normal, true, 0, 0};
        return out;
    }
    // Odd words are branches; carry_clear comes from the word before.
    if (word & 1)
        add_branch(out, woodstock_branches, dialect, word, next, at.carry_clear);
    else
        plain_word(sim, word, next, dialect, out);

    const bool test = woodstock_is_test(word);
    if (test) test_target(sim, next, out);
    if (test && at.delayed_mask) warning("delayed select precedes two-word instruction!\n");
    // The select of the word before acts on this one, so it is used up before `at` takes over this
    // word's own select.
    apply_delayed_select(at, out);
    const delayed_select select = delayed_rom(word);
    at = {
        at.bank,     next,        test ? state_then : state_normal, !woodstock_can_set_carry(word),
        select.mask, select.value};
    return out;
}
