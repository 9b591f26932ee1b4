/*
 * Opens fonts from bytes or files, and shares them through one cache for the whole program. Bytes
 * are found again by hash and then by full comparison, files by path, time of change and size. A
 * file that is new or changed is read and passed to open_font, so equal files under different
 * paths share a font. One mutex guards both maps, and open_font takes it itself, so it must not be
 * held when calling it. The functions at the end test and measure text with an opened font.
 */
#include "paint/font.h"

#include <filesystem>
#include <map>
#include <mutex>

#include "base/files.h"
#include "paint/glyphs.h"

namespace {

constexpr size_t largest_font = 4 * 1024 * 1024;

// A failed opening is kept too, with a null font and its fault, so a bad file is not read again
// until it changes.
struct FontFile {
    std::filesystem::file_time_type changed;
    uintmax_t size = 0;
    FontRef font;
    FontFault fault = FontFault::none;
};

// Fonts stay open while someone uses them; those read from files, for as long as the program runs.
struct Cache {
    std::mutex lock;
    // Different bytes can have the same hash, so one key may hold several fonts.
    std::unordered_multimap<size_t, std::weak_ptr<const Font>> by_content;
    std::map<std::string, FontFile> by_path;
};
Cache& cache() {
    static Cache only;
    return only;
}

}  // namespace

FontRef open_font(std::string bytes, FontFault* fault) {
    FontFault ignored;
    FontFault& found = fault ? *fault : ignored;
    found = FontFault::none;
    size_t hash = std::hash<std::string_view>()(bytes);
    Cache& fonts = cache();
    std::lock_guard hold(fonts.lock);
    auto [begin, end] = fonts.by_content.equal_range(hash);
    for (auto it = begin; it != end;) {
        FontRef font = it->second.lock();
        // Only the comparison of all bytes settles that it is the same font.
        if (font && font->bytes() == bytes) return font;
        // Entries whose font is gone are cleared on the way past.
        it = font ? std::next(it) : fonts.by_content.erase(it);
    }
    // Opened with the lock held, so that two threads with the same bytes end up with one font.
    FontRef font = Font::open(std::move(bytes), found);
    if (font) fonts.by_content.emplace(hash, font);
    return font;
}

FontRef open_font_file(const std::string& path, FontFault* fault) {
    FontFault ignored;
    FontFault& found = fault ? *fault : ignored;
    // Stands for the early returns below, where the file cannot be read.
    found = FontFault::not_a_font;
    std::error_code trouble;
    auto changed = std::filesystem::last_write_time(path, trouble);
    if (trouble) return nullptr;
    uintmax_t size = std::filesystem::file_size(path, trouble);
    if (trouble) return nullptr;
    Cache& fonts = cache();
    {
        std::lock_guard hold(fonts.lock);
        auto known = fonts.by_path.find(path);
        if (known != fonts.by_path.end() && known->second.changed == changed &&
            known->second.size == size) {
            found = known->second.fault;
            return known->second.font;
        }
    }
    auto bytes = read_whole(path, largest_font);
    if (!bytes) return nullptr;
    FontRef font = open_font(std::move(*bytes), &found);
    std::lock_guard hold(fonts.lock);
    fonts.by_path[path] = {changed, size, font, found};
    return font;
}

bool font_has_text(const Font& font, std::string_view text) {
    while (!text.empty()) {
        char32_t character = take_character(text);
        // Bytes that are not UTF-8 fail here, and so does U+FFFD itself, which has the same value.
        // An empty text passes.
        if (character == not_a_character || !font.glyph(character).sound) return false;
    }
    return true;
}

double qd_raster_text_width(const FontRef& font, std::string_view text, double size) {
    return font ? font->place(text, nullptr) * size : -1;
}
