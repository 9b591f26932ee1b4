// Pixels: 32-bit words 0xAARRGGBB, row by row from the top left.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

struct Picture {
    int width = 0;
    int height = 0;
    std::vector<uint32_t> pixels;

    Picture() = default;
    Picture(int w, int h, uint32_t colour = 0)
        : width(w), height(h), pixels(static_cast<size_t>(w) * static_cast<size_t>(h), colour) {}
    bool empty() const { return pixels.empty(); }
};

// A window onto a drawing, in pixels that someone else owns. Its first pixel shows the point
// (origin_x, origin_y) of the drawing, so that a part painted alone equals that part of the whole.
struct Canvas {
    uint32_t* pixels = nullptr;
    int width = 0;
    int height = 0;
    int origin_x = 0;
    int origin_y = 0;

    Canvas() = default;
    Canvas(uint32_t* first, int w, int h, int x = 0, int y = 0)
        : pixels(first), width(w), height(h), origin_x(x), origin_y(y) {}
    Canvas(Picture& picture, int x = 0, int y = 0)
        : Canvas(picture.pixels.data(), picture.width, picture.height, x, y) {}
    bool empty() const { return !pixels || width <= 0 || height <= 0; }
    uint32_t* row(int y) const { return pixels + static_cast<ptrdiff_t>(y) * width; }
};

// The same to read from.
struct PictureView {
    const uint32_t* pixels = nullptr;
    int width = 0;
    int height = 0;

    PictureView() = default;
    PictureView(const uint32_t* first, int w, int h) : pixels(first), width(w), height(h) {}
    PictureView(const Picture& picture)
        : PictureView(picture.pixels.data(), picture.width, picture.height) {}
    PictureView(const Canvas& canvas) : PictureView(canvas.pixels, canvas.width, canvas.height) {}
    bool empty() const { return !pixels || width <= 0 || height <= 0; }
    const uint32_t* row(int y) const { return pixels + static_cast<ptrdiff_t>(y) * width; }
};

struct PixelBox {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
};

// The smallest box, around everything that is not fully transparent; all zero
// when nothing is.
PixelBox inked_box(const PictureView& picture);

// Partly transparent pixels from premultiplied to straight colour, the form in which pictures
// leave the painter.
void make_straight(const Canvas& canvas);
