#include "cards/library_order.h"

#include <algorithm>
#include <utility>

#include "base/words.h"

namespace {

constexpr std::string_view hp67_standard = "standard-hp67-revd";
constexpr std::string_view hp97_standard = "standard-hp97-revc";

// Reads just enough JSON to find a few names in it, without making a tree.
class Json {
public:
    explicit Json(std::string_view text) : text_(text) {}

    bool take(char wanted) {
        skip_blanks();
        if (text_.empty() || text_.front() != wanted) return false;
        text_.remove_prefix(1);
        return true;
    }
    // Its text; empty for one with escapes or of 64 bytes and more.
    std::optional<std::string> string() {
        if (!take('"')) return std::nullopt;
        for (size_t at = 0; at < text_.size(); ++at) {
            if (text_[at] == '\\') {
                ++at;
                escaped_ = true;
            } else if (text_[at] == '"') {
                const std::string found(text_.substr(0, at));
                text_.remove_prefix(at + 1);
                const bool plain = !std::exchange(escaped_, false) && found.size() < 64;
                return plain ? found : "";
            }
        }
        return std::nullopt;
    }
    bool skip() {
        skip_blanks();
        if (text_.empty()) return false;
        if (text_.front() == '"') return string().has_value();
        if (text_.front() != '{' && text_.front() != '[') {
            text_.remove_prefix(std::min(text_.find_first_of(",]} \t\r\n"), text_.size()));
            return true;
        }
        int depth = 0;
        do {
            skip_blanks();
            if (text_.empty()) return false;
            const char c = text_.front();
            if (c == '"') {
                if (!string()) return false;
                continue;
            }
            depth += (c == '{' || c == '[') - (c == '}' || c == ']');
            text_.remove_prefix(1);
        } while (depth);
        return true;
    }
    // Goes through an object; `use` reads the value of each member, and says whether it could.
    template <class Use>
    bool members(const Use& use) {
        if (!take('{')) return false;
        if (take('}')) return true;
        do {
            const auto key = string();
            if (!key || !take(':') || !use(*key)) return false;
        } while (take(','));
        return take('}');
    }

private:
    void skip_blanks() {
        text_.remove_prefix(std::min(text_.find_first_not_of(" \t\r\n"), text_.size()));
    }
    std::string_view text_;
    bool escaped_ = false;
};

}  // namespace

std::optional<std::vector<std::string>> qd_card_inventory_collections(std::string_view text) {
    Json json(text);
    std::vector<std::string> found;
    bool complete = false;  // what follows the list does not matter
    const auto collection = [&](const std::string& key) {
        if (key != "id") return json.skip();
        Json ahead = json;
        if (const auto id = ahead.string(); id && !id->empty()) found.push_back(*id);
        return json.skip();
    };
    const auto list = [&](const std::string& key) {
        if (key != "collections") return json.skip();
        if (!json.take('[')) return false;
        complete = json.take(']');
        while (!complete) {
            if (!json.members(collection)) return false;
            complete = json.take(']');
            if (!complete && !json.take(',')) return false;
        }
        return false;
    };
    json.members([&](const std::string& key) {
        if (key != "card_packs") return json.skip();
        json.members(list);
        return false;
    });
    return complete ? std::optional(found) : std::nullopt;
}

int qd_natural_compare(std::string_view left, std::string_view right) {
    const auto take_number = [](std::string_view& text) {
        size_t end = 0;
        while (end < text.size() && is_digit(text[end])) ++end;
        std::string_view digits = text.substr(0, end);
        digits.remove_prefix(std::min(digits.find_first_not_of('0'), digits.size() - 1));
        text.remove_prefix(end);
        return digits;
    };
    while (!left.empty() && !right.empty()) {
        if (is_digit(left[0]) && is_digit(right[0])) {
            const auto a = take_number(left), b = take_number(right);
            if (a.size() != b.size()) return a.size() < b.size() ? -1 : 1;
            if (const int order = a.compare(b)) return order < 0 ? -1 : 1;
        } else {
            const auto a = static_cast<unsigned char>(left[0]);
            const auto b = static_cast<unsigned char>(right[0]);
            if (a != b) return a < b ? -1 : 1;
            left.remove_prefix(1);
            right.remove_prefix(1);
        }
    }
    return int(right.empty()) - int(left.empty());
}

std::optional<std::string> qd_card_pac_label(const qd_card_entry& entry, std::string_view model) {
    const bool siblings = model == "67" || model == "97";
    if ((entry.hp65 && siblings) || (model == "67" && entry.pac == hp97_standard) ||
        (model == "97" && entry.pac == hp67_standard))
        return std::nullopt;
    std::string_view name = entry.pac_name, prefix;
    for (const std::string_view known : {"HP-67/97 ", "HP-65 ", "HP-67 ", "HP-97 "})
        if (name.starts_with(known)) {
            prefix = known;
            name.remove_prefix(known.size());
            break;
        }
    if (model.empty() || (entry.hp65 ? model == "65" : siblings))
        prefix = "";
    else if (prefix.empty())
        prefix = entry.hp65                   ? "HP-65 "
                 : entry.pac == hp67_standard ? "HP-67 "
                 : entry.pac == hp97_standard ? "HP-97 "
                                              : "HP-67/97 ";
    constexpr std::string_view solutions = "Users' Library Solutions: ";
    std::string label(prefix);
    if (name.starts_with(solutions)) {
        label += "UL: ";
        name.remove_prefix(solutions.size());
    }
    return label.append(name.empty() ? entry.pac : name);
}

int compare_entries(const qd_card_entry& left, std::string_view left_pac,
                    const qd_card_entry& right, std::string_view right_pac) {
    if (const int order = qd_natural_compare(left_pac, right_pac)) return order;
    if (const int order = qd_natural_compare(left.shown_name(), right.shown_name())) return order;
    const int order = left.id.compare(right.id);
    return (order > 0) - (order < 0);
}
