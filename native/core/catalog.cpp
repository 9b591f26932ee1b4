/*
 * Turns a folder of calculators into a sorted list of entries, and explains which of its folders
 * gave none. A scan derives possible file names from each folder's name, takes the first that has
 * both skin and definition, and has the skin checked. The results of those checks lie in the
 * settings under the skin's path, together with the stamp of its folder, so scans and fault
 * reports share them. Faults are worked out against the entries of an earlier scan, which must
 * therefore come first.
 */
#include "core/catalog.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <set>
#include <sstream>
#include <tuple>

#include "base/files.h"
#include "base/log.h"
#include "base/text.h"
#include "base/words.h"
#include "core/settings.h"
#include "engine/sim.h"

namespace fs = std::filesystem;

namespace {
// Both the test of a name and the search keep to this length.
constexpr size_t longest_name = 63;
constexpr size_t variant_list_limit = 64 << 10;

// The names that the files in a folder may have: its own, or that without what follows a "-".
// Landscape and portrait folders belong to a calculator that has an entry of its own.
std::vector<std::string> stems(const std::string& folder) {
    // The rest is all that follows the dash, not just the next word: "41cx-blue-landscape" gives
    // itself and "41cx", but not "41cx-blue". A dash in front is left alone, as it would give an
    // empty name.
    std::vector<std::string> names{folder};
    for (size_t dash = folder.rfind('-'); dash != std::string::npos && dash > 0;
         dash = folder.rfind('-', dash - 1)) {
        const std::string_view rest = std::string_view(folder).substr(dash + 1);
        if (rest != "landscape" && rest != "portrait") names.push_back(folder.substr(0, dash));
    }
    return names;
}

// The longest name with both files decides: if its skin is refused, no shorter one is tried. For
// the stem "41cx", the folder "41cx-adaptive" is adaptive, and "41cx-blue" a variant called "blue"
// unless the skin has a label.
std::optional<CatalogEntry> read_entry(const std::string& parent, const std::string& folder) {
    for (const auto& stem : stems(folder)) {
        const std::string base = fs::path(parent) / folder / stem;
        if (!file_exists(base + ".kml") || !file_exists(base + ".qcf")) continue;
        const auto info = checked_skin(base + ".kml", stem, folder_stamp(folder_of(base)));
        if (!info) return std::nullopt;
        CatalogEntry entry;
        entry.name = stem;
        entry.title = info->title;
        entry.folder = folder;
        entry.skin = base + ".kml";
        entry.definition = base + ".qcf";
        entry.turns = info->has_two_faces;
        entry.orientation = info->orientation;
        if (folder != stem) {
            const bool adaptive = folder == stem + "-adaptive";
            entry.kind = adaptive ? CatalogEntry::Kind::adaptive : CatalogEntry::Kind::variant;
            if (!adaptive)
                entry.variant = info->label.empty() ? folder.substr(stem.size() + 1) : info->label;
        }
        return entry;
    }
    return std::nullopt;
}

// Whether the folder is what a calculator with an entry of its own turns to.
bool is_other_orientation(const std::string& path, const std::string& name,
                          const std::vector<CatalogEntry>& entries) {
    // Besides the name, a sound skin for the entry's model must be inside: "41cx-landscape" needs
    // its own 41cx.kml.
    return std::ranges::any_of(entries, [&](const auto& one) {
        return (name == one.name + "-landscape" || name == one.name + "-portrait") &&
               checked_skin(path + one.name + ".kml", one.name, folder_stamp(path));
    });
}

// Of a folder without an entry; empty when it holds no calculator.
std::string why_missing(const std::string& path, const std::string& name) {
    // The tests go from the general to the particular. A stem with both files is judged by its
    // skin's fault, which is empty when nothing is wrong; a missing partner is reported only when
    // no stem has both.
    std::set<std::string> skins, definitions;
    for (const fs::path file : names_in(path)) {
        if (file.extension() == ".kml") skins.insert(file.stem());
        if (file.extension() == ".qcf") definitions.insert(file.stem());
    }
    if (skins.empty() && definitions.empty()) return {};
    if (!is_model_name(name)) return "The folder's name may have letters, digits, - and _ alone.";
    const auto names = stems(name);
    for (const auto& stem : names) {
        std::string fault;
        if (skins.count(stem) && definitions.count(stem)) {
            if (checked_skin(path + stem + ".kml", stem, folder_stamp(path), &fault) &&
                !file_exists(path + stem + ".qcf"))
                return "Its definition, " + stem + ".qcf, cannot be read.";
            return fault;
        }
    }
    for (const auto& stem : names) {
        if (skins.count(stem)) return "Its definition, " + stem + ".qcf, is missing.";
        if (definitions.count(stem)) return "Its skin, " + stem + ".kml, is missing.";
    }
    // One of the sets has a member here, or the function would have returned at its start.
    const auto& other = skins.empty() ? *definitions.begin() : *skins.begin();
    return "The folder and its files need one name, such as " + other + ".";
}

// Blank lines take no rank and a repeated name keeps its first: "b", "", "a", "b" give b 0 and a
// 1.
std::map<std::string, size_t> variant_ranks(const std::string& folder) {
    std::map<std::string, size_t> ranks;
    std::istringstream lines(
        read_text(folder + "/variants.txt", variant_list_limit).value_or(std::string()));
    for (std::string line; std::getline(lines, line);)
        if (const auto name = trim(line); !name.empty())
            ranks.emplace(std::string(name), ranks.size());
    return ranks;
}
}  // namespace

std::string folder_stamp(const std::string& folder) {
    std::string stamp;
    for (const auto& name : names_in(folder)) {
        const fs::path file = fs::path(folder) / name;
        // With an error code, a file that disappears meanwhile does not throw.
        std::error_code gone;
        const auto size = fs::is_regular_file(file, gone) ? fs::file_size(file, gone) : 0;
        const auto time = fs::last_write_time(file, gone).time_since_epoch().count();
        stamp += format_text("%s %ju %jd\n", name.c_str(), static_cast<uintmax_t>(size),
                             static_cast<intmax_t>(time));
    }
    return stamp;
}

// The skin is read again only when the stamp differs, so a refused one is logged once for each
// state of its folder. An empty stamp tells nothing and never counts as a match.
std::optional<qd_skin_info> checked_skin(const std::string& path, const std::string& model,
                                         const std::string& stamp, std::string* fault) {
    auto& known = settings().checked_skins[path];
    if (known.stamp != stamp || stamp.empty()) {
        std::string message;
        // Replaces the whole record, so that what catalog_faults noted in opens does not outlast
        // the old stamp.
        known = {stamp, qd_skin_preflight(path, message), {}};
        if (known.info && !equal_ignoring_case(known.info->model, model)) {
            message = "The skin is for another model, \"" + printable(known.info->model) + "\".";
            known.info.reset();
        }
        if (!known.info) warning("%s: %s\n", path.c_str(), message.c_str());
        known.fault = message;
    }
    if (fault) *fault = known.fault;
    return known.info;
}

std::vector<CatalogFault> catalog_faults(const std::string& folder,
                                         const std::vector<CatalogEntry>& entries) {
    std::vector<CatalogFault> faults;
    for (const auto& name : names_in(folder)) {
        const std::string path = (fs::path(folder) / name).string() + "/";
        std::string reason;
        const auto entry = std::find_if(entries.begin(), entries.end(), [&](const auto& one) {
            return one.pack.empty() && one.folder == name;
        });
        if (entry != entries.end()) {
            bool& opens = settings().checked_skins[entry->skin].opens;
            // Trying a definition is the costly part, so a success is remembered with the skin's
            // record. A failure is tried again at each call, which also supplies the reason anew.
            opens = opens || sim_init(entry->definition, {}, reason);
            if (!opens) reason = file_name_of(entry->definition) + ": " + reason;
        } else if (!is_other_orientation(path, name, entries)) {
            reason = why_missing(path, name);
        }
        if (reason.empty()) continue;
        // The folder is named beside it.
        for (const std::string& start : {path, real_path(path) + "/"})
            for (size_t at; (at = reason.find(start)) != std::string::npos;)
                reason.erase(at, start.size());
        faults.push_back({name, reason.substr(0, reason.find('\n'))});
    }
    return faults;
}

// Skins without a pack come before those with one, since an empty string sorts first. The order of
// the kinds is that of their declaration, so changing the enum changes the list.
void catalog_sort(std::vector<CatalogEntry>& entries) {
    const auto order = [](const CatalogEntry& entry) {
        return std::tuple(std::string_view(entry.name), std::string_view(entry.pack), entry.kind,
                          entry.rank);
    };
    std::stable_sort(entries.begin(), entries.end(),
                     [&](const auto& a, const auto& b) { return order(a) < order(b); });
}

std::vector<CatalogEntry> catalog_scan(const std::string& folder) {
    const auto ranks = variant_ranks(folder);
    std::vector<CatalogEntry> entries;
    for (const auto& name : names_in(folder)) {
        if (!is_model_name(name) || !dir_exists(fs::path(folder) / name)) continue;
        if (entries.size() == most_catalog_entries) break;
        if (auto entry = read_entry(folder, name)) {
            const auto rank = ranks.find(name);
            // Folders that the list does not name share the rank after its last, and so follow the
            // listed ones of their kind.
            entry->rank = rank == ranks.end() ? ranks.size() : rank->second;
            entries.push_back(std::move(*entry));
        }
    }
    catalog_sort(entries);
    return entries;
}

// All model names are compared before any folder name, and the name as given before it loses its
// "hp". "hp-41cx" is then sought as "41cx"; "hp-" leaves nothing and finds none.
const CatalogEntry* catalog_find(const std::vector<CatalogEntry>& entries, std::string_view name) {
    name = name.substr(0, longest_name);
    if (name.empty()) return nullptr;
    for (const auto field : {&CatalogEntry::name, &CatalogEntry::folder})
        for (const auto& entry : entries)
            if (equal_ignoring_case(entry.*field, name)) return &entry;
    if (name.size() > 2 && equal_ignoring_case(name.substr(0, 2), "hp")) {
        name.remove_prefix(name[2] == '-' || name[2] == '_' ? 3 : 2);
        return catalog_find(entries, name);
    }
    return nullptr;
}

std::string catalog_title(const std::string& title, const std::string& model) {
    const std::string& text = title.empty() ? model : title;
    const bool number = !text.empty() && is_digit(text[0]);
    return number ? "HP-" + text : text;
}

// With neither dots nor slashes allowed, a name cannot point outside the folder it is joined to.
bool is_model_name(std::string_view name) {
    return !name.empty() && name.size() <= longest_name &&
           std::all_of(name.begin(), name.end(), [](char c) {
               return is_digit(c) || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '-' ||
                      c == '_';
           });
}

bool qd_same_path(const std::string& a, const std::string& b) {
    return real_path(a) == real_path(b);
}
