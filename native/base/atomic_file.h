// Files that are written whole or not at all: whatever happens meanwhile, the old file or the new
// one is there.
#pragma once

#include <string>
#include <string_view>

// A temporary file beside its target. One that is left behind unfinished is removed.
struct qd_atomic_file {
    qd_atomic_file() = default;
    ~qd_atomic_file();
    qd_atomic_file(const qd_atomic_file&) = delete;
    qd_atomic_file& operator=(const qd_atomic_file&) = delete;

    void write(std::string_view bytes);  // a failure is remembered until the end

    std::string target;
    std::string temporary;  // empty: none is open
    int file = -1;
    bool failed = false;
};

// A file that is protected from writing stays as it is, unless it is the program's `own`: those
// come back protected from some backups.
bool qd_atomic_begin(qd_atomic_file&, const std::string& path, bool own = false);
// Puts the new file in the place of the old one if `ok` and nothing failed, or else removes it.
bool qd_atomic_finish(qd_atomic_file&, bool ok);

bool qd_write_file_atomic(const std::string& path, std::string_view bytes, bool own = false);
