/*
 * Finds a label for each place that a branch or the user needs, reusing one that already stands
 * there where possible. Neighbouring places are first gathered into spots, together with the
 * branches that lead to them. Spots without a label are then served in order of how far a branch
 * must search, as long searches leave the fewest labels to share. Each choice looks at the labels
 * given so far, so the order affects the result. If a spot gets none, the result says that there
 * were not enough.
 */
#include "translation/labels.h"

#include <algorithm>
#include <set>
#include <vector>

#include "translation/names.h"

namespace {

using item_kind = sequence_item::kind;

// The order in which new labels are taken: those that no key calls come first.
const std::vector<int> LABEL_ORDER = [] {
    std::vector<int> order;
    for (int index = 5; index < 25; index++) order.push_back(index);
    for (int index = label_count; index < 100; index++) order.push_back(index);  // of the HP-41
    // The labels with keys of their own come last, so they stay free for places that the user
    // starts.
    for (const int index : {25, 26, 27, 28, 29, 0, 1, 2, 3, 4}) order.push_back(index);
    return order;
}();

// Places that lie together share a label.
struct spot {
    size_t item = 0;
    std::vector<int> places;
    std::vector<size_t> branches;  // items that lead there
    // The kinds of branch that must exist for the label. GTO is required even if nothing jumps
    // here.
    std::set<std::string_view> by = {"GTO"};
    bool started = false;  // by the user, who can be anywhere
    bool wanted = false;
    std::string label;
    bool own = false;  // the label was there
};

// Follows the search from a branch forward and round the end. From 8 to 5 it passes 9 and 2, but
// not 6.
bool lies_between(size_t from, size_t item, size_t to) {
    return from < to ? from < item && item < to : item > from || item < to;
}

class labeller {
public:
    labeller(const command_sequence& written, std::string_view target,
             const std::map<int, std::string>& entries)
        : program(written), catalog(written.catalog()), model(target), preferred(entries) {}

    place_labels run() {
        find_spots();
        // Those that are hardest to find a label for come first.
        std::vector<spot*> order;
        // These pointers stay valid because no spot is added after find_spots.
        for (spot& s : spots)
            if (s.wanted && !s.own) order.push_back(&s);
        std::stable_sort(order.begin(), order.end(),
                         [&](spot* a, spot* b) { return reach(*a) > reach(*b); });
        place_labels made;
        for (spot* s : order) {
            s->label = choose(*s);
            // One spot without a label spoils the whole result, so the caller has to check this
            // before it uses the definitions.
            made.enough &= !s->label.empty();
            made.defined[s->item] = catalog.find("LBL" + s->label);
        }
        for (const spot& s : spots)
            for (const int place : s.places)
                if (!s.label.empty()) made.places[place] = s.label;
        return made;
    }

private:
    void find_spots() {
        const auto& items = program.items();
        std::map<std::string, int> definitions;
        std::map<int, size_t> spot_of;
        for (size_t i = 0; i < items.size(); i++) {
            if (items[i].what == item_kind::command && items[i].command->name.starts_with("LBL")) {
                const std::string label = items[i].command->name.substr(3);
                definitions[label]++;
                fixed.insert(label);
            }
            if (items[i].what != item_kind::place) continue;
            // Only the first of several places in a row opens a spot; the others join it.
            if (i == 0 || items[i - 1].what != item_kind::place) {
                spots.emplace_back();
                spots.back().item = i;
            }
            spots.back().places.push_back(items[i].place);
            spot_of[items[i].place] = spots.size() - 1;
            const auto entry = preferred.find(items[i].place);
            if (entry == preferred.end()) continue;
            spots.back().wanted = true;
            // An entry with an empty label makes the spot wanted, but not started: it needs some
            // label, which it may still share.
            spots.back().started |= !entry->second.empty();
        }
        for (size_t i = 0; i < items.size(); i++) {
            if (items[i].what != item_kind::jump && items[i].what != item_kind::call) continue;
            // A branch must lead to a place of this sequence; at() throws for any other.
            spot& to = spots[spot_of.at(items[i].place)];
            to.wanted = true;
            to.by.insert(items[i].branch);
            // The HP-65 looks for a subroutine from the top.
            to.branches.push_back(model == "65" && items[i].what == item_kind::call ? 0 : i);
        }
        // Comes after the branches are gathered, since an existing label can stay only if each
        // kind of branch can name it. It must also be defined just once, or a search could end at
        // the other one.
        for (spot& s : spots) {
            const size_t behind = s.item + s.places.size();
            if (behind >= items.size() || items[behind].what != item_kind::command) continue;
            const std::string& name = items[behind].command->name;
            if (!name.starts_with("LBL")) continue;
            s.label = name.substr(3);
            s.own = definitions[s.label] == 1 && reaches(s, s.label) && !wished(s);
            if (!s.own) s.label.clear();
        }
    }

    // A key of its own starts it.
    bool wished(const spot& s) const {
        return std::any_of(s.places.begin(), s.places.end(), [&](int place) {
            const auto like = preferred.find(place);
            return like != preferred.end() && !like->second.empty() && usable(s, like->second);
        });
    }

    size_t reach(const spot& s) const {
        const size_t all = program.items().size();
        // No search is longer than one full round, so twice that puts these spots before all
        // others.
        if (s.started) return 2 * all;
        size_t longest = 0;
        // With 100 items, a branch at 90 to a place at 10 goes the long way: 100 - 90 + 10 = 20.
        for (const size_t from : s.branches)
            longest = std::max(longest, from < s.item ? s.item - from : all - from + s.item);
        return longest;
    }

    bool reaches(const spot& s, const std::string& label) const {
        return std::all_of(s.by.begin(), s.by.end(), [&](std::string_view branch) {
            return catalog.has(std::string(branch) + label);
        });
    }

    bool usable(const spot& s, const std::string& label) const {
        // Labels already in the program are ruled out, as a new definition could catch the
        // branches meant for them.
        return !fixed.contains(label) && catalog.has("LBL" + label) && reaches(s, label);
    }

    // Each branch still finds its own place first.
    bool can_share(const spot& s, const std::string& label) const {
        // Take spots at 20 and 50 with the same label. A branch at 10 finds 20 first, but one at
        // 30 meets 50 before it comes round to 20, so they cannot share. The check runs both ways,
        // because a new label can also catch the other spot's branches.
        for (const spot& other : spots) {
            if (&other == &s || other.label != label) continue;
            if (s.started || other.started) return false;
            for (const size_t from : s.branches)
                if (lies_between(from, other.item, s.item)) return false;
            for (const size_t from : other.branches)
                if (lies_between(from, s.item, other.item)) return false;
        }
        return true;
    }

    std::string choose(const spot& s) const {
        std::set<std::string> used;
        for (const spot& other : spots) used.insert(other.label);
        // A wish is granted only while no other spot has the label, even if the two could share
        // it.
        for (const int place : s.places)
            if (const auto like = preferred.find(place); like != preferred.end())
                if (!like->second.empty() && usable(s, like->second) &&
                    !used.contains(like->second))
                    return like->second;
        // Sharing is tried only after the whole list has no unused label left, which keeps later
        // choices free for longer.
        for (const bool fresh : {true, false})
            for (const int index : LABEL_ORDER) {
                const std::string label = label_name(index);
                if (usable(s, label) && (fresh ? !used.contains(label) : can_share(s, label)))
                    return label;
            }
        return {};
    }

    const command_sequence& program;
    const command_catalog& catalog;
    std::string_view model;
    const std::map<int, std::string>& preferred;
    std::vector<spot> spots;
    std::set<std::string> fixed;  // labels that the program has already
};

}  // namespace

place_labels label_places(const command_sequence& program, std::string_view model,
                          const std::map<int, std::string>& entries) {
    // The labeller only refers to its arguments, which is enough because it has finished before
    // this returns.
    return labeller(program, model, entries).run();
}
