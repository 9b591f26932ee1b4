/*
 * Parses in one pass, while a callback watches depth and member names.
 */
#include "base/json.h"

#include <set>
#include <string>
#include <vector>

namespace {
constexpr int deepest = 20;
}

std::optional<nlohmann::json> read_json(std::string_view text) {
    using event = nlohmann::json::parse_event_t;
    std::vector<std::set<std::string>> names;  // of the objects that are open
    bool good = true;
    // Returning false only drops a value and parsing goes on, so `good` has to remember the
    // refusal.
    const auto look = [&](int depth, event what, const nlohmann::json& parsed) {
        if (what == event::object_start) names.emplace_back();
        if (what == event::object_end) names.pop_back();
        if (what == event::key) good = good && names.back().insert(parsed).second;
        good = good && depth <= deepest;
        return good;
    };
    // With false, bad syntax gives a discarded value instead of an exception.
    auto json = nlohmann::json::parse(text, look, false);
    if (!good || json.is_discarded()) return std::nullopt;
    return json;
}
