/*
 * Decides whether the parts of a definition fit its architecture. The element readers call these
 * checks before they store a chip or memory, and after the machine's own fields are set, since
 * limits depend on architecture and variant. Each check reports through the reader and returns
 * false on a misfit; check_memory also keeps a running ROM total there.
 */
#include "engine/calcdef_limits.h"

#include <algorithm>

namespace {
constexpr size_t most_chips = 256;
constexpr size_t most_rom_words = 1048576;

// An unknown processor or address space gets a default memory_limit instead of a failure of its
// own.
memory_limit limit_of(const calcdef& def, std::string_view addr_space) {
    const processor_ops* processor = sim_processor_dispatch(def.arch);
    if (!processor) return {};
    if (addr_space == "inst") return processor->rom_limit(def.arch_variant);
    return addr_space == "data" ? processor->ram_limit(def.arch_variant) : memory_limit{};
}
}  // namespace

bool check_machine(definition_reader& reader) {
    const calcdef& def = reader.def;
    if (get_platform_info(def.platform).arch != def.arch || def.model.empty())
        return reader.fail("incompatible CPU architecture/platform or missing model");
    if (def.model == "25c" && (def.arch != arch_woodstock || def.platform != platform_woodstock ||
                               !(def.arch_variant & variant::cmos_ram)))
        return reader.fail(
            "HP-25C requires a Woodstock definition with the CMOS RAM flag (arch_variant mask "
            "0x08). Set arch_variant 0x08 in the definition.");
    return true;
}

bool check_chip(definition_reader& reader, const chip_definition& chip) {
    const calcdef& def = reader.def;
    // The conditions add up in one flag because they share a message. Index 1 to 4 applies to
    // nut_hepax, 0 or 1 to the other types; the range table has already ruled out negative values.
    bool fits = get_chip_type_info(chip.type).arch == def.arch;
    fits &= chip.type != chip_type::coconut_lcd || def.platform == platform_coconut;
    fits &= chip.type != chip_type::voyager_r2d2 || def.platform == platform_voyager;
    fits &=
        chip.type == chip_type::nut_hepax ? chip.index >= 1 && chip.index <= 4 : chip.index <= 1;
    if (!fits || def.chips.size() >= most_chips)
        return reader.fail("unsupported chip type or index for architecture");
    const bool taken = std::any_of(def.chips.begin(), def.chips.end(), [&](const auto& other) {
        return other.type == chip.type && other.index == chip.index;
    });
    // Types without an install function may repeat, as calcdef_init_chips adds no chip for them.
    if (taken && get_chip_type_info(chip.type).install)
        return reader.fail("duplicate chip id or installed chip index");
    return true;
}

bool check_memory(definition_reader& reader, const memory_definition& memory) {
    const memory_limit limit = limit_of(reader.def, memory.addr_space);
    // Comparing the size with the room left avoids the sum of base and size, which could overflow.
    // With a limit of 4096 words and base 3072, 1024 words fit and 1025 do not.
    if (memory.size <= 0 || memory.base_addr >= limit.words ||
        memory.size > limit.words - memory.base_addr || !memory.banks ||
        memory.banks & ~limit.banks)
        return reader.fail("memory address, size or banks exceed architecture bounds");
    if (memory.addr_space != "inst") return true;
    // The mask drops banks 0 and 1: banks "02" make 5, of which 4 remains, so such a memory must
    // start at or above only_low_banks.
    if (memory.banks & ~3u && memory.base_addr < limit.only_low_banks)
        return reader.fail("ROM banks 2 and 3 cannot cover page 0 (the first 1K words)");
    // The total runs over all chips of the file, and a memory counts once however many banks it
    // answers in.
    reader.rom_words += static_cast<size_t>(memory.size);
    if (reader.rom_words > most_rom_words)
        return reader.fail("QCF total ROM storage exceeds one million words");
    return true;
}
