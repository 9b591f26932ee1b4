// The PNG files that a skin names. They lie in the skin's own folder.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "face/kml.h"
#include "paint/picture.h"
#include "paint/png.h"

// By the file's name and its first bytes; nothing, with the reason for the user, for a picture that
// must not be read.
std::optional<PngSize> inspect_skin_picture(const std::string& skin_path, const std::string& name,
                                            std::string& message);
std::optional<Picture> load_skin_picture(const std::string& skin_path, const std::string& name,
                                         std::string& message);

// A skin made for a larger picture, which also holds the artwork of pressed keys, shows only the
// part that it calls its background.
PngSize skin_canvas_size(const kml_t& kml, const PngSize& picture);

// The memory that a skin's pictures will need once they are decoded.
struct skin_budget {
    static constexpr uint64_t limit = 64 << 20;
    uint64_t bytes = 0;
    bool add(uint64_t more, std::string& message);
};

// Whether the digits' segments are drawn from outlines. A skin without these has a picture of them.
bool draws_segments(const kml_t& kml);
inline constexpr const char* no_segments =
    "The skin's display has no segments. Add a picture of them, or their outlines.";

// Checks a skin that shows pictures, without decoding any. Nothing when it cannot be shown.
std::optional<PngSize> check_skin_pictures(const std::string& skin_path, const kml_t& kml,
                                           skin_budget& budget, std::string& message);
