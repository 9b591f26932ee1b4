// Makes a calculator's definition from a template and the words of its ROM: a program in assembler
// source, or an object file with one word a line as the calculator's processor reads it.
#include <cstdio>

#include "assemble.h"
#include "base/files.h"
#include "definition.h"
#include "object_file.h"

namespace {

constexpr size_t largest_input = 8 << 20;

bool is_source(const std::string& path) {
    return path.size() > 4 && path.compare(path.size() - 4, 4, ".asm") == 0;
}

int fail(const std::string& why) {
    std::fprintf(stderr, "%s\n", why.c_str());
    return 1;
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 4)
        return fail(
            "Usage: make-definition TEMPLATE WORDS OUTPUT\n"
            "TEMPLATE is a definition (.qcf) whose ROM memories are empty. WORDS is assembler\n"
            "source (.asm), or an object file with lines such as 0123:3e0 for the Nut.");
    const std::string template_path = arguments[1], words_path = arguments[2];
    std::string error;
    definition result = definition::read(template_path, error);
    if (!error.empty()) return fail(error);
    const int arch = result.arch();
    const auto text = read_whole(words_path, largest_input);
    if (!text) return fail("cannot read " + words_path);

    std::vector<rom_line> words;
    if (is_source(words_path)) {
        const instruction_set* set = find_instruction_set(arch);
        if (!set) return fail(template_path + ": no assembler for this architecture");
        words = assemble(*text, *set, error);
    } else {
        words = read_object_file(*text, arch, error);
    }
    if (error.empty()) result.put(words, error);
    if (!error.empty()) return fail(words_path + ": " + error);
    if (!result.write(arguments[3])) return fail(std::string("cannot write ") + arguments[3]);
    return 0;
}
