// What BASIC would do with its files. The small system knows none, but prints each command.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "core/app.h"
#include "hp75/capricorn.h"
#include "hp75/loop.h"
#include "hp75/memory.h"

// Plays the part of BASIC that looks after files. The constructor takes over the printer's output,
// puts the printer on the loop and writes the first list of files into memory. After that each
// printed command changes files, and the list in memory is written again. The printer's callback
// holds a pointer to this object, so it must stay in place as long as the machine may print.
struct FakeBasic {
    hp75_machine& m;
    std::vector<std::string> files, commands;
    // When this is false, a COPY is still noted in commands but makes no file.
    bool copies = true;

    FakeBasic(qdq_app& app, std::vector<std::string> names)
        : m(*capricorn_machine(*app.machine.sim)), files(std::move(names)) {
        m.devices.printer.device.print = [this](const std::string& line) { printed(line); };
        m.devices.printer.on = true;
        hp75_rebuild_loop(m);
        keep();
    }

private:
    std::string whole;
    void printed(const std::string& line) {  // no command just fills a line
        constexpr size_t full = 24;
        whole += line;
        // A command of 30 characters comes as lines of 24 and 6, and only the shorter one ends it.
        if (line.size() == full) return;
        commands.push_back(std::exchange(whole, {}));
        const std::string& command = commands.back();
        std::vector<std::string> names;
        for (size_t at = command.find('\''); at < command.size(); at = command.find('\'', at + 1)) {
            const size_t end = command.find('\'', at + 1);
            names.push_back(command.substr(at + 1, end - at - 1));
            // From the closing quote the loop looks for the next opening one.
            at = end;
        }
        if (command.starts_with("PURGE") || command.starts_with("RENAME"))
            std::erase(files, names[0]);
        if (command.starts_with("RENAME") || (command.starts_with("COPY") && copies))
            files.push_back(names[1]);
        if (command.starts_with("EDIT")) files.push_back(names[0]);
        keep();
    }
    void keep() {
        uint16_t at = 0x854A;
        for (std::string name : files) {
            name.resize(8, ' ');
            hp75_poke(m, at + 5, 'B');
            // The name moves at on by 8 and the line below by 10, so an entry takes 18 bytes.
            for (const char c : name) hp75_poke(m, at++ + 10, static_cast<uint8_t>(c));
            at += 10;
        }
        // A zero in place of the next B ends the list, so entries left from a longer one do not
        // count.
        hp75_poke(m, at + 5, 0);
    }
};
