#include "programs/hp41/key_assignments.h"

#include <algorithm>
#include <array>

#include "programs/hp41/code.h"

namespace {

constexpr int main_memory = 0x0C0;
constexpr int keys = 81;  // 1 to 80
constexpr int bits_of_lower_keys = 10, bits_of_upper_keys = 15;

bool is_key(int key) { return key > 0 && key < keys; }

// The label that has each key; when several claim one, the last.
std::array<std::optional<size_t>, keys> assigned_labels(hp41_code code) {
    std::array<std::optional<size_t>, keys> labels;
    for (const auto& label : hp41_labels(code))
        if (is_key(label.key)) labels[static_cast<size_t>(label.key)] = label.at;
    return labels;
}

// The one that the calculator finds.
const hp41_label* last_of_name(const std::vector<hp41_label>& labels, const std::string& name) {
    const auto label = std::find_if(labels.rbegin(), labels.rend(),
                                    [&](const auto& one) { return one.name == name; });
    return name.empty() || label == labels.rend() ? nullptr : &*label;
}

bool is_assignment(const hp41_ram_image& ram, int address) {
    return address < ram.end() && ram.has(address) && ram.byte(address, 6) >> 4 == 0xF;
}

// A register has two assignments: a key's code, and two bytes for the function.
constexpr int halves[] = {0, 3};
constexpr uint64_t half_mask = 0xFFFFFF;

void drop_functions(hp41_ram_image& ram, int key) {
    for (int address = main_memory; is_assignment(ram, address); ++address)
        for (const int half : halves)
            if (ram.byte(address, half) == key) ram[address] &= ~(half_mask << 8 * half);
}

bool has_function(const hp41_ram_image& ram, int key) {
    for (int address = main_memory; is_assignment(ram, address); ++address)
        for (const int half : halves)
            if (ram.byte(address, half) == key) return true;
    return false;
}

void mark(hp41_ram_image& ram, int key, bool assigned) {
    const int index = key - 1;
    const int digit = 5 + 2 * (index >> 4) + (index >> 2 & 1);
    constexpr int digits = 14;
    if (digit == digits) return;  // keys that no calculator has
    const uint64_t bit = uint64_t{1} << (4 * digit + (index & 3));
    uint64_t& bits = ram[index & 8 ? bits_of_upper_keys : bits_of_lower_keys];
    bits = assigned ? bits | bit : bits & ~bit;
}

// The keys of labels that are gone, for others of their names.
void pass_on_keys(const hp41_ram_image& ram, hp41_code before, hp41_code now, hp41_bytes& all) {
    for (const auto& old : hp41_labels(before)) {
        if (!is_key(old.key) || last_of_name(hp41_labels(now), old.name)) continue;
        const auto labels = hp41_labels(all);
        const auto* heir = last_of_name(labels, old.name);
        const bool taken = has_function(ram, old.key) ||
                           std::ranges::find(labels, old.key, &hp41_label::key) != labels.end();
        if (heir && heir->key == 0 && !taken) all[heir->at + 3] = static_cast<uint8_t>(old.key);
    }
}

}  // namespace

hp41_bytes keeping_keys(hp41_code code, const std::vector<hp41_label>& there) {
    hp41_bytes now(code.begin(), code.end());
    for (const auto& old : there) {
        const auto labels = hp41_labels(now);
        const auto same_name = std::ranges::find(labels, old.name, &hp41_label::name);
        const bool taken = std::ranges::find(labels, old.key, &hp41_label::key) != labels.end();
        if (same_name != labels.end() && same_name->key == 0 && !taken)
            now[same_name->at + 3] = static_cast<uint8_t>(old.key);
    }
    return now;
}

hp41_bytes with_todays_keys(const hp41_ram_image& ram, const std::vector<hp41_label>& today,
                            hp41_code before, hp41_code after) {
    const auto then = hp41_labels(after);
    hp41_bytes code(before.begin(), before.end());
    for (const auto& label : hp41_labels(before)) {
        const auto was = std::ranges::find(then, label.name, &hp41_label::name);
        const auto is = std::ranges::find(today, label.name, &hp41_label::name);
        const auto owner = std::ranges::find(today, label.key, &hp41_label::key);
        const bool given_away =
            owner != today.end() && owner->name != label.name &&
            std::ranges::find(then, owner->name, &hp41_label::name) == then.end();
        if (was != then.end() && is != today.end() && was->key != is->key)
            code[label.at + 3] = static_cast<uint8_t>(is->key);
        else if (was == then.end() && (given_away || has_function(ram, label.key)))
            code[label.at + 3] = 0;
    }
    return code;
}

void take_over_keys(const std::vector<hp41_label>& there, hp41_bytes& code) {
    for (const auto& old : there) {
        const auto labels = hp41_labels(code);
        const auto* heir = is_key(old.key) ? last_of_name(labels, old.name) : nullptr;
        if (!heir) continue;
        for (const auto& label : labels)
            if (label.key == old.key) code[label.at + 3] = 0;
        code[heir->at + 3] = static_cast<uint8_t>(old.key);
    }
}

void assign_new_programs(hp41_ram_image& ram, hp41_bytes& all, size_t start) {
    const auto there = hp41_labels(hp41_code(all).first(start));
    hp41_bytes code(all.begin() + static_cast<long>(start), all.end());
    take_over_keys(there, code);
    const auto claims = assigned_labels(code);
    for (const auto& label : hp41_labels(code)) {
        if (!is_key(label.key)) continue;
        const auto has_key = [&](const auto& old) { return old.key == label.key; };
        const auto is_other = [&](const auto& old) {
            return has_key(old) && old.name != label.name;
        };
        const bool is_taken =
            std::ranges::any_of(there, is_other) ||
            (std::ranges::none_of(there, has_key) && has_function(ram, label.key));
        if (is_taken || claims[static_cast<size_t>(label.key)] != label.at) {
            code[label.at + 3] = 0;
            continue;
        }
        for (const auto& old : there)
            if (has_key(old)) all[old.at + 3] = 0;
        mark(ram, label.key, true);
    }
    std::ranges::copy(code, all.begin() + static_cast<long>(start));
}

void move_key_assignments(hp41_ram_image& ram, hp41_code before, hp41_bytes& all, size_t start,
                          size_t size) {
    const auto old_labels = assigned_labels(before);
    const auto new_labels = assigned_labels(hp41_code(all).subspan(start, size));
    for (const auto& label : hp41_labels(all)) {
        if (label.key <= 0 || label.key >= keys) continue;
        const auto owner = new_labels[static_cast<size_t>(label.key)];
        if (owner && *owner + start != label.at) all[label.at + 3] = 0;
    }
    pass_on_keys(ram, before, hp41_code(all).subspan(start, size), all);
    const auto labels = assigned_labels(all);
    for (int key = 1; key < keys; ++key) {
        const auto n = static_cast<size_t>(key);
        if (!old_labels[n] && !new_labels[n]) continue;
        if (new_labels[n]) drop_functions(ram, key);
        mark(ram, key, labels[n] || has_function(ram, key));
    }
}

std::optional<int> compact_buffers(hp41_ram_image& ram) {
    int to = main_memory, from = main_memory;
    const auto move = [&](int count) {
        for (; count > 0; --count, ++from, ++to) {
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
        if (size == 0 || size > ram.end() - from) return std::nullopt;
        // A buffer that nobody has claimed since the calculator was switched on.
        if (ram.byte(from, 6) >> 4 == 0)
            for (int n = 0; n < size; ++n) ram[from++] = 0;
        else
            move(size);
    }
    return to;
}
