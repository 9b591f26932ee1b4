/*
 * Chooses a reader by the file's name or its first bytes and brings the different sources to one
 * list of words with banks and addresses. A separate check looks through such a list for gaps.
 */
#include "rom_words.h"

#include <set>

#include "assemble.h"
#include "base/files.h"
#include "base/text.h"
#include "base/unicode.h"
#include "engine/module_file.h"
#include "engine/tables.h"
#include "object_file.h"

namespace {

std::vector<rom_line> assembled(const std::string& text, int arch, std::string& error) {
    const instruction_set* set = find_instruction_set(arch);
    if (set) return assemble(text, *set, error);
    error = "there is no assembler for this architecture";
    return {};
}

std::vector<rom_line> module_words(const std::string& path, int arch, std::string& error) {
    constexpr int last_page = 15;
    if (arch != arch_nut) {
        error = "a module file is for the HP-41 alone";
        return {};
    }
    const auto file = read_module_file(path, error);
    if (!file) return {};
    std::vector<rom_line> words;
    for (const mod1_page& page : file->pages) {
        // Higher page numbers stand for no fixed address, so no word of such a page could be
        // placed.
        if (page.page > last_page) {
            error = "the page " + printable(page.name) +
                    " has no place of its own: this is a module for a port, not a calculator's ROM";
            return {};
        }
        // Bank 1 becomes bit 0. With 4096 words to a page, page 3 begins at 0x3000.
        for (size_t n = 0; n < page.words.size(); ++n)
            words.push_back({1u << (page.bank - 1),
                             static_cast<int>(page.page * page.words.size() + n), page.words[n]});
    }
    return words;
}

}  // namespace

std::vector<rom_line> read_rom_words(const std::string& path, int arch, std::string& error) {
    const auto bytes = read_whole(path, module_file_limit);
    if (!bytes) {
        error = "the file cannot be read, or is too large";
        return {};
    }
    // The ending .asm decides before the contents do. The module reader opens the path again; the
    // bytes read here only serve to recognise it.
    if (path.ends_with(".asm")) return assembled(plain_text(*bytes), arch, error);
    if (bytes->starts_with("MOD1") || bytes->starts_with("MOD2"))
        return module_words(path, arch, error);
    return read_object_file(plain_text(*bytes), arch, error);
}

// Reports the first gap only, in order of bank and address. A ROM without a single word is not
// noticed, as the search starts from words that are there.
std::string missing_words(const std::vector<rom_line>& words, int arch) {
    constexpr int rom = 256;              // the smallest that these calculators have
    std::set<std::pair<int, int>> there;  // by bank and address
    for (const rom_line& word : words)
        for (int bank = 0; word.banks >> bank; ++bank)
            if (word.banks >> bank & 1) there.emplace(bank, word.address);
    // A gap lies either at the start of a ROM or right behind a word. With 0300 to 0397 there, the
    // search from 0397 starts at 0398 and stops at the ROM's end, which gives "0398 to 03ff".
    for (const auto& [bank, address] : there)
        for (const int next : {address / rom * rom, address + 1}) {
            int end = next;
            while (end / rom == address / rom && !there.contains({bank, end})) ++end;
            if (end == next) continue;
            return format_text(arch == arch_nut ? "%04x to %04x" : "%04o to %04o",
                               static_cast<unsigned>(next), static_cast<unsigned>(end - 1));
        }
    return {};
}
