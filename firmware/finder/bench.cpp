#include "bench.h"

#include <algorithm>

#include "base/text.h"
#include "display/text.h"
#include "engine/calcdef.h"
#include "engine/calcdef_flags.h"
#include "engine/memory.h"

namespace {
constexpr int on_key = 0x18;  // of the Nut processor

// It has five columns of eight keys.
bool is_wired(int code) {
    const int column = code >> 4, row = code & 15;
    return row < 8 && (column == 1 || column == 3 || column == 7 || column == 8 || column == 12);
}
}  // namespace

std::unique_ptr<Bench> Bench::open(const std::string& definition, std::string& error) {
    auto bench = std::make_unique<Bench>();
    bench->sim = sim_init(definition, {}, error);
    if (!bench->sim) return nullptr;
    sim_handle& sim = *bench->sim;
    sim.silent = true;
    chip* printer = sim_find_chip(sim, "PICK");
    bench->keys = printer ? printer : sim.chips.front().get();
    for (int code = -99; code < 100; ++code)
        if (const auto key = calcdef_get_key(*sim.definition, code))
            bench->named.insert(key->hw_keycode);
    return bench;
}

std::vector<int> Bench::codes() const {
    std::vector<int> all;
    if (sim->arch != arch_nut) {
        for (int code = 0; code < (sim->arch == arch_classic ? 64 : 256); ++code)
            all.push_back(code);
        return all;
    }
    // A definition with other wires than the real machines knows its keys.
    const bool own = !std::all_of(named.begin(), named.end(),
                                  [](int code) { return code == on_key || is_wired(code); });
    for (int code = 1; code < 256; ++code)
        if (code != on_key && (every_code || (own ? named.count(code) : is_wired(code))))
            all.push_back(code);
    return all;
}

std::vector<const char*> Bench::flags() const {
    if (sim->arch == arch_classic) return {"f1", "f2"};
    if (sim->arch != arch_woodstock) return {};
    // Card readers and printers answer through f2: held there, it says yes to every question. With
    // a printer f1 is the button that feeds its paper. The card reader has inputs of its own.
    const bool reader = sim_find_chip(*sim, "CRC"), printer = sim_find_chip(*sim, "PICK");
    std::vector<const char*> free;
    if (reader) free = {"cf1", "cf2", "cf3", "cf4"};
    if (!printer) free.push_back("f1");
    free.push_back("f1-cond-s0");
    if (!reader && !printer) free.insert(free.end(), {"f2", "f2-cond-s0"});
    return free;
}

void Bench::hold(int code, bool pressed) {
    sim_event(*sim, *keys, event_key, static_cast<uint32_t>(code), pressed);
}

// Until the display shows the same for a while.
void Bench::settle() {
    constexpr int slice = 400, calm = 5, longest = 40;  // four seconds
    int same = 0;
    for (int n = 0; n < longest && same < calm; ++n) {
        const segment_words before = sim->display_segments;
        sim_advance(*sim, slice);
        const bool dark = sim->display_segments == segment_words{};
        same = !dark && sim->display_segments == before ? same + 1 : 0;
        if (dark && n >= 15) return;
    }
}

void Bench::begin() {
    sim_stop(*sim);
    sim_clear_memory(*sim);
    sim_reset(*sim);
    sim_set_switch(*sim, 0, 1);
    for (const std::string_view name : flags()) {
        chip* to = name.starts_with('c') ? sim_find_chip(*sim, "CRC") : sim->chips.front().get();
        sim_event(*sim, *to, event_set_flag,
                  static_cast<uint32_t>(find_flag(sim->arch, {}, name)->number),
                  held && held->name == name && held->value);
    }
    sim_start(*sim);
    settle();
    if (sim->arch != arch_nut) return;
    // Off and on again takes away the message that the memory is lost.
    const auto dark = [&] { return sim->display_segments == segment_words{}; };
    for (int n = 0; n < 4 && (n < 2 || dark()); ++n) {
        hold(on_key, true);
        sim_advance(*sim, 400);
        hold(on_key, false);
        settle();
    }
}

void Bench::press(const std::vector<int>& list) {
    begin();
    for (const auto& codes : {before, list})
        for (const int code : codes) {
            hold(code, true);
            sim_advance(*sim, 400);
            hold(code, false);
            settle();
        }
}

std::string Bench::text() {
    std::string text = qd_display_text(*sim, sim->display_segments);
    std::erase(text, '_');  // the HP-41's cursor
    return std::string(trim(text));
}

std::vector<bool> Bench::dots() {
    std::vector<bool> bits;
    for (const int address : {9, 10}) {
        const uint64_t word = sim_read_ram(*sim, address).value_or(0);
        for (int bit = 0; bit < 56; ++bit) bits.push_back(word >> bit & 1);
    }
    return bits;
}
