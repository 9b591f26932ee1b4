// The owner of a translated program: he does what its notes say, word for word, and nothing else.
// Where they are silent he does as on the calculator that the program was written for.
#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>

#include "machine.h"

class owner {
public:
    owner(std::string_view source_model, std::string_view target_model, std::string notes);

    bool told(std::string_view words) const { return notes.find(words) != std::string::npos; }

    // Where the target has a register of the source, see machine_register; empty: nowhere, or there
    // is something else now.
    std::string place_of(int register_index) const;
    bool flag(machine& target, int flag) const;
    void set_flag(machine& target, int flag, bool set) const;
    void prepare(machine& target) const;
    // Before a number that he keys where the program shows one of its own, and goes on with R/S or
    // with another key.
    bool clears_x_first(bool runs_on) const;
    // "A", "3", "@12" for a step or "" for the top. False: the notes do not say how.
    bool start(machine& target, const std::string& label) const;

private:
    void read_registers();
    void read_starts();

    std::string source, target, notes;
    std::map<std::string, std::string> moved;   // registers, by the source's names
    std::set<std::string> names;                // of the target's registers
    std::set<std::string> taken;                // those that hold something else now
    std::map<int, std::string> flag_registers;  // by the source's flags
    std::map<int, int> flags;
    std::map<std::string, std::string> starts;
};

// As the model's keys call a register; empty: it has none of the kind.
std::string register_text(std::string_view model, int index);
