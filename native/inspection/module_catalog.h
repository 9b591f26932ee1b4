// The HP-41's modules that the user can choose from: those that Hewlett-Packard made, and each
// other module file among the folders of modules.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct qdq_app;

struct qd_module_info {
    std::string title;
    std::string file;  // its name
    std::string path;  // empty while the user has no such file
    bool hp = false;
    // For those who want to know more; any of them may be empty.
    std::string part, mod_title, version, author, description, size, functions;
    std::string belongs_in;  // the folder for a file that is missing
};
// In the order in which they are shown.
std::vector<qd_module_info> qd_module_catalog(const qdq_app&);

enum class qd_module_filter { all, hp, others };
bool qd_module_browser_shows(const qd_module_info&, qd_module_filter, std::string_view query);
std::string qd_module_details(const qd_module_info&);
// The text for a cell of a table, at most so many characters long.
std::string qd_module_description_short(std::string_view text, size_t characters);

// The names of module files that were used last, a line each, the newest first. Those of
// Hewlett-Packard are always at hand, and not among them.
std::string qd_module_recents_add(const qdq_app&, std::string_view file, std::string_view recents);

// What a port's list offers.
struct qd_module_choice {
    std::string label;
    std::string path;  // empty for the module in the port, when its file is nowhere
    bool in_port = false;
};
std::vector<qd_module_choice> qd_module_choices(const qdq_app&, int port, std::string_view recents,
                                                std::string_view picked_file);

// For the sockets: files of the overlay library that are made for the modules in the ports.
std::vector<std::string> qd_module_overlays(const qdq_app&);
