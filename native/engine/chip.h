// Everything that executes or reacts inside a calculator is a chip: a record in the simulator's
// list, a descriptor that all chips of a kind share, and a data block of its own. The descriptor's
// table of named registers lets tools and saved states read and write a chip without knowing it.
#pragma once

#include <array>
#include <cstddef>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

#include "engine/events.h"

struct sim_handle;
struct chip;
struct plugin_module;

// What definitions, modules and saved states know by name (chip_types.cpp).
enum class chip_type : int {
    unknown,
    classic_ctc,
    classic_arc,
    classic_clock_driver,
    classic_cathode_driver,
    classic_anode_driver,
    classic_rom,
    classic_ram,
    classic_program_memory,
    woodstock_act,
    woodstock_cathode_driver_12,
    woodstock_cathode_driver_14,
    woodstock_anode_driver,
    woodstock_ram,
    woodstock_rom_ram,
    woodstock_pick,
    woodstock_crc,
    cricket_act,
    cricket_rom,
    spice_act,
    nut_cpu,
    nut_rom,
    nut_ram,
    coconut_lcd,
    nut_phineas,
    nut_helios,
    nut_hyster,
    nut_cheshire,
    nut_grapenuts,  // HP-IL
    nut_blinky,     // infrared
    nut_hepax,
    voyager_r2d2,
    rezirorev_lp,
    capricorn_cpu,
    count
};

struct reg_detail {
    const char* name;
    int width;  // bits of one element
    int count;  // elements: 1 for a scalar
    int radix;  // 2, 8, 10 or 16, for display
    uint64_t (*get)(const void* data, int element);
    void (*set)(void* data, int element, uint64_t value);
    uint64_t highest;  // the largest value that a write from outside may give
    bool (*valid)(const void* data, uint64_t value) = nullptr;  // in place of `highest`, if given
};

namespace registers {
template <class M>
struct member_of;
template <class T, class M>
struct member_of<M T::*> {
    using owner = T;
    using type = M;
};
template <class M>
struct shape {
    using element = M;
    static constexpr int count = 1;
    static M& at(M& m, int) { return m; }
};
template <class E, size_t N>
struct shape<std::array<E, N>> {
    using element = E;
    static constexpr int count = N;
    static E& at(std::array<E, N>& m, int n) { return m[static_cast<size_t>(n)]; }
};
template <class E, size_t N>
struct shape<E[N]> {
    using element = E;
    static constexpr int count = N;
    static E& at(E (&m)[N], int n) { return m[n]; }
};
constexpr uint64_t full(int width) {
    return width >= 64 ? ~uint64_t{0} : (uint64_t{1} << width) - 1;
}
}  // namespace registers

// A row for a field of the chip's data block: reg<&nut_reg::pc>("pc", 16, 16). A negative number
// reads as its 32 bits, so -1 is 0xFFFFFFFF whatever the field's type.
template <auto Member>
constexpr reg_detail reg(const char* name, int width, int radix, uint64_t highest,
                         bool (*valid)(const void*, uint64_t) = nullptr) {
    using traits = registers::member_of<decltype(Member)>;
    using owner = typename traits::owner;
    using shape = registers::shape<typename traits::type>;
    using element = typename shape::element;
    return {name,
            width,
            shape::count,
            radix,
            [](const void* data, int n) -> uint64_t {
                auto& value =
                    shape::at(const_cast<owner*>(static_cast<const owner*>(data))->*Member, n);
                if constexpr (sizeof(element) <= 4)
                    return static_cast<uint32_t>(value);
                else
                    return static_cast<uint64_t>(value);
            },
            [](void* data, int n, uint64_t value) {
                shape::at(static_cast<owner*>(data)->*Member, n) = static_cast<element>(value);
            },
            highest,
            valid};
}
template <auto Member>
constexpr reg_detail reg(const char* name, int width, int radix) {
    return reg<Member>(name, width, radix, registers::full(width));
}

// A clock that the application can keep in step with the host's.
struct chip_clock {
    // The host's time moves it by `advance`, and the machine's cycles do not; or the other way
    // round. Said before every tick.
    void (*follow_host)(chip&, bool);
    // Returns how many of the microseconds made up whole steps of the clock; the rest comes again.
    int64_t (*advance)(chip&, int64_t microseconds);
};

struct chip_detail {
    const char* name;  // as the debugger shows it, such as "Nut" or "Helios printer"
    chip_type type;
    std::span<const reg_detail> regs;
    void (*event_fn)(sim_handle&, chip&, chip_event_code, uint32_t arg1, uint32_t arg2) = nullptr;
    // Called once a word cycle, also while the processor sleeps. Leave it out unless needed: it is
    // the only thing in the engine that every instruction pays for.
    void (*cycle_fn)(sim_handle&, chip&) = nullptr;
    // Why what a saved state has put into the machine is of no use, in a sentence for the user;
    // empty when it is sound. Asked before the chips get event_restore_done, and `done` after it.
    std::string (*restore_fault)(const chip&, bool done) = nullptr;
    const chip_clock* clock = nullptr;
};

struct chip {
    sim_handle* sim;
    plugin_module* module;  // the plug-in module that brought the chip, or none
    const chip_detail* detail;
    std::unique_ptr<void, void (*)(void*)> data;
    std::function<void(chip&, chip_message)> message_callback;
};

template <class T>
T& chip_data(chip& c) {
    return *static_cast<T*>(c.data.get());
}

// Appends a chip to the simulator's list; it owns the data block.
chip& install_chip(sim_handle&, plugin_module*, const chip_detail&,
                   std::unique_ptr<void, void (*)(void*)> data);
// The same with a fresh data block of type T.
template <class T>
chip& install_chip(sim_handle& sim, plugin_module* module, const chip_detail& detail) {
    return install_chip(sim, module, detail,
                        {new T(), [](void* data) { delete static_cast<T*>(data); }});
}

// Chip kinds that can be installed by number or name. An install function returns none when it
// refuses, or when the kind adds no chip record of its own.
using chip_install_fn = chip* (*)(sim_handle&, plugin_module*, chip_type, int index, int flags);
struct chip_type_info {
    const char* name;
    int arch = 0;  // whose definitions may name it; 0: none
    chip_install_fn install = nullptr;
};
const chip_type_info& get_chip_type_info(chip_type);
chip_type find_chip_type_by_name(std::string_view name);
// Rooms above the engine enter the chips that they build themselves.
void sim_register_chip_type(chip_type, chip_install_fn install);

chip* sim_add_chip(sim_handle&, plugin_module*, chip_type, int index, int flags);
// Tells the chip to undo its installation, then releases it with its data.
void sim_remove_chip(sim_handle&, chip&);
chip* sim_find_chip(sim_handle&, std::string_view name);
chip* sim_find_chip_of_type(sim_handle&, chip_type);
chip* sim_find_clock(sim_handle&);  // the first chip that has one

// Named registers; every index is checked, and a value must keep to the register's own rule.
int sim_find_register(const chip&, std::string_view name);  // -1 when absent
bool sim_read_register(const chip&, int index, int element, uint64_t& value);
bool sim_register_accepts(const chip&, int index, int element, uint64_t value);
bool sim_write_register(chip&, int index, int element, uint64_t value);
std::optional<uint64_t> sim_register(const chip&, std::string_view name, int element = 0);

std::string sim_restore_fault(const sim_handle&, bool done);  // the first chip's that has one

void sim_send_chip_msg_to_gui(chip&, chip_message);
