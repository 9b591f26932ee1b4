// Plugging modules into the HP-41 and taking them out.
#include "engine/modules.h"

#include <algorithm>
#include <map>

#include "base/text.h"
#include "engine/hp41_ram.h"
#include "engine/memory.h"
#include "engine/nut/module_labels.h"
#include "engine/nut/module_pages.h"
#include "engine/nut/module_placement.h"
#include "engine/nut/nut.h"
#include "engine/record.h"

namespace {

constexpr int port_count = 4;

// What the module's hardware is in the machine.
struct hardware_row {
    const char* name;
    chip_type chip = chip_type::unknown;  // none
    int flags = 0;
    const char* taken = nullptr;  // what the calculator has already when it refuses another
};
// The hardware number of the module file is the index into this table, so the order of the rows
// must follow these numbers.
constexpr hardware_row hardware_rows[] = {
    {"none"},
    {"82143A Printer", chip_type::nut_helios, 7, "a printer"},
    {"82104A Card Reader", chip_type::nut_hyster, 0, "a card reader"},
    {"82182A Time Module", chip_type::nut_phineas, 0, "a clock"},
    {"82153A Barcode Wand"},
    {"82160A HP-IL Module", chip_type::nut_grapenuts, 0, "an HP-IL loop"},
    {"82242A Infrared Printer Module", chip_type::nut_blinky, 0, "a printer"},
    {"HEPAX Module", chip_type::nut_hepax, 0, "a HEPAX"},
    {"W&W RAMBOX", chip_type::unknown, 0, "a RAMBOX"},
    {"MLDL2000"},
    {"CLONIX-41 Module"},
};

// Zero, negative and unknown numbers all lead to the first row, which has no chip.
const hardware_row& row_of(int hardware) {
    const bool known = hardware > 0 && hardware < static_cast<int>(std::size(hardware_rows));
    return hardware_rows[known ? hardware : 0];
}

// The HEPAX that is only RAM has no chip.
chip_type chip_of(const module_file& file) {
    // Without a ROM page the module is treated as plain memory, so it needs no chip and doesn't
    // clash with a HEPAX chip in the machine.
    const auto is_rom = [](const mod1_page& page) { return !page.ram; };
    if (file.header.hardware == hardware_hepax && std::ranges::none_of(file.pages, is_rom))
        return chip_type::unknown;
    return row_of(file.header.hardware).chip;
}

// A RAMBOX has no chip in the table, so it is looked for among the modules instead; the others are
// looked for among the chips. The two kinds of printer exclude each other: with nut_helios
// present, nut_blinky is refused, and the other way round.
bool has_already(const sim_handle& sim, int hardware, chip_type chip) {
    if (hardware == hardware_rambox)
        return std::ranges::any_of(sim.modules, [](const auto& module) {
            return module->header.hardware == hardware_rambox;
        });
    const auto is_same = [&](const auto& one) {
        const auto prints = [](chip_type type) {
            return type == chip_type::nut_helios || type == chip_type::nut_blinky;
        };
        const chip_type type = one->detail->type;
        return chip != chip_type::unknown && (type == chip || (prints(type) && prints(chip)));
    };
    return std::ranges::any_of(sim.chips, is_same);
}

// Only reads the machine, so a refusal leaves nothing to undo. With without_chip a chip that can't
// be installed is no obstacle, but a second one of its kind is still refused.
bool check_hardware(const sim_handle& sim, const module_file& file, bool without_chip,
                    std::string& error) {
    const int hardware = file.header.hardware;
    const hardware_row& row = row_of(hardware);
    const chip_type chip = chip_of(file);
    if (hardware == hardware_rambox && file.header.custom[0] > 3) {
        error = "The module file is damaged.";
        return false;
    }
    if (hardware == hardware_mldl2000 || hardware == hardware_clonix ||
        (chip != chip_type::unknown && !without_chip && !get_chip_type_info(chip).install)) {
        error = format_text("The %s is not supported.", row.name);
        return false;
    }
    if (has_already(sim, hardware, chip)) {
        error = format_text("The %s cannot be plugged in: the calculator already has %s.", row.name,
                            row.taken);
        return false;
    }
    return true;
}

// Extended memory that came without a module, from a dump, needs the functions of one.
bool brings_functions_to_memory(const sim_handle& sim, const mod1_header& header,
                                unsigned present) {
    constexpr unsigned extended_memory = 0x70;
    // Takes away the blocks that modules brought, which leaves those without an owner. With
    // present 0x30 and a module that owns 0x10, 0x20 remains; it lies within 0x70, so extended
    // memory without a module exists.
    for (const auto& module : sim.modules) present &= ~module->ram_blocks;
    return present & extended_memory && header.part_number == "82180A";
}

// Expects places in file order, one for each page, as native_module_placement returns them. The
// pages keep a pointer to the module, which must therefore stay at its address.
void fill_pages(sim_handle& sim, plugin_module& module, const module_file& file,
                const std::vector<page_place>& places) {
    std::map<int, int> bank_groups;  // of the file, as the machine numbers them
    for (size_t n = 0; n < places.size(); ++n) {
        const mod1_page& page = file.pages[n];
        const auto [bank, at] = places[n];
        sim_create_page(sim, bank, at, page.ram, &module);
        if (bank == 0) nut_select_bank(nut(sim), at, 0);  // a RAMBOX below may have switched
        // The page just created lies on top of its stack, which is why page_at returns it and not
        // one that it covers.
        nut_page& created = *nut(sim).page_at(bank, at);
        created.words = page.words;
        // The index in the file is the key by which module_pages.cpp finds this page again.
        created.origin = static_cast<int>(n);
        created.write_enable = page.ram && !page.write_protect;
        if (!page.bank_group) continue;
        // Group numbers of a file mean something only within that file; two modules may both use
        // 1. The first page of a group finds 0 in the map and gets a new number from the machine,
        // and later pages of the group reuse it.
        int& group = bank_groups[page.bank_group];
        if (!group) group = sim_create_bank_group();
        sim_set_page_bank_group(sim, bank, at, group);
    }
}

// Bit n of blocks stands for row n of the table: 0x05 creates the blocks of rows 0 and 2.
void create_ram(sim_handle& sim, unsigned blocks) {
    for (size_t n = 0; n < hp41_ram_block_table.size(); ++n)
        if (blocks >> n & 1)
            sim_create_ram(sim, hp41_ram_block_table[n].base, hp41_ram_block_table[n].size);
}

}  // namespace

plugin_module* plugin_module_get_by_port(const sim_handle& sim, int port) {
    for (const auto& module : sim.modules)
        if (module->port == port) return module.get();
    return nullptr;
}

// Returns the installed module, owned by sim.modules, or nullptr with the reason in error. A port
// below 1 means no particular port, so the checks for an occupied port don't apply. Plugging the
// same path into the same port again returns the module that is there.
plugin_module* sim_install_module(sim_handle& sim, const std::string& path, int port,
                                  bool without_chip, std::string& error) {
    if (sim.arch != arch_nut || sim.platform != platform_coconut) {
        error = "Only an HP-41 has ports for modules.";
        return nullptr;
    }
    if (port > port_count) {
        error = "An HP-41 has ports 1 to 4.";
        return nullptr;
    }
    if (plugin_module* there = port >= 1 ? plugin_module_get_by_port(sim, port) : nullptr) {
        if (there->path == path) return there;
        error = format_text("There is a module in port %d already.", port);
        return nullptr;
    }

    // Whatever can be refused is refused before anything changes.
    const auto file = read_module_file(path, error);
    if (!file || !check_hardware(sim, *file, without_chip, error)) return nullptr;
    const mod1_header& header = file->header;
    const unsigned present = sim_hp41_ram_present(sim);
    const unsigned blocks = sim_hp41_ram_blocks(header.mem_modules, header.xmem_modules,
                                                header.part_number, port, present);
    // No new blocks is an error only for a module that should bring memory. The exception is a
    // module whose functions are wanted for memory that is there already.
    if (!blocks && (header.mem_modules || header.xmem_modules) &&
        !brings_functions_to_memory(sim, header, present)) {
        error = "The calculator has the memory of this module already.";
        return nullptr;
    }
    const auto places = native_module_placement(sim, *file, port, error);
    if (!places) return nullptr;

    // The module gets its final address on the heap before pages and chip refer to it. Moving the
    // unique_ptr into sim.modules later leaves that address as it is.
    auto module = std::make_unique<plugin_module>(plugin_module{
        path, header.title, port, header, file->digest, blocks, header.custom[0], {}});
    fill_pages(sim, *module, *file, *places);
    const chip_type chip = without_chip ? chip_type::unknown : chip_of(*file);
    // The chip is the last thing that can fail, so it comes before the RAM is created and the
    // module is listed. On failure only the pages have to go, and they must go before the module
    // they point to is destroyed on return.
    if (chip != chip_type::unknown &&
        !sim_add_chip(sim, module.get(), chip, 0, row_of(header.hardware).flags)) {
        sim_remove_module_pages(sim, *module);
        error = format_text("The %s cannot be plugged in.", row_of(header.hardware).name);
        return nullptr;
    }
    create_ram(sim, blocks);
    module->labels = read_private_labels(path, module->digest, header.num_pages);
    sim.modules.push_back(std::move(module));
    sim_rambox_reconfigure(sim);
    sim_record_rom_changed(sim, "ROM changed");
    return sim.modules.back().get();
}

// Refuses a module that brought memory or has a chip in the machine. One whose chip was left out
// with without_chip can be removed, as no chip belongs to it.
bool sim_remove_module(sim_handle& sim, plugin_module& module) {
    if (module.header.mem_modules || module.header.xmem_modules) return false;
    const auto belongs = [&](const auto& one) { return one->module == &module; };
    if (std::ranges::any_of(sim.chips, belongs)) return false;
    sim_program_remove_module(sim, module);
    sim_remove_module_pages(sim, module);
    sim_rambox_reconfigure(sim);
    sim_record_rom_changed(sim, "Module removed");
    // This destroys the module, so it comes after every step that uses it or removes pages that
    // point to it. The caller's reference is dead once true is returned.
    std::erase_if(sim.modules, [&](const auto& one) { return one.get() == &module; });
    return true;
}
