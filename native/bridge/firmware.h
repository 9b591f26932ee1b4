// The firmwares that a calculator can run, and what it has. Included by qdq.h.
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
// Clears the calculator's memory. On failure it runs on with what it has.
bool qdq_firmware_select(qdq_app*, const std::string& name);

// Whether the calculator has any of these: 0x1 it is an HP-41, 0x2 a card reader, 0x4 a printer,
// 0x8 an HP-IL loop, 0x10 an infrared diode, 0x20 a printer whose mode can be read, 0x200 programs
// in the library, 0x400 a program memory to show, 0x4000 Nut memory to edit, 0x8000 it is an HP-75,
// 0x10000 its large screen.
bool qdq_has_capability(const qdq_app*, unsigned mask);
bool qdq_is_hp65(const qdq_app*);
