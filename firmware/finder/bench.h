// A calculator on the bench: any key code can be pressed, and its display read. Every trial begins
// with the machine as new.
#pragma once

#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "engine/sim.h"
#include "engine/tables.h"

class Bench {
public:
    // None with the reason.
    static std::unique_ptr<Bench> open(const std::string& definition, std::string& error);

    bool has_voyager_display() const { return sim->platform == platform_voyager; }
    // The codes that its keyboard can give, without the one that switches it on: those of the
    // wires that such machines have, or all that there are.
    std::vector<int> codes() const;
    bool every_code = false;

    // One of the processor's flags that slide switches set, and what it is held at.
    struct Flag {
        const char* name;  // as definitions have it
        bool value;
    };
    std::vector<const char*> flags() const;
    std::optional<Flag> held;

    // Keys that come before all others in every trial.
    std::vector<int> before;

    // Presses the keys one after another, each until the calculator has its answer.
    void press(const std::vector<int>& codes);
    std::string text();        // of the display, without blanks at its ends
    std::vector<bool> dots();  // of a Voyager's display: the bits of its two registers

private:
    void hold(int code, bool pressed);
    void settle();
    void begin();

    std::unique_ptr<sim_handle> sim;
    chip* keys = nullptr;  // what the keys lead to
    std::set<int> named;   // codes that the definition has
};
