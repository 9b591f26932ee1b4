// The plan of the house: every room that adds something to a lower one has a row here. Its function
// enters processors and chips in the engine's tables, and fills the core's sockets.
#include "bridge/rooms.h"

#include "cards/room.h"
#include "core/sockets.h"
#include "hp75/plug_in.h"
#include "inspection/room.h"
#include "links/links.h"
#include "programs/room.h"

void qdq_plug_in_rooms() {
    sockets() = {};  // a second call changes nothing
    plug_in_programs();
    plug_in_cards();
    plug_in_inspection();
    links_plug_in();
    hp75_plug_in();
}
