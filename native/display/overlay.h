// Keyboard overlays: a card with cut-outs that lies over the keyboard, with legends for a program
// or module. A card is a small XML file with one element a legend; a library lists cards.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "face/layout.h"

constexpr size_t overlay_most_bytes = 8 << 20;

struct KeyboardOverlay {
    enum class Place { above, on, front };  // the key's own legend gives way to one "on" the key
    struct Legend {
        int code = 0;  // of the key
        std::string text;
        Place place = Place::above;
        std::optional<uint32_t> colour;  // none: one that suits the place
    };
    uint32_t card = 0;  // its colour
    std::vector<Legend> legends;
};

// None with the reason, in words for the user.
std::optional<KeyboardOverlay> qd_overlay_read(std::string_view bytes, std::string& error);

// Whether there is a font for every legend on that face.
bool qd_overlay_fonts_cover(const KeyboardOverlay& overlay, const qd_face& face,
                            std::string& message);

// Lays the card over the keys. False for a face that has none of its keys.
bool qd_overlay_apply(const KeyboardOverlay& overlay, const qd_face& face, qd_face_layout& layout);

struct OverlayLibrary {
    struct Entry {
        std::string name;
        std::string group;  // of its menu, or empty
        std::string file;   // within the library's folder
        std::vector<std::string> models;
        bool fits(std::string_view model) const;
    };
    std::string folder;
    std::vector<Entry> entries;
    std::vector<std::string> groups;  // in the order in which they first appear
};

std::optional<OverlayLibrary> qd_overlay_library_read(const std::string& path, std::string& error);
// The card of an entry, read from its file.
std::optional<KeyboardOverlay> qd_overlay_load(const OverlayLibrary& library, size_t index,
                                               std::string& error);
