// Single instructions of the HP-41 into bytes: LBL "AREA", RCL 05, STO IND X, 1.5E-3, "TEXT".
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "listing/hp41/code.h"

constexpr size_t hp41_row_limit = 1023;
inline const hp41_bytes plain_end{0xC0, 0x00, 0x0D};  // without a link

// A row of a listing, which can have a comment.
std::optional<hp41_bytes> qd_hp41_encode_row(std::string_view text);
std::optional<hp41_bytes> encode_instruction(std::string_view text);
// "STO 05  BYTES 35", in either order: the bytes, and what they are said to be.
std::optional<std::pair<hp41_bytes, std::string_view>> bytes_beside(std::string_view text);

// The text without the sign that printers and other listings set before a label: "◆LBL", "*LBL".
std::string_view without_label_mark(std::string_view text);

// The named instructions without an operand, by name.
struct hp41_command {
    std::string name;
    hp41_bytes bytes;
};
const std::vector<hp41_command>& hp41_commands();

std::string hexadecimal(hp41_code);  // "C0 00 0D"
// Nothing unless all are two digits.
std::optional<hp41_bytes> bytes_of_hexadecimal(std::string_view text);
