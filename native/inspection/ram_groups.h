// The registers of a Nut calculator while they are being sorted into groups and labelled.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/sim.h"

constexpr int nut_registers = 1024;

class RamGroups {
public:
    explicit RamGroups(sim_handle& sim);

    struct Register {
        uint64_t value = 0;
        bool installed = false;
        int group = -1;
        std::string label;
        unsigned byte(int n) const { return value >> 8 * n & 0xFF; }
    };
    struct Group {
        std::string title;
        bool all;  // no register is too empty to be shown on its own
    };

    const Register& operator[](int address) const {
        return registers[static_cast<size_t>(address)];
    }
    const Group& group_of(int address) const {
        return groups[static_cast<size_t>((*this)[address].group)];
    }

    // Takes the registers from `first` to `last` that no group has yet.
    void group(const std::string& title, int first, int last, bool all = false);
    // Adds to a register's label, once. The name of a data register goes to the front.
    void tag(int address, const std::string& item);
    // The highest register from here down that the same run continues to.
    template <class Same>
    int run_down(int from, Same same) const {
        int at = from;
        while (at > 0 && (*this)[at - 1].installed && same(at - 1)) --at;
        return at;
    }

private:
    std::array<Register, nut_registers> registers;
    std::vector<Group> groups;
};

void group_hp41_ram(sim_handle&, RamGroups&);
void group_voyager_ram(sim_handle&, RamGroups&);
