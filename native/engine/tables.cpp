/*
 * Turns the numbers of architectures and platforms into fixed records, and names back into
 * numbers. An entry's place in its array is its number, so the order must not change. Entry 0
 * stands for the unknown: the getters fall back to it and the finders return 0 for it, so the
 * result of a failed search can go straight into a getter.
 */
#include "engine/tables.h"

#include <array>

#include "base/text.h"

namespace {
constexpr arch_info architectures[] = {
    {"unknown", 0}, {"classic", 56},  {"woodstock", 56}, {"cricket", 48},
    {"nut", 56},    {"capricorn", 8}, {"saturn", 4},
};

// Fields left out of a row take their defaults.
constexpr platform_info platforms[] = {
    {"unknown"},
    {"classic", arch_classic, "anode_driver"},
    {"classic_pr"},
    {"woodstock", arch_woodstock, "rom_0_anode_driver"},
    {"hawkeye", arch_woodstock, "rom_0_anode_driver"},
    {"topcat", arch_woodstock, "rom_0_anode_driver"},
    {"clyde", arch_woodstock, "rom_0_anode_driver"},
    {"kiss", arch_woodstock, "rom_0_anode_driver"},
    {"cricket", arch_cricket},
    {"spice", arch_woodstock, "act"},
    {"coconut", arch_nut},
    {"voyager", arch_nut},
    {"kangaroo", arch_capricorn},
};
}  // namespace

const arch_info& get_arch_info(int arch) {
    // Negative numbers and those past the end select entry 0, so the reference is always valid.
    return architectures[arch > 0 && arch < static_cast<int>(std::size(architectures)) ? arch : 0];
}

const platform_info& get_platform_info(int platform) {
    const bool known = platform > 0 && platform < static_cast<int>(std::size(platforms));
    return platforms[known ? platform : 0];
}

int find_arch_by_name(std::string_view name) {
    // Starts at 1, since "unknown" and a failed search both give 0.
    for (int n = 1; n < static_cast<int>(std::size(architectures)); ++n)
        if (equal_ignoring_case(name, architectures[n].name)) return n;
    return 0;
}

int find_platform_by_name(std::string_view name) {
    for (int n = 1; n < static_cast<int>(std::size(platforms)); ++n)
        if (equal_ignoring_case(name, platforms[n].name)) return n;
    return 0;
}
