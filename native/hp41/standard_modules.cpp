/*
 * Holds a fixed table of known modules and finds rows in it by file name or by what a module says
 * of itself. A part number, where there is one, settles the match; only modules without one are
 * recognised by their title. The rows returned are those of the constant table, so the pointers
 * stay valid for the whole run and nobody has to free them.
 */
#include "hp41/standard_modules.h"

#include <algorithm>
#include <array>

#include "base/text.h"
#include "hp41/ports.h"

namespace {

// Peripherals and memory, the application pacs, then modules without a part number.
constexpr std::array<qd_standard_module, 32> modules{{
    {"82104A", "CARD-RDR.MOD", "HP 82104A Card Reader", ""},
    {"82106A", "MEM.MOD", "HP 82106A Memory Module", ""},
    {"82143A", "82143a.mod", "HP 82143A Printer", ""},
    {"82153A", "WAND.MOD", "HP 82153A Barcode Wand", ""},
    {"82160A", "HPIL.MOD", "HP 82160A HP-IL Module", ""},
    {"82170A", "QUADMEM.MOD", "HP 82170A Quad Memory Module", ""},
    {"82180A", "EXT-FUNS.MOD", "HP 82180A Extended Functions/Memory Module", ""},
    {"82181A", "EXT-MEM.MOD", "HP 82181A Extended Memory Module", ""},
    {"82182A", "TIME.MOD", "HP 82182A Time Module", ""},
    {"82242A", "IR-PRINT.MOD", "HP 82242A Infrared Printer Module", ""},
    {"00041-15055", "ADVANTAGE.MOD", "HP 00041-15055 Advantage Pac", ""},
    {"00041-15018", "AVIATION.MOD", "HP 00041-15018 Aviation Pac", ""},
    {"00041-15006", "CIRCUIT.MOD", "HP 00041-15006 Circuit Analysis Pac", ""},
    {"00041-15024", "CLINICAL.MOD", "HP 00041-15024 Clinical Lab & Nuclear Medicine Pac", ""},
    {"00041-15004", "FINANCE.MOD", "HP 00041-15004 Financial Decisions Pac", ""},
    {"00041-15022", "GAMES.MOD", "HP 00041-15022 Games Pac", ""},
    {"00041-15023", "HOME-MGT.MOD", "HP 00041-15023 Home Management Pac", ""},
    {"00041-15020", "MACHINE.MOD", "HP 00041-15020 Machine Design Pac", ""},
    {"5061-5261", "MATH.MOD", "HP 5061-5261 Math Pac", ""},
    {"00041-15017", "NAVIGATION.MOD", "HP 00041-15017 Navigation Pac", ""},
    {"00041-15039", "PETROLEUM.MOD", "HP 00041-15039 Petroleum Fluids Pac", ""},
    {"00041-15016", "REAL-ESTATE.MOD", "HP 00041-15016 Real Estate Pac", ""},
    {"00041-15026", "SECURITIES.MOD", "HP 00041-15026 Securities Pac", ""},
    {"00041-15001", "STANDARD.MOD", "HP 00041-15001 Standard Applications Pac", ""},
    {"00041-15002", "STAT.MOD", "HP 00041-15002 Stat Pac", ""},
    {"00041-15027", "STRESS.MOD", "HP 00041-15027 Stress Analysis Pac", ""},
    {"00041-15021", "STRUCTURAL.MOD", "HP 00041-15021 Structural Analysis Pac", ""},
    {"00041-15005", "SURVEY.MOD", "HP 00041-15005 Surveying Pac", ""},
    {"00041-15019", "THERMAL.MOD", "HP 00041-15019 Thermal & Transport Science Pac", ""},
    {"", "AUTOSTRT.MOD", "HP Automatic Start and Cassette Duplication Module",
     "HP Automatic Start & Cassette Duplication Module"},
    {"", "EXTIO-1A.MOD", "HP Extended I/O Module", "HP Extended I/O Module"},
    {"", "SERVICE.MOD", "HP Service Module (diagnostic ROM)", "HP Service Module (diagnostic ROM)"},
}};

// Takes any test on a row and gives the first row that passes, or null. The address is that of the
// row in the table, not of a copy.
const qd_standard_module* find(auto matches) {
    const auto row = std::ranges::find_if(modules, matches);
    return row == modules.end() ? nullptr : &*row;
}

}  // namespace

std::span<const qd_standard_module> qd_standard_modules() { return modules; }

// Compares the bare file name, so a caller with a path must cut off the folders first.
const qd_standard_module* qd_standard_module_by_file(std::string_view file_name) {
    return find([&](const qd_standard_module& row) {
        return equal_ignoring_case(row.file_name, file_name);
    });
}

const qd_standard_module* qd_standard_module_of(const qd_port_module& module) {
    if (!module.present) return nullptr;
    // A part number that is not in the table ends the search with none, even if the file name or
    // the title would match a row.
    if (!module.part.empty())
        return find([&](const qd_standard_module& row) { return row.part == module.part; });
    const auto* same_name = qd_standard_module_by_file(module.file_name);
    // A row with a part number does not count here: the module has none, so a file that is merely
    // called MATH.MOD is not taken for the Math Pac.
    const bool no_part = same_name && !*same_name->part;
    if (no_part && same_name->match_title == module.title) return same_name;
    // Finds a renamed file by its title alone: "HP Extended I/O Module" in X.MOD still gives the
    // row of EXTIO-1A.MOD. The comparison is with match_title, not the label, since the two can
    // differ, as "&" and "and" do for the Automatic Start module. Testing for an empty match_title
    // keeps a module without a title from matching a row that has none.
    return find([&](const qd_standard_module& row) {
        return !*row.part && *row.match_title && row.match_title == module.title;
    });
}
