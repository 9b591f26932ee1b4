// Listings as this program writes them: "# model: 15c", then "001 42,21,11  LBL A", a row a step.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "listing/program.h"

// "# name: value"; empty when the value has more than one line.
std::string qd_listing_field(std::string_view name, std::string_view value);
// The same with the value in double quotes, escaped as in JSON.
std::string qd_listing_json_field(std::string_view name, std::string_view value);

// A comment "# card.title: ..." of an HP-65 card in its normal form. Nothing when it is not valid
// or was there before: `seen` collects a bit for each.
std::optional<std::string> qd_listing_card_field(std::string_view line, unsigned& seen);

// The row of a step that has this number, counted from 1, in a program of `count` steps. Nothing
// when the model's listings cannot hold it.
std::optional<std::string> qd_listing_step(std::string_view model, const qd_program_step& step,
                                           int number, size_t count);
// A whole listing.
std::optional<std::string> qd_listing_text(const qd_program&);
