/*
 * Reads the picture files of a skin and works out which part of a picture is shown. Inspecting and
 * loading share one path: the name is checked, the file in the skin's folder is opened and its
 * size tested. Then either its first 33 bytes go to png_inspect() or the whole file goes to
 * png_decode(). A failure returns nothing and puts the reason into message, which stays untouched
 * on success.
 */
#include "face/skin_pictures.h"

#include <algorithm>
#include <fstream>

#include "base/files.h"
#include "base/text.h"

namespace {
constexpr size_t longest_name = 240, longest_path = 4095;
// 33 bytes cover a PNG's signature (8) and its complete IHDR chunk (25), which holds the
// dimensions.
constexpr size_t header_bytes = 33, largest_file = 8 << 20;

const char* name_fault(const std::string& skin_path, const std::string& name) {
    if (name.empty() || name.size() > longest_name || name == "." || name == "..")
        return "Skin image must have a plain filename.";
    const auto forbidden = [](char c) {
        // Where char is signed, the non-ASCII bytes of a UTF-8 name are negative; c >= 0 keeps
        // them from counting as control characters.
        return (c >= 0 && c < ' ') || c == '/' || c == ':' || c == '\\' || c == 127;
    };
    if (std::any_of(name.begin(), name.end(), forbidden))
        return "Skin image paths and control characters are not allowed.";
    return folder_of(skin_path).size() + name.size() > longest_path ? "Skin image path is too long."
                                                                    : nullptr;
}

// A skin names many pictures.
std::string about(const std::string& name, const char* fault) {
    return (name.empty() ? "" : printable(name) + ": ") + fault;
}

std::optional<std::string> read_picture(const std::string& skin_path, const std::string& name,
                                        size_t bytes, std::string& message) {
    if (const char* fault = name_fault(skin_path, name)) {
        message = about(name, fault);
        return std::nullopt;
    }
    const std::string path = named_file(folder_of(skin_path), name);
    std::ifstream file;
    if (file_exists(path)) file.open(path, std::ios::binary | std::ios::ate);
    // A file that exists but cannot be opened is reported as missing too.
    if (!file.is_open()) {
        message = about(name, "A referenced skin image is missing.");
        return std::nullopt;
    }
    const std::streamoff size = file.tellg();
    // tellg() gives -1 on failure, which max() raises to 0 before the cast could make it huge. A
    // file of 5000 bytes gets a buffer of 33 for inspecting and of 5000 for loading.
    std::string start(std::min(bytes, static_cast<size_t>(std::max<std::streamoff>(size, 0))), 0);
    file.seekg(0);
    if (size < std::streamoff{header_bytes} || size > std::streamoff{largest_file} ||
        !file.read(start.data(), static_cast<std::streamsize>(start.size()))) {
        message = about(name, "Skin image is unreadable or exceeds 8 MiB.");
        return std::nullopt;
    }
    return start;
}
}  // namespace

std::optional<PngSize> inspect_skin_picture(const std::string& skin_path, const std::string& name,
                                            std::string& message) {
    const auto start = read_picture(skin_path, name, header_bytes, message);
    if (!start) return std::nullopt;
    const auto size = png_inspect(*start);
    if (!size) message = about(name, "Invalid PNG header or image dimensions exceed 4096.");
    return size;
}

std::optional<Picture> load_skin_picture(const std::string& skin_path, const std::string& name,
                                         std::string& message) {
    const auto bytes = read_picture(skin_path, name, largest_file, message);
    if (!bytes) return std::nullopt;
    auto picture = png_decode(*bytes);
    if (!picture) message = about(name, "The skin image is damaged.");
    return picture;
}

bool draws_segments(const kml_t& kml) {
    return std::ranges::any_of(kml.segments, [](const auto& segment) {
        return segment && segment->kind != kml_segment_kind::scaled;
    });
}

PngSize skin_canvas_size(const kml_t& kml, const PngSize& picture) {
    const bool at_corner = kml.background_offset.value_or(kml_xy_t{}) == kml_xy_t{};
    const kml_wh_t part = kml.background_size.value_or(kml_wh_t{});
    // A part that is empty, away from the corner or larger than the picture leaves the whole
    // picture as the canvas. With hardware named, a part of 400 by 600 at the corner of an 800 by
    // 600 picture gives 400 by 600.
    if (kml.hardware.empty() || !at_corner || part.w <= 0 || part.h <= 0 ||
        part.w > picture.width || part.h > picture.height)
        return picture;
    return {part.w, part.h};
}
