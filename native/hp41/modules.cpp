/*
 * Translates between places in module ROM and the names people know them by, in both directions,
 * and checks names given by XROM number. The lookups go page by page and skip a page that belongs
 * to no plug-in module, so these never yield a name from the calculator's own ROM. Names have two
 * sources: the private labels that a module carries with it, and the function table inside the
 * page itself.
 */
#include "hp41/modules.h"

#include "base/text.h"
#include "base/unicode.h"
#include "engine/debug.h"
#include "engine/memory.h"
#include "engine/modules.h"
#include "engine/nut/module_pages.h"
#include "hp41/function_table.h"

namespace {

// Null both for a page without info and for one that no module owns; callers treat the two alike
// and pass over the page.
const plugin_module* module_in(sim_handle& sim, int bank, int page) {
    const auto info = sim_get_page_info(sim, bank, page);
    return info ? info->module : nullptr;
}

}  // namespace

// Splits the address into page and offset, then asks the private labels before the function table,
// so a label wins where both name the same word. With pages of 0x1000 words, 0x8123 is offset
// 0x123 in page 8.
std::optional<std::string> qd_module_symbol(sim_handle& sim, rom_place place) {
    if (place.address < 0 || place.address > 0xFFFF) return std::nullopt;
    const int page = place.address / rom_page_size;
    const int offset = place.address % rom_page_size;
    const rom_words* words = rom_page(sim, place.bank, page);
    const plugin_module* module = words ? module_in(sim, place.bank, page) : nullptr;
    if (!module) return std::nullopt;
    // Labels are filed under the origin page, not the page where the module sits now, so the two
    // must not be mixed up when comparing.
    const int origin = sim_get_rom_page_origin(sim, place.bank, page);
    for (const private_label& label : module->labels)
        if (label.page == origin && label.bank == place.bank && label.address == offset)
            return label.label;
    std::string name = function_at(*words, offset);
    return name.empty() ? std::nullopt : std::optional(std::move(name));
}

// Collects matches from labels and functions of all pages that pass the bank and port filters, and
// gives a place only if they agree on one.
std::optional<rom_place> qd_module_resolve(sim_handle& sim, std::string_view name, int bank) {
    int port = 0;
    // The size test comes first, so that name[1] exists. "2:" alone leaves an empty name and finds
    // nothing; "5:AB" has no valid port and is looked up whole, colon included.
    if (name.size() > 1 && name[1] == ':' && name[0] >= '1' && name[0] <= '4') {
        port = name[0] - '0';
        name.remove_prefix(2);
    }
    if (name.empty()) return std::nullopt;

    std::optional<rom_place> found;
    bool ambiguous = false;
    // A label and a function at the same place are one answer, not two; only a different place
    // makes the name ambiguous.
    const auto candidate = [&](rom_place place) {
        if (found && *found != place) ambiguous = true;
        if (!found) found = place;
    };
    for (int b = 0; b < sim_get_max_rom_bank(sim); ++b) {
        for (int page = 0; page < rom_page_count; ++page) {
            const rom_words* words = bank < 0 || b == bank ? rom_page(sim, b, page) : nullptr;
            const plugin_module* module = words ? module_in(sim, b, page) : nullptr;
            if (!module || (port && module->port != port)) continue;
            const int origin = sim_get_rom_page_origin(sim, b, page);
            for (const private_label& label : module->labels)
                if (label.page == origin && label.bank == b &&
                    equal_ignoring_case(label.label, name))
                    candidate({b, page * rom_page_size + label.address});
            // Entries in user code or outside this page are passed over, because the name is read
            // from the words of this page.
            for (const function_entry& entry : read_function_table(*words).entries)
                if (!entry.user_code && entry.in_page() &&
                    equal_ignoring_case(function_name(*words, entry.address), name))
                    candidate({b, page * rom_page_size + entry.address});
        }
    }
    return ambiguous ? std::nullopt : found;
}

// Looks at one bank for each page, the one now in effect. The first word of a page is its XROM
// number. A page with the right number but too short a table is skipped; the first one that has
// the entry decides. Unlike in qd_module_resolve, capitals matter here.
bool qd_module_xrom_named(sim_handle& sim, int xrom, int function, std::string_view name) {
    for (int page = 0; page < rom_page_count; ++page) {
        const int bank = sim_effective_rom_bank(sim, page * rom_page_size);
        const rom_words* words = rom_page(sim, bank, page);
        if (!words || !module_in(sim, bank, page) || (*words)[0] != xrom) continue;
        const auto entries = read_function_table(*words).entries;
        // The negative case must be tested before the cast, which would turn it into a huge index.
        if (function < 0 || entries.size() <= static_cast<size_t>(function)) continue;
        const function_entry& entry = entries[static_cast<size_t>(function)];
        return !entry.user_code && entry.in_page() && function_name(*words, entry.address) == name;
    }
    return false;
}

std::string qd_state_module_title(std::string_view name) {
    std::string title;
    for (const char c : name) {
        // Where char is signed, a Latin-1 letter such as 0xE9 is negative; its code must be taken
        // as unsigned before it is compared or appended.
        const auto byte = static_cast<unsigned char>(c);
        const bool control = (byte < 0x20 && c != '\t' && c != '\n' && c != '\r') || byte == 0x7F;
        if (control)
            title += "\uFFFD";
        else
            append_character(title, byte);
    }
    return title;
}
