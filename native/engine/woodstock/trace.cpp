// The processor's state as the instruction trace shows it.
#include "engine/debug.h"
#include "engine/memory.h"
#include "engine/woodstock/woodstock.h"

void woodstock_print_state(sim_handle& sim) {
    const woodstock_state& r = woodstock(sim);
    log_printf(sim, "radix=%d  p=%d  f=%x  stat:", r.decimal ? 10 : 16, r.p, r.f);
    // Lists the numbers of the set bits: s = 0x0009 prints " 0 3".
    for (int bit = 0; bit < 16; ++bit)
        if (r.s & status(bit)) log_printf(sim, " %d", bit);
    log_printf(sim, "\n");
    log_send(sim);

    log_register(sim, "a:  ", r.a);
    log_register(sim, "b:  ", r.b);
    log_register(sim, "c:  ", r.c);
    log_register(sim, "m1: ", r.m1);
    log_register(sim, "m2: ", r.m2);
    log_printf(sim, "cycle %ld\n", static_cast<long>(sim.cycle_count));
    log_send(sim);

    // The address shown counts through all banks: bank 1 with prev_pc 017 gives 4096 + 15, printed
    // as 10017 in octal.
    const int bank = woodstock_rom_bank(r, r.prev_pc);
    log_printf(sim, "pc=%05o: ", static_cast<unsigned>(bank * woodstock_rom_size + r.prev_pc));
    // A line of the source is preferred. Without one the word is disassembled, with inst_state
    // passed along because a word can also be a branch address.
    if (const std::string line = sim_source_line(sim, bank, r.prev_pc); !line.empty())
        log_printf(sim, "%s", line.c_str());
    else if (const auto text =
                 sim_disassemble_runtime(sim, 0, bank, r.prev_pc, r.inst_state, !r.carry))
        log_printf(sim, "%s", text->c_str());
    log_printf(sim, "\n");
    log_send(sim);
}
