// Characters of UTF-8 texts that come from outside.
#pragma once

#include <optional>
#include <string>
#include <string_view>

void append_character(std::string& text, char32_t character);
// The first character, which the text loses; nothing, and the text as it was, where its bytes are
// no valid UTF-8.
std::optional<char32_t> take_valid_character(std::string_view& text);
// UTF-8 as it is, and any other text as Windows wrote it before.
std::string as_utf8(std::string_view text);
// What a text file says: without a byte-order mark and the Ctrl-Z with which DOS ended it, from
// UTF-16 too, and in lines when an old Macintosh wrote it.
std::string plain_text(std::string_view bytes);
