// Where the files of plug-in modules lie.
#pragma once

#include <optional>
#include <string>
#include <vector>

struct qdq_app;
struct sim_handle;

// The folders of modules: beside the calculators (their definition says where), and the user's own.
std::vector<std::string> module_folders(const std::string& definition_path);
std::vector<std::string> module_folders(const qdq_app&);

// The file with these contents, or else the one of this name, from the folders of modules or the
// calculator's ports. A name leads nowhere else.
std::optional<std::string> find_module_file(const qdq_app&, const std::string& name,
                                            const std::string& digest);

// A saved state finds its modules in those folders only. Copies a file from elsewhere into the
// user's own, with the names in the ".sym" beside it, and returns where it lies now. Contents that
// are there already stay as they are; another file of the same name keeps its own. On failure the
// error says why.
std::optional<std::string> keep_module_file(const qdq_app&, const std::string& path,
                                            std::string& error);
// The same for each module that is plugged into a machine.
bool keep_module_files(const qdq_app&, sim_handle&, std::string& error);
