/*
 * Finds a board's two files in a folder, checks them and hands them out as one shared, read-only
 * image. Both files must exist, the program must have its exact size and hold words of 14 bits,
 * and the flash image must not be empty. Each failure sets the error text and returns null;
 * success leaves the text as it was.
 */
#include "engine/lowpower/firmware.h"

#include "base/files.h"
#include "base/text.h"

namespace {

struct file_names {
    const char* program;
    const char* flash;
};
// The board type is the index, so the rows must keep the order of lp_board_type's values.
constexpr file_names names[] = {{"lp-woodstock.bin", "lp-woodstock-flash.bin"},
                                {"lp-spice.bin", "lp-spice-flash.bin"}};

constexpr size_t program_bytes = 2 * pic_program_words;

std::string missing_files(const std::string& folder, const file_names& files) {
    std::string missing;
    for (const char* name : {files.program, files.flash})
        if (!file_exists(folder + name))
            missing += (missing.empty() ? "" : " and ") + std::string(name);
    return missing;
}

// Low byte first: 0x34, 0x12 becomes 0x1234. On false the program is left partly filled, and the
// caller drops it.
bool take_program(const std::string& bytes, pic_program& program) {
    constexpr int highest_word = 0x3FFF;
    for (size_t n = 0; n < program.size(); ++n) {
        const int word = static_cast<uint8_t>(bytes[2 * n]) | static_cast<uint8_t>(bytes[2 * n + 1])
                                                                  << 8;
        if (word > highest_word) return false;
        program[n] = static_cast<uint16_t>(word);
    }
    return true;
}

// FNV-1a from a start of our own: saved states carry it, so it never changes.
uint64_t identity(const std::string& program, const std::string& flash) {
    uint64_t hash = 0x6C70'2D62'6F61'7264;
    for (const std::string* bytes : {&program, &flash})
        for (const char byte : *bytes) hash = (hash ^ static_cast<uint8_t>(byte)) * 0x100000001B3;
    return hash;
}

}  // namespace

std::shared_ptr<const lp_firmware> lp_load_firmware(const std::string& folder, lp_board_type board,
                                                    std::string& error) {
    const file_names& files = names[board];
    if (const std::string missing = missing_files(folder, files); !missing.empty()) {
        error = "The low-power board's firmware is missing. Put " + missing +
                " into the folder of the calculator's definition.";
        return nullptr;
    }
    const auto program = read_whole(folder + files.program, program_bytes);
    auto firmware = std::make_shared<lp_firmware>();
    // The size is tested first, because take_program reads up to the last expected byte without
    // looking at the length.
    if (!program || program->size() != program_bytes ||
        !take_program(*program, firmware->program)) {
        error = format_text(
            "%s is not a program for the low-power board: it needs %zu bytes, in "
            "words of 14 bits.",
            files.program, program_bytes);
        return nullptr;
    }
    const auto flash = read_whole(folder + files.flash, lp_flash_size);
    if (!flash || flash->empty()) {
        error =
            format_text("%s is not a flash image for the low-power board: it needs 1 to %zu bytes.",
                        files.flash, lp_flash_size);
        return nullptr;
    }
    firmware->flash.assign(flash->begin(), flash->end());
    // A shorter image is filled up with 0xFF, as erased flash reads.
    firmware->flash.resize(lp_flash_size, 0xFF);
    // Taken over the files' own bytes, before the filling: an image that spells out its trailing
    // 0xFF gets another identity than a short one.
    firmware->image = identity(*program, *flash);
    return firmware;
}
