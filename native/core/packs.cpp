/*
 * Finds folders with a manifest.xml and adds their skins to the catalog as variants of calculators
 * that are already in it. read_pack turns a manifest into a Pack or a reason for refusal; add_pack
 * then checks the skins one by one and copies the calculator's entry for each that passes. The
 * report uses the same search and the same reader but does not look at the skins themselves.
 */
#include "core/packs.h"

#include <filesystem>

#include "base/files.h"
#include "base/log.h"
#include "base/text.h"
#include "base/xml.h"
#include "core/catalog.h"

namespace fs = std::filesystem;

namespace {
constexpr size_t longest_text = 63;

struct PackSkin {
    std::string model, variant, file;
};
struct Pack {
    std::string name, kind;
    std::vector<PackSkin> skins;
};

// The name is appended to the pack's folder, so separators, colons and the dot names are refused:
// what is left names an entry directly in that folder.
bool is_plain_file(const std::string& name) {
    return !name.empty() && name != "." && name != ".." &&
           name.find_first_of("/\\:") == std::string::npos;
}

// A missing attribute reads as empty, and a long one is cut instead of refused.
std::string value(const xml_element& element, const char* attribute) {
    const std::string* text = element.find(attribute);
    return text ? std::string(cut_at_character(*text, longest_text)) : std::string();
}

std::string manifest_of(const std::string& folder) {
    return named_file(folder + "/", "manifest.xml");
}

std::optional<Pack> read_pack(const std::string& folder, std::string& error) {
    constexpr xml_limits limits{1 << 20, 1024, 4, 8};
    // The byte limit is given to the read as well, so it applies before any parsing.
    const auto text = read_whole(manifest_of(folder), limits.bytes);
    if (!text) {
        error = "Its manifest cannot be read.";
        return std::nullopt;
    }
    const auto root = read_xml(*text, error, limits);
    if (!root) return std::nullopt;
    Pack pack{value(*root, "name"), value(*root, "kind"), {}};
    if (root->name != "pack" || pack.name.empty()) {
        error = "Its manifest does not name the pack.";
        return std::nullopt;
    }
    for (const xml_element& child : root->children) {
        // Other elements are ignored, but a single bad skin refuses the whole pack.
        if (child.name != "skin") continue;
        const std::string* file = child.find("file");
        // The file name is not cut to longest_text, since a shortened name would mean another
        // file.
        PackSkin skin{value(child, "model"), value(child, "variant"), file ? *file : ""};
        if (!is_model_name(skin.model) || !is_plain_file(skin.file)) {
            error = "Each of its skins needs a model and the name of a file in the pack's folder.";
            return std::nullopt;
        }
        pack.skins.push_back(std::move(skin));
    }
    return pack;
}

std::vector<std::string> folders_in(const std::string& folder) {
    std::vector<std::string> folders;
    for (const auto& name : names_in(folder))
        if (const fs::path path = fs::path(folder) / name; dir_exists(path))
            folders.push_back(path);
    return folders;
}

// A folder is a pack as soon as it has a manifest. One with a broken manifest stays in the list,
// so that the callers can say what is wrong with it.
std::vector<std::string> packs_in(const std::string& folder) {
    auto packs = folders_in(folder);
    std::erase_if(packs, [](const auto& pack) { return !file_exists(manifest_of(pack)); });
    return packs;
}

void add_pack(std::vector<CatalogEntry>& entries, const Pack& pack, const std::string& folder) {
    const std::string stamp = folder_stamp(folder);
    size_t rank = 0;
    for (const PackSkin& skin : pack.skins) {
        if (entries.size() >= most_catalog_entries) return;
        // This points into entries, so it holds only until the push_back below, which may move
        // them. The copy and every use of it come before that.
        const auto* own = catalog_find(entries, skin.model);
        if (!own) continue;
        const std::string path = named_file(folder + "/", skin.file);
        const auto info = checked_skin(path, own->name, stamp);
        if (!info) continue;
        // Whatever is not set below is inherited from the calculator's own entry.
        CatalogEntry entry = *own;
        entry.pack = pack.name;
        entry.pack_kind = pack.kind;
        entry.variant = skin.variant;
        // A made-up name that tells variants apart: calculator "a", pack "b" and variant "c" give
        // "a-pac-b-c", and without a variant "a-pac-b". The real file is in entry.skin.
        entry.folder =
            own->name + "-pac-" + pack.name + (skin.variant.empty() ? "" : "-") + skin.variant;
        entry.skin = path;
        entry.kind = CatalogEntry::Kind::variant;
        // Counts only the skins that were added: if the second of three fails its check, the
        // others get 0 and 1.
        entry.rank = rank++;
        entry.turns = info->has_two_faces;
        entry.orientation = info->orientation;
        entries.push_back(std::move(entry));
    }
}

void report_packs(const std::string& folder, std::string& report) {
    for (const std::string& path : packs_in(folder)) {
        std::string error;
        const auto pack = read_pack(path, error);
        report += "\n" + path + ": ";
        // The number is what the manifest lists, not how many skins passed the checks of add_pack.
        report +=
            pack ? format_text("%s, %zu skins", pack->name.c_str(), pack->skins.size()) : error;
    }
}
}  // namespace

void catalog_add_packs(std::vector<CatalogEntry>& entries, const std::string& folder) {
    for (const std::string& path : packs_in(folder)) {
        std::string error;
        if (const auto pack = read_pack(path, error))
            add_pack(entries, *pack, path);
        else
            warning("%s: %s\n", path.c_str(), error.c_str());
    }
    // Entries were appended at the end, so the order is restored once, after the last pack. A pack
    // that could not be read has only left a warning.
    catalog_sort(entries);
}

std::string catalog_pack_report(const std::string& calculators_folder,
                                const std::string& own_folder) {
    if (calculators_folder.empty()) return {};
    std::string report = "\n\nFaceplate pacs searched beside faceplates in " + calculators_folder +
                         "\n(faceplate-pacs and */faceplate-pacs).";
    std::error_code error;
    // Appending an empty path makes the path end in a slash whether or not it had one. The first
    // parent_path then drops just the slash and the second the last folder, so "/x/faceplates" and
    // "/x/faceplates/" both give "/x".
    const std::string place =
        fs::absolute(calculators_folder / fs::path(""), error).parent_path().parent_path();
    report_packs(place + "/faceplate-pacs", report);
    for (const std::string& folder : folders_in(place))
        report_packs(folder + "/faceplate-pacs", report);
    report_packs(own_folder, report);
    return report;
}
