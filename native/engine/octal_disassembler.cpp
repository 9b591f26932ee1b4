/*
 * Builds the text and the branch target of an instruction in steps. The mnemonic is spelled for
 * the dialect, and add_branch sets a target near the instruction, which apply_delayed_select may
 * then move, so it has to run second.
 */
#include "engine/octal_disassembler.h"

#include "base/log.h"
#include "base/text.h"

std::string spelled(const char* text, const char* factory, int dialect) {
    if (dialect == 0) return text;
    if (factory) return factory;
    std::string capitals = text;
    // The letter after a % stays small, as "%S" would no longer be the place for a string.
    for (size_t n = 0; n < capitals.size(); ++n)
        if (!n || capitals[n - 1] != '%') capitals[n] = upper_case(capitals[n]);
    return capitals;
}

std::string arithmetic_mnemonics::text(int word, int dialect) const {
    const std::string format = spelled(row(word).text, row(word).factory, dialect);
    return format_text(format.c_str(), spelled(fields[word >> 2 & 7], nullptr, dialect).c_str());
}

std::string octal_columns(unsigned flags, int address_digits, int address, int word) {
    std::string text;
    if (flags & disassemble_address)
        text = format_text("%0*o: %04o  ", address_digits, static_cast<unsigned>(address),
                           static_cast<unsigned>(word));
    if (flags & disassemble_label_column) text += "<label>  ";
    return text;
}

void add_branch(disassembly& out, const branch_mnemonics& names, int dialect, int word, int around,
                bool carry_clear) {
    const bool call = (word & 3) == 1;
    out.flow = call ? flow_call : carry_clear ? flow_jump : flow_conditional;
    // Around 02345, the word 0123 leads to 02000 | 024 = 02024.
    out.target = (around & 07400) | word >> 2;
    out.text += spelled(call          ? names.call
                        : carry_clear ? names.jump
                                      : names.jump_if_no_carry,
                        nullptr, dialect);
}

void apply_delayed_select(const disassembly_state& at, disassembly& out) {
    if (!at.delayed_mask) return;
    if (out.flow == flow_none) {
        warning("delayed select precedes non-branch instruction!\n");
        out.flow = flow_jump;
    }
    // Only the masked bits are replaced: after a delayed rom 5, a target of 01024 becomes 02424.
    out.target = (at.delayed_value & at.delayed_mask) | (out.target & ~at.delayed_mask);
}
