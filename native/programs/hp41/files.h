// HP-41 programs and memory in files.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "listing/hp41/code.h"

struct qdq_app;
struct sim_handle;

// Program code from a raw file, or assembled from a listing in its place. Nothing when it has none;
// the message says why a listing was refused, or warns.
std::optional<hp41_bytes> read_program_file(const std::string& path, std::string& message);
// A sentence for the user when the code's last program is not read, as its end is missing.
std::string note_on_cut_off(hp41_code);

// The message says what came of it.
bool qd_hp41_import_raw_report(qdq_app&, hp41_code, std::string& message);
bool qd_hp41_import_raw_file_report(qdq_app&, const std::string& path, std::string& message);
// False when there is no program, or the file cannot be written.
bool qd_hp41_export_raw(const qdq_app&, const std::string& path);
bool qd_hp41_export_program(const qdq_app&, const std::string& path, size_t index);

// The whole memory and the processor's registers as text, as a DM41 reads and writes them.
std::optional<std::string> hp41_dump_text(sim_handle&);
bool qd_hp41_export_dump(qdq_app&, const std::string& path);
constexpr size_t longest_dump = 131072;
// Extended memory that the dump needs is added. Whatever is refused changes nothing.
bool qd_hp41_import_dump(qdq_app&, std::string_view text, std::string& error);

// How many extended memory modules there are, the one inside an HP-41CX included; none when memory
// is not made of them.
std::optional<int> qd_hp41_xmem_count(sim_handle&);
bool qd_hp41_ensure_xmem(sim_handle&, int count);
