// Files that are put beside another one without ever taking the place of what is there.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class PublishedFiles {
public:
    explicit PublishedFiles(std::string in) : folder(std::move(in)) {}
    // Takes away what was written, unless it was kept.
    ~PublishedFiles();
    PublishedFiles(const PublishedFiles&) = delete;
    PublishedFiles& operator=(const PublishedFiles&) = delete;

    // True also when the same file is there already.
    bool publish(const std::string& name, std::string_view bytes);
    void keep() { written.clear(); }

private:
    std::string folder;  // with a "/" at its end, or empty
    std::vector<std::string> written;
};
