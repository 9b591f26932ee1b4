#include "engine/tables.h"

#include <array>

#include "base/text.h"

namespace {
constexpr arch_info architectures[] = {
    {"unknown", 0}, {"classic", 56},  {"woodstock", 56}, {"cricket", 48},
    {"nut", 56},    {"capricorn", 8}, {"saturn", 4},
};

constexpr const char* platforms[] = {
    "unknown", "classic", "classic_pr", "woodstock", "hawkeye", "topcat",   "clyde",
    "kiss",    "cricket", "spice",      "coconut",   "voyager", "kangaroo",
};
}  // namespace

const arch_info& get_arch_info(int arch) {
    return architectures[arch > 0 && arch < static_cast<int>(std::size(architectures)) ? arch : 0];
}

int find_arch_by_name(std::string_view name) {
    for (int n = 1; n < static_cast<int>(std::size(architectures)); ++n)
        if (equal_ignoring_case(name, architectures[n].name)) return n;
    return 0;
}

int find_platform_by_name(std::string_view name) {
    for (int n = 1; n < static_cast<int>(std::size(platforms)); ++n)
        if (equal_ignoring_case(name, platforms[n])) return n;
    return 0;
}
