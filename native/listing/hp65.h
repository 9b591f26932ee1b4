// The HP-65's program steps as its memory and its cards hold them: a code from 0 to 63 each.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "listing/program.h"

constexpr int hp65_steps = 100;

// One or two keycodes, "35 07"; empty for codes that no key makes.
std::string qd_hp65_card_keycode(int code);
std::optional<int> keycode_to_code(std::string_view keycodes);

// The codes of a "PROG" text, with up to 100 steps. Nothing when it is not valid. The editor's
// reader takes texts without a count, too.
std::optional<std::vector<int>> qd_hp65_listing_codes(std::string_view text);
std::optional<std::vector<int>> qd_hp65_editor_codes(std::string_view text);
// The same as a program with its keycodes; nothing when it is not valid.
std::optional<qd_program> qd_hp65_card_program(std::string_view text);
qd_program qd_hp65_program(const std::vector<int>& codes);

// What a key does after the shift key before it, "31" for f, "32" for f-1 or "35" for g, by the
// names that people write for it.
std::vector<std::string_view> qd_hp65_legends(std::string_view keycode, std::string_view shift);
