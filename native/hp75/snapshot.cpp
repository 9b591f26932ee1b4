/*
 * Turns the machine into one flat block and back. Both ways go through the same tables in the same
 * order: magic, processor registers, I/O page, RAM, a byte of modes, device registers, and the
 * pod's memory to the end. Loading goes over the block twice with the same code, first only to
 * check every register and then to set them.
 */
#include "hp75/snapshot.h"

#include <algorithm>
#include <string_view>

#include "hp75/memory.h"
#include "hp75/processor.h"

namespace {

constexpr std::string_view magic = "QDHP75S3";

struct field {
    std::string_view name;  // of a register
    size_t bytes;           // of each of its elements, the low one first
};
// The order and the widths here are the format itself. A change to them also moves the sizes below
// and makes earlier blocks unreadable.
constexpr field processor_fields[] = {
    {"r", 1},
    {"arp", 1},
    {"drp", 1},
    {"e", 1},
    {"flags", 1},
    {"rom_slot", 1},
    {"len_dr", 4},
    {"timer_status", 4},
    {"comparator_status", 4},
    {"timer", 4},
    {"timer_low", 4},
    {"comparator", 4},
    {"comparator_low", 4},
    {"interrupts", 4},
    {"lcd", 1},
    {"key", 4},
};
constexpr field device_fields[] = {
    {"hpil", 1}, {"pod_kb", 4}, {"pod_registers", 1}, {"pod_status", 1}, {"pod_memic", 4}};

// The name must be one of hp75_registers, as the search's result is used directly.
const reg_detail& register_named(std::string_view name) {
    return *std::ranges::find(hp75_registers, name, &reg_detail::name);
}

void put(std::vector<uint8_t>& to, const hp75_machine& m, std::span<const field> fields) {
    for (const auto& [name, bytes] : fields) {
        const reg_detail& shown = register_named(name);
        // The low byte goes first: 0x1234 in four bytes becomes 34 12 00 00.
        for (int n = 0; n < shown.count; ++n)
            for (size_t byte = 0; byte < bytes; ++byte)
                to.push_back(static_cast<uint8_t>(shown.get(&m, n) >> 8 * byte));
    }
}

// The byte at pod_size_at counts the pod's KB: with 32 there, a block must have 25,026 + 32,768 =
// 57,794 bytes.
constexpr size_t size_without_pod = 25'026, pod_size_at = 24'998;

// Moves the caller's span on, so the order of the calls decides what each one gets. There must be
// `size` bytes left, which the check of the whole length ensures beforehand.
std::span<const uint8_t> cut(std::span<const uint8_t>& from, size_t size) {
    const auto front = from.first(size);
    from = from.subspan(size);
    return front;
}

// Checks the registers at the front of `from`, and sets them when it shall.
bool take(std::span<const uint8_t>& from, hp75_machine& m, std::span<const field> fields,
          bool set) {
    for (const auto& [name, bytes] : fields) {
        const reg_detail& shown = register_named(name);
        for (int n = 0; n < shown.count; ++n) {
            uint64_t value = 0;
            const auto element = cut(from, bytes);
            for (size_t byte = bytes; byte--;) value = value << 8 | element[byte];
            // A register's own test takes the place of the plain upper limit where there is one.
            if (shown.valid ? !shown.valid(&m, value) : value > shown.highest) return false;
            if (set) shown.set(&m, n, value);
        }
    }
    return true;
}

bool load(hp75_machine& m, std::span<const uint8_t> from, bool set) {
    cut(from, magic.size());
    if (!take(from, m, processor_fields, set)) return false;
    // These are cut out even when only checking, to get at the modes and device registers behind
    // them.
    const auto io = cut(from, m.memory.io().size()), ram = cut(from, m.memory.ram.size());
    const uint8_t modes = cut(from, 1)[0];
    if (!take(from, m, device_fields, set)) return false;
    if (!set) return true;
    std::ranges::copy(io, m.memory.io().begin());
    std::ranges::copy(ram, m.memory.ram.begin());
    std::ranges::copy(from, m.pod.memory.begin());
    m.deep_sleep = modes & 1;
    m.light_sleep = modes & 2;
    m.memory.ram_module = modes & 4;
    return true;
}

}  // namespace

std::vector<uint8_t> hp75_snapshot(const hp75_machine& m) {
    std::vector<uint8_t> all(magic.begin(), magic.end());
    const auto add = [&](const auto& bytes) { all.insert(all.end(), bytes.begin(), bytes.end()); };
    put(all, m, processor_fields);
    add(m.memory.io());
    add(m.memory.ram);
    all.push_back(
        static_cast<uint8_t>(m.deep_sleep | m.light_sleep << 1 | m.memory.ram_module << 2));
    put(all, m, device_fields);
    add(m.pod.memory);
    return all;
}

bool hp75_load_snapshot(hp75_machine& m, std::span<const uint8_t> snapshot) {
    // The length comes first, because the next two conditions read inside the block.
    if (snapshot.size() < size_without_pod ||
        !std::ranges::equal(snapshot.first(magic.size()), magic) ||
        snapshot.size() != size_without_pod + 1024 * size_t{snapshot[pod_size_at]} ||
        !load(m, snapshot, false))
        return false;
    load(m, snapshot, true);
    // Which RAM is mapped and which ROM is in the window follow from the values just loaded, so
    // both are set up again from them.
    hp75_map_ram(m);
    hp75_select_slot(m, m.memory.rom_slot);
    m.hpil.restored();
    m.wake_now = true;
    return true;
}
