/*
 * Turns one written line into the bytes of one instruction. qd_hp41_encode_row cuts off the
 * comment and hands the rest to encode_instruction, which first tries encode_native and only then
 * other spellings of the name, most of which go back through encode_native. encode_native brings
 * the text into ASCII and tries texts, named commands, numbers and operands in that order; the
 * first reading that gives bytes wins. The command table is built once, and the lookup maps here
 * keep pointers into it, so it must not change afterwards.
 */
#include "listing/hp41/encoder.h"

#include <algorithm>
#include <cctype>
#include <map>

#include "base/text.h"
#include "base/unicode.h"
#include "base/words.h"
#include "listing/names.h"
#include "listing/rows/row_text.h"
#include "listing/text.h"

namespace {
// What stands for ASCII in texts and outside them, then only outside. In the names of functions,
// names.cpp knows more.
constexpr Spelling marks[] = {{"“", "\""}, {"”", "\""}, {"‟", "\""}, {"‘", "'"},
                              {"’", "'"},  {"⊢", "|-"}, {"├", "|-"}, {"⊦", "|-"}};
constexpr Spelling doubled[] = {{"''", "\""}};  // two apostrophes
constexpr Spelling glyphs[] = {
    {"→HR", "HR"},  {"→POL", "R-P"}, {"→REC", "P-R"}, {"ᴇ", "E"},    {"ΣREG", "SIGMAREG"},
    {"YˣX", "Y^X"}, {"E↑X", "E^X"},  {"R↑", "R^"},    {"R↓", "RDN"}, {"≠", "#"},
    {"−", "-"},     {"×", "*"},      {"÷", "/"},      {"→", "-"},
};
// Characters whose code in the calculator differs from their Unicode number. Those not in the
// table keep their number if it fits in a byte.
constexpr std::pair<char32_t, uint8_t> alphabet[] = {
    {U'↑', 0x5E}, {U'Σ', 0x7E}, {U'≠', 0x1D}, {U'∡', 0x0D}, {U'Δ', 0x0D}};

// Keys by the signs on them.
constexpr Spelling keys[] = {{"x", "*"}, {"X", "*"}, {"↑", "ENTER^"}, {"ENTER ↑", "ENTER^"}};

// Further spellings, entered in hp41_commands() beside the canonical names, so that X!=0? and
// X<>0? both give 0x63.
constexpr std::pair<std::string_view, int> other_names[] = {
    {"SQRT(X)", 0x52}, {"X!=0?", 0x63}, {"X<>0?", 0x63}, {"X!=Y?", 0x79}, {"X<>Y?", 0x79}};

uint8_t byte(int value) { return static_cast<uint8_t>(value); }

// Texts as people and the calculator's display write them: 'AREA', ᵀAREA, ^AREA, and the names
// behind LBL, GTO and XEQ without anything.
std::string with_quotes(std::string_view written) {
    // Typographic quotes and append signs become ASCII first, because the searches below look only
    // for the plain quote.
    std::string text = respelled(written, marks);
    // Two apostrophes count as a quote only in a row that has no real one; otherwise they may
    // belong to the text.
    if (text.find('"') == text.npos) text = respelled(text, doubled);
    if (text.find('"') != text.npos) return text;
    const size_t sign = std::min(text.find("ᵀ"), text.size());
    const auto before = trim(std::string_view(text).substr(0, sign));
    const auto gap = std::min(text.find_first_of(" \t"), text.size());
    const bool jump = has_word("LBL GTO XEQ", upper_case(text.substr(0, gap)));
    // "XEQ ᵀAREA (of a circle)": names have no parentheses.
    if (jump && remark_of(text) != text.npos) return text;
    // Only a jump function or nothing may stand before the sign. It takes three bytes in UTF-8,
    // hence the 3: "XEQ ᵀAREA" becomes XEQ "AREA".
    if (sign < text.size() && (before.empty() || has_word("LBL GTO XEQ", upper_case(before))))
        return std::string(before) + (before.empty() ? "\"" : " \"") + text.substr(sign + 3) + '"';
    std::string_view name = trim(std::string_view(text).substr(jump ? gap : 0));
    const std::string function = jump ? text.substr(0, gap) + " " : "";
    const auto quote = [&](std::string_view inside) {
        return function + '"' + std::string(inside) + '"';
    };
    if (name.size() > 2 && name.starts_with('\'') && name.ends_with('\''))
        return quote(name.substr(1, name.size() - 2));
    // Without LBL, GTO or XEQ, what is left is a command, a number or an operand function, and it
    // stays as it is.
    if (!jump || name.empty()) return text;
    // "^TAREA" is ᵀAREA or ^TAREA.
    if (name.size() > 2 && name.starts_with("^T")) return text;
    if (name.size() > 1 && (name[0] == '^' || name[0] == '\'')) return quote(name.substr(1));
    // A bare name gets quotes only if it cannot be another kind of operand. GTO AREA becomes GTO
    // "AREA", but GTO A (one character), GTO 05 (digits) and GTO IND 05 pass unchanged.
    const bool plain = name.size() > 1 && std::ranges::all_of(name, [](char c) {
                           return is_digit(c) || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
                       });
    return plain && !all_digits(name) && !begins(name, "IND") ? quote(name) : text;
}

// Only outside of texts.
std::string in_ascii(std::string_view written) {
    std::string text;
    const std::string marked = with_quotes(written);
    std::string_view rest = marked;
    // The pieces between quotes are outside and inside by turns, starting outside. Only the outer
    // ones are respelled: a "≠" within a text must reach characters_of as it is, to become 0x1D
    // there and not "#".
    for (bool quoted = false; !rest.empty(); quoted = !quoted) {
        const size_t end = std::min(rest.find('"'), rest.size());
        text += quoted ? std::string(rest.substr(0, end)) : respelled(rest.substr(0, end), glyphs);
        if (end < rest.size()) text += '"';
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    return text;
}

// A text in quotes, without them, in the calculator's characters.
std::optional<hp41_bytes> characters_of(std::string_view quoted, size_t limit) {
    // The length is checked as well, so that a single quote does not count as both the opening and
    // the closing one.
    if (quoted.size() < 2 || quoted.front() != '"' || quoted.back() != '"') return std::nullopt;
    quoted = quoted.substr(1, quoted.size() - 2);
    hp41_bytes bytes;
    while (!quoted.empty()) {
        // "\x41" gives the byte 0x41. If two hexadecimal digits don't follow, the backslash is
        // read as an ordinary character.
        if (quoted.starts_with("\\x") && quoted.size() >= 4)
            if (const auto code = bytes_of_hexadecimal(quoted.substr(2, 2))) {
                bytes.push_back(code->front());
                quoted.remove_prefix(4);
                continue;
            }
        const auto character = take_valid_character(quoted);
        if (!character) return std::nullopt;
        const auto known = std::find_if(std::begin(alphabet), std::end(alphabet),
                                        [&](const auto& row) { return row.first == *character; });
        if (known == std::end(alphabet) && *character > 0xFF) return std::nullopt;
        bytes.push_back(known == std::end(alphabet) ? byte(static_cast<int>(*character))
                                                    : known->second);
    }
    // The limit counts the calculator's bytes and not those of UTF-8: "Σ" is one.
    if (bytes.size() > limit) return std::nullopt;
    return bytes;
}

hp41_bytes joined(hp41_bytes first, const hp41_bytes& rest) {
    first.insert(first.end(), rest.begin(), rest.end());
    return first;
}

// The low half of the first byte is the length. "AB" gives F2 41 42. Appending puts 7F before the
// characters and counts it, so |-"AB" gives F3 7F 41 42 and leaves room for 14 characters instead
// of 15. An empty text is refused unless it appends.
std::optional<hp41_bytes> encode_text(std::string_view text) {
    const bool append = text.starts_with("|-\"") || text.starts_with(">\"");
    const bool inside = text.starts_with("\"|-");
    if (!append && !inside && !text.starts_with('"')) return std::nullopt;
    std::string quoted(append ? text.substr(text.find('"')) : text);
    // Takes the append sign out from behind the opening quote, so that "|-AB" and |-"AB" continue
    // alike.
    if (inside) quoted.erase(1, 2);
    const auto characters = characters_of(quoted, append || inside ? 14 : 15);
    if (!characters) return std::nullopt;
    const int size = static_cast<int>(characters->size());
    if (append || inside) return joined({byte(0xF1 + size), 0x7F}, *characters);
    if (size == 0) return std::nullopt;
    return joined({byte(0xF0 + size)}, *characters);
}

// One byte for each character: 1.5E-3 gives 11 1A 15 1B 1C 13. Blanks are skipped and leave
// "before" alone, so a minus may be parted from its E. A minus is accepted only at the start or
// right after the E, and a point only once and before the E.
std::optional<hp41_bytes> encode_number(std::string_view text) {
    hp41_bytes bytes;
    bool point = false, exponent = false, digits = false;
    char before = 0;
    for (const char c : text) {
        if (c == ' ' || c == '\t') continue;
        if (is_digit(c)) {
            bytes.push_back(byte(0x10 + c - '0'));
            digits = true;
        } else if (c == '.' && !point && !exponent) {
            bytes.push_back(0x1A);
            point = digits = true;
        } else if ((c == 'E' || c == 'e') && !exponent) {
            bytes.push_back(0x1B);
            exponent = true;
        } else if (c == '-' && (bytes.empty() || before == 'E' || before == 'e')) {
            bytes.push_back(0x1C);
        } else {
            return std::nullopt;
        }
        before = c;
    }
    if (!digits) return std::nullopt;
    return bytes;
}

// LBL "AREA" gives C0 00 F5 00 41 52 45 41: the length in F5 includes the zero after it, and a
// label has at most 7 characters. GTO "AREA" gives 1D F4 and the characters, and XEQ begins with
// 1E. The caller passes no other function than these three.
std::optional<hp41_bytes> encode_named(std::string_view function, std::string_view name) {
    if (function == "LBL") {
        const auto characters = characters_of(name, 7);
        if (!characters || characters->empty()) return std::nullopt;
        return joined({0xC0, 0x00, byte(0xF1 + static_cast<int>(characters->size())), 0x00},
                      *characters);
    }
    const auto characters = characters_of(name, 15);
    if (!characters || characters->empty()) return std::nullopt;
    return joined(
        {byte(function == "GTO" ? 0x1D : 0x1E), byte(0xF0 + static_cast<int>(characters->size()))},
        *characters);
}

// The module takes five bits and the function six, spread over two bytes. XROM 25,10 gives A6 4A:
// 25 / 4 = 6 goes into the first byte, and the remainder 1 times 64 plus 10 is 0x4A. Larger
// numbers would spill into other bits and are refused.
std::optional<hp41_bytes> encode_xrom(std::string_view numbers) {
    const size_t comma = numbers.find(',');
    if (comma == numbers.npos) return std::nullopt;
    const auto module = trim(numbers.substr(0, comma)), function = trim(numbers.substr(comma + 1));
    if (!all_digits(module) || !all_digits(function)) return std::nullopt;
    const auto m = parse_integer(module, 10), f = parse_integer(function, 10);
    if (!m || !f || *m > 31 || *f > 63) return std::nullopt;
    return hp41_bytes{byte(0xA0 + static_cast<int>(*m) / 4),
                      byte((static_cast<int>(*m) % 4) * 64 + static_cast<int>(*f))};
}

// Labels up to 14 have short forms for LBL and GTO but not for XEQ: LBL 05 is 06 and GTO 05 is B6
// 00, while LBL 20 is CF 14, GTO 20 is D0 00 14 and XEQ 05 is E0 00 05. GTO IND and XEQ IND share
// AE and differ in the high bit of the operand. The zero bytes hold no jump distance.
std::optional<hp41_bytes> encode_jump(std::string_view function, int operand, bool indirect) {
    const bool xeq = function == "XEQ";
    if (function == "LBL") {
        if (indirect) return std::nullopt;
        return operand <= 14 ? hp41_bytes{byte(operand + 1)} : hp41_bytes{0xCF, byte(operand)};
    }
    if (indirect) return hp41_bytes{0xAE, byte(operand + (xeq ? 0x80 : 0))};
    if (!xeq && operand <= 14) return hp41_bytes{byte(0xB1 + operand), 0x00};
    return hp41_bytes{byte(xeq ? 0xE0 : 0xD0), 0x00, byte(operand)};
}

std::optional<hp41_bytes> encode_with_operand(std::string_view text) {
    size_t gap = text.find_first_of(" \t");
    // "STO05"
    if (gap == text.npos && text.size() >= 4 && text.size() <= 17 &&
        all_digits(text.substr(text.size() - 2)))
        gap = text.size() - 2;
    if (gap == text.npos) return std::nullopt;
    std::string function = upper_case(text.substr(0, gap));
    std::string_view operand = trim(text.substr(gap));
    const bool jump = function == "LBL" || function == "GTO" || function == "XEQ";
    // Quoted labels must branch off here, before operand_value reads the operand.
    if (jump && operand.starts_with('"')) return encode_named(function, operand);
    if (function == "XROM") return encode_xrom(operand);
    const bool indirect = begins(operand, "IND") && operand.size() > 3 && is_blank(operand[3]);
    if (indirect) operand = trim(operand.substr(3));
    const auto value = operand_value(operand);
    if (!value) return std::nullopt;
    if (jump) return encode_jump(function, *value, indirect);
    if (function == "SREG") function = "SIGMAREG";
    // X<> lies outside the range that the loop searches. The loop ends at the first match, and a
    // code still zero means an unknown function.
    int code = function == "X<>" ? 0xCE : 0;
    for (int candidate = 0x90; !code && candidate < 0xAE; ++candidate)
        if (operand_fn(candidate) == function) code = candidate;
    if (!code) return std::nullopt;
    // Registers 0 to 15 have forms of one byte: RCL 05 is 25 and STO 05 is 35, but RCL 16 is 90
    // 10.
    if (code <= 0x91 && !indirect && *value <= 15)
        return hp41_bytes{byte((code == 0x90 ? 0x20 : 0x30) + *value)};
    // Digits of a display and tones.
    if (code >= 0x9C && code <= 0x9F && !indirect && *value > 9) return std::nullopt;
    // The high bit marks an indirect operand: STO IND 05 is 91 85.
    return hp41_bytes{byte(code), byte(*value + (indirect ? 0x80 : 0))};
}

// Null if there is no such command. Where two commands share a name, emplace keeps the first.
const hp41_command* command_named(std::string_view name) {
    static const std::map<std::string, const hp41_command*> named = [] {
        std::map<std::string, const hp41_command*> map;
        for (const auto& command : hp41_commands()) map.emplace(command.name, &command);
        return map;
    }();
    const auto found = named.find(upper_case(name));
    return found == named.end() ? nullptr : found->second;
}

std::optional<hp41_bytes> encode_native(std::string_view written) {
    // So functions are keyed that have no key; the calculator keeps "BEEP" alone.
    if (begins(written, "XEQ "))
        if (const auto* command = command_named(in_ascii(trim(written.substr(4)))))
            return command->bytes;
    const std::string ascii = in_ascii(written);
    // A view into "ascii", which therefore has to stay alive until the end of the function.
    const std::string_view text = without_label_mark(trim(ascii));
    if (text.empty() || text.size() > hp41_row_limit) return std::nullopt;
    // The bytes are taken as written; whether they form one instruction is not checked here.
    if (begins(text, "BYTES ")) return bytes_of_hexadecimal(text.substr(6));
    if (equal_ignoring_case(text, "END") || equal_ignoring_case(text, ".END.")) return plain_end;
    if (auto bytes = encode_text(text)) return bytes;
    if (const auto* command = command_named(text)) return command->bytes;
    if (auto bytes = encode_number(text)) return bytes;
    // "5 CHS", "1.5 EEX 3"
    if (const size_t key = text.find(" EEX "); key != text.npos)
        return encode_number(std::string(text).replace(key, 5, "E"));
    // The sign moves to the front, where encode_number expects it: "5 CHS" is read as "-5" and
    // gives 1C 15.
    if (text.ends_with(" CHS") && is_digit(text[0]))
        return encode_number("-" + std::string(text.substr(0, text.size() - 4)));
    return encode_with_operand(text);
}

using BytesAndName = std::pair<hp41_bytes, std::string_view>;
// Collects bytes up to the first word that is not two hexadecimal digits; from there on it is the
// instruction. "BYTES 35 STO 05" gives 35 and "STO 05". Nothing if either part is absent.
std::optional<BytesAndName> bytes_first(std::string_view text) {
    hp41_bytes bytes;
    std::string_view rest = text.substr(6);
    for (const auto word : words(text.substr(6), " \t")) {
        const auto more = word.size() == 2 ? bytes_of_hexadecimal(word) : std::nullopt;
        if (!more) return bytes.empty() ? std::nullopt : std::optional(BytesAndName{bytes, rest});
        bytes.push_back(more->front());
        // The word is a view into "text", so the difference of the pointers is its position.
        rest = trim(text.substr(static_cast<size_t>(word.data() - text.data()) + 2));
    }
    return std::nullopt;
}
// Looks for a blank followed by BYTES outside of quotes, so that a text containing that word is
// not split. Everything behind it has to be bytes, or the search goes on.
std::optional<BytesAndName> bytes_last(std::string_view text) {
    bool quoted = false;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '"') quoted = !quoted;
        if (quoted || !is_blank(text[i]) || !begins(text.substr(i + 1), "BYTES ")) continue;
        const auto bytes = bytes_of_hexadecimal(text.substr(i + 7));
        if (bytes) return BytesAndName{*bytes, trim(text.substr(0, i))};
    }
    return std::nullopt;
}
}  // namespace

std::string_view without_label_mark(std::string_view text) {
    // The sign is dropped only before LBL, because "*" and "+" are also commands of their own.
    for (const std::string_view mark : {"◆", "♦", "▸", "▶", "*", "+", ">"})
        if (text.starts_with(mark))
            if (const auto rest = trim(text.substr(mark.size())); begins(rest, "LBL")) return rest;
    return text;
}

std::optional<hp41_bytes> encode_instruction(std::string_view text) {
    if (auto bytes = encode_native(text)) return bytes;
    // Compared with the whole row, and only after encode_native has failed.
    for (const auto& key : keys)
        if (text == key.written) return encode_native(key.read);
    // Here the X stands for the times sign: "STX 05" is ST* 05.
    if (begins(text, "STX ")) return encode_native("ST* " + std::string(text.substr(4)));
    // The conversions of names below would also change the characters of a text.
    if (text.find('"') != text.npos) return std::nullopt;
    const auto name = qd_listing_ascii_name(text);
    if (!name) return std::nullopt;
    // The same commands under their ASCII names, so that other spellings of a function meet in one
    // key.
    static const std::map<std::string, const hp41_command*> plain = [] {
        std::map<std::string, const hp41_command*> map;
        for (const auto& command : hp41_commands())
            if (const auto known = qd_listing_ascii_name(command.name))
                map.emplace(*known, &command);
        return map;
    }();
    if (const auto found = plain.find(*name); found != plain.end()) return found->second->bytes;
    // "STO+ 05" is "STO + 05", which the calculator calls "ST+ 05".
    if (const auto shown = qd_listing_hp41_name(*name, false); shown && *shown != text)
        if (auto bytes = encode_native(*shown)) return bytes;
    // What this key becomes in a program.
    return *name == "R/S" ? encode_native("STOP") : std::nullopt;
}

std::optional<std::pair<hp41_bytes, std::string_view>> bytes_beside(std::string_view text) {
    // "BYTES 35" alone already has eight characters.
    if (text.size() < 8) return std::nullopt;
    return begins(text, "BYTES ") ? bytes_first(text) : bytes_last(text);
}

std::optional<hp41_bytes> qd_hp41_encode_row(std::string_view text) {
    text = trim(text);
    text = trim(text.substr(0, inline_comment(text)));
    auto bytes = encode_instruction(text);
    // Both ENDs are encoded as C0 00 0D; the third byte tells the final one apart. "bytes" is a
    // copy, so plain_end keeps its value.
    if (bytes && equal_ignoring_case(text, ".END.")) (*bytes)[2] = 0x2D;
    return bytes;
}

// Built at the first call and sorted by name: the named codes below 0x90, the further spellings,
// and those module functions that are marked as assembled, in the two bytes that encode_xrom would
// give them.
const std::vector<hp41_command>& hp41_commands() {
    static const std::vector<hp41_command> all = [] {
        std::vector<hp41_command> list;
        for (int code = 0x01; code < 0x90; ++code)
            if (auto name = hp41_canonical(code); !name.empty())
                list.push_back({std::move(name), {byte(code)}});
        for (const auto& [name, code] : other_names)
            list.push_back({std::string(name), {byte(code)}});
        for (const auto& known : hp41_module_functions())
            if (known.assembled)
                list.push_back({std::string(known.name),
                                {byte(0xA0 + known.module / 4),
                                 byte(known.module % 4 * 64 + known.function)}});
        std::sort(list.begin(), list.end(),
                  [](const auto& a, const auto& b) { return a.name < b.name; });
        return list;
    }();
    return all;
}

std::string hexadecimal(hp41_code bytes) {
    std::string text;
    for (const uint8_t value : bytes) text += format_text(text.empty() ? "%02X" : " %02X", value);
    return text;
}

// Digits must come in separate pairs of either case: "c0 00" is read, "C000" is refused, and so is
// an empty text. One bad word refuses the whole text.
std::optional<hp41_bytes> bytes_of_hexadecimal(std::string_view text) {
    hp41_bytes bytes;
    for (const auto word : words(text, " \t")) {
        if (word.size() != 2 || !std::isxdigit(static_cast<unsigned char>(word[0])) ||
            !std::isxdigit(static_cast<unsigned char>(word[1])))
            return std::nullopt;
        bytes.push_back(byte(static_cast<int>(*parse_integer(word, 16))));
    }
    if (bytes.empty()) return std::nullopt;
    return bytes;
}
