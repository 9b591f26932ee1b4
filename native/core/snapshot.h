// What a machine holds, as values: all that can move from one simulator into another.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "engine/sim.h"

struct MachineSnapshot {
    struct Module {
        int port = 0;  // 1 to 4
        std::string path;
        std::string digest;
        int rambox = 0;  // the banks that a RAMBOX has switched
    };
    struct Register {
        std::string name;
        int first = 0;  // element
        std::vector<uint64_t> values;
    };
    struct Chip {
        std::string type;
        int port = 0;  // of the module that brought it; 0: the calculator's own
        int nth = 0;   // among those of the same type and port
        std::vector<Register> registers;
    };
    struct Run {  // of memory words
        int first = 0;
        std::vector<uint64_t> words;
    };
    struct Page {  // of RAM in a module
        int port = 0;
        int slot = 0;  // the page's number in the module file
        bool writable = false;
        std::vector<uint64_t> words;
    };

    std::array<int, 4> switches{};
    std::vector<Module> modules;  // in the order in which they were plugged in
    unsigned ram_blocks = 0;      // memory of an HP-41 that came without a module
    std::vector<Chip> chips;
    std::vector<Run> memory;
    std::vector<Page> pages;
};

MachineSnapshot snapshot_of(sim_handle&);

// Parts of a snapshot for a fresh simulator of the same definition, in this order. False, with the
// reason for the user, when something does not fit; the simulator is of no use then.
void restore_switches(sim_handle&, const std::array<int, 4>& positions);
bool restore_modules(sim_handle&, const MachineSnapshot&, std::string& error);
bool restore_contents(sim_handle&, const MachineSnapshot&, std::string& error);

// Whether a register takes this value from outside.
bool qd_register_value_valid(const chip&, std::string_view name, uint64_t value);
