// What a low-power board runs: a program for its core, and the flash image that comes with it. The
// user has both as files beside the calculator's definition.
#pragma once

#include <memory>
#include <string>

#include "engine/lowpower/board.h"

struct lp_firmware {
    pic_program program{};
    std::vector<uint8_t> flash;  // the whole chip
    uint64_t image = 0;          // tells firmware versions apart
};

// From a folder, empty or with its last "/". None with the reason, in words for the user.
std::shared_ptr<const lp_firmware> lp_load_firmware(const std::string& folder, lp_board_type,
                                                    std::string& error);
