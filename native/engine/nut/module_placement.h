// Where the pages of a module file go in the HP-41's memory.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/module_file.h"
#include "engine/sim.h"

struct page_place {
    int bank;  // slot 0..4; 4: a RAM page behind the ROM of bank 1
    int page;  // 0..15
    bool operator==(const page_place&) const = default;
};

// A place for every page of the file, in file order; none with the reason, in words for the user.
// Changes nothing.
std::optional<std::vector<page_place>> native_module_placement(sim_handle&, const module_file&,
                                                               int port, std::string& error);
