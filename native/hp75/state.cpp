/*
 * Gives every part of the machine that is saved a range of addresses, a byte at each. RAM, I/O
 * page, pod and Diagnostic memory are reached directly; the video interface and the devices save
 * themselves as blocks, which wait in m.state_areas. A save therefore reads each of these two from
 * its first address upwards. A restore calls hp75_begin_restore(), writes the bytes, and then lets
 * hp75_restore_devices() unpack the blocks.
 */
#include "hp75/state.h"

#include <algorithm>

#include "hp75/loop.h"

namespace {

// Each area ends where the next begins: 24,576 bytes of RAM, 256 of I/O page, 65,536 for the pod.
// Moving a boundary changes the meaning of saved addresses.
constexpr int io_start = 24'576, video_start = 24'832, devices_start = 36'890;
constexpr int pod_marker = hp75_plain_state_end, pod_start = 38'583, diagnostic_start = 104'119;
constexpr size_t video_area = devices_start - video_start,
                 devices_area = pod_marker - devices_start;

// Fresh blocks each time that their first byte is read. The video interface's length comes first.
void fill_video_area(hp75_machine& m) {
    auto& area = m.state_areas.video;
    const auto block = m.video ? m.video->save() : std::vector<uint8_t>();
    area.assign(video_area, 0);
    // The low byte goes first: a block of 300 bytes starts with 44, 1, 0, 0. No video interface
    // gives a length of 0. The block must fit into the 12,054 bytes that remain.
    for (size_t n = 0; n < 4; ++n) area[n] = static_cast<uint8_t>(block.size() >> 8 * n);
    std::ranges::copy(block, area.begin() + 4);
}

void fill_devices_area(hp75_machine& m) {
    auto& area = m.state_areas.devices;
    area = m.devices.save();
    area.resize(devices_area);
}

template <class Bytes>
bool put(Bytes& bytes, int at, uint64_t value) {
    if (value > 0xFF) return false;
    bytes[static_cast<size_t>(at)] = static_cast<uint8_t>(value);
    return true;
}

bool put_area(std::vector<uint8_t>& area, size_t size, int at, uint64_t value) {
    // Sizes the area at its first write and changes nothing later. An area that is never written
    // stays empty, by which hp75_restore_devices() knows that the state had none.
    area.resize(size);
    return put(area, at, value);
}

uint64_t get_area(const std::vector<uint8_t>& area, int at) {
    return static_cast<size_t>(at) < area.size() ? area[static_cast<size_t>(at)] : 0;
}

}  // namespace

// No value means that there is nothing to save at this address. The ranges are tested upwards, so
// each test needs only its upper end.
std::optional<uint64_t> hp75_read_state(hp75_machine& m, int address) {
    if (address < 0 || address >= hp75_state_end) return std::nullopt;
    if (address < io_start) return m.memory.ram[static_cast<size_t>(address)];
    if (address < video_start) return m.memory.io()[static_cast<size_t>(address - io_start)];
    if (address == video_start) fill_video_area(m);
    if (address < devices_start) return get_area(m.state_areas.video, address - video_start);
    if (address == devices_start) fill_devices_area(m);
    if (address < pod_marker) return get_area(m.state_areas.devices, address - devices_start);
    // In steps of 8 KB, to fit a byte: 64 KB is saved as 8.
    if (address == pod_marker) return static_cast<uint64_t>(m.pod.kb / 8);
    if (address < diagnostic_start) {  // zeros are not worth saving
        const auto at = static_cast<size_t>(address - pod_start);
        if (at >= m.pod.memory.size() || !m.pod.memory[at]) return std::nullopt;
        return m.pod.memory[at];
    }
    if (!m.diagnostic.valid) return std::nullopt;
    const auto at = static_cast<size_t>(address - diagnostic_start);
    const size_t ram = m.diagnostic.ram.size();
    return at < ram ? m.diagnostic.ram[at] : m.diagnostic.io[at - ram];
}

bool hp75_write_state(hp75_machine& m, int address, uint64_t value) {
    if (address < 0 || address >= hp75_state_end) return false;
    if (address < io_start) return put(m.memory.ram, address, value);
    if (address < video_start) {
        const auto io = m.memory.io();
        return put(io, address - io_start, value);
    }
    if (address < devices_start)
        return put_area(m.state_areas.video, video_area, address - video_start, value);
    if (address < pod_marker)
        return put_area(m.state_areas.devices, devices_area, address - devices_start, value);
    if (address == pod_marker) {
        // Zeros were left out of the state, so the memory is cleared before the other bytes
        // arrive. The marker has to be written ahead of them, and is refused when the pod's size
        // differs.
        std::ranges::fill(m.pod.memory, uint8_t{0});
        return value * 8 == static_cast<uint64_t>(m.pod.kb);
    }
    if (address < diagnostic_start) {
        const int at = address - pod_start;
        return static_cast<size_t>(at) < m.pod.memory.size() && put(m.pod.memory, at, value);
    }
    const int at = address - diagnostic_start;
    const auto ram = static_cast<int>(m.diagnostic.ram.size());
    // The displaced memory counts only once its last byte is written, so that byte has to come
    // last.
    if (address == hp75_state_end - 1) m.diagnostic.valid = true;
    return at < ram ? put(m.diagnostic.ram, at, value) : put(m.diagnostic.io, at - ram, value);
}

void hp75_begin_restore(hp75_machine& m) {
    m.diagnostic.valid = false;
    m.state_areas = {};
}

// A block that a device refuses leaves it as it was.
void hp75_restore_devices(hp75_machine& m) {
    const std::vector<uint8_t>& video = m.state_areas.video;
    size_t length = 0;
    // Runs from the fourth byte down to the first, to undo the order of saving; an empty area
    // leaves the length at 0, and the present video interface stays.
    for (size_t n = 4; n-- && !video.empty();) length = length << 8 | video[n];
    if (length && length <= video_area - 4) {
        hp75_video restored;
        if (restored.load(std::span(video).subspan(4, length))) m.video = std::move(restored);
    }
    if (!m.state_areas.devices.empty()) m.devices.load(m.state_areas.devices);
    // Comes after both blocks, so that the loop is built from the restored devices.
    hp75_rebuild_loop(m);
    m.state_areas = {};
}
