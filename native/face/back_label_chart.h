// The drawings of a back label that are not artwork.
#pragma once

#include <string_view>
#include <vector>

#include "paint/raster.h"

struct qd_back_chart {
    int width = 0, height = 0;
    uint32_t background = 0;
    std::vector<qd_raster_item> items;
};

bool is_hp41_chart(std::string_view id);
// The ALPHA keyboard of an HP-41C, CV or CX.
qd_back_chart hp41_chart(std::string_view id);
