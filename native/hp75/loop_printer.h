// The printer on the HP-75's loop. It prints on the calculator's paper, 24 characters a line.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <vector>

class hp75_printer {
public:
    static constexpr size_t block_size = 16;  // in a saved state

    std::function<void(const std::string& line)> print;

    uint16_t frame(uint16_t in);  // the loop's device function
    uint8_t loop_address() const { return address; }

    std::vector<uint8_t> save() const;
    bool load(std::span<const uint8_t> block);  // false, and nothing changed, when it is damaged

private:
    void command(uint16_t in);
    uint16_t ready(uint16_t in);
    void receive(uint8_t byte);
    void feed();

    uint8_t status = 0, address = 0, role = 0, next_of_name = 0;
    std::string line;
    bool returned = false;  // the last character was a carriage return
};

// The dots of a line: 24 characters of seven columns.
std::vector<uint8_t> hp75_line_dots(const std::string& line);
