// The HP-41's instructions under the names that all models share, each with its bytes.
#pragma once

#include <string_view>
#include <vector>

#include "translation/catalog.h"

// Of register numbers and labels: R00 to R09, S0 to S9 in R10 to R19, .0 to .9 in R20 to R29, A to
// E in R30 to R34, and I in R35. A to E and a to e are the labels 10 to 19, .0 to .9 the labels 20
// to 29.
int hp41_register(int register_index);
int hp41_label(int label_index);

// In place of a byte: the register that selects another one, and the same for access through it.
constexpr std::string_view selector_byte = "sel", through_selector = "ind";

std::vector<catalog_command> hp41_commands(bool printer);
