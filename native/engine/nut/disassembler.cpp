// Turns words of Nut ROMs into text, one instruction a call.
#include "engine/disassembler.h"

#include <vector>

#include "base/text.h"
#include "engine/memory.h"
#include "engine/nut/disassemble.h"
#include "engine/nut/mnemonics.h"
#include "engine/tables.h"

namespace {

// Kept in word_state from one call to the next, because the same word reads differently while a
// peripheral has control.
enum : int { state_normal = 0, state_peripheral = 6 };

// Routines of the HP-41's operating system that jump or call within the caller's 4K page. The word
// behind such a call is the distance from the start of its quarter: of the caller's own one, or of
// the one that the routine stands for.
struct os_branch {
    int address;
    const char* name;  // in dialect 0
    bool jump;
    int quarter;  // -1: the caller's own
};
const os_branch os_branches[] = {
    {0x0FD9, "golongh", true, -1}, {0x0FDA, "golong", true, -1}, {0x0FDD, "gosubh", false, -1},
    {0x0FDE, "gosub", false, -1},  {0x23D0, "golong0", true, 0}, {0x23D2, "gosub0", false, 0},
    {0x23D9, "golong1", true, 1},  {0x23DB, "gosub1", false, 1}, {0x23E2, "golong2", true, 2},
    {0x23E4, "gosub2", false, 2},  {0x23EB, "golong3", true, 3}, {0x23ED, "gosub3", false, 3},
};

const os_branch* find_os_branch(int address) {
    for (const os_branch& b : os_branches)
        if (b.address == address) return &b;
    return nullptr;
}

// Drops the two low bits of each word, which hold the kind and the condition: 0x36D and 0x08C give
// 0x23DB.
int long_target(int first, int second) { return (second & 0x3FC) << 6 | first >> 2; }

// Gathers the words of one instruction and leaves address behind the last one read, wrapping from
// 0xFFFF to 0. A failed read changes neither.
struct reader {
    sim_handle& sim;
    int bank;
    int address;
    std::vector<int> words;

    bool next() {
        const auto word = sim_read_rom(sim, bank, address);
        if (!word) return false;
        words.push_back(*word & 0x3FF);
        address = (address + 1) & 0xFFFF;
        return true;
    }
};

std::string prefix(unsigned flags, int address, const std::vector<int>& words) {
    std::string text;
    if (flags & disassemble_address) {
        text = format_text("%04x: ", static_cast<unsigned>(address));
        std::string column;
        for (int word : words) column += format_text("%03x ", static_cast<unsigned>(word));
        // Three words of four characters take 12, so a width of 13 lines up the text for one to
        // three words and keeps a gap.
        column.resize(13, ' ');
        text += column;
    }
    if (flags & disassemble_label_column) text += "<label>  ";
    return text;
}

constexpr int peripheral_test = 0x03;  // the only peripheral word that answers in the carry

// The two low bits decide first: 0 and 1 carry a byte in the upper eight, so 0x105 is pfchr 0x41.
// The others are told apart by six bits, with a number in the top four: 0x103 is ?pfsft 4.
std::string peripheral_word(int w) {
    const auto rest = static_cast<unsigned>(w >> 2);
    switch (w & 3) {
        case 0:
            return format_text("pfchnr 0x%02x", rest);
        case 1:
            return format_text("pfchr  0x%02x", rest);
    }
    switch (w & 0x3F) {
        case 0x3A:
            return format_text("c=pfnr %d", w >> 6);
        case 0x3B:
            return format_text("c=pfr  %d", w >> 6);
        case peripheral_test:
            return format_text("?pfsft %d", w >> 6);
    }
    return format_text("??? 0x%03x", static_cast<unsigned>(w));
}

void short_branch(int w, int address, bool carry_clear, int dialect, disassembly& out) {
    const bool on_carry = w & 4;
    // Extends the sign of a seven-bit distance: in 0x3FB the field is 0x7F, which becomes -1. The
    // distance counts from the branch word itself.
    const int offset = ((w >> 3 & 0x7F) ^ 0x40) - 0x40;
    // A test for no carry always succeeds after an instruction that cannot set it, so the branch
    // is shown as unconditional.
    const bool always = !on_carry && carry_clear;
    out.flow = always ? flow_jump : flow_conditional;
    out.target = (address + offset) & 0xFFFF;
    out.text += nut_branch_mnemonic(nut_short_branch,
                                    always     ? nut_always
                                    : on_carry ? nut_on_carry
                                               : nut_on_no_carry,
                                    dialect);
}

void long_branch(const reader& r, bool carry_clear, int dialect, disassembly& out) {
    const int second = r.words[1];
    const bool on_carry = second & 1;
    const bool always = !on_carry && carry_clear;
    const nut_condition condition = always ? nut_always : on_carry ? nut_on_carry : nut_on_no_carry;
    bool jump = second & 2;
    nut_branch branch = jump ? nut_long_jump : nut_long_call;
    out.target = long_target(r.words[0], second);

    // nut_disassemble reads a third word only for a call to one of these routines, so its presence
    // is the sign to look the routine up.
    const os_branch* os = r.words.size() > 2 ? find_os_branch(out.target) : nullptr;
    if (os) {
        // The routine decides the real effect: a call to golong ends as a jump.
        jump = os->jump;
        branch = jump ? nut_long_jump : nut_long_call;
        if (os->quarter < 0) branch = jump ? nut_rel_jump : nut_rel_call;
        // The address already lies behind the third word. With 0x4103 there and a third word of
        // 0x123, gosub leads to 0x4123 and gosub2 to 0x4923.
        out.target =
            os->quarter < 0 ? r.address & 0xFC00 : (r.address & 0xF000) + 0x400 * os->quarter;
        out.target = (out.target + r.words[2]) & 0xFFFF;
    }
    // A call is flow_call even when it is conditional; only jumps make the difference.
    out.flow = !jump ? flow_call : always ? flow_jump : flow_conditional;
    if (dialect != 0)
        out.text += nut_branch_mnemonic(branch, condition, dialect);
    else if (os)
        out.text += format_text("x%s %%s", os->name);
    else if (always)
        out.text += nut_branch_mnemonic(branch, nut_always, 0);
    else
        out.text += format_text("?%s %s %%s", on_carry ? "c " : "nc", jump ? "golong" : "gosub");
}

flow_type flow_of(int word) {
    switch (word) {
        case 0x360:
        case 0x3A0:
            return flow_conditional_return;
        case 0x3E0:
            return flow_return;
    }
    return flow_none;
}

}  // namespace

std::optional<disassembly> nut_disassemble(sim_handle& sim, unsigned flags, disassembly_state& at) {
    // All failures return before the state is written, so the caller's position is unchanged after
    // an empty result.
    if (at.word_state != state_normal && at.word_state != state_peripheral) return {};
    reader r{sim, at.bank, at.address, {}};
    if (!r.next()) return {};
    const int w = r.words[0];
    const bool peripheral = at.word_state == state_peripheral;
    // Under a peripheral's control a word ending in binary 01 is no branch, and no second word
    // belongs to it.
    const bool is_long = !peripheral && (w & 3) == 1;
    if ((is_long || (!peripheral && w == nut_ldi)) && !r.next()) return {};
    if (is_long && flags & disassemble_os_calls && !(r.words[1] & 2) &&
        find_os_branch(long_target(w, r.words[1])) && !r.next())
        return {};

    const int dialect = qd_dialect_for(arch_nut);
    disassembly out;
    out.text = prefix(flags, at.address, r.words);
    out.target_bank = at.bank;
    int next_state = state_normal;
    bool can_set_carry = nut_can_set_carry(w);
    if (peripheral) {
        out.text += peripheral_word(w);
        // Here the general table does not apply: the test is the one peripheral word that writes
        // the carry.
        can_set_carry = (w & 0x3F) == peripheral_test;
        // A clear bit 0 keeps the peripheral in control, as peripheral_control does when running.
        if (!(w & 1)) next_state = state_peripheral;
    } else if (is_long) {
        long_branch(r, at.carry_clear, dialect, out);
    } else if ((w & 3) == 3) {
        short_branch(w, at.address, at.carry_clear, dialect, out);
    } else if (w == nut_ldi) {
        out.text += nut_ldi_mnemonic(r.words[1], dialect);
    } else {
        out.text += nut_word_mnemonic(w, dialect, sim.platform == platform_voyager);
        out.flow = flow_of(w);
        // Words ending in 0x24, such as 0x264, hand control to a peripheral, so the next call must
        // read a peripheral word.
        if ((w & 0x3F) == 0x24) next_state = state_peripheral;
    }
    // Hands the next call what it needs: the following address, who has control, and whether the
    // carry is sure to be clear for a branch there.
    at = {at.bank, r.address, next_state, !can_set_carry, 0, 0};
    return out;
}
