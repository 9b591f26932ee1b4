// PNG files: pictures of skins in, pictures of the face and the paper out.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "paint/picture.h"

constexpr int png_max_side = 4096;

struct PngSize {
    int width = 0;
    int height = 0;
};

// From the first 33 bytes: signature and header. None when they are unsound or a side is 0 or
// above png_max_side.
std::optional<PngSize> png_inspect(std::string_view bytes);

// Straight colour. None for anything but a whole, sound picture within png_max_side.
std::optional<Picture> png_decode(std::string_view bytes);

// Empty when the picture cannot be written.
std::string png_encode(const PictureView& picture);
