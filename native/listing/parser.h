// Listings whose header is plain lines, "model: 15c", and whose rows give every step's keycodes.
// The reader (listing/reader.h) takes all others, and decides.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "listing/program.h"

// Nothing, with the reason, when it is not valid.
std::optional<qd_program> parse_listing(std::string_view text, std::string& error);
