// Printing, on a calculator that has no printer: it shows the values.
#pragma once

#include "translation/recipes/site.h"

struct shown_values {
    substitute commands;
    std::string warning;  // for the user; empty: nothing to say
};

// PRTX, -X-, PRTSTK and STK. A pause or a stop ends with the stack lift on, as recipes do.
shown_values show_command(const substitute_site& site, std::string_view name);
