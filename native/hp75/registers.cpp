// The HP-75's registers by name, for the debugger and saved states, each with the values that it
// can hold.
#include "hp75/pod.h"
#include "hp75/processor.h"

namespace {

// A row for what `field`, which holds nothing itself, finds in the machine for an element.
template <class Field>
constexpr reg_detail row(const char* name, int width, int count, int radix, uint64_t highest,
                         Field) {
    // Field{} makes the lambda anew inside each accessor, which the language allows only for
    // lambdas without captures. The field must therefore find its place from the machine and the
    // element number alone.
    return {name,
            width,
            count,
            radix,
            [](const void* data, int n) {
                // The field wants a machine it may change, since the same lambda serves reading
                // and writing; here its reference is only read.
                auto& m = *const_cast<hp75_machine*>(static_cast<const hp75_machine*>(data));
                return static_cast<uint64_t>(Field{}(m, static_cast<size_t>(n)));
            },
            [](void* data, int n, uint64_t value) {
                auto& place = Field{}(*static_cast<hp75_machine*>(data), static_cast<size_t>(n));
                // The value is cut to the type of the place: 0x1FF written to a byte leaves 0xFF.
                // Limits are not checked here; they stand in the row as the highest value.
                place = static_cast<std::remove_reference_t<decltype(place)>>(value);
            },
            highest};
}

// The overloads differ in their number of arguments. Six give everything, five leave out the
// count, which becomes 1, and four also leave out the highest value, which then follows from the
// width. "arp" needs five: it is 8 bits wide but goes only to 63.
template <class Field>
constexpr reg_detail row(const char* name, int width, int radix, uint64_t highest, Field field) {
    return row(name, width, 1, radix, highest, field);
}

template <class Field>
constexpr reg_detail row(const char* name, int width, int radix, Field field) {
    return row(name, width, 1, radix, registers::full(width), field);
}

// A time has two registers: its low byte, and the 32 bits above.
template <uint64_t hp75_clock::*time>
constexpr reg_detail high_part(const char* name) {
    // A time of 0x123456789A shows 0x12345678 here and 0x9A in its low part. Writing one part
    // keeps the other, so the two can be restored in either order.
    return {name,
            32,
            1,
            16,
            [](const void* data, int) {
                return static_cast<const hp75_machine*>(data)->clock.*time >> 8;
            },
            [](void* data, int, uint64_t value) {
                uint64_t& all = static_cast<hp75_machine*>(data)->clock.*time;
                // Everything above the low byte is replaced, also bits beyond the 40 that the two
                // registers can show.
                all = (all & 0xFF) | value << 8;
            },
            0xFFFF'FFFF};
}

template <uint64_t hp75_clock::*time>
constexpr reg_detail low_part(const char* name) {
    return {name,
            32,
            1,
            16,
            [](const void* data, int) {
                return static_cast<const hp75_machine*>(data)->clock.*time & 0xFF;
            },
            [](void* data, int, uint64_t value) {
                uint64_t& all = static_cast<hp75_machine*>(data)->clock.*time;
                // The value is not masked, so it has to keep to the 0xFF given as highest; more
                // would run into the upper part.
                all = (all & ~uint64_t{0xFF}) | value;
            },
            0xFF};
}

uint8_t& hpil_register(hp75_machine& m, size_t n) {
    hpil_interface& chip = m.hpil;
    // Elements 3 to 7 are scratch[0] to scratch[4], between the named registers at 0 to 2 and
    // those at 8 and 9. The row "hpil" has ten elements, so n stays below 10.
    switch (n) {
        case 0:
            return chip.status;
        case 1:
            return chip.il_flags;
        case 2:
            return chip.data_in;
        case 8:
            return chip.control;
        case 9:
            return chip.data_out;
        default:
            return chip.scratch[n - 3];
    }
}

using m = hp75_machine;

// The names of the modules' files, byte by byte. States of the first versions have the bytes of
// letters like Ü as negative numbers of 32 bits.
constexpr reg_detail port_files() {
    reg_detail names = row(
        "port_files", 8, 780, 16, 255, [](m & x, size_t n) -> auto& {
            // 780 elements are three names of 260 bytes: element 261 is byte 1 of the second name.
            // Seen as uint8_t, a byte above 0x7F reads as 128 to 255 also where char has a sign;
            // otherwise widening it to 64 bits would make a huge number of it.
            return reinterpret_cast<uint8_t&>(x.port_files[n / 260][n % 260]);
        });
    // Both forms end as the same byte, because the setter keeps only the low 8 bits: 0xFFFFFFDC is
    // stored as 0xDC. What lies between the two ranges is no byte and is refused.
    names.valid = [](const void*, uint64_t value) {
        return value <= 0xFF || (value >= 0xFFFF'FF80 && value <= 0xFFFF'FFFF);
    };
    return names;
}

// Most rows need just one lambda that returns a reference. The times and "pod_kb" have accessors
// of their own, since a part of a number has no reference and the size of the pod is not simply
// stored. "pod_registers" lays four pointers of four bytes in a row: element 6 is pointers[1][2].
constexpr reg_detail rows[] = {
    row(
        "r", 8, 72, 16, 255, [](m& x, size_t n) -> auto& { return x.cpu.r[n]; }),
    row(
        "arp", 8, 8, 63, [](m& x, size_t) -> auto& { return x.cpu.arp; }),
    row(
        "drp", 8, 8, 63, [](m& x, size_t) -> auto& { return x.cpu.drp; }),
    row(
        "e", 4, 16, [](m& x, size_t) -> auto& { return x.cpu.e; }),
    row(
        "flags", 8, 2, [](m& x, size_t) -> auto& { return x.cpu.flags; }),
    row(
        "rom_slot", 8, 16, [](m& x, size_t) -> auto& { return x.memory.rom_slot; }),
    row(
        "len_dr", 32, 10, 7, [](m& x, size_t) -> auto& { return x.cpu.len_dr; }),
    row(
        "timer_status", 32, 16, [](m& x, size_t) -> auto& { return x.clock.timer_status; }),
    row(
        "comparator_status", 32, 16, 255,
        [](m& x, size_t) -> auto& { return x.clock.comparator_status; }),
    high_part<&hp75_clock::timer>("timer"),
    low_part<&hp75_clock::timer>("timer_low"),
    high_part<&hp75_clock::comparator>("comparator"),
    low_part<&hp75_clock::comparator>("comparator_low"),
    row(
        "interrupts", 32, 10, 1, [](m& x, size_t) -> auto& { return x.interrupts; }),
    row(
        "lcd", 8, 34, 16, 255, [](m& x, size_t n) -> auto& { return x.lcd[n]; }),
    row(
        "key", 32, 16, 255, [](m& x, size_t) -> auto& { return x.keyboard.key; }),
    row(
        "hpil", 8, 10, 16, 255, [](m& x, size_t n) -> auto& { return hpil_register(x, n); }),
    row(
        "deep_sleep", 1, 2, [](m& x, size_t) -> auto& { return x.deep_sleep; }),
    row(
        "light_sleep", 1, 2, [](m& x, size_t) -> auto& { return x.light_sleep; }),
    row(
        "ram_module", 1, 2, [](m& x, size_t) -> auto& { return x.memory.ram_module; }),
    port_files(),
    row(
        "diagnostic_timer", 32, 4, 16, 0xFFFF'FFFF,
        [](m& x, size_t n) -> auto& { return x.diagnostic.timer[n]; }),
    {"pod_kb", 32, 1, 10,
     [](const void* data, int) {
         return static_cast<uint64_t>(static_cast<const m*>(data)->pod.kb);
     },
     [](void* data, int, uint64_t value) {
         // Set through hp75_set_pod instead of writing pod.kb. The row admits only 0, 32 and 64;
         // the highest value alone would let 33 pass.
         hp75_set_pod(*static_cast<m*>(data), static_cast<int>(value));
     },
     64, [](const void*, uint64_t value) { return value == 0 || value == 32 || value == 64; }},
    row(
        "pod_registers", 8, 16, 16, 255,
        [](m& x, size_t n) -> auto& { return x.pod.pointers[n / 4][n % 4]; }),
    row(
        "pod_status", 8, 4, 16, 255, [](m& x, size_t n) -> auto& { return x.pod.status[n]; }),
    row(
        "pod_memic", 32, 10, 3, [](m& x, size_t) -> auto& { return x.pod.mode; }),
};

}  // namespace

// The span owns nothing, but the rows last as long as the program. Both are constants made at
// compile time, so the span is ready when hp75_chip_detail takes it during start-up.
const std::span<const reg_detail> hp75_registers = rows;
