// The HP-75 in the debugger: bytes in place of words, a window for the banks of its ROMs, and
// watches on what writes to its memory and registers. Only for the simulator of an HP-75.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "inspection/code.h"
#include "inspection/registers.h"

struct qdq_app;

bool qd_capricorn(const sim_handle&);

std::string qd_capricorn_location(const sim_handle&, int address);  // "4E:6123" in the window
std::string qd_capricorn_symbol(const sim_handle&, int address);    // empty when it has none
std::vector<qd_debug_row> qd_capricorn_code(sim_handle&, int start, int count);
std::vector<qd_debug_register> qd_capricorn_registers(const sim_handle&);
std::string qd_capricorn_memory_row(const sim_handle&, int address);  // sixteen bytes
std::vector<std::string> qd_capricorn_returns(const sim_handle&);

// A hexadecimal address with or without an H, or a symbol.
std::optional<int> qd_capricorn_resolve(const sim_handle&, std::string_view text);
bool qd_capricorn_writable(const sim_handle&, int address);  // installed RAM
// Bytes in hexadecimal, with blanks or commas between them.
bool qd_capricorn_write(qdq_app&, int address, std::string_view text);

// "82CE+2", "8000-80FF", "EDFILE", "R52" or "clear". The answer says what is watched, or what is
// wrong.
bool qd_capricorn_watch(sim_handle&, std::string_view text, std::string& answer);
