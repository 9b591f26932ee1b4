// An HP-41 of our own with a page of microcode. ON switches it on and off; any other key counts in
// X. When it finds no pointers in its memory it has lost it: it clears X and makes new ones.
#pragma once

#include <memory>

#include "../core/mini_calculator.h"
#include "../engine/module_writer.h"
#include "core/calculator.h"
#include "engine/memory.h"
#include "engine/modules.h"

constexpr int register_x = 3, register_c = 13;

struct OwnHp41 {
    explicit OwnHp41(const std::string& name = "41c") : model(name) {
        mini.add(model, model, MiniCalculator::skin(model));
        mini.write(model + "/" + model + ".qcf", definition());
        std::filesystem::create_directories(mini.root + "modules");
        app = open();
        qd_tick(*app, 0.2);
    }

    std::unique_ptr<qdq_app> open() {
        std::string error;
        auto opened = qd_open(skin(), error);
        if (!opened) throw std::runtime_error(error);
        return opened;
    }
    std::string skin() const { return mini.root + model + "/" + model + ".kml"; }
    sim_handle& sim() { return *app->machine.sim; }
    uint64_t ram(int address) { return sim_read_ram(sim(), address).value_or(~uint64_t{0}); }
    void ram(int address, uint64_t value) { EXPECT_TRUE(sim_write_ram(sim(), address, value)); }
    // The first data register and the end of program memory.
    void curtain(int data, int end) { ram(register_c, static_cast<uint64_t>(data) << 12 | end); }
    // Writes a module file where the calculator finds it.
    std::string module(const std::string& name, const written_module& file) const {
        const std::string path = mini.root + "modules/" + name;
        std::ofstream(path, std::ios::binary) << file.bytes();
        return path;
    }
    void press(int x) {  // 30: a key that counts; 80: ON
        qd_pointer(*app, x, 120);
        qd_tick(*app, 0.2);
        qd_pointer_release(*app);
        qd_tick(*app, 0.2);
    }

    MiniCalculator mini;
    std::string model;
    std::unique_ptr<qdq_app> app;

private:
    std::string definition() const {
        constexpr int program[] = {
            0x0C7,         // 00 GOC 18        slept with the display off, or was reset
            0x220,         // 01 C=KEYS        the code in digits 4 and 3
            0x10E,         // 02 A=C   W
            0x38E,         // 03 A SR  W
            0x38E,         // 04 A SR  W
            0x38E,         // 05 A SR  W
            0x04E,         // 06 C=0   W
            0x130, 0x018,  // 07 LDI   018     the code of ON
            0x366,         // 09 ?A#C  X
            0x047,         // 0A GOC 12
            0x2E0,         // 0B DISOFF
            0x3C8,         // 0C RST KB        sleeps when the key is up
            0x3CC,         // 0D CHK KB
            0x3F7,         // 0E GOC 0C
            0x060, 0x000,  // 0F POWOFF
            0x000,         // 11 NOP
            0x04E,         // 12 C=0   W       counts the key in X
            0x270,         // 13 DADD=C
            0x0F8,         // 14 C=REG 3
            0x22E,         // 15 C=C+1 W
            0x0E8,         // 16 REG=C 3
            0x3AB,         // 17 GONC 0C
            0x04E,         // 18 C=0   W       begins
            0x270,         // 19 DADD=C
            0x378,         // 1A C=REG 13
            0x2EE,         // 1B ?C#0  W
            0x03F,         // 1C GOC 23        memory is as it was
            0x04E,         // 1D C=0   W
            0x0E8,         // 1E REG=C 3
            0x22E,         // 1F C=C+1 W
            0x368,         // 20 REG=C 13
            0x000,         // 21 NOP
            0x000,         // 22 NOP
            0x2E0,         // 23 DISOFF
            0x320,         // 24 DISTOG
            0x33B,         // 25 GONC 0C
        };
        std::string text =
            "<calcdef version='1.0' arch='nut' platform='coconut' model='" + model +
            "'><chip id='coconut_lcd_0' type='coconut_lcd'><chargen type='segment' count='2'>"
            "<char id='0'>a.</char></chargen></chip>"
            "<chip id='cpu' type='nut_cpu'><inst_clock freq='360000'/>"
            "<memory addr_space='data' base_addr='0' size='16'/>"
            "<memory addr_space='data' base_addr='192' size='64'/>"
            "<memory addr_space='inst' base_addr='0' size='4096'>";
        int address = 0;
        for (const int word : program)
            text += "<loc addr='" + std::to_string(address++) + "' data='" + std::to_string(word) +
                    "'/>";
        return text +
               "</memory></chip><keyboard><key user_keycode='17' hw_keycode='0x11'/>"
               "<key user_keycode='36' hw_keycode='24'/><key user_keycode='35' hw_keycode='0x33'/>"
               "</keyboard></calcdef>";
    }
};
