// JSON files of other programs.
#pragma once

#include <nlohmann/json.hpp>
#include <optional>
#include <string_view>

// Nothing where the text is no JSON, nests too deeply for any file that people have, or names a
// member twice, of which one would be lost.
std::optional<nlohmann::json> read_json(std::string_view text);
