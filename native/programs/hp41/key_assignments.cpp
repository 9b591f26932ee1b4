/*
 * Works out which program labels and functions hold which keys in a memory image when programs
 * change, and closes the gaps between the registers below program memory. settle_keys compares
 * with the old programs still in the image and puts label keys into the new bytes, so those are
 * stored only afterwards, as take_back_keys does. Keys that find no label of their name wait in
 * ram.gone for a later call. compact_buffers works on its own.
 */
#include "programs/hp41/key_assignments.h"

#include <algorithm>
#include <bitset>

#include "programs/hp41/code.h"

namespace {

constexpr int main_memory = 0x0C0;
constexpr int keys = 81;  // 1 to 80
constexpr int bits_of_lower_keys = 10, bits_of_upper_keys = 15;

bool is_key(int key) { return key > 0 && key < keys; }

bool is_assignment(const hp41_ram_image& ram, int address) {
    return address < ram.end() && ram.has(address) && ram.byte(address, 6) >> 4 == 0xF;
}

// A register has two assignments: a key's code, and two bytes for the function.
constexpr int halves[] = {0, 3};
constexpr uint64_t half_mask = 0xFFFFFF;

// Clears the key's code and its two function bytes together, bits 0 to 23 or 24 to 47. Byte 6
// keeps its 0xF, so the scan passes an emptied register, which compact_buffers can drop later.
void drop_functions(hp41_ram_image& ram, int key) {
    for (int address = main_memory; is_assignment(ram, address); ++address)
        for (const int half : halves)
            if (ram.byte(address, half) == key) ram[address] &= ~(half_mask << 8 * half);
}

// To a function, or a label of these programs.
std::bitset<keys> assigned_keys(const hp41_ram_image& ram, hp41_code programs) {
    std::bitset<keys> assigned;
    // Codes outside 1 to 80 are left out; bitset::set would throw from 81 on.
    const auto add = [&](int key) {
        if (is_key(key)) assigned.set(static_cast<size_t>(key));
    };
    for (const auto& label : hp41_labels(programs)) add(label.key);
    for (int address = main_memory; is_assignment(ram, address); ++address)
        for (const int half : halves) add(ram.byte(address, half));
    return assigned;
}

// Key 20 has index 19: digit 5 + 2 + 0 = 7, bit 28 + 3 = 31, and without an 8 in 19, register 10.
void mark(hp41_ram_image& ram, int key, bool assigned) {
    const int index = key - 1;
    const int digit = 5 + 2 * (index >> 4) + (index >> 2 & 1);
    constexpr int digits = 14;
    // Digit 14 comes out for keys 69 to 72 and 77 to 80; the digits in use are 5 to 13.
    if (digit == digits) return;  // keys that no calculator has
    const uint64_t bit = uint64_t{1} << (4 * digit + (index & 3));
    uint64_t& bits = ram[index & 8 ? bits_of_upper_keys : bits_of_lower_keys];
    bits = assigned ? bits | bit : bits & ~bit;
}

std::vector<hp41_label> labels_of(const std::vector<changed_program>& changes,
                                  hp41_bytes changed_program::*version) {
    std::vector<hp41_label> all;
    for (const auto& change : changes)
        for (auto& label : hp41_labels(change.*version)) all.push_back(std::move(label));
    return all;
}

// Positions are not compared, as a label may lie elsewhere in another version.
bool contains(const std::vector<hp41_label>& labels, const hp41_label& label) {
    return std::ranges::any_of(
        labels, [&](const auto& one) { return one.key == label.key && one.name == label.name; });
}

}  // namespace

// Collects the keys, wipes them from the labels, then gives them out in the order of asking: kept
// labels, ram.gone, written ones, or the written ones first when they insist.
void settle_keys(hp41_ram_image& ram, hp41_bytes& all, hp41_range written, bool insist) {
    const auto before = assigned_keys(ram, ram.programs());
    const auto is_new = [&](const hp41_label& label) {
        return label.at >= written.start && label.at < written.end;
    };
    auto labels = hp41_labels(all);
    std::ranges::reverse(labels);            // the calculator finds the last one of a name
    std::vector<hp41_label> asking, claims;  // the first that asks for a key gets it
    for (const auto& label : labels) (is_new(label) ? claims : asking).push_back(label);
    asking.insert(asking.end(), ram.gone.begin(), ram.gone.end());
    asking.insert(insist ? asking.begin() : asking.end(), claims.begin(), claims.end());
    ram.gone.clear();

    for (const auto& label : labels) {
        if (!is_key(label.key)) continue;
        // Zero marks a label as free for the search below. A byte that is no key, such as 200,
        // stays and keeps its label out.
        all[label.at + 3] = 0;
        if (insist && is_new(label)) drop_functions(ram, label.key);
    }
    auto taken = assigned_keys(ram, {});
    for (const auto& one : asking) {
        // A request for a taken key is forgotten, even one from ram.gone.
        if (!is_key(one.key) || taken[static_cast<size_t>(one.key)]) continue;
        const auto free = [&](const auto& label) {
            return label.name == one.name && all[label.at + 3] == 0;
        };
        // Written labels and the asker itself go first, so the key of a replaced program passes to
        // its successor.
        auto heir = std::ranges::find_if(labels, [&](const auto& label) {
            return free(label) && (is_new(label) || label.at == one.at);
        });
        if (heir == labels.end()) heir = std::ranges::find_if(labels, free);
        if (heir == labels.end()) {
            ram.gone.push_back(one);
            continue;
        }
        all[heir->at + 3] = static_cast<uint8_t>(one.key);
        taken.set(static_cast<size_t>(one.key));
    }
    for (int key = 1; key < keys; ++key)
        if (const auto n = static_cast<size_t>(key); before[n] != taken[n])
            mark(ram, key, taken[n]);
}

// A key counts as given by the change when its name and key are in `now` but not in `before`; a
// label with another key since then does not match and keeps it. Lost ones join ram.gone, from
// which settle_keys hands them back.
void take_back_keys(hp41_ram_image& ram, const std::vector<changed_program>& changes) {
    const auto before = labels_of(changes, &changed_program::before);
    const auto now = labels_of(changes, &changed_program::now);
    hp41_bytes all = ram.programs();
    for (const auto& label : hp41_labels(all))
        if (contains(now, label) && !contains(before, label)) all[label.at + 3] = 0;
    std::ranges::remove_copy_if(before, std::back_inserter(ram.gone),
                                [&](const auto& label) { return contains(now, label); });
    settle_keys(ram, all, {}, false);
    ram.set_programs(all);
}

std::optional<int> compact_buffers(hp41_ram_image& ram) {
    int to = main_memory, from = main_memory;
    const auto move = [&](int count) {
        for (; count > 0; --count, ++from, ++to) {
            // Cleared before the write, because both are the same register until a gap has opened.
            const uint64_t value = ram[from];
            ram[from] = 0;
            ram[to] = value;
        }
    };
    while (from < ram.end() && ram[from] != 0) {
        if (is_assignment(ram, from)) {
            if (ram.byte(from, 0) || ram.byte(from, 3))
                move(1);
            else
                ram[from++] = 0;
            continue;
        }
        const int size = ram.byte(from, 5);
        // Size 0 would keep the loop in place forever, and a larger one than is left would run
        // past the end.
        if (size == 0 || size > ram.end() - from) return std::nullopt;
        // A buffer that nobody has claimed since the calculator was switched on.
        if (ram.byte(from, 6) >> 4 == 0)
            for (int n = 0; n < size; ++n) ram[from++] = 0;
        else
            move(size);
    }
    return to;
}
