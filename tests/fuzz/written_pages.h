// Pages as handbooks set them: the rows of a listing in several columns.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "written_programs.h"

struct Page {
    size_t columns = 1;
    bool across = false;  // the second row stands beside the first, and not below it
    std::string_view gap = "";
};

size_t characters(std::string_view text);

// The heading stands above each column. The last one can be shorter than the others.
std::vector<std::string> set_page(const Page&, const std::vector<std::string>& heading,
                                  const std::vector<std::string>& lines, generator& random);
