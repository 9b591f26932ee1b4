/*
 * Adds the infrared emitter to an HP-41 by swapping the processor's handler for instruction 0x2F0.
 * The new one writes C to data memory as usual and, for addresses 32 to 47, also passes the low
 * byte of C to the receiver that blinky_transport() has set. Removal puts the ordinary handler
 * back.
 */
#include "links/blinky.h"

#include "engine/memory.h"
#include "engine/nut/nut.h"

namespace {

constexpr unsigned emitter_free = 5;  // the flag that the module's program waits for
constexpr int first_register = 32, register_count = 16;
constexpr size_t data_from_c = 0x2F0;

struct blinky_state {
    uint16_t flags = 1 << emitter_free;  // of the processor, that the chip drives
    std::function<void(uint8_t)> receiver;
};

// What the module's program writes into its registers is on its way to the printer.
void op_emit(sim_handle& sim, nut_reg& r, int word) {
    op_c_to_data(sim, r, word);
    // The module's own registers are 32 to 47; a write elsewhere is an ordinary one and must not
    // reach the printer.
    if (r.ram_addr < first_register || r.ram_addr >= first_register + register_count) return;
    chip* const blinky = sim_find_chip_of_type(sim, chip_type::nut_blinky);
    const auto& receiver = chip_data<blinky_state>(*blinky).receiver;
    if (receiver) receiver(static_cast<uint8_t>(r.c));
}

void drive_flags(nut_reg& r, const blinky_state& state) {
    r.set_ext_flag(emitter_free, state.flags >> emitter_free & 1);
}

constexpr reg_detail rows[] = {reg<&blinky_state::flags>("flags", 14, 2)};

void event(sim_handle& sim, chip& c, chip_event_code code, uint32_t, uint32_t) {
    nut_reg& r = nut(sim);
    if (code == event_reset || code == event_restore_done)
        drive_flags(r, chip_data<blinky_state>(c));
    if (code != event_remove) return;
    // If op_emit stayed, it would look for a chip that is gone and use the null pointer it gets.
    r.op_fcn[data_from_c] = nut_instructions()[data_from_c];
    r.set_ext_flag(emitter_free, false);
}

const chip_detail detail{
    .name = "Blinky infrared", .type = chip_type::nut_blinky, .regs = rows, .event_fn = event};

}  // namespace

chip* blinky_install(sim_handle& sim, plugin_module* module, chip_type, int, int) {
    // One emitter at most, and none beside a Helios chip; on null the simulator is unchanged.
    if (sim.arch != arch_nut || sim_find_chip_of_type(sim, chip_type::nut_blinky) ||
        nut(sim).helios_chip)
        return nullptr;
    chip& installed = install_chip<blinky_state>(sim, module, detail);
    sim_create_ram(sim, first_register, register_count);
    nut_reg& r = nut(sim);
    r.op_fcn[data_from_c] = op_emit;
    drive_flags(r, chip_data<blinky_state>(installed));
    return &installed;
}

bool blinky_transport(chip& c, std::function<void(uint8_t)> receiver) {
    if (c.detail != &detail) return false;
    chip_data<blinky_state>(c).receiver = std::move(receiver);
    return true;
}
