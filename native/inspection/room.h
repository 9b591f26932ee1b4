#pragma once

void plug_in_inspection();  // into the core's sockets
