// Files that belong to one window at a time, and the folder for what lasts no longer than one.
#pragma once

#include <memory>
#include <string>

// Nobody else may enter it. Empty when there is none.
std::string qd_private_folder();

struct FileClaim;  // held as long as anybody has it

// None when another window of the program has the file, or for a path that cannot be one. Windows
// of this process share a claim.
std::shared_ptr<const FileClaim> qd_claim_file(const std::string& path);
