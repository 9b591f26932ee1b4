// LOD files: an HP-41 as text, with its modules beside it, as other programs read and write it.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/sim.h"

struct qdq_app;

// The model that the file is for, for example "41cx"; empty, with the reason, when it names none.
std::string qd_hp41_lod_model(const std::string& path, std::string& error);
// The calculator becomes the one that the file describes. Whatever is refused changes nothing.
// What the user should know of an import is in the notice of saved states then.
bool qd_hp41_import_lod(qdq_app&, const std::string& path, std::string& error);
// Modules go beside the file; no other file there is overwritten, and none is left on a failure.
bool qd_hp41_export_lod(qdq_app&, const std::string& path, std::string& error);

// --- For both ---

// A line that is one register of a chip.
struct lod_register {
    const char* directive;
    chip_type of;
    const char* name;
    int element;
    uint64_t highest;
    int digits;  // that are written; 0: as many as it has
};
extern const std::span<const lod_register> lod_registers;

struct lod_line {
    int number = 0;
    std::vector<std::string_view> tokens;
    int hepax_page = -1;  // that the ROM of a HEPAX is in, noted beside the program counter
};
// None with the reason. The lines point into the text.
std::optional<std::vector<lod_line>> read_lod(std::string_view text, std::string& error);

constexpr size_t longest_lod = 1 << 20;
constexpr std::string_view lod_beginning = "; Quenderil native V41 interchange\n";
constexpr const char* lod_hepax_note = "Quenderil HEPAX ROM page";
