// What a saved state holds of the HP-75 beside its registers, as one long memory: RAM, I/O page,
// the devices on the loop, the Expansion Pod's memory, and what the Diagnostic ROM displaced.
#pragma once

#include <optional>

#include "hp75/machine.h"

constexpr int hp75_state_end = 128'951;
constexpr int hp75_plain_state_end = 38'582;  // what other tools see of it

std::optional<uint64_t> hp75_read_state(hp75_machine&, int address);
bool hp75_write_state(hp75_machine&, int address, uint64_t value);

void hp75_begin_restore(hp75_machine&);
void hp75_restore_devices(hp75_machine&);  // once everything has been written
