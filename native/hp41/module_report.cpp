// The pages of an HP-41's ROM explained: one block a page and bank, or one line a page.
#include <map>

#include "base/hp41_characters.h"
#include "base/text.h"
#include "engine/debug.h"
#include "engine/memory.h"
#include "engine/module_file.h"
#include "engine/modules.h"
#include "engine/nut/module_pages.h"
#include "engine/tables.h"
#include "hp41/function_table.h"
#include "hp41/modules.h"

namespace {

constexpr const char* other_calculator = "Module page reports apply to HP-41 (Coconut) models.\r\n";

// What the files of the modules say, each read once a report.
class module_files {
public:
    // The pointer leads into the map, whose nodes do not move when others are added, so it holds
    // as long as this object does.
    const module_file* of(const plugin_module* module) {
        if (!module) return nullptr;
        auto [at, fresh] = files.try_emplace(module);
        std::string error;
        // A failed read leaves an empty entry, so a file that cannot be read is not tried again
        // for the module's next page.
        if (fresh) at->second = read_module_file(module->path, error);
        return at->second ? &*at->second : nullptr;
    }

private:
    std::map<const plugin_module*, std::optional<module_file>> files;
};

// The origin is the page's index in its file. Without a file, or with an index outside it, there
// is no page.
const mod1_page* file_page(const module_file* file, int origin) {
    const bool there = file && origin >= 0 && origin < static_cast<int>(file->pages.size());
    return there ? &file->pages[static_cast<size_t>(origin)] : nullptr;
}

std::string module_title(const plugin_module* module) {
    return module ? qd_state_module_title(module->name) : "(built-in operating system)";
}

// The simulator takes an address, so the first one of the page stands for the whole: page 8 asks
// for 0x8000.
int active_bank(sim_handle& sim, int page) {
    return sim_effective_rom_bank(sim, page * rom_page_size);
}

// The four characters at the end of a page, with the points, colons and commas in their cells.
std::string identification(const rom_words& page) {
    static const char* const punctuation[] = {"", ".", ":", ","};
    std::string text;
    // The characters stand backwards, the first at 0xFFE and the last at 0xFFB.
    for (size_t at = 0xFFE; at >= 0xFFB; --at) {
        // The lower six bits are the character and the next two its punctuation: 0x0C1 is
        // character 1 with a comma.
        const int code = page[at];
        text += LCD_TO_UTF8[static_cast<size_t>(code & 0x3F)];
        text += punctuation[code >> 6 & 3];
    }
    return text;
}

// CRC-32 with the high bit first and without a final exclusive-or, as other tools give for pages.
uint32_t page_crc(const rom_words& page) {
    uint32_t crc = 0xFFFFFFFF;
    for (const uint16_t word : page) {
        // Each word goes in as 16 bits, the higher byte first, and takes sixteen steps.
        crc ^= uint32_t{word} << 16;
        for (int bit = 0; bit < 16; ++bit) crc = crc << 1 ^ (crc >> 31 ? 0x04C11DB7 : 0);
    }
    return crc;
}

// Adds ten-bit numbers and puts the carry back in on the right: 0x3FF + 0x002 is 0x401, which
// becomes 0x001 + 1 = 0x002.
int add_with_end_around_carry(int a, int b) { return ((a + b) & 0x3FF) + ((a + b) >> 10); }

std::string checks(const rom_words& page) {
    int sum = 0;
    for (size_t at = 0; at < 0xFFF; ++at) sum = add_with_end_around_carry(sum, page[at]);
    const int checksum = page[0xFFF];
    std::string text = format_text("  YCRC: %08X  CHECKSUM: %03X", page_crc(page),
                                   static_cast<unsigned>(checksum));
    // A page is correct when all its words, with the checksum, add up to 1.
    if (add_with_end_around_carry(sum, checksum) == 1) return text + " (Correct)\r\n";
    // If the other words add up to 0x3F0, this gives 0x010: together they are 0x400, whose carry
    // comes back as 1.
    return text + format_text(" (Incorrect - computed: %03X)\r\n",
                              static_cast<unsigned>(0x400 - sum) & 0x3FF);
}

// A function's name as wide as the longest one is.
std::string name_column(const std::string& name) {
    constexpr size_t longest = 11;
    // Counts characters and not bytes, since in UTF-8 a character can take several and the columns
    // would shift. A longer name stays whole.
    const size_t width = character_count(name);
    return name + std::string(width < longest ? longest - width : 0, ' ');
}

std::string microcode(const rom_words& page, int address, bool pair) {
    std::string text =
        name_column(function_name(page, address)) + (pair ? " 8K MCODE" : " 4K MCODE");
    const auto at = static_cast<size_t>(address);
    // The first two words of a function tell its kind: zero in the first makes it nonprogrammable,
    // and then zero in the second makes it immediate.
    if (page[at]) return text + " Programmable";
    text += " Nonprogrammable";
    // The function begins at the last word of the page, so there is no second word to look at.
    if (at + 1 == page.size()) return text + " (truncated)";
    return text + (page[at + 1] ? " NULLable" : " Immediate");
}

std::string user_code(const rom_words& page, int address) {
    // A label takes at least three words, so from 0xFFE on it does not fit, and label_name() gives
    // an empty name.
    return name_column(label_name(page, address)) +
           (address > 0xFFD ? " USER CODE (truncated)" : " USER CODE");
}

// A page in its place. The other half of a pair of 8K may hold some of its functions.
struct placed_page {
    const rom_words& words;
    int page;
    const rom_words* companion;
};

std::string functions(const placed_page& page) {
    const function_table table = read_function_table(page.words);
    if (table.entries.empty()) return {};
    std::string text = format_text("  XROM: %d  FCNS: %zu\r\n  XROM  Addr Function    Type\r\n",
                                   table.xrom, table.entries.size());
    int number = 0;
    for (const function_entry& entry : table.entries) {
        // Entries count from the start of this page and wrap at 16 bits: on page 8, 0x1234 is
        // 9234, and on page 9, 0xF234 is 8234, in the page below.
        text +=
            format_text("  %02d,%02d %04X ", table.xrom, number++,
                        static_cast<unsigned>(page.page * rom_page_size + entry.address) & 0xFFFF);
        const rom_words* lies_in = &page.words;
        // An entry just above this page, or with its top bit set for a step back, belongs to the
        // other half. Anything else lies in neither page and cannot be read.
        if (entry.address >= rom_page_size)
            lies_in = entry.address < 2 * rom_page_size || entry.address & 0x8000 ? page.companion
                                                                                  : nullptr;
        // The place within whichever page it is: 0x1234 and 0xF234 both become 0x234.
        const int address = entry.address % rom_page_size;
        if (!lies_in)
            text += format_text("            %s (Not decoded)",
                                entry.user_code ? "USER CODE" : "8K MCODE");
        else
            text += entry.user_code ? user_code(*lies_in, address)
                                    : microcode(*lies_in, address, page.companion);
        text += "\r\n";
    }
    return text;
}

std::string vectors(const rom_words& page) {
    static const char* const names[] = {"pause", "main", "wake", "off", "io", "deep-wake", "cold"};
    std::string text = "  VECTORS:";
    // Seven words from 0xFF4 to 0xFFA, in the order of the names; the identification begins right
    // behind them.
    size_t at = 0xFF4;
    for (const char* name : names) {
        // Shows the address of a vector that is in use, and 000 where the word is zero.
        text += format_text(" %s %03zX", name, page[at] ? at : 0);
        ++at;
    }
    return text + "\r\n";
}

std::string page_block(sim_handle& sim, int bank, int page, const page_info& info,
                       module_files& files) {
    // The page must exist, as its words are used at once; the caller asks sim_get_page_info()
    // beforehand.
    const rom_words& words = *rom_page(sim, bank, page);
    // The exclusive-or finds the other half from either side: 8 gives 9, and 9 gives 8. They are a
    // pair only if the same module fills both.
    const auto other = sim_get_page_info(sim, bank, page ^ 1);
    const bool pair = other && other->module == info.module;
    const mod1_page* in_file =
        file_page(files.of(info.module), sim_get_rom_page_origin(sim, bank, page));
    std::string text =
        format_text("[page %X bank %d]%s module: %s\r\n", static_cast<unsigned>(page), bank + 1,
                    active_bank(sim, page) == bank ? " *" : "", module_title(info.module).c_str());

    // Read from the words themselves, so it can be compared with the ID that the file declares, or
    // stand alone when there is no file.
    const std::string id = identification(words);
    if (in_file)
        text += "  ROM: " + qd_state_module_title(in_file->name) +
                "  ID: " + qd_state_module_title(in_file->id) + "  (actual ID: \"" + id + "\")";
    else
        text += "  ROM: (no module file page)  (raw ID bytes: \"" + id + "\" - unverified)";
    text +=
        format_text("\r\n  RAM: %s  WRITE ENABLE: %s%s\r\n", info.ram ? "yes" : "no",
                    info.write_enable ? "yes" : "no",
                    in_file && in_file->write_protect ? " (file declares write protected)" : "");
    return text + checks(words) +
           functions({words, page, pair ? rom_page(sim, bank, page ^ 1) : nullptr}) +
           vectors(words);
}

// A module's own heading, by which most pages begin: "-MATH 1D". Shorter names are functions.
std::string heading_of(const rom_words& page) {
    const auto entries = read_function_table(page).entries;
    // The heading must be microcode within this very page, because function_name() reads backwards
    // from the entry in these words.
    if (entries.empty() || entries.front().user_code || !entries.front().in_page()) return {};
    std::string name = function_name(page, entries.front().address);
    constexpr size_t shortest_heading = 8;
    return character_count(name) < shortest_heading ? std::string() : name;
}

}  // namespace

std::string qd_module_report(sim_handle& sim) {
    if (sim.platform != platform_coconut) return other_calculator;
    // Shared by all the blocks, so that a module with several pages or banks has its file read
    // once.
    module_files files;
    std::string text;
    // Pages outside and banks inside, so that the banks of a page stand together.
    for (int page = 0; page < rom_page_count; ++page)
        for (int bank = 0; bank < sim_get_max_rom_bank(sim); ++bank)
            if (const auto info = sim_get_page_info(sim, bank, page))
                text += page_block(sim, bank, page, *info, files);
    return text;
}

std::string qd_module_pages(sim_handle& sim) {
    if (sim.platform != platform_coconut) return other_calculator;
    module_files files;
    std::string text;
    for (int page = 0; page < rom_page_count; ++page) {
        // One line a page, so only the bank that is switched on now is shown, and a page empty in
        // that bank is left out.
        const int bank = active_bank(sim, page);
        const auto info = sim_get_page_info(sim, bank, page);
        if (!info) continue;
        const module_file* file = files.of(info->module);
        const bool listed = file_page(file, sim_get_rom_page_origin(sim, bank, page)) != nullptr;
        // A listed page implies a file, so its header can be read here. Long part numbers and
        // titles are cut to keep to one line.
        const std::string label =
            listed ? qd_state_module_title(file->header.part_number.substr(0, 20) + " " +
                                           file->header.title.substr(0, 60))
                   : module_title(info->module);
        const std::string heading = heading_of(*rom_page(sim, bank, page));
        // A page without a heading still gets the column's spaces, so the labels stay in line.
        text += format_text("%02d: ", page) + name_column(heading) + " [" + label + "]\r\n";
    }
    return text;
}
