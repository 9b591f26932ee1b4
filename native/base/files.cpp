/*
 * Answers questions about paths, lists folders and reads files whole, reporting failure through
 * the return value: false, an empty result or the path as it came. Folders are strings that end in
 * a slash or are empty, so that a name can simply be appended.
 */
#include "base/files.h"

#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <fstream>

#include "base/text.h"
#include "base/unicode.h"

namespace {
bool has_type(const std::string& path, mode_t type) {
    struct stat info {};
    // stat follows links, so a link to a file counts as a file.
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
    // A missing file may be created; any other failure of stat means no. Permissions are not
    // looked at.
    return !path.empty() &&
           (stat(path.c_str(), &info) != 0 ? errno == ENOENT : S_ISREG(info.st_mode));
}

std::vector<std::string> names_in(const std::string& folder) {
    std::vector<std::string> names;
    std::error_code error;
    for (std::filesystem::directory_iterator at(folder, error), end; !error && at != end;
         at.increment(error))
        names.push_back(at->path().filename());
    // Directories come in no particular order; sorting makes the results repeatable.
    std::sort(names.begin(), names.end());
    return names;
}

std::string named_file(const std::string& folder, const std::string& name) {
    // The exact name wins. Otherwise the first in sorted order that differs just in case is taken,
    // and failing that the name as given, which suits a new file.
    if (!file_exists(folder + name))
        for (const std::string& other : names_in(folder.empty() ? "." : folder))
            if (equal_ignoring_case(as_utf8(other), name)) return folder + other;
    return folder + name;
}

std::optional<std::string> read_whole(const std::string& path, size_t limit) {
    if (!file_exists(path)) return std::nullopt;
    std::ifstream file(path, std::ios::binary);
    if (!file) return std::nullopt;
    std::string bytes;
    char part[65536];
    // Read to the end rather than trusting the size: a file may grow.
    while (file.read(part, sizeof part) || file.gcount() > 0) {
        // The last part is usually short: read fails there, but gcount still tells what arrived.
        bytes.append(part, static_cast<size_t>(file.gcount()));
        // Exactly `limit` bytes still pass; one more gives none rather than a cut text.
        if (bytes.size() > limit) return std::nullopt;
    }
    // The loop ends on a read error as well as at the end of the file.
    if (file.bad()) return std::nullopt;
    return bytes;
}

std::optional<std::string> read_text(const std::string& path, size_t limit) {
    const auto bytes = read_whole(path, limit);
    return bytes ? std::optional(plain_text(*bytes)) : std::nullopt;
}

std::string folder_of(std::string_view path) {
    const size_t slash = path.rfind('/');
    // "a/b.txt" gives "a/", and "b.txt" gives an empty string.
    return slash == std::string_view::npos ? std::string() : std::string(path.substr(0, slash + 1));
}

std::string file_name_of(std::string_view path) {
    return std::string(path.substr(folder_of(path).size()));
}

std::string numbered_name(const std::string& name, int number) {
    constexpr size_t longest = 250;  // of 255: the file's companions have longer names
    const std::filesystem::path whole(name);
    const std::string end = '-' + std::to_string(number) + whole.extension().native();
    const std::string stem = whole.stem();
    // "game.txt" with 2 becomes "game-2.txt": the end takes 6 bytes, so the stem may have 244. The
    // min keeps the unsigned subtraction from wrapping when an extension is very long.
    return std::string(cut_at_character(stem, longest - std::min(longest, end.size()))) + end;
}
