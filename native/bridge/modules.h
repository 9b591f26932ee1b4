// The modules of an HP-41: what is in its ports, and what the user has to put there.
#pragma once

#include <array>
#include <string>
#include <vector>

struct qdq_app;

struct qdq_module_port {
    bool present = false;
    std::string label;
    std::string file;  // its name
};
// Port 1 first; all of them empty for other calculators.
std::array<qdq_module_port, 4> qdq_module_ports(const qdq_app*);

enum class qdq_module_change { install, remove, move };
// What the change costs, in sentences, or why it cannot be made. `lossless`: it costs nothing.
struct qdq_module_prospect {
    bool possible = false;
    bool lossless = false;
    std::string text;
};
qdq_module_prospect qdq_module_preview(qdq_app*, qdq_module_change, int port, int destination,
                                       const std::string& path);
// False with the reason; nothing has changed then.
bool qdq_module_install(qdq_app*, const std::string& path, int port, std::string& error);
bool qdq_module_remove(qdq_app*, int port, std::string& error);
bool qdq_module_move_to(qdq_app*, int port, int destination, std::string& error);

struct qdq_module_choice {
    std::string label;
    std::string path;  // empty for the module in the port, when its file is nowhere
    bool in_port = false;
};
// For the list of a port. The names of files used last come a line each, the newest first.
std::vector<qdq_module_choice> qdq_module_choices(const qdq_app*, int port,
                                                  const std::string& recents,
                                                  const std::string& picked_file);
std::string qdq_module_recents_add(const qdq_app*, const std::string& file,
                                   const std::string& recents);

struct qdq_module_row {
    std::string title, file, author, description;
    bool hp = false;
    bool available = false;
    std::string details;
};
// Every module there is that the filter and the words let through. Filter 0 all, 1 those of
// Hewlett-Packard, 2 others.
std::vector<qdq_module_row> qdq_module_catalog(const qdq_app*, int filter,
                                               const std::string& words);
