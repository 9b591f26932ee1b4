// Plugging, moving and removing the modules of an HP-41, and what that would cost.
#pragma once

#include <string>

struct qdq_app;
struct sim_handle;

enum class qd_module_change { install, remove, move };

// With the contents that the file has now, and not just with its title.
bool qd_module_is_in_port(const sim_handle&, int port, const std::string& path);

constexpr char qd_nothing_lost[] = "Nothing in memory is lost.";

// What would be lost, in sentences for the user; qd_nothing_lost when there is
// nothing. False, with the reason, when the change is not possible. The path is for an installation
// alone, the destination for a move.
bool qd_module_change_preview(qdq_app&, qd_module_change, int port, int destination,
                              const std::string& path, std::string& text);

// In place of what is in the port. The file is kept among the user's modules, where saved states
// find it. False, with the reason; nothing has changed then.
bool qd_module_install(qdq_app&, const std::string& path, int port, std::string& error);
bool qd_module_remove(qdq_app&, int port, std::string& error);
// What is in the other port takes this one's place.
bool qd_module_move_to(qdq_app&, int port, int destination, std::string& error);
