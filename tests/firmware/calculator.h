// The running calculator, operated by the legends of its keys.
#pragma once

#include <memory>
#include <string>

#include "engine/sim.h"

class calculator {
public:
    calculator();

    void press(const std::string& legends);  // separated by blanks
    // What a person reads: "-1,234.5", or "1.5-07" with the blanks between as they stand.
    std::string text() const;
    std::string annunciators() const;
    bool asleep() const;

    // The stack as the firmware keeps it.
    uint64_t x() const;
    void set_operands(uint64_t y, uint64_t x);

    std::unique_ptr<sim_handle> sim;
    int longest_key = 0;  // cycles from a press to sleep

private:
    void sleep(int& cycles);
};
