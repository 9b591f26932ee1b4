// Module files for a configuration: the plugged-in modules as they are now.
#pragma once

#include <optional>
#include <string>

#include "engine/modules.h"
#include "programs/hp41/published_files.h"

// The name under which the module lies beside the configuration now, without ".mod"; none with the
// reason.
std::optional<std::string> publish_module(sim_handle&, const plugin_module&, PublishedFiles&,
                                          std::string& error);
// The same for extended memory that came without a module.
std::optional<std::string> publish_extended_memory(int modules, PublishedFiles&);
