// What a change did to the programs in memory, and how to take it back while the others stay as
// they are now.
#include <algorithm>

#include "programs/hp41/changes.h"
#include "programs/hp41/key_assignments.h"

namespace {

bool same(hp41_code a, hp41_code b) { return hp41_as_keyed(a) == hp41_as_keyed(b); }

bool insert_program(hp41_ram_image& ram, size_t index, hp41_bytes code, std::string& message) {
    // edit_program writes over one program, so the new code is joined to a neighbour and both go
    // in as one edit. Among 3 programs, index 1 puts it before the one at 1, and index 5 puts it
    // behind the last.
    const hp41_chain chain(ram);
    const size_t count = chain.programs.size();
    if (count == 0) return edit_program(ram, 0, code, message);
    const size_t beside = std::min(index, count - 1);
    const hp41_bytes there = chain.program(beside);
    code.insert(index < count ? code.end() : code.begin(), there.begin(), there.end());
    return edit_program(ram, beside, code, message);
}

}  // namespace

std::vector<hp41_bytes> hp41_chain::all() const {
    std::vector<hp41_bytes> codes;
    for (size_t index = 0; index < programs.size(); ++index) codes.push_back(program(index));
    return codes;
}

std::optional<size_t> hp41_chain::find(hp41_code wanted, size_t likely) const {
    const hp41_bytes code = hp41_without_keys(wanted);
    const auto is_it = [&](size_t index) { return hp41_without_keys(program(index)) == code; };
    // Of two equal programs the one at the expected index wins. An index beyond the chain is
    // passed over and the whole chain is searched.
    if (likely < programs.size() && is_it(likely)) return likely;
    for (size_t index = 0; index < programs.size(); ++index)
        if (is_it(index)) return index;
    return std::nullopt;
}

std::vector<changed_program> changes_between(const std::vector<hp41_bytes>& before,
                                             const std::vector<hp41_bytes>& now) {
    // Whatever keys they have: those go from one to another.
    const auto alike = [](const hp41_bytes& a, const hp41_bytes& b) {
        return hp41_without_keys(a) == hp41_without_keys(b);
    };
    const size_t most = std::min(before.size(), now.size());
    const size_t all = std::max(before.size(), now.size());
    // Equal programs at both ends are paired off, and what lies between has changed. From A B C to
    // A C, head and tail are both 1, so index 1 holds B before and nothing now. The limit of most
    // - head keeps a program from being paired at both ends.
    size_t head = 0, tail = 0;
    while (head < most && alike(before[head], now[head])) ++head;
    while (tail < most - head &&
           alike(before[before.size() - 1 - tail], now[now.size() - 1 - tail]))
        ++tail;
    std::vector<changed_program> changes;
    for (size_t index = 0; index < all; ++index) {
        const auto at = [&](const auto& programs) {
            const size_t to_end = all - index;
            if (to_end <= tail) return programs[programs.size() - to_end];
            return index < programs.size() - tail ? programs[index] : hp41_bytes{};
        };
        changed_program change{index, at(before), at(now)};
        if (!same(change.before, change.now)) changes.push_back(std::move(change));
    }
    return changes;
}

// Works on ram in place, so after a false some changes may already have been taken back.
bool take_back(hp41_ram_image& ram, std::vector<changed_program> changes, std::string& message) {
    take_back_keys(ram, changes);
    // What takes less room then goes first, or the others may find none.
    std::ranges::stable_partition(
        changes, [](const auto& change) { return change.before.size() <= change.now.size(); });
    for (const auto& change : changes) {
        const hp41_bytes before = hp41_without_keys(change.before);
        // This one had been deleted and goes in anew. Where before is empty instead, the edit
        // below removes what had been added.
        if (change.now.empty()) {
            if (!insert_program(ram, change.index, before, message)) return false;
            continue;
        }
        // Only key assignments differ, and those are left to take_back_keys above.
        if (before == hp41_without_keys(change.now)) continue;
        // The chain is built anew for each change, as earlier edits may have moved the programs.
        const auto index = hp41_chain(ram).find(change.now, change.index);
        if (!index) {
            message = "Program changed on the calculator. Reload before applying.";
            return false;
        }
        if (!edit_program(ram, *index, before, message)) return false;
    }
    return true;
}
