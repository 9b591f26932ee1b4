// Where the files of plug-in modules lie.
#pragma once

#include <optional>
#include <string>
#include <vector>

struct qdq_app;

// The folders of modules: beside the calculators, and the user's own.
std::vector<std::string> module_folders(const qdq_app&);

// The file with these contents, or else the one of this name, from the folders of modules or the
// calculator's ports. A name leads nowhere else.
std::optional<std::string> find_module_file(const qdq_app&, const std::string& name,
                                            const std::string& digest);
