// The programs in an open HP-41.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "programs/hp41/changes.h"
#include "programs/program_memory.h"

struct qdq_app;

// The registers of the calculator; none when it is no HP-41, or has never been switched on.
std::optional<hp41_ram_image> hp41_memory(const qdq_app&);

// Runs a change on a copy of the registers and writes it back, unless it is refused. Nobody may
// change program memory while the calculator itself is at work on it.
using hp41_change = std::function<bool(hp41_ram_image&, std::string& message)>;
bool change_hp41_memory(qdq_app&, const hp41_change&, std::string& message);

std::vector<program_entry> qd_hp41_programs(const qdq_app&);
std::vector<program_entry> qd_hp41_programs(const hp41_ram_image&);
// Each with its END. Empty when there is none.
hp41_bytes qd_hp41_program_bytes(const qdq_app&, size_t index);
hp41_bytes qd_hp41_all_program_bytes(const qdq_app&);

// Names of the code's labels that programs in memory have, too, as text.
std::vector<std::string> qd_hp41_duplicate_labels(const qdq_app&, hp41_code);
// `prefix` and four letters, the first name from this number on that nobody has. Three characters.
std::string qd_hp41_free_label(const qdq_app&, const std::string& prefix, unsigned counter);

struct qd_hp41_room {
    int free_bytes = 0;
    int free_bytes_at_size_zero = 0;
    int size = 0;  // data registers
    int registers_needed = 0;
};
std::optional<qd_hp41_room> qd_hp41_room_for(const qdq_app&, size_t bytes);

// With the registers that are missing, if there is an HP-41.
qd_hp41_probe qd_hp41_probe_bytes(const qdq_app&, hp41_code);
