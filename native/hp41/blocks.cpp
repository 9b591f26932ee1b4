// The registers of an HP-41 by their blocks, as text.
#include "base/text.h"
#include "hp41/layout.h"
#include "hp41/memory.h"

namespace {

// block_heading() tests bit 6 of this register to tell whether IR RAM is enabled.
constexpr int ir_state_register = 0x02E;
constexpr uint64_t ir_enabled = 0x40;

std::string heading(const qd_mem_layout& layout, bool hide_zero) {
    std::string text = "HP-41 RAM blocks";
    if (hide_zero) text += " (zero registers hidden; Status retained)";
    text += format_text("\r\nCurtains: Data=%03X END=%03X; installed main RAM=",
                        static_cast<unsigned>(layout.curtain), static_cast<unsigned>(layout.end));
    // top is exclusive: with top at 200 hex the range reads 0C0..1FF.
    text += layout.top > qd_mem_main_memory
                ? format_text("0C0..%03X\r\n", static_cast<unsigned>(layout.top - 1))
                : "none\r\n";
    // Bad pointers are reported alone, and the first free register is printed only when the buffer
    // chain is sound as well.
    if (!layout.pointers_ok)
        text += "Unknown main-memory layout: invalid or uninitialized curtain pointers.\r\n";
    else if (layout.chain_ok)
        text += format_text("First free register after buffers: %03X\r\n",
                            static_cast<unsigned>(layout.first_free));
    else
        text += "Unknown buffer/free layout: invalid buffer length or boundary.\r\n";
    return text;
}

std::string block_heading(const qd_mem_layout& layout, int last) {
    const qd_mem_kind kind = layout[last].kind;
    // The caller walks downwards and so arrives at the block's highest register; its lowest is
    // found by going on until the kind changes, a register is not valid or 0 is reached. The range
    // therefore includes zero registers that the list hides.
    int first = last;
    while (first > 0 && layout[first - 1].valid && layout[first - 1].kind == kind) --first;
    std::string text = format_text("\r\n[%s %03X..%03X]\r\n", qd_mem_kind_name(kind),
                                   static_cast<unsigned>(first), static_cast<unsigned>(last));
    if (kind != qd_mem_kind::ir_memory) return text;
    const qd_mem_layout::reg& state = layout[ir_state_register];
    return text + "IR RAM: " +
           (!state.valid               ? "enable state unknown"
            : state.value & ir_enabled ? "enabled"
                                       : "disabled") +
           "\r\n";
}

std::string label(const qd_mem_layout& layout, int at) {
    const qd_mem_layout::reg& reg = layout[at];
    // The address itself picks the letter, so status registers must lie within the length of
    // qd_mem_status_letters.
    if (reg.kind == qd_mem_kind::status) return format_text(" (%c)", qd_mem_status_letters[at]);
    // Data registers are numbered from the curtain: 1A5 with the curtain at 1A0 is R05.
    if (reg.kind == qd_mem_kind::data) return format_text(" (R%02d)", at - layout.curtain);
    if (reg.kind != qd_mem_kind::buffer || reg.buffer_size == 0) return {};
    // Bits 48 to 55 are the first two of the 14 hex digits printed for the register:
    // AA050000000000 gives AA.
    const auto identification = static_cast<int>(reg.value >> 48 & 0xFF);
    if (identification == qd_mem_key_assignment) return " (Key assignment)";
    return format_text(" (buffer ID %02X: %s; %d regs)", static_cast<unsigned>(identification),
                       qd_mem_buffer_name(identification), reg.buffer_size);
}

std::string file_label(const std::vector<qd_mem_xm_file>& files, int at) {
    std::string text;
    for (const qd_mem_xm_file& file : files) {
        // Two separate tests, so a register can carry a file's heading and a checksum, even of
        // different files.
        if (file.address == at)
            text += format_text(" (X-Memory file %s; type %d; %d regs)", file.name.c_str(),
                                file.type, file.size);
        if (file.has_checksum && file.checksum_address == at)
            text += format_text(" (checksum %02X=%02X%s)", file.computed_checksum,
                                file.stored_checksum, file.checksum_ok() ? " ok" : " MISMATCH");
    }
    return text;
}

}  // namespace

std::string qd_mem_blocks(sim_handle& sim, bool hide_zero_registers) {
    const auto layout = qd_mem_layout_read(sim);
    if (!layout) return "RAM block reports apply to HP-41 (Coconut) models.\r\n";
    std::string text = heading(*layout, hide_zero_registers);
    const auto files = qd_mem_xm_report(sim);
    // A failed X-Memory report costs only a note, and an unsupported one not even that; the
    // registers are listed either way.
    if (files.status != QD_MEM_OK && files.status != QD_MEM_UNSUPPORTED)
        text +=
            format_text("X-Memory labels unavailable: %s.\r\n", qd_mem_status_text(files.status));

    int hidden = 0;
    for (int at = qd_mem_registers - 1; at >= 0; --at) {
        const qd_mem_layout::reg& reg = (*layout)[at];
        if (!reg.valid) continue;
        // The first test also guards the index: for the highest register, at + 1 would lie past
        // the end.
        const bool begins = at == qd_mem_registers - 1 || !(*layout)[at + 1].valid ||
                            (*layout)[at + 1].kind != reg.kind;
        // Written before the zero test, so a block whose registers are all hidden still shows its
        // heading and range.
        if (begins) text += block_heading(*layout, at);
        // Status registers are listed even when zero, as the heading promises, and do not add to
        // the count.
        if (hide_zero_registers && reg.value == 0 && reg.kind != qd_mem_kind::status) {
            ++hidden;
            continue;
        }
        text += format_text("%03X: %014lX", static_cast<unsigned>(at), reg.value) +
                label(*layout, at) + file_label(*files, at) + "\r\n";
    }
    // The count appears whenever hiding was asked for, even if it is 0.
    if (hide_zero_registers) text += format_text("\r\n%d zero registers hidden.\r\n", hidden);
    return text;
}
