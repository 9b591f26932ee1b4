// The chips of the open calculator that deal with the world around it.
#pragma once

struct chip;
struct qdq_app;
struct sim_handle;

struct Peripherals {
    chip* card_reader = nullptr;
    chip* printer = nullptr;
    chip* hpil = nullptr;
    chip* infrared = nullptr;
};

// Finds the chips of the machine as it is now, and listens to them.
void qd_peripherals_bind(qdq_app&);
// The calculator has got a machine: the same, and all who deal with its chips attach to them. The
// one before, if any, must still exist.
void qd_machine_bound(qdq_app&, sim_handle* before);

// Bits that tell what the calculator has; rooms above the core add theirs.
namespace capability {
enum : unsigned {
    hp41 = 0x1,
    card_reader = 0x2,  // the HP-65 always has one
    printer = 0x4,
    hpil = 0x8,
    infrared = 0x10,
    printer_mode = 0x20,  // a printer whose mode can be read
    card_reader_module = 0x80,
    program_library = 0x200,
    program_view = 0x400,
    nut_ram = 0x4000,
    hp75 = 0x8000,
    hp75_screen = 0x10000,
};
}
unsigned qd_capabilities(const qdq_app&);
