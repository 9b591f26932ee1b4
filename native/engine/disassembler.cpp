/*
 * Passes disassembly on to the processor's own function and, for the trace, completes one line by
 * putting the branch target into its text. The overload with separate arguments packs them into a
 * state for the other, with no delayed select pending.
 */
#include "engine/disassembler.h"

#include "base/text.h"
#include "engine/sim.h"

std::optional<disassembly> sim_disassemble(sim_handle& sim, unsigned flags, disassembly_state& at) {
    return sim.ops->disassemble ? sim.ops->disassemble(sim, flags, at) : std::nullopt;
}

std::optional<std::string> sim_disassemble_runtime(sim_handle& sim, unsigned flags, int bank,
                                                   int address, int word_state, bool carry_clear) {
    disassembly_state at;
    at.bank = bank;
    at.address = address;
    at.word_state = word_state;
    at.carry_clear = carry_clear;
    return sim_disassemble_runtime(sim, flags, at);
}

std::optional<std::string> sim_disassemble_runtime(sim_handle& sim, unsigned flags,
                                                   disassembly_state at) {
    // The state is this function's own copy, so the caller's place does not move on.
    auto line = sim_disassemble(sim, flags, at);
    if (!line) return std::nullopt;
    const size_t place = line->text.find("%s");
    // Bank 1 and target 0x1FF turn "%s" into "1-0777".
    if (flow_type_info(line->flow).has_target && place != std::string::npos)
        line->text.replace(place, 2,
                           format_text("%o-%04o", static_cast<unsigned>(line->target_bank),
                                       static_cast<unsigned>(line->target)));
    return std::move(line->text);
}
