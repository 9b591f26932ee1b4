// Files for an HP-75's memory. Included by qdq.h.
#pragma once

#include <memory>
#include <string>
#include <vector>

struct qdq_app;
struct qdq_hp75_files;  // what a file of the computer holds

struct qdq_hp75_files_closer {
    void operator()(qdq_hp75_files*) const;
};
using qdq_hp75_files_ref = std::unique_ptr<qdq_hp75_files, qdq_hp75_files_closer>;

// A LIF image, a file of an HP-75, or a BASIC listing. None with the reason.
qdq_hp75_files_ref qdq_hp75_files_read(const std::string& path, std::string& error);
std::string qdq_hp75_files_source(const qdq_hp75_files&);  // which of them it is

struct qdq_hp75_file {
    std::string name;
    std::string type;  // "-": of another calculator
    size_t size = 0;
    std::string date;  // empty: it has none
    std::string note;  // why it cannot be loaded, for example
    bool loadable = false;
    bool in_memory = false;  // the HP-75 has a file of that name
};
std::vector<qdq_hp75_file> qdq_hp75_files_list(const qdq_app*, const qdq_hp75_files&);

struct qdq_load_report {
    int loaded = 0;
    std::string text;  // for the user
};
// Those that are marked, in the order of the list. Files of the same names are replaced.
qdq_load_report qdq_hp75_files_load(qdq_app*, const qdq_hp75_files&,
                                    const std::vector<bool>& marked);
