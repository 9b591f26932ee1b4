// The registers of an HP-41 as a value. Programs are changed in a copy, which goes back as a whole.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "engine/sim.h"
#include "programs/hp41/code.h"

constexpr int hp41_registers = 1024;
constexpr int hp41_register_bytes = 7;

struct hp41_ram_image {
    std::array<uint64_t, hp41_registers> registers{};
    std::array<bool, hp41_registers> present{};
    bool pointer_in_rom = false;
    // Labels that a change has removed. One of their name that it brings back gets its key.
    std::vector<hp41_label> gone;

    uint64_t& operator[](int address) { return registers[static_cast<size_t>(address)]; }
    uint64_t operator[](int address) const { return registers[static_cast<size_t>(address)]; }
    bool has(int address) const {
        return address >= 0 && address < hp41_registers && present[static_cast<size_t>(address)];
    }
    int byte(int address, int n) const {
        return static_cast<int>((*this)[address] >> 8 * n & 0xFF);
    }

    int end() const { return static_cast<int>((*this)[13] & 0xFFF); }            // holds the .END.
    int curtain() const { return static_cast<int>((*this)[13] >> 12 & 0xFFF); }  // holds R00

    // Program memory from the top down, in the order in which programs run, with the .END..
    hp41_bytes programs() const;
    // Whole registers, with the .END. at their end. What was there before is cleared.
    void set_programs(const hp41_bytes&);

    // Positions in program memory; -1 is above its first byte.
    std::optional<int> pointer() const;
    // No subroutine returns are left then, and the calculator counts the line anew. A pointer into
    // a module stays.
    void set_pointer(std::optional<int> position);
};

// None for other calculators.
std::optional<hp41_ram_image> read_ram(sim_handle&);
// The calculator has been switched on, and its pointers lead to the .END..
bool valid_layout(const hp41_ram_image&);
// The same, with programs that are all there; or a calculator that was never used.
bool is_whole_memory(const hp41_ram_image&);
// The first free register, behind key assignments and buffers.
int free_address(const hp41_ram_image&);
// When one register cannot be written, all are put back.
bool commit_program(sim_handle&, const hp41_ram_image& before, const hp41_ram_image& now);
