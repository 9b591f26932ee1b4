// What a listing may say of itself, and how much of it is kept.
#pragma once

#include <string_view>

#include "listing/program.h"

constexpr size_t model_limit = 31;
constexpr size_t title_limit = 159;
constexpr size_t source_limit = 255;
constexpr size_t sources_limit = 16;
constexpr size_t step_text_limit = 63;

void set_model(qd_program&, std::string_view);  // in lower case, without "HP-"
void set_title(qd_program&, std::string_view);
void add_source(qd_program&, std::string_view);
