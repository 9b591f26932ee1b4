// The Nut's state as the instruction trace shows it.
#include "engine/debug.h"
#include "engine/memory.h"
#include "engine/nut/nut.h"

void nut_print_state(sim_handle& sim) {
    const nut_reg& r = nut(sim);
    log_printf(sim, "cycle %5ld  ", static_cast<long>(sim.cycle_count));
    // The capital letter marks the pointer that is in use.
    log_printf(sim, "%c=%x ", r.q_sel ? 'p' : 'P', r.p);
    log_printf(sim, "%c=%x ", r.q_sel ? 'Q' : 'q', r.q);
    log_printf(sim, "g=%02x carry=%d  stat=", r.g, r.carry);
    // Each set bit shows its own number in hexadecimal and a clear one a dot, so S0 and S2 alone
    // give "0.2" and eleven dots.
    for (int bit = 0; bit < 14; ++bit)
        log_printf(sim, "%c", r.s >> bit & 1 ? "0123456789abcd"[bit] : '.');
    log_printf(sim, "\n");
    log_send(sim);

    log_register(sim, "a=", r.a);
    log_register(sim, "b=", r.b);
    log_register(sim, "c=", r.c);
    log_register(sim, "m=", r.m);
    log_register(sim, "n=", r.n);
    log_printf(sim, "stack:");
    for (int address : r.stack) log_printf(sim, " %04x", address);
    log_printf(sim, "\n");

    // The bank is that of the page the word came from, since pc may already be in another page. A
    // source line is preferred; the disassembly is the fallback, and without either the line stays
    // empty.
    const int bank = r.active_bank[r.prev_pc >> 12];
    if (const std::string line = sim_source_line(sim, bank, r.prev_pc); !line.empty())
        log_printf(sim, "%s", line.c_str());
    else if (const auto text =
                 sim_disassemble_runtime(sim, 0, bank, r.prev_pc, r.inst_state, !r.carry))
        log_printf(sim, "pc=%04x: %s", r.prev_pc, text->c_str());
    log_printf(sim, "\n");
    log_send(sim);
}
