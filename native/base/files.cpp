#include "base/files.h"

#include <sys/stat.h>

#include <cerrno>
#include <filesystem>
#include <fstream>

namespace {
bool has_type(const std::string& path, mode_t type) {
    struct stat info {};
    return stat(path.c_str(), &info) == 0 && (info.st_mode & S_IFMT) == type;
}
}  // namespace

bool file_exists(const std::string& path) { return has_type(path, S_IFREG); }
bool dir_exists(const std::string& path) { return has_type(path, S_IFDIR); }

std::string real_path(const std::string& path) {
    std::error_code error;
    const auto found = std::filesystem::canonical(path, error);
    return error ? path : found.string();
}

bool may_write_file(const std::string& path) {
    struct stat info {};
    return !path.empty() &&
           (stat(path.c_str(), &info) != 0 ? errno == ENOENT : S_ISREG(info.st_mode));
}

std::optional<std::string> read_whole(const std::string& path, size_t limit) {
    if (dir_exists(path)) return std::nullopt;
    std::ifstream file(path, std::ios::binary);
    if (!file) return std::nullopt;
    std::string bytes;
    char part[65536];
    // Read to the end rather than trusting the size: pipes have none, and a file may grow.
    while (file.read(part, sizeof part) || file.gcount() > 0) {
        bytes.append(part, static_cast<size_t>(file.gcount()));
        if (bytes.size() > limit) return std::nullopt;
    }
    if (file.bad()) return std::nullopt;
    return bytes;
}

std::string folder_of(std::string_view path) {
    const size_t slash = path.rfind('/');
    return slash == std::string_view::npos ? std::string() : std::string(path.substr(0, slash + 1));
}

std::string file_name_of(std::string_view path) {
    return std::string(path.substr(folder_of(path).size()));
}

std::string base_filename_with_suffix(std::string_view path, std::string_view suffix) {
    std::string name = file_name_of(path);
    name.resize(std::min(name.size(), name.find('.')));
    if (!suffix.empty()) name.append(".").append(suffix);
    return name;
}
