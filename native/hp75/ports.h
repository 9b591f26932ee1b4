// What can be plugged into the HP-75: a ROM module into each of three ports, 8 KB of memory, and
// the Expansion Pod, which takes port 3. Each change returns why it is refused, in words for the
// user, or nothing; a refused one leaves everything as it was.
#pragma once

#include <string>

#include "hp75/machine.h"

// Of port 1 to 3; empty: there is nothing in it.
std::string_view hp75_port_file(const hp75_machine&, int port);

// The ROM in the file of this plain name, from the ROMs' folder or else one of modules.
std::optional<std::vector<uint8_t>> hp75_find_module(const hp75_machine&, std::string_view file);

// Why the content of a file, if it could be read, is no module.
std::string hp75_refuse_module(const std::optional<std::vector<uint8_t>>&, std::string_view file);

// The file is a plain name, as above; empty takes the module out. The machine must be off, but to
// take out a Diagnostic ROM, which does not let it.
std::string hp75_change_port(hp75_machine&, int port, const std::string& file);
std::string hp75_change_ram_module(hp75_machine&, bool present);
std::string hp75_change_pod(hp75_machine&, int kb);  // 0, 32 or 64

// Plugs in what a restored state has in its ports. A state without its modules is of no use.
std::string hp75_restore_ports(hp75_machine&);
