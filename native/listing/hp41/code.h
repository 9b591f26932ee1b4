// Programs of the HP-41 as its memory holds them: bytes, and the names of its functions.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

using hp41_bytes = std::vector<uint8_t>;
using hp41_code = std::span<const uint8_t>;

constexpr size_t hp41_code_limit = 8192;

// Of the instruction that begins there; 0 when the code ends before it does.
size_t instruction_bytes(hp41_code, size_t position);

inline bool is_hp41_digit(int byte) { return byte >= 0x10 && byte <= 0x1C; }
// An END or a global label.
inline bool is_hp41_global(int byte) { return byte >= 0xC0 && byte <= 0xCD; }

// "SIN" for 0x59, "RCL 05" for 0x25; empty for bytes that are no function of their own.
std::string hp41_canonical(int byte);
// "RCL" for 0x90, "GTO" for 0xAE; empty for others.
std::string_view operand_fn(int byte);
// "05", "X", "a", "IND 12".
std::string operand_text(int operand);
std::optional<int> operand_value(std::string_view text);  // without "IND"

// Functions of the modules that are known by name, in order.
struct hp41_module_function {
    int module = 0, function = 0;
    std::string_view name;
    bool assembled = true;  // false: only shown, and written as bytes
};
const std::vector<hp41_module_function>& hp41_module_functions();
std::string_view hp41_xrom_fn(int module, int function);  // empty: not known
