/*
 * Puts files into a folder without replacing any that are there. publish writes to a temporary
 * name first and then links it to the target, so the full contents appear at once where links
 * work. Targets that it made itself are remembered, and the destructor removes them unless keep
 * was called.
 */
#include "programs/hp41/published_files.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

#include "base/files.h"

namespace {

bool write_all(int file, std::string_view bytes) {
    while (!bytes.empty()) {
        const ssize_t done = write(file, bytes.data(), bytes.size());
        // A signal may interrupt the call before anything is written, which is no failure. One
        // call may also take only part of the bytes, hence the loop.
        if (done < 0 && errno == EINTR) continue;
        if (done <= 0) return false;
        bytes.remove_prefix(static_cast<size_t>(done));
    }
    return fsync(file) == 0;
}

// A file that did not exist before. Nothing is left of one that could not be written.
bool create(const std::string& path, std::string_view bytes) {
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0644);
    if (file < 0) return false;
    const bool written = write_all(file, bytes);
    // close stands first so that the file is closed even after a failed write.
    const bool done = close(file) == 0 && written;
    if (!done) unlink(path.c_str());
    return done;
}

bool holds(const std::string& path, std::string_view bytes) {
    std::error_code error;
    // Comparing sizes first saves reading a file that cannot match.
    return file_exists(path) && std::filesystem::file_size(path, error) == bytes.size() &&
           read_whole(path, bytes.size()) == bytes;
}

}  // namespace

PublishedFiles::~PublishedFiles() {
    for (const auto& path : written) unlink(path.c_str());
}

bool PublishedFiles::publish(const std::string& name, std::string_view bytes) {
    constexpr int attempts = 64;
    const std::string target = folder + name;
    // A file found here is not remembered, so the destructor leaves it alone.
    if (holds(target, bytes)) return true;
    std::string temporary;
    for (int n = 0; n < attempts && temporary.empty(); ++n) {
        const std::string free = target + "." + std::to_string(n) + ".tmp";
        if (create(free, bytes))
            temporary = free;
        else if (errno != EEXIST)
            return false;
    }
    if (temporary.empty()) return false;
    // link fails when the target exists, whereas rename would replace it. The error is looked at
    // before unlink can change errno.
    const bool linked = link(temporary.c_str(), target.c_str()) == 0;
    const bool taken = !linked && errno == EEXIST;
    unlink(temporary.c_str());
    // Some file systems have no links.
    if (!linked && (taken || !create(target, bytes))) return holds(target, bytes);
    written.push_back(target);
    return true;
}
