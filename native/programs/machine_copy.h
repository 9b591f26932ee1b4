// A second machine in the state of the first, which nobody sees or hears: programs are read back
// and keyed in there, and the user's calculator changes only when all went well.
#pragma once

#include <string>

#include "core/machine.h"

bool copy_machine(Machine& copy, const Machine& of, std::string& error);
// Gives the machine all that the copy holds now.
bool take_contents(Machine&, const Machine& copy, std::string& error);
