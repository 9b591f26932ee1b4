// Names that the user gave to addresses in a module, in a text file beside the module file.
#pragma once

#include "engine/modules.h"

// The labels for the module file of this digest and number of pages; none unless all are good.
std::vector<private_label> read_private_labels(const std::string& module_path,
                                               std::string_view digest, int page_count);
