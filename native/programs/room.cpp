#include "programs/room.h"

#include "core/sockets.h"
#include "programs/debug_keys.h"
#include "programs/stored_notes.h"

void plug_in_programs() {
    sockets().pressed_keys.push_back(qd_program_debug_key);
    sockets().tick_steps.push_back(qd_program_debug_continue);
    sockets().state_sections.push_back(listing_notes_section);
}
