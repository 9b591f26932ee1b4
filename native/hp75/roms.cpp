/*
 * Finds the HP-75's ROM files and puts their contents into the machine. The first folder that has
 * the system ROM decides; the other images come from the same place. What went wrong stays in
 * rom_message, which is empty after success.
 */
#include "hp75/roms.h"

#include <cstdlib>

#include "base/files.h"
#include "hp75/memory.h"

namespace {

constexpr const char* system_rom = "SYSROM_D.BIN";
constexpr const char* built_in[] = {"ALTROM1D.BIN", "MELROM_D.BIN"};

std::vector<std::string> folders(const std::string& definition_path) {
    const std::string own = folder_of(definition_path).empty() ? "./" : folder_of(definition_path);
    // The order is the order of preference, with the folder named in the environment last. A path
    // without a folder stands for the current one.
    std::vector<std::string> all{own, own + "roms/", own + "../75c/roms/"};
    if (const char* named = std::getenv("QD_HP75_ROMS"); named && *named)
        all.push_back(std::string(named) + "/");
    return all;
}

}  // namespace

std::optional<std::vector<uint8_t>> hp75_read_rom(const std::string& path) {
    constexpr size_t largest = 65536;
    if (!file_exists(path)) return std::nullopt;  // a device or a pipe is none
    // An empty file, or one that read_whole does not deliver within the limit, counts as no ROM.
    const auto bytes = read_whole(path, largest);
    if (!bytes || bytes->empty()) return std::nullopt;
    return std::vector<uint8_t>(bytes->begin(), bytes->end());
}

void hp75_load_roms(hp75_machine& m, const std::string& definition_path) {
    m.rom_message = "HP-75 ROMs missing (75c/roms)";
    for (const std::string& folder : folders(definition_path)) {
        if (!file_exists(folder + system_rom)) continue;
        m.rom_folder = folder;
        const auto rom = hp75_read_rom(folder + system_rom);
        // A system ROM that is there but bad ends the search; later folders are not tried.
        if (!rom || !hp75_load_sysrom(m, *rom).empty()) {
            m.rom_message = "HP-75 system ROM unreadable";
            return;
        }
        // These images are optional: a missing one is passed over without a message. Mapping waits
        // until all of them are added.
        for (const char* name : built_in)
            if (const auto image = hp75_read_rom(folder + name))
                hp75_add_module(m, 0, name, *image);
        hp75_map_modules(m);
        m.rom_message.clear();
        return;
    }
}
