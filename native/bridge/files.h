// Files of the user's.
#pragma once

#include <string>

// Writes the file whole, or leaves the one that was there. False when it could not, such as on a
// full disk, or when the old one is protected from writing and not the program's `own`.
bool qdq_write_file(const std::string& path, const std::string& bytes, bool own = false);
