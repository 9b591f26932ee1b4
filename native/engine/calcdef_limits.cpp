#include "engine/calcdef_limits.h"

#include <algorithm>

namespace {
constexpr size_t most_chips = 256;
constexpr size_t most_rom_words = 1048576;

struct platform_range {
    int arch, first, last;
};
constexpr platform_range platforms[] = {
    {arch_classic, platform_classic, platform_classic},
    {arch_woodstock, platform_woodstock, platform_kiss},
    {arch_woodstock, platform_spice, platform_spice},
    {arch_cricket, platform_cricket, platform_cricket},
    {arch_nut, platform_coconut, platform_voyager},
    {arch_capricorn, platform_kangaroo, platform_kangaroo},
};

struct type_range {
    int arch, first, last;
};
constexpr type_range chip_types[] = {
    {arch_classic, 1, 8},   {arch_woodstock, 9, 16}, {arch_woodstock, 19, 19},
    {arch_cricket, 17, 18}, {arch_nut, 20, 31},      {arch_capricorn, 33, 33},
};

struct memory_limit {
    int words;
    unsigned banks;
};

memory_limit limit_of(const calcdef& def, std::string_view addr_space) {
    const unsigned woodstock_banks = def.arch_variant & variant::four_rom_banks ? 0xF : 3;
    if (addr_space == "inst") {
        if (def.arch == arch_nut) return {65536, 0x1F};
        if (def.arch == arch_woodstock) return {4096, woodstock_banks};
        return {4096, 1};
    }
    if (addr_space == "data") {
        if (def.arch == arch_nut) return {1024, 0x1F};
        if (def.arch == arch_woodstock) return {256, woodstock_banks};
        if (def.arch == arch_cricket) return {0, 0};
        return {def.arch_variant & 3 ? 100 : 10, 1};
    }
    return {0, 0};
}
}  // namespace

bool check_machine(definition_reader& reader) {
    const calcdef& def = reader.def;
    const bool fits = std::any_of(std::begin(platforms), std::end(platforms), [&](const auto& row) {
        return row.arch == def.arch && def.platform >= row.first && def.platform <= row.last;
    });
    if (!fits || def.model.empty())
        return reader.fail("incompatible CPU architecture/platform or missing model");
    if (def.model == "25c" && (def.arch != arch_woodstock || def.platform != platform_woodstock ||
                               !(def.arch_variant & variant::cmos_ram)))
        return reader.fail(
            "HP-25C requires a Woodstock definition with the CMOS RAM flag (arch_variant mask "
            "0x08). Set arch_variant 0x08 in the definition.");
    return true;
}

bool check_chip(definition_reader& reader, const chip_definition& chip) {
    constexpr int coconut_lcd = 23, hepax = 30, voyager_lcd = 31;
    const calcdef& def = reader.def;
    bool fits = std::any_of(std::begin(chip_types), std::end(chip_types), [&](const auto& row) {
        return row.arch == def.arch && chip.type >= row.first && chip.type <= row.last;
    });
    fits &= chip.type != coconut_lcd || def.platform == platform_coconut;
    fits &= chip.type != voyager_lcd || def.platform == platform_voyager;
    fits &= chip.type == hepax ? chip.index >= 1 && chip.index <= 4 : chip.index <= 1;
    if (!fits || def.chips.size() >= most_chips)
        return reader.fail("unsupported chip type or index for architecture");
    const bool taken = std::any_of(def.chips.begin(), def.chips.end(), [&](const auto& other) {
        return other.type == chip.type && other.index == chip.index;
    });
    if (taken && get_chip_type_info(chip.type).install)
        return reader.fail("duplicate chip id or installed chip index");
    return true;
}

bool check_memory(definition_reader& reader, const memory_definition& memory) {
    const memory_limit limit = limit_of(reader.def, memory.addr_space);
    if (memory.size <= 0 || memory.base_addr >= limit.words ||
        memory.size > limit.words - memory.base_addr || !memory.banks ||
        memory.banks & ~limit.banks)
        return reader.fail("memory address, size or banks exceed architecture bounds");
    if (memory.addr_space != "inst") return true;
    if (reader.def.arch == arch_woodstock && memory.banks & 0xC && memory.base_addr < 1024)
        return reader.fail("ROM banks 2 and 3 cannot cover page 0 (the first 1K words)");
    reader.rom_words += static_cast<size_t>(memory.size);
    if (reader.rom_words > most_rom_words)
        return reader.fail("QCF total ROM storage exceeds one million words");
    return true;
}
