// LIF volumes, the discs of HP-IL, as they lie in image files: records of 256 bytes, a header, a
// directory, and files that each lie in one piece.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct hp75_date;

constexpr size_t lif_record = 256;
constexpr uint32_t lif_most_records = 65536;

using lif_date = std::array<uint8_t, 6>;  // two digits a byte: year to second

struct lif_geometry {
    uint32_t tracks = 0, surfaces = 0, sectors = 0;  // tracks a surface, sectors a track
};

struct lif_medium {
    const char* name;
    uint32_t records;
    lif_geometry geometry;
};
// Those that new images are offered for.
constexpr std::array<lif_medium, 7> lif_media{{
    {"Cassette, 128 KB (HP 82161A)", 512, {2, 1, 256}},
    {"Disc, 616 KB (HP 9114)", 2464, {77, 2, 16}},
    {"Disc, 640 KB", 2560, {80, 2, 16}},
    {"Disc, 2 MB", 8000, {125, 1, 64}},
    {"Disc, 4 MB", 16000, {125, 2, 64}},
    {"Disc, 8 MB", 32000, {125, 4, 64}},
    {"Disc, 16 MB", 64000, {125, 8, 64}},
}};
lif_geometry lif_geometry_of(uint32_t records);

struct lif_file {
    std::string name;  // up to ten characters
    uint16_t type = 0;
    uint32_t first = 0, records = 0;
    lif_date date{};
    std::array<uint8_t, 6> volume{0x80, 0x01};  // and a field of the type's own
};

class lif_volume {
public:
    // An image of whole records. None with the reason when it is no sound volume; a blank medium
    // has no reason.
    static std::optional<lif_volume> read(std::vector<uint8_t> image, std::string& error);
    static lif_volume create(uint32_t records, uint32_t directory_records, std::string_view label,
                             const lif_date& date);

    const std::string& label() const { return label_; }  // without blanks at its end
    uint32_t records() const { return records_; }        // of the medium
    std::vector<lif_file> files() const;
    std::span<const uint8_t> content(const lif_file&) const;  // whole records
    // What is wrong, if anything.
    std::string add(lif_file file, std::span<const uint8_t> content);

    const std::vector<uint8_t>& image() const { return image_; }

private:
    std::string check();
    std::span<const uint8_t> entry(uint32_t index) const;

    std::vector<uint8_t> image_;
    std::string label_;
    uint32_t records_ = 0;
    uint32_t directory_ = 0, directory_records_ = 0;
    std::vector<bool> used_;  // by record
};

std::string lif_type_name(uint16_t type);
lif_date lif_date_of(const hp75_date&);

// A new, empty volume as a file that holds no more than it has to. What is wrong, if anything.
std::string lif_new_image(const std::string& path, size_t medium);
// What the file holds as a disc, or why a drive cannot use it.
struct lif_description {
    bool usable = false;
    std::string text;
};
lif_description lif_describe(const std::string& path);
