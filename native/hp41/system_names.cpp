/*
 * Translates between routine names and addresses of a Coconut calculator, in both directions. A
 * name is handled as its place in one shared table, and an address book links places to addresses,
 * filled first from the built-in pairs and then from the labels file. Both lookups ask the
 * calculator's own time page first where the time functions are concerned, and fall back on the
 * book. The book is kept in static variables without a lock, so calls must not overlap.
 */
#include "hp41/system_names.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "base/files.h"
#include "base/text.h"
#include "engine/memory.h"
#include "engine/tables.h"
#include "hp41/function_table.h"
#include "hp41/system_name_table.h"

namespace {

constexpr int time_page = 5;
constexpr size_t labels_file_limit = 1 << 20;

struct system_name {
    std::string_view name;
    int address;
};
constexpr system_name known_addresses[] = {
    {"ADATE", 0x5B6E},  {"OFF", 0x11C8},    {"RTN", 0x125C},    {"XEQ", 0x1328},
    {"COLDST", 0x0232}, {"DEEXP", 0x088C},  {"MSG", 0x1C6B},    {"TOPOL", 0x1D49},
    {"XPACK", 0x2000},  {"PACKN", 0x2000},  {"GSB000", 0x23FA}, {"GSB256", 0x23FA},
    {"GSB512", 0x23FA}, {"GSB768", 0x23FA}, {"DATOFF", 0x0390}, {"RSTMS1", 0x0390},
    {"NOPRT", 0x015B},  {"XCUTE", 0x015B},  {"TXRW10", 0x04F6}, {"TXTSTR", 0x04F6},
    {"BLINK1", 0x0899}, {"BLINK", 0x0899},  {"GOLNGH", 0x0FD9}, {"GOLONG", 0x0FDA},
    {"GOSUBH", 0x0FDD}, {"GOSUB", 0x0FDE},  {"GOL0", 0x23D0},   {"GOSUB0", 0x23D2},
    {"GOL1", 0x23D9},   {"GOSUB1", 0x23DB}, {"GOL2", 0x23E2},   {"GOSUB2", 0x23E4},
    {"GOL3", 0x23EB},   {"GOSUB3", 0x23ED},
};

// Split once, at the first call. The views point into the text behind system_names(), which
// therefore has to stay in place.
const std::vector<std::string_view>& all_names() {
    static const std::vector<std::string_view> names = [] {
        std::vector<std::string_view> split;
        for (std::string_view rest = system_names(); !rest.empty();) {
            // Behind the last name there is no blank and find gives npos, which the minimum turns
            // into the rest's length.
            const size_t end = std::min(rest.find(' '), rest.size());
            split.push_back(rest.substr(0, end));
            // Takes the blank along with the name. After the last name end + 1 would be one more
            // than is left, and remove_prefix must not go beyond the end.
            rest.remove_prefix(std::min(end + 1, rest.size()));
        }
        return split;
    }();
    return names;
}

// Its place in the table; one past the last when it has none.
size_t place_of(std::string_view name) {
    const auto& names = all_names();
    return static_cast<size_t>(
        std::ranges::find_if(names, [&](auto n) { return equal_ignoring_case(n, name); }) -
        names.begin());
}

// The addresses of one calculator, by place in the table and by address.
struct address_book {
    // -1 stands for no address, since 0 is a possible one. The indexes are those of all_names().
    std::vector<int> addresses = std::vector<int>(all_names().size(), -1);
    std::map<int, size_t> first_name;

    explicit address_book(const std::string& labels_file) {
        // The place is used without a check, so a name added to known_addresses must also be in
        // the table.
        for (const system_name& known : known_addresses)
            addresses[place_of(known.name)] = known.address;
        // Read after the built-in pairs, so that the file can replace them.
        if (const auto text = read_text(labels_file, labels_file_limit)) read(*text);
        // Several names can share an address, as XPACK and PACKN do at 0x2000. try_emplace keeps
        // the one that comes first in the table, whatever the order in the file.
        for (size_t n = 0; n < addresses.size(); ++n)
            if (addresses[n] >= 0) first_name.try_emplace(addresses[n], n);
    }

private:
    void read(const std::string& text) {
        std::istringstream lines(text);
        for (std::string line; std::getline(lines, line);) {
            std::istringstream words(line);
            std::string name, digits, more;
            // A line counts only with exactly two words; blank lines and those with a remark
            // behind the address are passed over.
            if (!(words >> name >> digits) || words >> more) continue;
            const auto address = parse_integer(digits, 16);
            const size_t place = place_of(name);
            // Unknown names and numbers beyond 16 bits are dropped. Of two lines for one name the
            // later wins.
            if (address && *address >= 0 && *address <= 0xFFFF && place < addresses.size())
                addresses[place] = static_cast<int>(*address);
        }
    }
};

// That of the open calculator. Its file is looked at again after a while, not for every line of a
// trace.
const address_book& addresses_of(const sim_handle& sim) {
    using clock = std::chrono::steady_clock;
    // These four belong together: path, time of writing and time of the last look describe the
    // book that is held.
    static std::string path;
    static std::filesystem::file_time_type written;
    static clock::time_point looked;
    static std::optional<address_book> book;
    if (book && path == sim.qcf_path && clock::now() - looked < std::chrono::seconds(1))
        return *book;
    const std::string file = folder_of(sim.qcf_path) + "hp41-labels.txt";
    std::error_code missing;
    // With an error code a missing file does not throw. It gives the same lowest time at each
    // look, so an absent file does not cause a new book every second.
    const auto time = std::filesystem::last_write_time(file, missing);
    // Replacing the book ends the references handed out before; callers use theirs at once and do
    // not keep them.
    if (!book || path != sim.qcf_path || time != written) book.emplace(file);
    path = sim.qcf_path;
    written = time;
    looked = clock::now();
    return *book;
}

// The time functions stand in the calculator's own table of functions, if it has them.
const rom_words* own_time_page(sim_handle& sim) {
    // A page that belongs to a module does not count as the calculator's own.
    const auto info = sim_get_page_info(sim, 0, time_page);
    return info && !info->module ? rom_page(sim, 0, time_page) : nullptr;
}

}  // namespace

std::optional<int> qd_breakpoint_lookup_name(sim_handle& sim, std::string_view name) {
    if (sim.platform != platform_coconut || name.empty()) return std::nullopt;
    const size_t place = place_of(name);
    if (place == all_names().size()) return std::nullopt;
    // Only the names at places 0 to 34 are sought in the page. If none of its entries fits, the
    // book still has its say.
    if (const rom_words* page = place < time_function_names ? own_time_page(sim) : nullptr)
        for (const function_entry& entry : read_function_table(*page).entries)
            if (!entry.user_code && entry.in_page() &&
                function_name(*page, entry.address) == all_names()[place])
                return time_page * rom_page_size + entry.address;
    const int address = addresses_of(sim).addresses[place];
    return address < 0 ? std::nullopt : std::optional(address);
}

std::string_view qd_breakpoint_label(sim_handle& sim, int address) {
    if (sim.platform != platform_coconut) return {};
    const bool timing = address / rom_page_size == time_page;
    if (const rom_words* page = timing ? own_time_page(sim) : nullptr) {
        // A function that is not in the table gets the place one past the last, fails the
        // comparison and leaves the address to the book.
        const size_t place = place_of(function_at(*page, address % rom_page_size));
        if (place < time_function_names) return all_names()[place];
    }
    const auto& names = addresses_of(sim).first_name;
    const auto found = names.find(address);
    return found == names.end() ? std::string_view() : all_names()[found->second];
}
