/*
 * Simplifies the jumps of a finished sequence in rounds, until a round changes nothing. Each round
 * drops unused places, then visits the jumps: one that leads to another jump takes over its
 * target. If a test can skip the jump, the test may be reversed to save it; otherwise the
 * unreachable items behind it go, and the jump too when it leads to what follows.
 */
#include "translation/shortcuts.h"

#include <algorithm>
#include <set>

#include "translation/names.h"

namespace {

using item_kind = sequence_item::kind;

class shortener {
public:
    // Works on a copy of the items, but keeps references to the catalog and the entries, which
    // must outlive it.
    shortener(const command_sequence& program, const std::map<int, std::string>& starts)
        : catalog(program.catalog()), entries(starts), items(program.items()) {}

    std::vector<sequence_item> run() {
        // Each round leaves less, but for jumps in a circle.
        for (int rounds = 0; rounds < 100 && shorten(); rounds++) {
        }
        return std::move(items);
    }

private:
    bool shorten() {
        // Comes first because a place that nobody needs would otherwise end the dead code too
        // early.
        forget_places();
        bool changed = false;
        for (size_t i = 0; i < items.size(); i++) {
            if (items[i].what != item_kind::jump) continue;
            changed |= go_farther(i);
            // What follows a jump that can be skipped is still reachable, so it must not be erased
            // as dead code.
            if (is_guarded(i)) {
                changed |= turn_test(i);
                continue;
            }
            changed |= erase(i + 1, end_of_dead_code(i + 1));
            // Erasing moves the next item to index i, which the loop then steps over; the change
            // brings another round that visits it.
            if (leads_on(i)) changed |= erase(i, i + 1);
        }
        return changed;
    }

    // Those to which nothing leads.
    void forget_places() {
        std::set<int> wanted;
        for (const auto& [place, label] : entries) wanted.insert(place);
        for (const sequence_item& item : items)
            if (item.what == item_kind::jump || item.what == item_kind::call)
                wanted.insert(item.place);
        std::erase_if(items, [&](const sequence_item& item) {
            return item.what == item_kind::place && !wanted.contains(item.place);
        });
    }

    bool erase(size_t from, size_t to) {
        items.erase(items.begin() + from, items.begin() + to);
        return from != to;
    }

    size_t behind_places(size_t i) const {
        while (i < items.size() && items[i].what == item_kind::place) i++;
        return i;
    }

    // A test, a counter or SOLVE right before it can skip it.
    bool is_guarded(size_t i) const {
        while (i > 0 && items[i - 1].what == item_kind::place) i--;
        if (i == 0) return false;
        const sequence_item& before = items[i - 1];
        return skips_instruction(before.command ? before.command->name : before.branch);
    }

    // Goes one jump farther per call: with 1 leading to 2 and 2 to 3, a jump to 1 becomes one to
    // 2, and to 3 in the next round. A target that has no place in the list, such as the exit,
    // stays as it is.
    bool go_farther(size_t i) {
        const auto there = std::ranges::find_if(items, [&](const sequence_item& item) {
            return item.what == item_kind::place && item.place == items[i].place;
        });
        const size_t next = behind_places(there - items.begin());
        if (next >= items.size() || items[next].what != item_kind::jump ||
            items[next].place == items[i].place)
            return false;
        items[i].place = items[next].place;
        return true;
    }

    size_t end_of_dead_code(size_t i) const {
        // A place or an LBL can be reached from elsewhere, so the dead code ends there.
        while (i < items.size() && items[i].what != item_kind::place &&
               !(items[i].command && items[i].command->name.starts_with("LBL")))
            i++;
        return i;
    }

    // Such a jump can still keep two numbers apart.
    bool leads_on(size_t i) const {
        const size_t next = behind_places(i + 1);
        // Without the jump between them, 3 and 5 would be keyed as 35. Only the step behind is
        // looked at, so the jump also stays when no number comes before it.
        const bool number = next < items.size() && items[next].command &&
                            number_entry_step(items[next].command->name);
        if (number || !is_among(items[i].place, i + 1, next)) return false;
        // Where steps have numbers, people end a program with a branch to the top.
        return next < items.size() || (i > 0 && !catalog.has("GTO@1"));
    }

    bool is_among(int place, size_t from, size_t to) const {
        return std::any_of(items.begin() + from, items.begin() + to,
                           [&](const sequence_item& item) { return item.place == place; });
    }

    // "X=0?, jump here, jump there, here" is "X!=0?, jump there".
    bool turn_test(size_t i) {
        // The size is checked first, since the item at i + 1 and the range from i + 2 must exist.
        // A test that can itself be skipped stays: skipping it now leads to "here", but would lead
        // to "there" after the turn.
        if (i + 2 > items.size() || !items[i - 1].command || is_guarded(i - 1) ||
            items[i + 1].what != item_kind::jump ||
            !is_among(items[i].place, i + 2, behind_places(i + 2)))
            return false;
        std::string test = items[i - 1].command->name;
        // The opposite is sought by the plain name; find_test tries the suffix again if the target
        // needs it.
        if (test.ends_with(":SKIP2")) test.resize(test.size() - 6);
        const catalog_command* opposite = find_test(catalog, opposite_test(test));
        if (!opposite) return false;
        items[i - 1].command = opposite;
        return erase(i, i + 1);
    }

    const command_catalog& catalog;
    const std::map<int, std::string>& entries;
    std::vector<sequence_item> items;
};

}  // namespace

// Only the items are exchanged. The sequence keeps its count of places, so new ones cannot collide
// with those still in use.
void take_shortcuts(command_sequence& program, const std::map<int, std::string>& entries) {
    program.replace_items(shortener(program, entries).run());
}
