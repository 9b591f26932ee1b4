// The video interface on the HP-IL loop: it passes what it hears to its terminal, and answers who
// it is.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "hp75/terminal.h"

class hp75_video {
public:
    hp75_video() : hp75_video(80, 24) {}
    hp75_video(int columns, int rows) : terminal(columns, rows), columns_(columns), rows_(rows) {}

    hp75_terminal terminal;

    int columns() const { return columns_; }
    int rows() const { return rows_; }
    void resize(int columns, int rows);
    uint16_t frame(uint16_t in);  // the loop's device function

    std::vector<uint8_t> save() const;
    bool load(std::span<const uint8_t> block);  // false, and nothing changed, when it is damaged

private:
    int columns_, rows_;  // that it has again after a device clear

    // As they are saved.
    uint8_t address = 0, secondary = 0;
    uint8_t role = 0;
    uint8_t next_of_name = 0, status_left = 0;
    uint16_t last_sent = 0;
    uint16_t status = 0;

    void reset_address();
    void clear_device();
    void command(uint16_t in);
    uint16_t ready(uint16_t in);
    uint16_t data(uint16_t in);
    uint16_t next_byte(uint16_t in);
    uint16_t status_word() const;
    bool is_own(uint16_t in) const { return (address & 0x1F) == (in & 0x1F); }
    uint16_t answer(int kind, uint16_t byte) {
        role = static_cast<uint8_t>((role & ~3) | kind);
        return last_sent = byte;
    }
};
