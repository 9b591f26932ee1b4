#include "base/atomic_file.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <ctime>

#include "base/files.h"
#include "base/text.h"

namespace {

// Where the bytes go: a link stays, and what it leads to is replaced.
std::string real_target(const std::string& path) {
    char* real = realpath(path.c_str(), nullptr);
    if (!real) return path;
    std::string target(real);
    free(real);
    return target;
}

// Of processes that were killed while they wrote.
void remove_abandoned(const std::string& folder) {
    constexpr int hour = 3600;  // no write takes longer
    DIR* files = opendir(folder.empty() ? "." : folder.c_str());
    if (!files) return;
    while (const dirent* file = readdir(files)) {
        const std::string_view name = file->d_name;
        struct stat info {};
        if (name.starts_with(".qdq-") && name.ends_with(".tmp") &&
            fstatat(dirfd(files), file->d_name, &info, AT_SYMLINK_NOFOLLOW) == 0 &&
            S_ISREG(info.st_mode) && time(nullptr) - info.st_mtime > hour)
            unlinkat(dirfd(files), file->d_name, 0);
    }
    closedir(files);
}

// The name is short, so that it fits wherever the target's does.
int create_beside(const std::string& target, std::string& name) {
    static unsigned number = 0;
    remove_abandoned(folder_of(target));
    for (int attempt = 0; attempt < 100; ++attempt) {
        name = folder_of(target) + format_text(".qdq-%d-%u.tmp", getpid(), number++);
        const int file = open(name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        if (file >= 0 || errno != EEXIST) return file;
    }
    return -1;
}

// The administrator may write to all files, but has protected this one on purpose.
bool is_protected(const std::string& path, mode_t mode) {
    return !(mode & 0222) || access(path.c_str(), W_OK) != 0;
}

// Not every file system can change it, and then there is only one.
bool take_mode(int file, mode_t mode) {
    struct stat now {};
    return (fstat(file, &now) == 0 && now.st_mode == mode) || fchmod(file, mode & 07777) == 0;
}

// The new name is safe only when the folder is.
void sync_folder(const std::string& folder) {
    const int file = open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY);
    if (file < 0) return;
    fsync(file);
    close(file);
}

}  // namespace

qd_atomic_file::~qd_atomic_file() { qd_atomic_finish(*this, false); }

void qd_atomic_file::write(std::string_view bytes) {
    while (!bytes.empty() && !failed) {
        const ssize_t count = ::write(file, bytes.data(), bytes.size());
        if (count >= 0)
            bytes.remove_prefix(static_cast<size_t>(count));
        else if (errno != EINTR)
            failed = true;
    }
}

bool qd_atomic_begin(qd_atomic_file& to, const std::string& path, bool own) {
    qd_atomic_finish(to, false);
    if (path.empty()) return false;
    to.target = real_target(path);
    struct stat old {};
    const bool replaces = stat(to.target.c_str(), &old) == 0;
    if (replaces && !S_ISREG(old.st_mode)) return false;
    if (replaces && !own && is_protected(to.target, old.st_mode)) return false;
    if (own) old.st_mode |= S_IWUSR;
    to.file = create_beside(to.target, to.temporary);
    to.failed = to.file < 0 || (replaces && !take_mode(to.file, old.st_mode));
    if (to.file < 0) to.temporary.clear();
    return !to.failed || qd_atomic_finish(to, false);
}

bool qd_atomic_finish(qd_atomic_file& to, bool ok) {
    if (to.temporary.empty()) return false;
    ok = ok && !to.failed && fsync(to.file) == 0;
    ok = close(to.file) == 0 && ok;
    ok = ok && rename(to.temporary.c_str(), to.target.c_str()) == 0;
    if (ok)
        sync_folder(folder_of(to.target));
    else
        unlink(to.temporary.c_str());
    to.temporary.clear();
    to.file = -1;
    to.failed = false;
    return ok;
}

bool qd_write_file_atomic(const std::string& path, std::string_view bytes, bool own) {
    qd_atomic_file file;
    if (!qd_atomic_begin(file, path, own)) return false;
    file.write(bytes);
    return qd_atomic_finish(file, true);
}
