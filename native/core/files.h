// Files that belong to one window at a time.
#pragma once

#include <memory>
#include <string>

struct FileClaim;  // held as long as anybody has it

// None when another window of the program has the file, or for a path that cannot be one. Windows
// of this process share a claim.
std::shared_ptr<const FileClaim> qd_claim_file(const std::string& path);
