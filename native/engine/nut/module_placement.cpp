// Pages with addresses of their own come first, then those that belong together, then the rest.
#include "engine/nut/module_placement.h"

#include <algorithm>
#include <array>

#include "base/text.h"
#include "engine/memory.h"
#include "engine/modules.h"
#include "engine/nut/module_pages.h"
#include "engine/nut/nut.h"

namespace {

// Each port has two pages from here on: port 1 has 8 and 9, port 4 has 14 and 15.
constexpr int first_port_page = 8;
constexpr int behind_rom = 4;  // the slot of a RAM page that shares its page with ROM

constexpr char no_room[] = "There is no room for the pages of this module.";

struct slot {
    bool taken = false;
    bool ram = false;
    bool rambox = false;   // a RAMBOX gives way to what is plugged in later
    bool own_rom = false;  // ROM of this file, in bank 1
};

struct memory_map {
    std::array<std::array<slot, nut_page_count>, nut_bank_slots> slots{};
    slot& at(int bank, int page) {
        return slots[static_cast<size_t>(bank)][static_cast<size_t>(page)];
    }
};

// Takes a picture of the memory as it is now; the placement then works on this copy alone. RAM of
// a RAMBOX is entered as not taken, so that any page may be put there, while ROM of a RAMBOX stays
// taken.
memory_map map_of(sim_handle& sim) {
    memory_map map;
    for (int bank = 0; bank < nut_bank_slots; ++bank)
        for (int page = 0; page < nut_page_count; ++page) {
            const auto info = sim_get_page_info(sim, bank, page);
            if (!info) continue;
            const bool rambox = sim_page_is_rambox(sim, bank, page);
            map.at(bank, page) = {!(rambox && info->ram), info->ram, rambox, false};
        }
    return map;
}

// The state that the passes of one placement share. The initializers depend on each other in this
// order: map, then any_rambox, then start. A place stays empty until a pass fills it, and error
// refers to the caller's string.
struct placing {
    sim_handle& sim;
    const module_file& file;
    int port;
    std::string& error;
    memory_map map = map_of(sim);
    bool any_rambox = std::ranges::any_of(map.slots, [](const auto& bank) {
        return std::ranges::any_of(bank, [](const slot& one) { return one.rambox; });
    });
    // The lowest page to try for pages without an address: port 3 gives 8 + 2 * 2 = 12. Without a
    // port, or with a RAMBOX in the machine, the search begins at page 8. It is no upper limit, so
    // pages may run on behind the port.
    int start = port < 1 || any_rambox ? first_port_page : first_port_page + 2 * (port - 1);
    std::vector<std::optional<page_place>> places{file.pages.size()};

    bool is_rambox() const { return file.header.hardware == hardware_rambox; }
    bool is_hepax() const { return file.header.hardware == hardware_hepax; }
};

// The rules by which a page may share its place.
struct sharing {
    // With all three false a page needs a slot of its own that is not taken.
    bool covers_rambox = false;
    bool behind_any_rom = false;
    bool behind_own_rom = false;
};

// Tries the page's own bank first. Failing that, a RAM page of bank 1 may go to slot 4 if ROM lies
// in bank 1 at the same page, the rules allow it and slot 4 is free. The map is not changed: the
// caller must call take before it looks for the next page, or two pages could get one slot.
std::optional<page_place> find_slot(memory_map& map, const mod1_page& page, int at, sharing rules) {
    const auto free = [&](int bank) {
        const slot& there = map.at(bank, at);
        return !there.taken || (rules.covers_rambox && there.rambox);
    };
    // Banks count from 1 in the module file and from 0 in the map.
    const int bank = page.bank - 1;
    if (free(bank)) return page_place{bank, at};
    const slot& first = map.at(0, at);
    const bool shares = rules.behind_any_rom || (rules.behind_own_rom && first.own_rom);
    if (bank == 0 && page.ram && !first.ram && shares && free(behind_rom))
        return page_place{behind_rom, at};
    return std::nullopt;
}

// ROM put in bank 1 is marked as the file's own, which lets a later RAM page of the same group go
// behind it.
void take(memory_map& map, const mod1_page& page, page_place at) {
    map.at(at.bank, at.page) = {true, page.ram != 0, false, at.bank == 0 && !page.ram};
}

bool has_rom(const module_file& file) {
    return std::ranges::any_of(file.pages, [](const mod1_page& page) { return !page.ram; });
}

// A module in a port answers at the two pages of the port. RAM boxes and their likes know more, and
// a module that is larger than its port goes on behind it.
bool may_leave_port(placing& p, const mod1_page& page, int at) {
    if (p.is_rambox() || (p.is_hepax() && p.any_rambox) || p.map.at(page.bank - 1, at).rambox)
        return true;
    // Page codes from nut_page_count upwards can't lower this value, so only real addresses
    // decide. A file with pages 8 to 11 in port 1 has 8 as its lowest, which lies in port 1, so
    // pages 10 and 11 are allowed as well.
    int lowest = nut_page_count;
    for (const mod1_page& one : p.file.pages)
        if (one.page >= first_port_page) lowest = std::min<int>(lowest, one.page);
    return (lowest - first_port_page) / 2 == p.port - 1 && at >= lowest;
}

// Places a page whose address the file prescribes; there is no second choice if the slot is
// refused. Pages below 8 belong to no port and fit with any port number, and a port below 1 skips
// the port check altogether.
bool place_fixed(placing& p, size_t n) {
    const mod1_page& page = p.file.pages[n];
    const int at = page.page < first_port_page
                       ? sim_fixed_page_target(p.sim, p.file.header.title, page.page)
                       : page.page;
    const bool in_port = at < first_port_page || (at - first_port_page) / 2 == p.port - 1;
    // In port 2 a page 12 gives (12 - 8) / 2 = 2, not 1. Unless it may leave the port, it is
    // refused with a hint at port 3.
    if (p.port >= 1 && !in_port && !may_leave_port(p, page, at)) {
        p.error = format_text("This module has fixed addresses: it fits only in port %d.",
                              (at - first_port_page) / 2 + 1);
        return false;
    }
    // The pages of a RAMBOX share with nobody. Those of other modules may cover a RAMBOX, and
    // their RAM may lie behind any ROM.
    const sharing rules = p.is_rambox() ? sharing{} : sharing{true, true, false};
    p.places[n] = find_slot(p.map, page, at, rules);
    if (!p.places[n]) {
        p.error =
            format_text("This module needs page %X, which is in use.", static_cast<unsigned>(at));
        return false;
    }
    take(p.map, page, *p.places[n]);
    return true;
}

struct member {
    size_t index;  // of the page in the file
    int offset;    // from the group's first page
};

bool is_port_pair(int code) { return code == page_lower_in_port || code == page_upper_in_port; }

// The pages that are placed with page `first`, which is the first of its group.
std::vector<member> group_of(const module_file& file, size_t first) {
    std::vector<member> members;
    // Only pages of the leader's kind are collected: port pairs, sequences and the rest don't mix
    // within a group. A page left out here that no other pass places makes the whole placement
    // fail in the end.
    const mod1_page& leader = file.pages[first];
    const auto in_group = [&](int code) {
        return std::ranges::any_of(file.pages, [&](const mod1_page& page) {
            return page.page_group == leader.page_group && page.page == code;
        });
    };
    // An upper page without a lower one in its group has no partner to lie above, so it gets
    // offset 0. With a lower page it gets 1. page_upper_in_port gets 1 in either case, as it has
    // to be the odd page of a port.
    const bool upper_alone = in_group(page_upper) && !in_group(page_lower);
    for (size_t n = first; n < file.pages.size(); ++n) {
        const mod1_page& page = file.pages[n];
        if (page.page_group != leader.page_group) continue;
        const bool pair = is_port_pair(page.page), sequence = page.page == page_in_sequence;
        if (pair != is_port_pair(leader.page) || sequence != (leader.page == page_in_sequence))
            continue;
        const bool upper =
            page.page == page_upper_in_port || (page.page == page_upper && !upper_alone);
        // Pages in sequence are numbered in file order, 0, 1, 2 and so on, by the count of those
        // collected before. For the other kinds, upper turns into offset 0 or 1.
        members.push_back({n, sequence ? static_cast<int>(members.size()) : upper});
    }
    return members;
}

// All or nothing: the pages are tried on a copy of the map, and p changes only after the last one
// has found its place. Each page is entered in the copy at once, so the next one sees it and RAM
// can go behind the group's own ROM.
bool place_group_at(placing& p, const std::vector<member>& members, int base) {
    memory_map map = p.map;
    std::vector<page_place> found;
    for (const auto& [index, offset] : members) {
        if (base + offset >= nut_page_count) return false;
        const mod1_page& page = p.file.pages[index];
        const auto place = find_slot(map, page, base + offset, {false, false, true});
        if (!place) return false;
        take(map, page, *place);
        found.push_back(*place);
    }
    for (size_t n = 0; n < members.size(); ++n) p.places[members[n].index] = found[n];
    p.map = map;
    return true;
}

// Takes the lowest base at which the whole group fits. From start 10, a port pair tries 10, 12 and
// 14, so that its lower page is the even one of a port; other groups try every page from 10 to 15.
bool place_group(placing& p, size_t first) {
    const std::vector<member> members = group_of(p.file, first);
    const bool even = is_port_pair(p.file.pages[first].page);
    for (int base = p.start; base < nut_page_count; ++base)
        if (!(even && base % 2) && place_group_at(p, members, base)) return true;
    p.error = no_room;
    return false;
}

// The loop ends with the first slot found. Without sharing rules the page doesn't go behind ROM,
// but RAM of a RAMBOX counts as free here too.
bool place_alone(placing& p, size_t n) {
    const mod1_page& page = p.file.pages[n];
    for (int at = p.start; at < nut_page_count && !p.places[n]; ++at)
        p.places[n] = find_slot(p.map, page, at, {});
    if (p.places[n])
        take(p.map, page, *p.places[n]);
    else
        p.error = no_room;
    return p.places[n].has_value();
}

// True for one page of each group, so that place_group runs once for the group and not again for
// every member.
bool is_first_of_group(const module_file& file, size_t n) {
    const auto same = [&](const mod1_page& page) {
        return page.page_group == file.pages[n].page_group;
    };
    return std::find_if(file.pages.begin(), file.pages.end(), same) - file.pages.begin() ==
           static_cast<std::ptrdiff_t>(n);
}

// The four banks of a HEPAX's ROM lie at one page.
bool is_whole_hepax(const placing& p) {
    // Needs a place for every page, since the places are read without a test; the caller has made
    // sure of that. The count is compared before the pages, so rom.front() is not reached with an
    // empty list.
    std::vector<page_place> rom;
    for (size_t n = 0; n < p.places.size(); ++n)
        if (!p.file.pages[n].ram) rom.push_back(*p.places[n]);
    const auto together = [&](const page_place& one) { return one.page == rom.front().page; };
    return rom.size() == 4 && std::ranges::all_of(rom, together);
}

}  // namespace

std::optional<std::vector<page_place>> native_module_placement(sim_handle& sim,
                                                               const module_file& file, int port,
                                                               std::string& error) {
    placing p{sim, file, port, error};
    // Runs one pass over the pages in file order and stops at the first failure, whose message
    // stays in error.
    const auto place_all = [&](const auto& wanted, const auto& place) {
        for (size_t n = 0; n < file.pages.size(); ++n)
            if (wanted(file.pages[n], n) && !place(p, n)) return false;
        return true;
    };
    const auto fixed = [](const mod1_page& page, size_t) { return page.page < nut_page_count; };
    const auto grouped = [&](const mod1_page& page, size_t n) {
        return page.page_group && is_first_of_group(file, n);
    };
    const auto alone = [](const mod1_page& page, size_t) { return page.page == page_anywhere; };
    // The order of the passes matters: fixed pages have no choice, groups need neighbouring pages,
    // and single pages can fill what is left. In another order a page with free choice could take
    // the only slot that a fixed one can use.
    if (!place_all(fixed, place_fixed) || !place_all(grouped, place_group) ||
        !place_all(alone, place_alone))
        return std::nullopt;
    std::vector<page_place> places;
    // Catches a page that no pass was meant for or that its group left out, for example one with a
    // port pair code but no group.
    for (const auto& place : p.places) {
        if (!place) {
            error = "The pages of this module do not belong together.";
            return std::nullopt;
        }
        places.push_back(*place);
    }
    // A HEPAX that is only RAM has no ROM banks to compare, so it passes without this test.
    if (p.is_hepax() && has_rom(file) && !is_whole_hepax(p)) {
        error = "This is not a whole HEPAX module.";
        return std::nullopt;
    }
    return places;
}

// Keeps the address except for page 5 of "FORTH 41", which moves to page 7 if any bank of page 5
// is in use. Whether page 7 is free is not asked here; place_fixed finds that out through
// find_slot.
int sim_fixed_page_target(sim_handle& sim, std::string_view module_title, int page) {
    if (page != 5 || module_title != "FORTH 41") return page;
    for (int bank = 0; bank < nut_bank_slots; ++bank)
        if (sim_get_page_info(sim, bank, page)) return 7;
    return page;
}
