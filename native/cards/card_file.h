// Files of magnetic cards: one side of a card of the HP-67 or HP-97, as XML, and programs of the
// HP-65, as text. Both hold what is written on the card, too.
#pragma once

#include <optional>
#include <string>

#include "cards/band.h"
#include "engine/events.h"

struct magcard {
    crc_card side;                  // protected as the file says
    std::optional<card_band> band;  // none: nothing is written on it
};
std::optional<magcard> qd_magcard_read(const std::string& path);
// The band is that of a calculator of this model; null: none.
bool qd_magcard_write(const std::string& path, const crc_card& side,
                      const card_band* band = nullptr, const std::string& model = {});

// As the calculator has marked it, for a program or for data.
bool qd_card_is_second_side(const crc_card& side);

struct hp65_card {
    std::string program;            // a "PROG" text with what may follow it
    std::optional<card_band> band;  // from its lettering
};
std::optional<hp65_card> qd_hp65_card_file(const std::string& path);
bool qd_hp65_card_file_write(const std::string& path, const std::string& program,
                             const card_band* band = nullptr);
