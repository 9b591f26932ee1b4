// Names and numbers of processor architectures and calculator platforms.
#pragma once

#include <string_view>

enum : int {
    arch_classic = 1,
    arch_woodstock,
    arch_cricket,
    arch_nut,
    arch_capricorn,
    arch_saturn
};

enum : int {
    platform_classic = 1,
    platform_classic_pr,
    platform_woodstock,
    platform_hawkeye,
    platform_topcat,
    platform_clyde,
    platform_kiss,
    platform_cricket,
    platform_spice,
    platform_coconut,
    platform_voyager,
    platform_kangaroo,
};

struct arch_info {
    const char* name;
    int word_bits;  // bit times of one word cycle
};

struct platform_info {
    const char* name;
    int arch = 0;                         // 0: none that is known
    const char* display_chars = nullptr;  // the chip that must bring the display's characters
};

const platform_info& get_platform_info(int platform);  // as for architectures
const arch_info& get_arch_info(int arch);      // row 0, "unknown", for a number outside the table
int find_arch_by_name(std::string_view name);  // 0 when unknown
int find_platform_by_name(std::string_view name);  // 0 when unknown

// The bits of a definition's arch_variant. The low ones mean something else on each architecture.
namespace variant {
constexpr int classic_data_addressing = 0x01;
constexpr int cricket_rom = 0x01;
constexpr int classic_hp65 = 0x02;
constexpr int woodstock_bank_by_s0 = 0x02;
constexpr int cmos_ram = 0x08;
constexpr int printing_hp10 = 0x10;
constexpr int woodstock_bank_in_page_1 = 0x20;
constexpr int four_rom_banks = 0x40;
constexpr int low_power_board = 0x80;
constexpr int nut_pause = 0x100;
}  // namespace variant
