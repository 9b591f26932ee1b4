// Files that the HP-75 can take, from a LIF image, a file of its own or a BASIC listing.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "hp75/lif.h"

struct hp75_file {
    std::string name;  // up to eight characters
    char kind = 0;     // 'B' BASIC, 'T' text ...; 0: a BASIC listing
    size_t size = 0;   // in bytes; of a listing, its program lines
    uint16_t lif_type = 0;
    lif_date date{};
    std::array<uint8_t, 6> volume{0x80, 0x01};
    std::vector<uint8_t> data{};       // as it lies in a LIF volume
    std::vector<std::string> lines{};  // of a listing
    bool loadable = false;
    std::string remark{};  // why not, or what else there is to say
};

struct hp75_file_set {
    std::string source;  // what the file on the computer is
    std::vector<hp75_file> files;
};

// None with the reason, in words for the user.
std::optional<hp75_file_set> hp75_read_files(const std::string& path, std::string& error);

std::string hp75_kind_name(const hp75_file&);  // "-" for another calculator's

// An image with these files for the loop's loader. What went wrong, if anything.
std::string hp75_write_loader(const std::string& path, const std::vector<hp75_file>& files);
