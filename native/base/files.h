// Files and paths.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

bool file_exists(const std::string& path);
bool dir_exists(const std::string& path);
// Without links on the way, as its owner knows the file; the path itself when there is none.
std::string real_path(const std::string& path);
// There is nothing of that name, or a regular file: no device or pipe, which nobody may ever read.
bool may_write_file(const std::string& path);
// What lies in a folder, by name and in order. Nothing when it cannot be read.
std::vector<std::string> names_in(const std::string& folder);
// The path of what another file of the folder calls by that name. It may have been written on
// Windows, where capitals make no difference and other bytes stand for "ü".
std::string named_file(const std::string& folder, const std::string& name);

// The whole file, or nothing when it cannot be read, is no regular file, or holds more than `limit`
// bytes.
std::optional<std::string> read_whole(const std::string& path, size_t limit);
// The same of a text, whatever editor saved it (plain_text). It may still hold bytes of 0.
std::optional<std::string> read_text(const std::string& path, size_t limit);

// Everything up to and including the last "/", empty without one.
std::string folder_of(std::string_view path);
// What follows the last "/".
std::string file_name_of(std::string_view path);
// "name-2.mod" for "name.mod", in the length that file names may have.
std::string numbered_name(const std::string& name, int number);
