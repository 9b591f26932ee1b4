// Reading overlay cards and their library.
#include <algorithm>

#include "base/files.h"
#include "base/text.h"
#include "base/words.h"
#include "base/xml.h"
#include "display/overlay.h"

namespace {

constexpr uint32_t default_card = 0xFF2A3A4A;
constexpr size_t longest_text = 40;
constexpr xml_limits limits{overlay_most_bytes, 4096, 3, 8};

// A missing attribute and an empty one look alike here. Where the difference matters, as with
// colours, the callers use find themselves.
std::string attribute(const xml_element& element, std::string_view name) {
    const std::string* value = element.find(name);
    return value ? *value : std::string();
}

std::optional<uint32_t> read_colour(const std::string& text) {
    // Exactly "#" and six digits. Signs are refused beforehand because parse_integer reads signed
    // numbers, and "#-12345" has the right length too. "#ffcc00" becomes the opaque 0xFFFFCC00.
    if (text.size() != 7 || text[0] != '#' || text.find_first_of("+-", 1) != std::string::npos)
        return std::nullopt;
    const auto value = parse_integer(std::string_view(text).substr(1), 16);
    if (!value) return std::nullopt;
    return 0xFF000000 | static_cast<uint32_t>(*value);
}

bool read_legend(const xml_element& element, KeyboardOverlay::Legend& legend, std::string& error) {
    // The code is read first, since the messages of refuse name the key by it.
    const auto code = parse_integer(attribute(element, "code"), 10);
    if (!code || *code < -255 || *code > 255) {
        error = "A key of the overlay has no code between -255 and 255.";
        return false;
    }
    legend.code = static_cast<int>(*code);
    const auto refuse = [&](const char* reason) {
        error = format_text("Key %d of the overlay: %s", legend.code, reason);
        return false;
    };
    legend.text = attribute(element, "text");
    // Counts bytes, not characters, so a text with signs outside ASCII may have fewer than 40 of
    // them.
    if (legend.text.empty() || legend.text.size() > longest_text)
        return refuse("its text must have 1 to 40 bytes.");
    // Without a place the legend stays above the key, the default of Legend; any unknown word is
    // an error.
    const std::string place = attribute(element, "place");
    if (place == "on")
        legend.place = KeyboardOverlay::Place::on;
    else if (place == "front")
        legend.place = KeyboardOverlay::Place::front;
    else if (!place.empty() && place != "above")
        return refuse("its place is \"above\", \"on\" or \"front\".");
    // Looked up directly, so that an absent colour leaves the choice to add_legend while an empty
    // one is refused.
    if (const std::string* colour = element.find("colour")) {
        legend.colour = read_colour(*colour);
        if (!legend.colour) return refuse("its colour is written like #ffcc00.");
    }
    return true;
}

// Stays within the library's folder whatever the file says.
bool is_clean_path(const std::string& path) {
    if (path.empty() || path.size() > 240 || path.front() == '/' || path.back() == '/')
        return false;
    // Backslashes and colons would make separators or drive names on Windows; control characters
    // are refused as well.
    if (std::any_of(path.begin(), path.end(), [](char c) {
            return c == '\\' || c == ':' || static_cast<unsigned char>(c) < ' ' || c == 127;
        }))
        return false;
    // Checks each part between slashes: "a/b.xml" passes, while "a//b.xml", "./b.xml" and
    // "a/../b.xml" do not. At the last part end is the size, so start goes past it and the loop
    // ends.
    for (size_t start = 0; start <= path.size();) {
        const size_t end = std::min(path.find('/', start), path.size());
        const std::string part = path.substr(start, end - start);
        if (part.empty() || part == "." || part == "..") return false;
        start = end + 1;
    }
    return true;
}

}  // namespace

std::optional<KeyboardOverlay> qd_overlay_read(std::string_view bytes, std::string& error) {
    const auto root = read_xml(bytes, error, limits);
    if (!root) {
        // read_xml has put its reason into error; it is kept behind the general sentence.
        error = "The overlay cannot be read. " + error;
        return std::nullopt;
    }
    if (root->name != "overlay") {
        error = "This file is not a keyboard overlay.";
        return std::nullopt;
    }
    KeyboardOverlay overlay;
    overlay.card = default_card;
    if (const std::string* card = root->find("card")) {
        const auto colour = read_colour(*card);
        if (!colour) {
            error = "The colour of the overlay's card is written like #2a3a4a.";
            return std::nullopt;
        }
        overlay.card = *colour;
    }
    // Each legend is created in the list and then filled in. One bad key rejects the whole
    // overlay, while elements with other names are passed over.
    for (const xml_element& element : root->children)
        if (element.name == "key" && !read_legend(element, overlay.legends.emplace_back(), error))
            return std::nullopt;
    if (overlay.legends.empty()) {
        error = "The overlay has no legends.";
        return std::nullopt;
    }
    return overlay;
}

bool OverlayLibrary::Entry::fits(std::string_view model) const {
    // An entry that lists no models fits none.
    return std::any_of(models.begin(), models.end(),
                       [&](const std::string& one) { return equal_ignoring_case(one, model); });
}

std::optional<OverlayLibrary> qd_overlay_library_read(const std::string& path, std::string& error) {
    const auto bytes = read_whole(path, overlay_most_bytes);
    if (!bytes) {
        error = "The overlay library cannot be read.";
        return std::nullopt;
    }
    std::string reason;
    const auto root = read_xml(*bytes, reason, limits);
    // A wrong root counts as a failure through reason, so both cases share the message below.
    if (root && root->name != "overlays") reason = "It does not begin with \"overlays\".";
    if (!root || !reason.empty()) {
        error = "The overlay library cannot be read. " + reason;
        return std::nullopt;
    }
    OverlayLibrary library{folder_of(path), {}, {}};
    for (const xml_element& element : root->children) {
        if (element.name != "overlay") continue;
        const std::string models = attribute(element, "models");
        OverlayLibrary::Entry entry{attribute(element, "name"),
                                    attribute(element, "group"),
                                    attribute(element, "file"),
                                    {}};
        for (const auto model : words(models, " ,\t\n")) entry.models.emplace_back(model);
        // One bad entry rejects the whole library, so each entry that is handed out has a name and
        // a checked path.
        if (entry.name.empty() || !is_clean_path(entry.file)) {
            error =
                "The overlay library has an entry without a name, or with a file outside of its "
                "folder: " +
                printable(entry.name.empty() ? entry.file : entry.name);
            return std::nullopt;
        }
        // A linear search instead of a sorted set keeps the groups in order of appearance. Entries
        // without a group add none.
        auto& groups = library.groups;
        if (!entry.group.empty() &&
            std::find(groups.begin(), groups.end(), entry.group) == groups.end())
            groups.push_back(entry.group);
        library.entries.push_back(std::move(entry));
    }
    return library;
}

std::optional<KeyboardOverlay> qd_overlay_load(const OverlayLibrary& library, size_t index,
                                               std::string& error) {
    if (index >= library.entries.size()) {
        error = "There is no such overlay.";
        return std::nullopt;
    }
    const std::string& file = library.entries[index].file;
    // Folder and file are joined as they stand, so a folder that is not empty has to end with its
    // separator.
    const auto bytes = read_whole(library.folder + file, overlay_most_bytes);
    // Holds for a file that could not be read; otherwise qd_overlay_read replaces it with its own
    // reason when it fails.
    std::string reason = "The file cannot be read.";
    auto overlay = bytes ? qd_overlay_read(*bytes, reason) : std::nullopt;
    // Names the file, as the user picked an entry by its name. On success error is left as it was.
    if (!overlay) error = file + ": " + reason;
    return overlay;
}
