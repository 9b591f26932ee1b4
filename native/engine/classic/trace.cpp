// The Classic's state as the instruction trace shows it.
#include "engine/classic/classic.h"
#include "engine/debug.h"
#include "engine/memory.h"

namespace {

// The HP-65 has selects waiting at all times.
disassembly_state here(const classic_state& r) {
    disassembly_state at;
    at.address = r.prev_pc;
    at.carry_clear = !r.carry;
    if (r.del_rom_flag || r.is_hp65()) {
        at.delayed_mask |= 0x700;
        at.delayed_value |= r.del_rom << 8;
    }
    if (r.del_group_flag || r.is_hp65()) {
        at.delayed_mask |= 0x800;
        at.delayed_value |= r.del_group << 11;
    }
    return at;
}

}  // namespace

void classic_print_state(sim_handle& sim) {
    const classic_state& r = classic(sim);
    // One octal digit for the group, one for the ROM, three for the address in it.
    log_printf(sim, "pc=%o%o%03o  p=%d  stat:", r.group, r.rom, r.pc, r.p);
    for (int n = 0; n < 12; ++n)
        if (r.s & classic_status(n)) log_printf(sim, " %d", n);
    log_printf(sim, "\n");
    log_send(sim);
    log_register(sim, "a: ", r.a);
    log_register(sim, "b: ", r.b);
    log_register(sim, "c: ", r.c);
    log_register(sim, "m: ", r.m);
    if (const std::string line = sim_source_line(sim, 0, r.prev_pc); !line.empty())
        log_printf(sim, "%s\n", line.c_str());
    else if (const auto text = sim_disassemble_runtime(sim, 0, here(r)))
        log_printf(sim, "%s\n\n", text->c_str());
    log_send(sim);
}
