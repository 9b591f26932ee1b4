// Turns words of the HP-01's ROM into text, one instruction a call. A branch is shown as if its
// carry could be set, unless the caller knows better, and as if no delayed select came before.
#include "base/text.h"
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
    if (flags & disassemble_address)
        out.text = format_text("%04o: %04o  ", static_cast<unsigned>(at.address),
                               static_cast<unsigned>(word));
    if (flags & disassemble_label_column) out.text += "<label>  ";
    if (word & 1) {
        const bool call = (word & 3) == 1;
        out.flow = call ? flow_call : at.carry_clear ? flow_jump : flow_conditional;
        out.target = (at.address & 0xF00) + (word >> 2);
        out.text += cricket_branch_mnemonic(call             ? cricket_jsb
                                            : at.carry_clear ? cricket_goto
                                                             : cricket_if_no_carry);
    } else {
        const cricket_instruction found = cricket_describe(word);
        out.text += found.text;
        out.flow = found.flow;
    }
    at.address = (at.address + 1) % cricket_rom_size;
    at.carry_clear = false;
    return out;
}
