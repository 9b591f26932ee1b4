// Names of instructions in plain ASCII. Mnemonics are written in many ways, "ENTER ↑" or "ENT^",
// "x≷y" or "X<>Y"; these make one of all, so that listings from anywhere can be compared.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Nothing when a mnemonic has no such name. Some models use a word in another sense.
std::optional<std::string> qd_listing_name(std::string_view model, std::string_view mnemonic);
std::optional<std::string> qd_listing_ascii_name(std::string_view mnemonic);

// What else people may mean by such a name on a model that has no instruction of this name: "RCL
// (i)" on one whose key is marked "i", or "X" for a multiplication.
std::vector<std::string> qd_listing_further_names(std::string_view name);

// An HP-41 step as files have it, "STO + 05", from what the calculator shows, "ST+ 05", and back.
std::optional<std::string> qd_listing_hp41_name(std::string_view text, bool to_file);
