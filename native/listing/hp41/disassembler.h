// HP-41 program bytes as text, in the language that the assembler reads.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "listing/hp41/code.h"

struct hp41_rendered {
    std::string text;  // ".END.", "|-\"AB\"", or the bytes where nothing names them
    size_t size = 0;   // in bytes; a number is one instruction
};
hp41_rendered render_step(hp41_code, size_t position);
// A label's characters as the calculator shows them.
std::string label_text(hp41_code characters);

// A listing with a line for each instruction. Whatever would not assemble into the same bytes is
// written as "BYTES ...". Nothing for code that ends within an instruction.
std::optional<std::string> qd_hp41_disassemble(hp41_code);

// For the editor, whose listings keep the links between labels and ENDs to the calculator: a wrong
// one shows as bytes.
struct hp41_editor_view {
    std::optional<size_t> previous_global;  // how many bytes before the code the last one begins
    bool accept_zero_links = false;         // of code that was just assembled
};
std::optional<std::string> qd_hp41_disassemble_editor(hp41_code, const hp41_editor_view&,
                                                      std::vector<size_t>* starts = nullptr);

// What was typed, an instruction a line, with the line that each came from.
struct hp41_editor_listing {
    std::string text;
    std::vector<int> lines;
    int uncounted_line = 0;  // as in hp41_assembled
};
std::optional<hp41_editor_listing> qd_hp41_compile_editor_listing(
    std::string_view text, std::string& message, std::vector<std::string>* errors = nullptr);

// One instruction or one number, and nothing more.
bool qd_hp41_single_instruction(hp41_code);
