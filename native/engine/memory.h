// ROM, RAM and pages of a running calculator, whatever its processor.
#pragma once

#include <optional>
#include <string>

#include "engine/sim.h"

int sim_get_max_rom_bank(sim_handle&);
int sim_get_max_rom_addr(sim_handle&);
std::optional<int> sim_read_rom(sim_handle&, int bank, int address);
bool sim_write_rom(sim_handle&, int bank, int address, int word);
bool sim_set_rom_write_enable(sim_handle&, int bank, int address, bool enable);

int sim_create_bank_group();  // numbers count up over all simulators of the process
bool sim_set_bank_group(sim_handle&, int group, int address);
bool sim_create_page(sim_handle&, int bank, int page, bool ram, plugin_module*);
bool sim_destroy_page(sim_handle&, int bank, int page);
std::optional<page_info> sim_get_page_info(sim_handle&, int bank, int page);

int sim_get_max_ram_addr(sim_handle&);
bool sim_create_ram(sim_handle&, int first, int count);
std::optional<uint64_t> sim_read_ram(sim_handle&, int address);
bool sim_write_ram(sim_handle&, int address, uint64_t value);
// For saved states: past the test for installed RAM, and unseen by the debugger.
std::optional<uint64_t> sim_read_snapshot_ram(sim_handle&, int address);
bool sim_write_snapshot_ram(sim_handle&, int address, uint64_t value);

// Gives ROM words their source lines for traces. False when the file cannot be opened.
bool sim_read_listing_file(sim_handle&, const std::string& path);
std::string sim_source_line(sim_handle&, int bank, int address);  // empty: not known
