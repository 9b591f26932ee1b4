// Several firmwares for one calculator: early and late ones, and boards that replace its own.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct qdq_app;

// Names of the firmwares that lie beside the calculator's definition, at most four. A name is the
// stem of a definition file.
std::vector<std::string> qd_firmware_names(const qdq_app&);
std::string qd_firmware_current(const qdq_app&);
std::string qd_firmware_label(std::string_view name);  // for people; the name when it has none
// Whether it takes the place of a model's original one. Any other name is the owner's own choice.
bool qd_firmware_is_another(std::string_view name);

// Changes it, and clears the memory as a change of batteries does.
bool qd_firmware_select(qdq_app&, const std::string& name, std::string& error);

// The model for which program listings are read and written.
std::string qd_firmware_listing_model(const qdq_app&);
