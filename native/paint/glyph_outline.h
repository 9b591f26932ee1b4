// Glyph outlines: checked here, then drawn up by stb_truetype, which trusts what it reads.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "paint/cff.h"
#include "paint/raster.h"
#include "paint/sfnt.h"

// In font units, y upwards. None when the glyph's data is unsound.
std::optional<std::vector<qd_path_point>> glyph_outline(const SfntTables& tables,
                                                        const CffParts& cff, uint32_t glyph);
