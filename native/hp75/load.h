// Brings files into the HP-75's memory as its user would: it copies them from a drive on its loop,
// and listings are typed in.
#pragma once

#include <string>
#include <vector>

#include "hp75/load_files.h"

struct qdq_app;

bool hp75_has_file(const qdq_app&, const std::string& name);

struct hp75_load_report {
    int loaded = 0;
    std::string text;  // for the user
};
// Replaces files of the same names.
hp75_load_report hp75_load(qdq_app&, const std::vector<hp75_file>& files);
