/*
 * Connects the HP-IL interface to the HP-41's processor. Two kinds of instruction reach its
 * registers: words from 0x200 on, which write the low byte of C, and those that control<n>()
 * handles while register n is selected. Both end in write() or read() of hpil_interface, and a
 * write can send a frame round the loop before it returns. A change of il_flags has to be followed
 * by show_flags(), because the program sees those bits as processor flags 6 to 10.
 */
#include "links/grapenuts.h"

#include "core/sockets.h"
#include "engine/nut/nut.h"

namespace {

constexpr unsigned first_flag = 6, flag_count = 5;  // the interface's, from bit 4 down
constexpr int register_count = 8;
constexpr int write_register_0 = 0x200;  // and one for each of the others, 0x40 apart

struct grapenuts_state {
    hpil_interface loop;
};

// One of them in each simulator; found by its type, as nothing else refers to it.
hpil_interface* interface_in(sim_handle& sim) {
    chip* const found = sim_find_chip_of_type(sim, chip_type::nut_grapenuts);
    return found ? &chip_data<grapenuts_state>(*found).loop : nullptr;
}

void show_flags(sim_handle& sim, const hpil_interface& loop) {
    // Bit 4 goes to flag 6 and bit 0 to flag 10: with il_flags at 0x01, flag 10 alone is set.
    for (unsigned n = 0; n < flag_count; ++n)
        nut(sim).set_ext_flag(first_flag + n, loop.il_flags >> (flag_count - 1 - n) & 1);
}

void write(sim_handle& sim, int number, int value) {
    hpil_interface& loop = *interface_in(sim);
    loop.write(number, static_cast<uint8_t>(value));
    show_flags(sim, loop);
}

void op_write_register(sim_handle& sim, nut_reg& r, int word) {
    // Word 0x240 >> 6 is 9, and & 7 leaves register 1.
    write(sim, word >> 6 & 7, static_cast<int>(r.c & 0xFF));
}

// Words while the interface is in control: they bring a constant, or ask for a register.
template <int selected>
bool control(sim_handle& sim, int word) {
    constexpr int reads = 0x3A;
    if ((word & 2) == 0) {
        // The constant is in bits 9 to 2: word 0x104 writes 0x41.
        write(sim, selected, word >> 2);
    } else if ((word & 0x3E) == reads) {
        // Word 0x0BA names register 2. Word 0x03A names 0, which stands for the selected one, so
        // register 0 can be read here only while it is selected.
        const int named = word >> 6;
        hpil_interface& loop = *interface_in(sim);
        nut(sim).c = loop.read(named ? named : selected);
        // Reading register 2 clears flags in the interface, so the processor's have to follow.
        show_flags(sim, loop);
    }
    return false;
}

template <int... n>
void take_control(nut_reg& r, std::integer_sequence<int, n...>) {
    ((r.selpf_fcn[n] = control<n>), ...);
}

// 0 to 7 as they are read, then 1 as it was written.
uint8_t& register_of(hpil_interface& loop, int n) {
    switch (n) {
        case 0:
            return loop.status;
        case 1:
            return loop.il_flags;
        case 2:
            return loop.data_in;
        case 8:
            return loop.control;
        default:
            // 3 to 7 become scratch[0] to scratch[4]; a number above 8 would be outside the array.
            return loop.scratch[static_cast<size_t>(n - 3)];
    }
}

constexpr reg_detail rows[] = {
    {"register", 8, 9, 16,
     [](const void* data, int n) {
         auto& loop = static_cast<grapenuts_state*>(const_cast<void*>(data))->loop;
         return uint64_t{register_of(loop, n)};
     },
     [](void* data, int n, uint64_t value) {
         register_of(static_cast<grapenuts_state*>(data)->loop, n) = static_cast<uint8_t>(value);
     },
     0xFF},
};

void event(sim_handle& sim, chip& c, chip_event_code code, uint32_t, uint32_t) {
    hpil_interface& loop = chip_data<grapenuts_state>(c).loop;
    if (code == event_reset) loop.reset();
    if (code == event_restore_done) loop.restored();
    if (code == event_reset || code == event_restore_done) show_flags(sim, loop);
    if (code != event_remove) return;
    nut_reg& r = nut(sim);
    for (int n = 0; n < register_count; ++n) {
        // Once the chip is gone interface_in() gives null, which these handlers do not test, so
        // none of them may stay in the tables.
        r.selpf_fcn[static_cast<size_t>(n)] = nullptr;
        const auto word = static_cast<size_t>(write_register_0 + 0x40 * n);
        r.op_fcn[word] = nut_instructions()[word];
    }
    for (unsigned n = 0; n < flag_count; ++n) r.set_ext_flag(first_flag + n, false);
}

const chip_detail detail{
    .name = "HP-IL", .type = chip_type::nut_grapenuts, .regs = rows, .event_fn = event};

}  // namespace

chip* grapenuts_install(sim_handle& sim, plugin_module* module, chip_type, int, int) {
    // A second one is refused, because interface_in() could not tell them apart.
    if (sim.arch != arch_nut || interface_in(sim)) return nullptr;
    chip& installed = install_chip<grapenuts_state>(sim, module, detail);
    grapenuts_interface(installed).report = [&sim](bool received, uint16_t frame) {
        // The list is read anew for each frame, so a listener that joins later is told too.
        for (const auto tell : sockets().hpil_frames) tell(sim, received, frame);
    };
    nut_reg& r = nut(sim);
    take_control(r, std::make_integer_sequence<int, register_count>());
    for (int n = 0; n < register_count; ++n)
        r.op_fcn[static_cast<size_t>(write_register_0 + 0x40 * n)] = op_write_register;
    show_flags(sim, grapenuts_interface(installed));
    return &installed;
}

hpil_interface& grapenuts_interface(chip& c) { return chip_data<grapenuts_state>(c).loop; }

void grapenuts_show_flags(sim_handle* sim) {
    if (!sim || sim->arch != arch_nut) return;
    if (const hpil_interface* loop = interface_in(*sim)) show_flags(*sim, *loop);
}
