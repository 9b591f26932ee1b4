// What fits a machine: platforms, chips and memory sizes of each architecture.
#pragma once

#include "engine/calcdef_elements.h"

bool check_machine(definition_reader&);
bool check_chip(definition_reader&, const chip_definition&);  // before it joins the others
bool check_memory(definition_reader&, const memory_definition&);
