#pragma once

// Fills the core's sockets for the card slot.
void plug_in_cards();
