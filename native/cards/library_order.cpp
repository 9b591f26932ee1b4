/*
 * Supplies what a list of cards from several collections needs: the collection identifiers in an
 * inventory, a pac label suited to the model, and an order. compare_entries sorts by the labels
 * that its caller passes in, then by shown name, both with qd_natural_compare, and last by
 * identifier. The functions share no state and report unsuitable input or entries as nullopt.
 */
#include "cards/library_order.h"

#include <algorithm>

#include "base/json.h"
#include "base/words.h"

namespace {

constexpr std::string_view hp67_standard = "standard-hp67-revd";
constexpr std::string_view hp97_standard = "standard-hp97-revc";

}  // namespace

// A wrong structure, even one collection that isn't an object, rejects the whole text. A
// collection without a string as its id is merely skipped, and an empty list gives an empty
// vector, not nullopt.
std::optional<std::vector<std::string>> qd_card_inventory_collections(std::string_view text) {
    const auto json = read_json(text);
    if (!json || !json->is_object()) return std::nullopt;
    const auto packs = json->find("card_packs");
    if (packs == json->end() || !packs->is_object()) return std::nullopt;
    const auto list = packs->find("collections");
    if (list == packs->end() || !list->is_array()) return std::nullopt;
    std::vector<std::string> found;
    for (const auto& collection : *list) {
        if (!collection.is_object()) return std::nullopt;
        const auto id = collection.find("id");
        if (id != collection.end() && id->is_string()) found.push_back(*id);
    }
    return found;
}

// Walks both texts together, comparing runs of digits as numbers and other characters byte by
// byte. "Card 9" comes before "Card 10" because 9 has fewer digits than 10.
int qd_natural_compare(std::string_view left, std::string_view right) {
    const auto take_number = [](std::string_view& text) {
        size_t end = 0;
        while (end < text.size() && is_digit(text[end])) ++end;
        std::string_view digits = text.substr(0, end);
        // Leading zeros go, but one digit stays: "007" becomes "7" and "000" becomes "0". The text
        // must begin with a digit, or size() - 1 would wrap around.
        digits.remove_prefix(std::min(digits.find_first_not_of('0'), digits.size() - 1));
        text.remove_prefix(end);
        return digits;
    };
    while (!left.empty() && !right.empty()) {
        if (is_digit(left[0]) && is_digit(right[0])) {
            const auto a = take_number(left), b = take_number(right);
            // Without leading zeros the longer number is the larger, and equal lengths compare
            // like text. Nothing is converted to an integer, so long numbers can't overflow.
            if (a.size() != b.size()) return a.size() < b.size() ? -1 : 1;
            if (const int order = a.compare(b)) return order < 0 ? -1 : 1;
        } else {
            // As unsigned values, bytes above 127 sort behind ASCII whether or not the platform's
            // char is signed.
            const auto a = static_cast<unsigned char>(left[0]);
            const auto b = static_cast<unsigned char>(right[0]);
            if (a != b) return a < b ? -1 : 1;
            left.remove_prefix(1);
            right.remove_prefix(1);
        }
    }
    // A text that ends first comes first: "A" against "AB" gives 0 - 1 = -1. Both used up gives 0,
    // also for "1" and "01".
    return int(right.empty()) - int(left.empty());
}

std::optional<std::string> qd_card_pac_label(const qd_card_entry& entry, std::string_view model) {
    // The HP-67 and HP-97 get no HP-65 cards, and each leaves out the standard pac of the other.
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
    // The machine's name is dropped when the model is of the card's own kind or when none is
    // given; elsewhere it is kept, or added if the pac's name lacks it. "HP-67/97 Users' Library
    // Solutions: Games" becomes "UL: Games" for model "67" and "HP-67/97 UL: Games" for model
    // "41".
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
    // Needed because names such as "1" and "01" compare as equal above; the bytes of the
    // identifiers then settle the order. The last line reduces the result to -1, 0 or 1.
    const int order = left.id.compare(right.id);
    return (order > 0) - (order < 0);
}
