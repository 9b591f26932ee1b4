// Enters the HP-75 in the engine's table of processors and in the core's sockets.
#pragma once

void hp75_plug_in();
