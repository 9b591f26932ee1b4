// An HP-41 with all the memory that it can have, and no ROM but what a test writes.
#pragma once

#include <memory>
#include <stdexcept>
#include <vector>

#include "../engine/minimal_definition.h"
#include "../engine/module_writer.h"
#include "../engine/temporary_file.h"
#include "engine/memory.h"
#include "engine/modules.h"
#include "engine/sim.h"

inline std::unique_ptr<sim_handle> open_platform(const std::string& platform) {
    const temporary_file file(minimal_definition(minimal_platform_named(platform)));
    std::string error;
    auto sim = sim_init(file.path, {}, error);
    if (!sim) throw std::runtime_error(error);
    return sim;
}

struct Hp41 {
    std::unique_ptr<sim_handle> sim = open_platform("coconut");

    void ram(int address, uint64_t value) { EXPECT_TRUE(sim_write_ram(*sim, address, value)); }
    uint64_t ram(int address) { return sim_read_ram(*sim, address).value_or(~uint64_t{0}); }
    // Writes to the calculator's own ROM.
    void rom(int address, const std::vector<int>& words, int bank = 0) {
        for (const int word : words) EXPECT_TRUE(sim_write_rom(*sim, bank, address++, word));
    }
    plugin_module& plug(const written_module& file, int port) {
        static int number = 0;
        std::string error;
        plugin_module* module = sim_install_module(
            *sim, file.write("hp41-" + std::to_string(++number) + ".mod"), port, false, error);
        if (!module) throw std::runtime_error(error);
        return *module;
    }
};

// Puts a function into a page: its entry in the table, and its name backwards before it.
inline void add_function(std::map<size_t, int>& page, int xrom, int number, const std::string& name,
                         int address, std::vector<int> code = {0x3E0}) {
    page[0] = xrom;
    page[1] = number + 1;
    const auto entry = static_cast<size_t>(2 + 2 * number);
    page[entry] = address >> 8;
    page[entry + 1] = address & 0xFF;
    page[entry + 2] = page[entry + 3] = 0;
    auto at = static_cast<size_t>(address);
    for (const int word : code) page[at++] = word;
    at = static_cast<size_t>(address);
    for (const char c : name) page[--at] = c >= 'A' && c <= 'Z' ? c - 'A' + 1 : c;
    page[at] |= 0x80;
}
