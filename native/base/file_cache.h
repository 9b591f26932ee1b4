// What was read from files, until they change.
#pragma once

#include <filesystem>
#include <map>
#include <optional>
#include <string>

template <class Content>
class FileCache {
public:
    explicit FileCache(std::optional<Content> (*reader)(const std::string& path)) : read(reader) {}

    // None when the file is gone or cannot be read; it is looked at anew every time then.
    std::optional<Content> get(const std::string& path) {
        std::error_code gone;
        const auto size = std::filesystem::file_size(path, gone);
        const auto written =
            gone ? decltype(Entry::written)() : std::filesystem::last_write_time(path, gone);
        if (const auto known = entries.find(path); known != entries.end()) {
            const Entry& entry = known->second;
            if (!gone && entry.size == size && entry.written == written) return entry.content;
            entries.erase(known);
        }
        auto content = gone ? std::nullopt : read(path);
        if (content) entries.emplace(path, Entry{size, written, *content});
        return content;
    }

private:
    struct Entry {
        uintmax_t size;
        std::filesystem::file_time_type written;
        Content content;
    };
    std::optional<Content> (*read)(const std::string&);
    std::map<std::string, Entry> entries;
};
