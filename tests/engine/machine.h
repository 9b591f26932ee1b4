// What the small calculators of the tests have in common, whatever their processor.
#pragma once

#include "engine/debug.h"
#include "engine/memory.h"
#include "registers.h"
#include "temporary_file.h"

template <class State>
class Machine {
public:
    State& r() { return *static_cast<State*>(sim->processor); }
    chip& cpu() { return *sim->chips.front(); }

    // Puts words where the machine stands and runs as many cycles.
    void run(const std::vector<int>& words) {
        int address = sim_current_pc(*sim).value();
        const int bank = sim_effective_rom_bank(*sim, address);
        for (const int word : words) EXPECT_TRUE(sim_write_rom(*sim, bank, address++, word));
        sim_advance(*sim, words.size());
    }

    std::unique_ptr<sim_handle> sim;

protected:
    void open(const std::string& definition, display_receiver on_display) {
        const temporary_file file(definition);
        std::string error;
        sim = sim_init(file.path, std::move(on_display), error);
        if (!sim) throw std::runtime_error(error);
    }

    // A key for each code from 1 to 99.
    static std::string keyboard() {
        std::string keys = "<keyboard>";
        for (int key = 1; key < 100; ++key) {
            const std::string code = "_keycode='" + std::to_string(key) + "' ";
            keys += "<key user" + code + "hw" + code + "/>";
        }
        return keys + "</keyboard>";
    }
};
