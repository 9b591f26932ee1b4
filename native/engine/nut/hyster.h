// The HP-41's card reader. A track of a magnetic card has 34 words of 28 bits.
#pragma once

#include <array>
#include <optional>
#include <span>

#include "engine/sim.h"

constexpr size_t hyster_track_words = 34;
using hyster_track = std::array<uint32_t, hyster_track_words>;

chip* hyster_install(sim_handle&, plugin_module*, chip_type, int index, int flags);

// A card goes in when there is a reader without one; false otherwise, or for words that no card
// has.
bool hyster_insert(sim_handle&, std::span<const uint32_t> words);
bool hyster_insert_blank(sim_handle&);
bool hyster_inserted(const sim_handle&);   // a card is in the reader
int hyster_words_read(const sim_handle&);  // or written, of the last card
// What was written to a blank card that has left the reader.
std::optional<hyster_track> hyster_written_track(const sim_handle&);
