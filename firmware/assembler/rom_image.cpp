/*
 * Lays the bytes into one 32 KB image, closing the gap between the two address ranges. Places
 * without a byte stay zero.
 */
#include "rom_image.h"

#include "base/text.h"

std::string rom_image(const std::vector<rom_line>& bytes, std::string& error) {
    constexpr int low_end = 0x6000, high_start = 0xE000;
    std::string image(0x8000, '\0');
    for (const rom_line& byte : bytes) {
        if (byte.address >= low_end && byte.address < high_start) {
            error =
                format_text("the system has no ROM at $%04x", static_cast<unsigned>(byte.address));
            return {};
        }
        // The upper part follows the lower directly: 0xE000 goes to 0x6000 and 0xFFFF to 0x7FFF.
        const int at = byte.address < low_end ? byte.address : byte.address - high_start + low_end;
        image[static_cast<size_t>(at)] = static_cast<char>(byte.word);
    }
    return image;
}
