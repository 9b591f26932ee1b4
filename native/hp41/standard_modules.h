// The modules that Hewlett-Packard made for the HP-41, and how their files are recognised.
#pragma once

#include <span>
#include <string_view>

struct qd_port_module;

struct qd_standard_module {
    const char* part;  // number; empty for some
    const char* file_name;
    const char* label;
    const char* match_title;  // what the file is called inside, where there is no part number
};
std::span<const qd_standard_module> qd_standard_modules();

// The row of a file name, in capitals or not, and of a module; none for others.
const qd_standard_module* qd_standard_module_by_file(std::string_view file_name);
const qd_standard_module* qd_standard_module_of(const qd_port_module&);
