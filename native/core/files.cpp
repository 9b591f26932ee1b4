/*
 * Lets one process at a time claim a file, by locking a small file that stands for it in a private
 * folder of the user. qd_claim_file makes the path canonical, names the lock file by its SHA-256
 * and takes an flock on it. The FileClaim holds that lock until its last owner lets go. Claims
 * within the process are shared through a map of weak pointers, which does not keep them alive.
 */
#include "core/files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <climits>
#include <cstdlib>
#include <filesystem>
#include <map>
#include <utility>

#include "base/files.h"
#include "base/sha256.h"
#include "base/text.h"

struct FileClaim {
    FileClaim(std::string lock_path, int lock) : path(std::move(lock_path)), file(lock) {}
    ~FileClaim() {
        // Closing first would release the lock: another process could take it, and we would then
        // remove the file under its claim.
        unlink(path.c_str());  // while it is still ours
        close(file);
    }
    FileClaim(const FileClaim&) = delete;
    FileClaim& operator=(const FileClaim&) = delete;

    const std::string path;
    const int file;
};

namespace {

// It may have been made by somebody else, who then could have put links there.
bool make_private(const std::string& folder) {
    // The result does not matter, as the folder may exist already; the checks below decide.
    mkdir(folder.c_str(), 0700);
    struct stat info {};
    // lstat does not follow a link, so a link in the folder's place is refused.
    return lstat(folder.c_str(), &info) == 0 && S_ISDIR(info.st_mode) && info.st_uid == getuid() &&
           (info.st_mode & 077) == 0 && access(folder.c_str(), W_OK | X_OK) == 0;
}

bool is_same_file(int file, const std::string& path) {
    struct stat ours {
    }, there{};
    return fstat(file, &ours) == 0 && stat(path.c_str(), &there) == 0 &&
           ours.st_ino == there.st_ino && ours.st_dev == there.st_dev;
}

// -1 when somebody else has it.
int lock(const std::string& path) {
    while (true) {
        // O_CLOEXEC keeps a program started from here from inheriting the descriptor, and the lock
        // with it.
        const int file = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
        if (file < 0) return -1;
        if (flock(file, LOCK_EX | LOCK_NB) != 0) {
            close(file);
            return -1;
        }
        // The one before may have removed the file while we opened it.
        if (is_same_file(file, path)) return file;
        // This lock is on a file that the path no longer names, so others would not meet it. Try
        // again with a new one.
        close(file);
    }
}

}  // namespace

// The system's for the user; else one among everybody's temporary files.
std::string qd_private_folder() {
    const auto variable = [](const char* name) {
        const char* value = std::getenv(name);
        return std::string(value ? value : "");
    };
    // Places that users share need the user's number in the name: 1000 gives the ending "-1000".
    const std::string own = "/quenderil-plus", among_others = own + format_text("-%u", getuid());
    const std::pair<std::string, std::string> places[] = {{variable("XDG_RUNTIME_DIR"), own},
                                                          {variable("TMPDIR"), among_others},
                                                          {"/tmp", among_others}};
    for (const auto& [place, name] : places)
        if (!place.empty() && make_private(place + name)) return place + name;
    return {};
}

std::shared_ptr<const FileClaim> qd_claim_file(const std::string& path) {
    static std::map<std::string, std::weak_ptr<const FileClaim>> claims;
    std::error_code error;
    // Relative paths and links to one file lead to one claim; the file itself need not exist yet.
    const std::string real =
        std::filesystem::weakly_canonical(std::filesystem::absolute(path, error), error).string();
    if (path.empty() || error || real.size() >= PATH_MAX) return nullptr;
    // A second flock through another descriptor would fail even in this process, so a living claim
    // is handed out again.
    if (auto held = claims[real].lock()) return held;

    const std::string folder = qd_private_folder();
    if (folder.empty()) return nullptr;
    const std::string name = folder + "/" + sha_256_text(calc_sha_256(real)) + ".lock";
    const int file = lock(name);
    if (file < 0) return nullptr;
    auto claim = std::make_shared<const FileClaim>(name, file);
    claims[real] = claim;
    return claim;
}
