// Opening a calculator, and what it is.
#pragma once

#include <memory>
#include <string>

#include "core/app.h"

// By the path of its skin. None, with the reason for the user, when any part of it is refused.
std::unique_ptr<qdq_app> qd_open(const std::string& skin_path, std::string& error);

// Reads a skin, and finds the definition of the calculator that it is for.
bool read_skin(Skin& skin, const std::string& skin_path, std::string& definition_path,
               std::string& error);

std::string qd_active_model(const qdq_app& app);  // for example "41cx"
bool qd_is_hp75(const qdq_app& app);
bool qd_is_hp65(const qdq_app& app);
