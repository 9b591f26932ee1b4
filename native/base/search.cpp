/*
 * Compares two texts character by character, folding both on the way, so that neither needs a
 * converted copy.
 */
#include "base/search.h"

#include <array>
#include <cstdint>

namespace {

// The letters U+00C0 to U+00FF without their accents.
constexpr std::string_view folded_latin =
    "aaaaaaaceeeeiiiidnooooo*ouuuuytsaaaaaaaceeeeiiiidnooooo/ouuuuyty";

// Takes the next character as a search compares it.
char take(std::string_view& text) {
    const auto byte = static_cast<uint8_t>(text.front());
    if (byte == 0xC3 && text.size() > 1) {
        // The low six bits of the second byte count from U+00C0: "é" is C3 A9, which gives 41 and
        // so "e".
        const auto letter = static_cast<size_t>(static_cast<uint8_t>(text[1]) & 0x3F);
        text.remove_prefix(2);
        return folded_latin[letter];
    }
    text.remove_prefix(1);
    return static_cast<char>(byte >= 'A' && byte <= 'Z' ? byte + 32 : byte);
}

bool begins_with(std::string_view text, std::string_view query) {
    while (!query.empty())
        if (text.empty() || take(text) != take(query)) return false;
    return true;
}

}  // namespace

bool contains_text(std::string_view text, std::string_view query) {
    for (; !text.empty(); take(text))
        if (begins_with(text, query)) return true;
    // An empty query is found even in an empty text.
    return query.empty();
}
