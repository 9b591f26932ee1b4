// Makes a calculator's definition from a template and the words of its ROM.
#include <cstdio>
#include <string>

#include "base/atomic_file.h"
#include "definition.h"
#include "rom_image.h"
#include "rom_words.h"

namespace {

int fail(const std::string& why) {
    std::fprintf(stderr, "%s\n", why.c_str());
    return 1;
}

}  // namespace

// Reads the template first, because its architecture decides how the words are read. Each later
// step runs only while `error` is empty, and a failure ends the program with status 1 and a
// message on stderr.
int main(int count, char** arguments) {
    if (count != 4)
        return fail(
            "Usage: make-definition TEMPLATE WORDS OUTPUT\n"
            "TEMPLATE is a definition (.qcf) without microcode. WORDS is a dump of the ROM with "
            "one\n"
            "word a line, such as 0123:3e0 for the HP-41 and the HP-10C to 16C, a module file of "
            "the\n"
            "HP-41 (.mod), or assembler source (.asm). An OUTPUT that ends in .BIN becomes the "
            "HP-75's\n"
            "system ROM.");
    const std::string template_path = arguments[1], words_path = arguments[2];
    std::string error;
    definition result = definition::read(template_path, error);
    if (!error.empty()) return fail(error);
    const auto words = read_rom_words(words_path, result.arch(), error);
    // The image takes the place of a definition here: the template has only supplied the
    // architecture, and the check for missing words is not reached.
    if (error.empty() && std::string_view(arguments[3]).ends_with(".BIN")) {
        const std::string image = rom_image(words, error);
        if (error.empty() && !qd_write_file_atomic(arguments[3], image))
            error = std::string("cannot write ") + arguments[3];
        return error.empty() ? 0 : fail(error);
    }
    // Has to come before the write, which stores the definition with the words in it.
    if (error.empty()) result.put(words, error);
    if (!error.empty()) return fail(words_path + ": " + error);
    if (!result.write(arguments[3])) return fail(std::string("cannot write ") + arguments[3]);
    // Gaps are only a warning: the output is already written and the status stays 0. Assembler
    // source is exempt from the warning.
    const std::string missing = missing_words(words, result.arch());
    if (!missing.empty() && !words_path.ends_with(".asm"))
        std::fprintf(stderr,
                     "%s has no words at %s. If it is not complete, the calculator will fail or "
                     "calculate wrongly.\n",
                     words_path.c_str(), missing.c_str());
    return 0;
}
