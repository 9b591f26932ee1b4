// The parts of a CFF table that charstrings use, read with every offset checked.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "paint/sfnt.h"

struct CffParts {
    SfntBytes charstrings, global_subrs, local_subrs;
};
// None for a table with a broken index, and for fonts keyed by character collections.
std::optional<CffParts> read_cff(const SfntBytes& cff);

// Whether the glyph's program ends, within a length that no real glyph reaches.
bool charstring_ends(const CffParts& cff, uint32_t glyph);
