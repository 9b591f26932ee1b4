#include "rom_words.h"

#include "assemble.h"
#include "base/files.h"
#include "base/text.h"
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
        if (page.page > last_page) {
            error = "the page " + printable(page.name) +
                    " has no place of its own: this is a module for a port, not a calculator's ROM";
            return {};
        }
        for (size_t n = 0; n < page.words.size(); ++n)
            words.push_back({1u << (page.bank - 1),
                             static_cast<int>(page.page * page.words.size() + n), page.words[n]});
    }
    return words;
}

}  // namespace

std::vector<rom_line> read_rom_words(const std::string& path, int arch, std::string& error) {
    const auto text = read_whole(path, module_file_limit);
    if (!text) {
        error = "the file cannot be read, or is too large";
        return {};
    }
    if (path.ends_with(".asm")) return assembled(*text, arch, error);
    if (text->starts_with("MOD1") || text->starts_with("MOD2"))
        return module_words(path, arch, error);
    return read_object_file(*text, arch, error);
}
