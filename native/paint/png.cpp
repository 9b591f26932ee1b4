/*
 * Turns PNG bytes in memory into pixels and back through libpng. For decoding, png_inspect checks
 * the header and chunks_fit the chunk lengths before libpng sees anything; read_picture then
 * writes straight into the rows of a Picture made to the inspected size. Encoding runs the other
 * way, from the rows into a string. libpng reports errors by jumping back to the setjmp in
 * read_picture or write_picture, so the buffers and libpng's structures belong to their callers,
 * which release them either way.
 */
#include "paint/png.h"

#include <png.h>
#include <zlib.h>

#include <algorithm>
#include <csetjmp>
#include <cstring>

namespace {

constexpr std::string_view signature("\x89PNG\r\n\x1a\n", 8);
constexpr size_t header_end = 33;  // signature, and the header chunk with its check sum

// The caller makes sure that four bytes are there. The cast keeps bytes above 127 from being
// sign-extended.
uint32_t big_endian(std::string_view bytes, size_t at) {
    uint32_t value = 0;
    for (size_t i = 0; i < 4; ++i) value = value << 8 | static_cast<uint8_t>(bytes[at + i]);
    return value;
}

// By colour type: the allowed bit depths, one bit each.
constexpr uint32_t depths[] = {1 << 1 | 1 << 2 | 1 << 4 | 1 << 8 | 1 << 16,
                               0,
                               1 << 8 | 1 << 16,
                               1 << 1 | 1 << 2 | 1 << 4 | 1 << 8,
                               1 << 8 | 1 << 16,
                               0,
                               1 << 8 | 1 << 16};

// libpng makes room for what a chunk claims to hold before it reads it.
bool chunks_fit(std::string_view bytes) {
    constexpr size_t around = 12;  // length, type and check sum
    // Needs at least the eight signature bytes, which png_inspect has checked for.
    for (bytes.remove_prefix(signature.size()); !bytes.empty();) {
        // The size is tested first so that the subtraction cannot wrap; adding to the claimed
        // length instead could overflow.
        if (bytes.size() < around || big_endian(bytes, 0) > bytes.size() - around) return false;
        if (bytes.substr(4, 4) == "IEND") return true;
        // A header chunk of 13 bytes takes 12 + 13 = 25, which after the signature leads to offset
        // 33.
        bytes.remove_prefix(around + big_endian(bytes, 0));
    }
    return false;
}

// Passed as the warning handler, so warnings are dropped. Errors keep libpng's default handler,
// which ends in the jump.
void quiet(png_structp, png_const_charp) {}

// libpng leaves a function with a jump over it. Between here and there, nothing owns anything.
struct Reader {
    std::string_view bytes;
    png_structp png = nullptr;
    png_infop info = nullptr;
};

void take(png_structp png, png_bytep out, size_t count) {
    auto& reader = *static_cast<Reader*>(png_get_io_ptr(png));
    // png_error does not return, so the copy never reads past the end.
    if (count > reader.bytes.size()) png_error(png, "");
    std::memcpy(out, reader.bytes.data(), count);
    reader.bytes.remove_prefix(count);
}

bool read_picture(Reader& reader, png_bytep* rows, png_uint_32 width, png_uint_32 height) {
    // Must come before the libpng calls below, as an error in any of them lands here. Locals with
    // destructors must stay out of this function, because the jump would skip them.
    if (setjmp(png_jmpbuf(reader.png))) return false;
    constexpr size_t largest_chunk = 8 << 20;
    png_set_user_limits(reader.png, png_max_side, png_max_side);
    png_set_chunk_malloc_max(reader.png, largest_chunk);
    constexpr png_byte texts[] = "tEXt\0zTXt\0iTXt";
    // Each name takes five bytes with its closing zero; the three kinds of text chunk are
    // discarded.
    png_set_keep_unknown_chunks(reader.png, PNG_HANDLE_CHUNK_NEVER, texts, 3);
    png_set_read_fn(reader.png, &reader, take);
    png_read_info(reader.png, reader.info);
    // The rows were allocated for the inspected size, so any other size must not go on to be read.
    if (png_get_image_width(reader.png, reader.info) != width ||
        png_get_image_height(reader.png, reader.info) != height)
        return false;
    // From here to png_set_bgr, every kind of PNG is brought to four bytes a pixel: blue, green,
    // red, alpha. On a little-endian machine that reads as 0xAARRGGBB. Pictures without
    // transparency get alpha 255.
    png_set_expand(reader.png);
    png_set_strip_16(reader.png);
    png_set_gray_to_rgb(reader.png);
    png_set_add_alpha(reader.png, 0xff, PNG_FILLER_AFTER);
    png_set_bgr(reader.png);
    png_set_interlace_handling(reader.png);
    png_read_update_info(reader.png, reader.info);
    // Last check before libpng writes into the rows, which have room for exactly four bytes a
    // pixel.
    if (png_get_rowbytes(reader.png, reader.info) != size_t{width} * 4) return false;
    png_read_image(reader.png, rows);
    // Reads on to the end chunk, so an error after the pixels also rejects the picture.
    png_read_end(reader.png, nullptr);
    return true;
}

struct Writer {
    std::string* out = nullptr;
    png_structp png = nullptr;
    png_infop info = nullptr;
};

void give(png_structp png, png_bytep bytes, size_t count) {
    static_cast<Writer*>(png_get_io_ptr(png))
        ->out->append(reinterpret_cast<const char*>(bytes), count);
}

bool write_picture(Writer& writer, png_bytep* rows, const PictureView& picture, bool opaque) {
    if (setjmp(png_jmpbuf(writer.png))) return false;
    // The output goes to memory, so the flush callback has nothing to do.
    png_set_write_fn(writer.png, &writer, give, [](png_structp) {});
    png_set_IHDR(writer.png, writer.info, static_cast<png_uint_32>(picture.width),
                 static_cast<png_uint_32>(picture.height), 8,
                 opaque ? PNG_COLOR_TYPE_RGB : PNG_COLOR_TYPE_RGB_ALPHA, PNG_INTERLACE_NONE,
                 PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    png_write_info(writer.png, writer.info);
    png_set_bgr(writer.png);
    // The words in memory still have four bytes; this makes libpng drop the fourth, since an RGB
    // file stores three.
    if (opaque) png_set_filler(writer.png, 0, PNG_FILLER_AFTER);
    png_write_image(writer.png, rows);
    png_write_end(writer.png, nullptr);
    return true;
}

// The pointers lead into the picture's own pixels, which must outlive them and stay in place. The
// const is cast away because libpng takes rows it may write to, as it does when decoding.
std::vector<png_bytep> rows_of(const PictureView& picture) {
    std::vector<png_bytep> rows;
    for (int y = 0; y < picture.height; ++y)
        rows.push_back(reinterpret_cast<png_bytep>(const_cast<uint32_t*>(picture.row(y))));
    return rows;
}

}  // namespace

std::optional<PngSize> png_inspect(std::string_view bytes) {
    if (bytes.size() < header_end || bytes.substr(0, 8) != signature ||
        big_endian(bytes, 8) != 13 || bytes.substr(12, 4) != "IHDR")
        return std::nullopt;
    auto checked = reinterpret_cast<const Bytef*>(bytes.data() + 12);
    // The check sum covers the chunk's type and data, 4 + 13 = 17 bytes from offset 12, and is
    // stored right after them at 29.
    if (crc32(0, checked, 17) != big_endian(bytes, 29)) return std::nullopt;
    uint32_t width = big_endian(bytes, 16), height = big_endian(bytes, 20);
    auto depth = static_cast<uint8_t>(bytes[24]), colour = static_cast<uint8_t>(bytes[25]);
    if (width == 0 || height == 0 || width > png_max_side || height > png_max_side)
        return std::nullopt;
    // The limits on colour and depth come first, as they keep the table index and the shift in
    // range. Colour type 2 with depth 8 passes because bit 8 is set in its entry.
    if (colour > 6 || depth > 16 || !(depths[colour] >> depth & 1) || bytes[26] != 0 ||
        bytes[27] != 0 || static_cast<uint8_t>(bytes[28]) > 1)
        return std::nullopt;
    return PngSize{static_cast<int>(width), static_cast<int>(height)};
}

std::optional<Picture> png_decode(std::string_view bytes) {
    auto size = png_inspect(bytes);
    if (!size || !chunks_fit(bytes)) return std::nullopt;
    Picture picture(size->width, size->height);
    std::vector<png_bytep> rows = rows_of(picture);
    Reader reader{bytes};
    reader.png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, quiet);
    if (reader.png) reader.info = png_create_info_struct(reader.png);
    bool done =
        reader.info && read_picture(reader, rows.data(), static_cast<png_uint_32>(size->width),
                                    static_cast<png_uint_32>(size->height));
    // Also reached when creation failed; libpng accepts a null structure here.
    png_destroy_read_struct(&reader.png, &reader.info, nullptr);
    if (!done) return std::nullopt;
    return picture;
}

std::string png_encode(const PictureView& picture) {
    std::string bytes;
    if (picture.empty()) return bytes;
    std::vector<png_bytep> rows = rows_of(picture);
    // A picture with no transparency at all is written without an alpha channel.
    bool opaque = std::all_of(picture.pixels, picture.row(picture.height),
                              [](uint32_t pixel) { return pixel >> 24 == 255; });
    Writer writer{&bytes};
    writer.png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, quiet);
    if (writer.png) writer.info = png_create_info_struct(writer.png);
    // A failure midway may already have appended bytes, so they are thrown away.
    if (!writer.info || !write_picture(writer, rows.data(), picture, opaque)) bytes.clear();
    png_destroy_write_struct(&writer.png, &writer.info);
    return bytes;
}
