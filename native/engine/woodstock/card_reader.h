// The card reader controller ("CRC") of the HP-67 and HP-97. A card belongs to the reader from its
// insertion until it has passed through; then the reader sends it back as a message.
#pragma once

#include <memory>

#include "engine/chip.h"

chip* crc_install(sim_handle&, plugin_module*, chip_type, int index, int flags);

bool crc_can_insert(const chip&);  // no card is inside, and the motor stands still
// Takes the card; one that is refused stays with the caller.
bool crc_insert(chip&, std::unique_ptr<crc_card>&);
bool crc_is_moving_card(sim_handle&);
// The card that lies in the reader, wherever it is, for the caller to keep; none without.
std::unique_ptr<crc_card> crc_take_out(sim_handle&);
// The card that a restored state left in the reader, to look at while it is inside; none without.
const crc_card* crc_claim_restored_card(sim_handle&);
