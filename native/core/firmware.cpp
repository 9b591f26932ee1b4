/*
 * Derives everything about firmwares from file names: the stem of the open definition file is the
 * current firmware, and the tables here say which others belong to the same calculator. Those
 * whose definition lies in the same folder are offered, and selecting one has the machine set up
 * again from that file. No choice is stored here; the path of the open definition is the only
 * record.
 */
#include "core/firmware.h"

#include <algorithm>
#include <array>

#include "base/files.h"
#include "base/text.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/rebuild.h"
#include "engine/sim.h"

namespace {

struct variant_row {
    std::string_view name;
    std::string_view label;
};
using family = std::array<variant_row, 4>;

// The first row of each family must be the original, because qd_firmware_is_another compares with
// it. Shorter families leave their last rows with empty names, which family_of skips.
constexpr family families[] = {
    {{{"15c", "15C (original, 64 registers)"},
      {"15c-ce", "15C CE (99 registers)"},
      {"15c-192", "15C CE 15.2 mode (195 registers)"}}},
    {{{"16c", "16C (original)"}, {"16c-plus", "16C Plus"}, {"16c-extended", "16C (extended)"}}},
    {{{"12c", "12C (original)"}, {"12c-improved", "12C (improved)"}}},
    {{{"35", "35 (late)"}, {"35-early", "35 (early)"}}},
};

// The calculators whose electronics a low-power board can replace.
constexpr std::string_view board_models[] = {"21",  "22",  "25",  "25c", "27",  "29c", "31e",
                                             "32e", "33e", "33c", "34c", "37e", "38e", "38c"};
constexpr std::string_view board_suffix = "-lp", board_label = "Rezirorev LP";

struct firmware {
    std::string name, label;
};

// All firmwares of the calculator that this one belongs to; none when there is no other.
std::vector<firmware> family_of(std::string_view name) {
    for (const family& one : families) {
        if (std::ranges::none_of(one, [&](const auto& row) { return row.name == name; })) continue;
        std::vector<firmware> all;
        for (const auto& row : one)
            if (!row.name.empty()) all.push_back({std::string(row.name), std::string(row.label)});
        return all;
    }
    std::string_view model = name;
    // Board and factory model yield the same pair: "34c-lp" is cut to "34c", found among the
    // models, and gives "34c" and "34c-lp".
    if (model.ends_with(board_suffix)) model.remove_suffix(board_suffix.size());
    if (std::ranges::find(board_models, model) == std::end(board_models)) return {};
    return {{std::string(model), upper_case(model) + " (factory)"},
            {std::string(model).append(board_suffix), std::string(board_label)}};
}

std::string path_of(const qdq_app& app, const std::string& name) {
    return folder_of(app.machine.definition_path) + name + ".qcf";
}

}  // namespace

std::string qd_firmware_current(const qdq_app& app) {
    const std::string file = file_name_of(app.machine.definition_path);
    // Without a dot rfind gives npos, and the whole name stays.
    return file.substr(0, file.rfind('.'));
}

std::vector<std::string> qd_firmware_names(const qdq_app& app) {
    const std::string current = qd_firmware_current(app);
    std::vector<std::string> names;
    // The open firmware is listed without a look at the disk; its siblings need their file.
    for (const auto& one : family_of(current))
        if (one.name == current || file_exists(path_of(app, one.name))) names.push_back(one.name);
    // Reached when the calculator belongs to no family, so that the list always holds at least the
    // current name.
    if (names.empty()) names.push_back(current);
    return names;
}

std::string qd_firmware_label(std::string_view name) {
    for (const auto& one : family_of(name))
        if (one.name == name) return one.label;
    return std::string(name);
}

bool qd_firmware_is_another(std::string_view name) {
    const auto family = family_of(name);
    // True for "15c-ce" or "34c-lp", false for "15c" and for a name in no family.
    return !family.empty() && family.front().name != name;
}

bool qd_firmware_select(qdq_app& app, const std::string& name, std::string& error) {
    // Checked before anything changes: a refused name leaves the calculator as it was.
    const auto offered = qd_firmware_names(app);
    if (std::ranges::find(offered, name) == offered.end()) {
        error = "This firmware is not for the open calculator.";
        return false;
    }
    // Takes only the switch settings to the new machine, and no memory.
    const auto fill = [&](sim_handle& fresh, std::string&) {
        machine_set_switches(fresh, app.skin.kml);
        return true;
    };
    return qd_reconfigure(app, path_of(app, name), fill, error);
}

std::string qd_firmware_listing_model(const qdq_app& app) {
    const std::string model = qd_active_model(app), firmware = qd_firmware_current(app);
    // Model and firmware must both match; "15c-ce", for example, still reads and writes listings
    // as "15c".
    const bool larger =
        (model == "15c" && firmware == "15c-192") || (model == "16c" && firmware == "16c-extended");
    return larger ? firmware : model;
}
