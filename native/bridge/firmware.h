// The firmwares that a calculator can run, and what it has.
#pragma once

#include <optional>
#include <string>

struct qdq_app;

// At most four. A name is the stem of a definition file, such as "15c-ce"; a label is for people.
int qdq_firmware_count(const qdq_app*);
std::optional<std::string> qdq_firmware_name(const qdq_app*, int index);
std::optional<std::string> qdq_firmware_label(const qdq_app*, int index);
std::string qdq_firmware_current(const qdq_app*);
std::string qdq_firmware_label_of(const std::string& name);
// Clears the calculator's memory. On failure it runs on with what it has, and the error says why.
bool qdq_firmware_select(qdq_app*, const std::string& name, std::string& error);
